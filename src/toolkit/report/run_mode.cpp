#include "toolkit/report/run_mode.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "platform/plat/ascii.h"
#include "platform/plat/env.h"
#include "platform/plat/module.h"
#include "toolkit/core/list.h"
#include "toolkit/memory/report.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/serious_error.h"

namespace {

constinit std::atomic<int32_t> currentMode{BTK_RUN_NORMAL};

constinit btkForkLock addedLock;
constinit btkList<int32_t> added{};
constinit std::atomic<bool> hasAdded{false};  // true if `added` has entries; needs no lock

__attribute__((destructor)) void forgetAddedModes() {
  if (!plat::IsProcessExiting()) added.clear();
}

}  // namespace

int32_t get_run_mode() { return currentMode; }
int32_t run_mode_is_normal() { return currentMode == BTK_RUN_NORMAL; }
int32_t run_mode_is_regression() {
  const int32_t mode = currentMode;
  return mode == 9029 || mode == 9129 || mode == 9229;
}

int32_t run_mode_active(int32_t mode) {
  if (mode == currentMode) return 1;
  if (!hasAdded) return 0;
  const std::lock_guard guard(addedLock);
  return std::find(added.begin(), added.end(), mode) != added.end();
}

int32_t can_change_run_mode(int32_t mode) {
  const bool isSingleStep = mode == 1111 || mode == 2222;
  if (!isSingleStep || !run_mode_is_regression()) return 1;
  const char* allowed = plat::GetEnv("ALLOW_SINGLE_STEP");
  if (allowed && plat::IsSameIgnoringCase(allowed, "YES")) return 1;
  dbg_err_crash("can_change_run_mode",
                "Cannot change to single step mode in regression run mode\n"
                "unless environment variable ALLOW_SINGLE_STEP is set to YES\n");
  return 0;
}

int32_t set_run_mode(int32_t mode) {
  if (!can_change_run_mode(mode)) return currentMode;
  memmgr_set_strict(mode != BTK_RUN_NORMAL);
  return currentMode.exchange(mode);
}

int32_t add_run_mode(int32_t mode) {
  if (!can_change_run_mode(mode)) return 0;
  const std::lock_guard guard(addedLock);
  added.add(mode);
  hasAdded = added.count > 0;
  return 0;
}

int32_t remove_run_mode(int32_t mode) {
  const std::lock_guard guard(addedLock);
  added.count = static_cast<int32_t>(std::remove(added.begin(), added.end(), mode) - added.begin());
  hasAdded = added.count > 0;
  return 0;
}

int32_t clear_run_modes() {
  const std::lock_guard guard(addedLock);
  added.clear();
  hasAdded = false;
  return 0;
}

int32_t set_debug_mode(int32_t on) {
  set_message_output(on);
  set_stop_on_fatal(on);
  btk_set_serious_error_signal(on);
  return set_run_mode(on ? BTK_RUN_DEBUG : BTK_RUN_NORMAL);
}
