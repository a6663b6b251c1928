#include "toolkit/runtime/native_text.h"

#include <algorithm>
#include <vector>

#include "toolkit/runtime/table.h"

namespace {

// Calls `convert`, a function that converts text but has no parameter for flags, and does itself
// what the `flags` demand, such as leaving out the terminating zero (unicode/utf_text.h).
template <const auto& convert, class To, class From>
btkStatus convertWithFlags(To* to, size_t room, size_t* length, const From* from, int64_t count,
                           uint32_t flags) {
  size_t written = 0;
  btkStatus status;
  if (to && room > 0 && (flags & BTK_TEXT_NO_TERMINATOR)) {
    convert(nullptr, 0, &written, from, count);
    std::vector<To> terminated(std::min(room, written) + 1);
    status = convert(terminated.data(), terminated.size(), &written, from, count);
    std::copy_n(terminated.data(), written, to);
  } else {
    status = convert(to, room, &written, from, count);
  }
  if (status == BTK_E_BUFFER_OVERFLOW && (flags & BTK_TEXT_WHOLE_LENGTH)) {
    convert(nullptr, 0, &written, from, count);
  }
  if (length) *length = written;
  return status;
}

}  // namespace

void btkUseNativeText() {
  btk_rtl_restore_builtin();
#define BTK_FOLLOW(conversion)     \
  btk_cur_##conversion.setDefault( \
      [](auto... arguments) { return btk_nat_##conversion(arguments...); });
  BTK_FOLLOW(mbs_to_wcs)
  BTK_FOLLOW(mbs_to_wcs_alloc)
  BTK_FOLLOW(wcs_to_mbs)
  BTK_FOLLOW(wcs_to_mbs_alloc)
#undef BTK_FOLLOW
  btk_cur_mbs_to_wcs_flags.setDefault(convertWithFlags<btk_nat_mbs_to_wcs>);
  btk_cur_wcs_to_mbs_flags.setDefault(convertWithFlags<btk_nat_wcs_to_mbs>);
}
