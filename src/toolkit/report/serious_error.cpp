#include "toolkit/report/serious_error.h"

#include <atomic>
#include <csignal>
#include <mutex>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "platform/win/except.h"
#include "toolkit/report/console.h"
#include "toolkit/report/exit.h"
#include "toolkit/report/exit_sequence.h"
#include "toolkit/report/fork_lock.h"

namespace {

constinit std::atomic<int32_t> signalMode{0};

}  // namespace

void btk_set_serious_error_signal(int32_t mode) { signalMode = mode; }

int btk_serious_internal_error() {
  if (btkIsEnding()) return 0;
  win::TryRaiseException(win::FAILURE_NO_CONTINUING);
  if (signalMode) {
    raise(SIGSEGV);
    return 0;
  }
  stdout_printf("Serious internal error; cannot continue.\n");
  run_exit_callbacks(BTK_EXIT_SERIOUS);
  btk_exit(2);
  return 0;
}

// ---- Whether tests may crash

namespace {

constexpr int32_t kUnset = 0, kForbidden = 2, kAllowed = 3;

constinit btkForkLock allowLock;
constinit int32_t allowMode = kUnset;
constinit int32_t allowIsLocked = 0;
constinit bool isRead = false;  // the environment variable was read

}  // namespace

int32_t btk_get_allow_crash() {
  const std::lock_guard guard(allowLock);
  if (allowMode == kUnset && !isRead) {
    isRead = true;
    const char* value = plat::FindEnv("ALLOW_CRASH");
    if (value) allowMode = plat::IsSameIgnoringCase(value, "ALWAYS") ? kAllowed : kForbidden;
  }
  return allowMode == kUnset ? kAllowed : allowMode;
}

int32_t btk_set_allow_crash(int32_t mode, int32_t lock) {
  const std::lock_guard guard(allowLock);
  const int32_t before = allowMode;
  if (allowIsLocked == 0 || (allowIsLocked == 1 && lock == 1)) {
    allowMode = mode;
    allowIsLocked = lock;
  }
  return before;
}
int32_t btk_set_allow_crash_unlocked(int32_t mode) { return btk_set_allow_crash(mode, 0); }
