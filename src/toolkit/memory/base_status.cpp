/*
 * Turns a status number into its macro name with a table that is filled at compile time from the
 * .inc list. Places without an entry stay null and give the fallback text.
 */
#include "toolkit/memory/base_status.h"

#include <array>
#include <cstddef>

namespace {

constexpr int32_t kFirst = -2, kLast = 402;
constexpr int32_t kWarning = 2048;  // far above the others, so it is stored right after them

using Names = std::array<const char*, kLast - kFirst + 2>;

// Takes just the numbers that error_macro_name lets through: -2 goes to place 0, 402 to 404, and
// 2048 to 405, the last.
constexpr size_t placeOf(int32_t status) {
  return status == kWarning ? std::tuple_size_v<Names> - 1 : status - kFirst;
}

constexpr Names kNames = [] {
  Names names = {};
#define BTK_BASE_STATUS(number, name) names[placeOf(number)] = #name;
#include "toolkit/memory/base_status.inc"
#undef BTK_BASE_STATUS
  return names;
}();

}  // namespace

const char* error_macro_name(int32_t status) {
  const bool isInside = (status >= kFirst && status <= kLast) || status == kWarning;
  const char* name = isInside ? kNames[placeOf(status)] : nullptr;
  return name ? name : "Unknown error macro.";
}
