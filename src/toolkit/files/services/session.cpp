#include "toolkit/files/services/session.h"

#include <algorithm>
#include <atomic>

#include "platform/plat/text.h"
#include "toolkit/files/names/type_table.h"
#include "toolkit/report/errors.h"
#include "toolkit/runtime/scan.h"
#include "toolkit/services/named_functions.h"

namespace {

constinit std::atomic<int32_t> hostFlag{0}, level{0};

}  // namespace

// ---- The host

int32_t tarn_host_flag(int32_t sets, int32_t value) {
  return sets ? hostFlag.exchange(value) : hostFlag.load();
}

int32_t relax_non_tarn_filename_restrictions() {
  if (hostFlag != 0) {
    dbg_err_crash(__func__, "not for tarn!");
    return 0;
  }
  obj_types_relax_names();
  return 1;
}

// ---- The level

int32_t level_setting() { return level; }

int32_t set_level_setting_from_text(int32_t, const char16_t* text) {
  if (!text) return level;
  int32_t number = 0;
  btk_sscanf(plat::ToUtf8(text).c_str(), "%d", &number);
  return level.exchange(std::clamp(number, -1, 9));
}

// ---- The storage manager

namespace {

btkFunction* service(const char* name) { return zem_is_bound(name) ? zem_call(name) : nullptr; }

template <class... Arguments>
int64_t callService(btkFunction* function, Arguments... arguments) {
  return function ? reinterpret_cast<int64_t (*)(Arguments...)>(function)(arguments...) : 0;
}

}  // namespace

int64_t smgr_api_get_stored_version(intptr_t a, intptr_t b, intptr_t c, intptr_t d) {
  static btkFunction* const function = service("smgr_api_get_stored_version");
  return callService(function, a, b, c, d);
}
int64_t smgr_api_dex_is_allowed(intptr_t a) {
  static btkFunction* const function = service("smgr_api_dex_is_allowed");
  return callService(function, a);
}
int64_t smgr_api_is_stored_in_dex(intptr_t a, intptr_t b) {
  static btkFunction* const function = service("smgr_api_is_stored_in_dex");
  return callService(function, a, b);
}

int64_t stored_version_of(intptr_t a, intptr_t b, intptr_t c, intptr_t d) {
  return smgr_api_get_stored_version(a, b, c, d);
}
int64_t dex_is_allowed(intptr_t a) { return smgr_api_dex_is_allowed(a); }
int64_t is_stored_in_dex(intptr_t a, intptr_t b) { return smgr_api_is_stored_in_dex(a, b); }
