// What happens on the way to the end of the process. Callers use btk_exit (core/exit.h), which survives what fails
// in it.
//
//   1. exit callbacks, the latest first
//   2. whoever wants to know: the event function, the notify function
//   3. what remove_at_exit.h has to remove
//   4. the final function
//
// Each happens once. A forked child that ends leaves its parent's callbacks, files and folders alone.
#pragma once

#include <cstdint>

enum btkExitReason : int32_t {
  BTK_EXIT_GOOD = 1,      // with status 0
  BTK_EXIT_FAILED = 2,    // with any but 0 and 3
  BTK_EXIT_ABNORMAL = 3,  // with status 3
  BTK_EXIT_SERIOUS = 4,   // after a serious internal error
};

using btkExitFunction = void(int32_t reason);

// 1, or 0 without memory. A callback may end the process, too: the others then run from there.
int32_t add_exit_callback(btkExitFunction* callback);
int32_t remove_exit_callback(btkExitFunction* callback);  // the latest like it; 0: there is none

// In place of the whole sequence, with the status. The process ends only if the hook does it.
void set_zok_exit_func(btkExitFunction* hook);

// ---- Each answers what it got; null takes the function away

btkExitFunction* set_exit_notify_func(btkExitFunction* function);
btkExitFunction* set_exit_event_func(btkExitFunction* function);  // gets 1, at an abnormal end 3
btkExitFunction* set_final_exit_func(btkExitFunction* function);

// ---- For the operations that end the process

void btk_exit_low(int32_t status);  // ends it; ZEM_EXPECTED_EXIT_STATUS turns that status into 0
void run_exit_callbacks(int32_t reason);       // 1 to 4
void exit_notify_and_cleanup(int32_t reason);  // 2 and 3
void notify_abnormal_exit();                   // each time

bool btkIsEnding();  // 1 to 4 are at work
