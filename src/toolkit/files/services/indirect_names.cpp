#include "toolkit/files/services/indirect_names.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <string_view>

#include "toolkit/containers/attached_data.h"
#include "toolkit/files/names/parse.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/report/errors.h"
#include "toolkit/services/named_functions.h"

namespace {

using Resolver = int32_t(pfa* file, pfa** real);

int32_t noResolver(pfa*, pfa**) { return PFA_E_ERROR; }

constinit std::atomic<Resolver*> resolver{nullptr};  // null until it has been looked up

Resolver* findResolver() {
  constexpr char kName[] = "pfainame_get_real_pfa";
  return zem_is_bound(kName) ? reinterpret_cast<Resolver*>(zem_call(kName)) : noResolver;
}

}  // namespace

bool is_pfainame(const char16_t* name) {
  return name && std::u16string_view(name).starts_with(u"pfainame://");
}

int32_t pfainame_get_real_pfa(pfa* file, pfa** real) {
  if (!file) {
    resolver = nullptr;
    return PFA_E_INVALID_INPUT;
  }
  Resolver* function = resolver;
  if (!function) resolver = function = findResolver();
  return function(file, real);
}

// ---- Data attached to a record

int32_t pfa_set_iname_data(pfa* file, const char16_t* name, int32_t value) {
  if (!file || !name || std::u16string_view(name).size() >= kPfaRoom) return 0;
  void** const slot = pfa_attached_slot(file, iname_data_type(), true);
  if (!slot) {
    dbg_err_crash(__func__, "allocate failed");
    return 0;
  }
  auto* const data = static_cast<iname_data*>(getmem(sizeof(iname_data)));
  pfaGive(name, data->name);
  data->value = value;
  freemem(*slot);
  *slot = data;
  return 1;
}

int32_t pfa_get_iname_data(pfa* file, pfaText* name, int32_t* value) {
  void** const slot = pfa_attached_slot(file, iname_data_type(), false);
  if (!slot || !*slot) return 0;
  const auto* const data = static_cast<const iname_data*>(*slot);
  if (value) *value = data->value;
  if (name) std::copy_n(data->name, kPfaRoom, *name);
  return 1;
}

int32_t iname_data_type() {
  static int32_t type = -1;
  cbdata_register_type_locked([](void* data) { freemem(data); }, iname_copy_data, nullptr, &type);
  return type;
}

void iname_copy_data(void* data, void** copy) {
  if (!copy) {
    dbg_err_crash(__func__, "invalid input");
    return;
  }
  *copy = data ? memcpy(getmem(sizeof(iname_data)), data, sizeof(iname_data)) : nullptr;
}
