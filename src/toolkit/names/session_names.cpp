#include "toolkit/names/session_names.h"

#include <atomic>

#include "toolkit/runtime/table.h"

namespace {

constexpr int32_t kUndecided = -1;

constinit std::atomic<int32_t> nameMode{kUndecided}, nameDefault{0};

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
