// The run mode: 0 for normal work, other numbers for tests and traces. Further modes can be active
// at the same time.
#pragma once

#include <cstdint>

enum btkRunMode : int32_t {
  BTK_RUN_NORMAL = 0,
  BTK_RUN_DEBUG = -1,
  BTK_RUN_TEST = -151,
  // In this mode, a warning is printed when a function is called by a name that no module has
  // provided (services/named_functions.h).
  BTK_RUN_UNBOUND_NAMES = 4321,
};

int32_t get_run_mode();
int32_t run_mode_is_normal();
int32_t run_mode_is_regression();       // true for 9029, 9129 and 9229
int32_t run_mode_active(int32_t mode);  // true for the current mode and those of add_run_mode

// Sets the run mode, which is 0 for normal work and another number for tests and traces. Returns
// the old one. During a regression test, the modes 1111 and 2222, which stop after each step, are
// refused unless the environment variable ALLOW_SINGLE_STEP is YES.
int32_t set_run_mode(int32_t mode);
int32_t can_change_run_mode(int32_t mode);

// ---- Further active modes. The functions return 0

int32_t add_run_mode(int32_t mode);  // fails for the modes that set_run_mode refuses
int32_t remove_run_mode(int32_t mode);
int32_t clear_run_modes();

// Switches the following on, or off if `on` is 0: printing messages (messages.h), ending the
// process after a fatal message, and crashing after a serious error, so that debuggers notice it.
// Also changes the run mode to BTK_RUN_DEBUG or BTK_RUN_NORMAL, and returns the old one.
int32_t set_debug_mode(int32_t on);
