// The steps at the end of the process. Don't call them directly but use btk_exit (report/exit.h),
// which also handles failures.
//
//   1. exit callbacks, the newest first
//   2. the functions of set_exit_event_func and set_exit_notify_func
//   3. removing what was registered in remove_at_exit.h
//   4. the function of set_final_exit_func
//
// Each step is done once. A forked child that ends doesn't run the callbacks of its parent and
// doesn't remove its parent's files and folders.
#pragma once

#include <cstdint>

enum btkExitReason : int32_t {
  BTK_EXIT_GOOD = 1,      // status 0
  BTK_EXIT_FAILED = 2,    // any other status
  BTK_EXIT_ABNORMAL = 3,  // status 3
  BTK_EXIT_SERIOUS = 4,   // after a serious internal error
};

using btkExitFunction = void(int32_t reason);

// Adds a function that is called when the process ends, with a btkExitReason. Returns 1, or 0 when
// memory is short. A callback may end the process itself; the remaining callbacks are called
// nevertheless.
int32_t add_exit_callback(btkExitFunction* callback);
// Removes a callback. If it was added several times, only the newest one is removed. Returns 0 when
// the function isn't registered.
int32_t remove_exit_callback(btkExitFunction* callback);

// Sets a function that replaces the usual end of the process: it is called with the exit status,
// and neither the exit callbacks nor the other steps run. If it returns, the process continues.
void set_zok_exit_func(btkExitFunction* hook);

// ---- These functions return their argument. Null removes the function

btkExitFunction* set_exit_notify_func(btkExitFunction* function);
btkExitFunction* set_exit_event_func(btkExitFunction* function);  // gets 1, or 3 at an abnormal end
btkExitFunction* set_final_exit_func(btkExitFunction* function);

// ---- For functions that end the process

// Ends the process with the given exit status. If the environment variable ZEM_EXPECTED_EXIT_STATUS
// contains the same number, the process ends with 0 instead.
void btk_exit_low(int32_t status);
void run_exit_callbacks(int32_t reason);       // does steps 1 to 4
void exit_notify_and_cleanup(int32_t reason);  // does steps 2 and 3
void notify_abnormal_exit();                   // calls the functions of step 2, each time

bool btkIsEnding();  // true while steps 1 to 4 are being done
