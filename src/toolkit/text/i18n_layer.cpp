#include "toolkit/text/i18n_layer.h"

#include "toolkit/core/registry.h"
#include "toolkit/runtime/text_slots.h"
#include "toolkit/unicode/case_map.h"

namespace {

constexpr btkI18nLayer kOwnLayer = {
    1,
    {ustr_lower_u8_buf, ustr_lower_u8_new, ustr_upper_u8_buf, ustr_upper_u8_new},
    {ustr_lower_u16_buf, ustr_lower_u16_new, ustr_upper_u16_buf, ustr_upper_u16_new},
    wcs_to_utf8_builtin,
    wcs_to_utf8_alloc_builtin,
    utf8_to_wcs_buf_builtin,
    utf8_to_wcs_builtin,
};

void useConversions(const char*, const void*, void* data, void*) {
  const auto* layer = static_cast<const btkI18nLayer*>(data);
  if (!layer || !layer->hasConversions) return;
  btk_i18n_wcs_to_mbs.setDefault(layer->wcsToMbs);
  btk_i18n_wcs_to_mbs_alloc.setDefault(layer->wcsToMbsAlloc);
  btk_i18n_mbs_to_wcs.setDefault(layer->mbsToWcs);
  btk_i18n_mbs_to_wcs_alloc.setDefault(layer->mbsToWcsAlloc);
}

void useBuiltInOnes(const char*, const void*, void*, void*) {
  btk_i18n_wcs_to_mbs.bind();
  btk_i18n_wcs_to_mbs_alloc.bind();
  btk_i18n_mbs_to_wcs.bind();
  btk_i18n_mbs_to_wcs_alloc.bind();
}

}  // namespace

void btkStartI18nLayer() {
  btk_register_module_notifier("i18n", &kOwnLayer, const_cast<btkI18nLayer*>(&kOwnLayer), nullptr,
                               nullptr);
  btk_register_module_hook("i18n", useConversions, nullptr, nullptr, nullptr);
  btk_register_module_removal_hook("i18n", useBuiltInOnes, nullptr, nullptr, nullptr);
}
