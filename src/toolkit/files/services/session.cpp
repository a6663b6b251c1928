#include "toolkit/files/services/session.h"

#include <algorithm>
#include <atomic>

#include "platform/plat/text.h"
#include "toolkit/files/names/type_table.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/switches.h"
#include "toolkit/runtime/scan.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr int32_t kUndecided = -1;

constinit std::atomic<int32_t> nameMode{kUndecided}, nameDefault{0}, hostFlag{0}, level{0};

int32_t decideNameMode() {
  const char* const setting = btk_getenv("USE_UNIQUE_SESSION_NAME");
  switch (setting ? *setting : 0) {
    case 'N':
    case 'n':
      return BTK_SESSION_NAMES_OFF;
    case 'A':
    case 'a':
      return BTK_SESSION_NAMES_ALL;
    case 'T':
    case 't':
      return BTK_SESSION_NAMES_USUAL;
    default:
      return nameDefault != 0 ? nameDefault.load() : int32_t{BTK_SESSION_NAMES_USUAL};
  }
}

}  // namespace

// ---- Names of models in the session

int32_t unique_session_name_mode() {
  const int32_t mode = nameMode;
  return mode == kUndecided ? nameMode = decideNameMode() : mode;
}

int32_t set_unique_session_name_mode(int32_t mode) {
  const int32_t before = unique_session_name_mode();
  if (mode >= 0 && mode <= 3) nameMode = mode;
  return before;
}

int32_t unique_session_name_default() { return nameDefault; }

int32_t set_unique_session_name_default(int32_t mode) {
  const int32_t before = nameDefault.exchange(mode);
  if (before != mode) nameMode = kUndecided;
  return before;
}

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

int64_t stored_version_of(intptr_t a, intptr_t b, intptr_t c, intptr_t d) {
  return smgr_api_get_stored_version(a, b, c, d);
}
int64_t dex_is_allowed(intptr_t a) { return smgr_api_dex_is_allowed(a); }
int64_t is_stored_in_dex(intptr_t a, intptr_t b) { return smgr_api_is_stored_in_dex(a, b); }
