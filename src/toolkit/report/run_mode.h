// The run mode: 0 for normal work, other numbers for tests and traces. Further modes can be active
// at the same time.
#pragma once

#include <cstdint>

enum btkRunMode : int32_t {
  BTK_RUN_NORMAL = 0,
  BTK_RUN_DEBUG = -1,
  BTK_RUN_TEST = -151,
  // Warn when a name without a function is used (services/named_functions.h).
  BTK_RUN_UNBOUND_NAMES = 4321,
};

int32_t get_run_mode();
int32_t run_mode_is_normal();
int32_t run_mode_is_regression();       // true for 9029, 9129 and 9229
int32_t run_mode_active(int32_t mode);  // true for the current mode and those of add_run_mode

// Sets the run mode and returns the old one. In a regression mode, the single-step modes 1111 and
// 2222 are refused, unless ALLOW_SINGLE_STEP is YES.
int32_t set_run_mode(int32_t mode);
int32_t can_change_run_mode(int32_t mode);

// ---- Further active modes. The functions return 0

int32_t add_run_mode(int32_t mode);  // fails for the modes that set_run_mode refuses
int32_t remove_run_mode(int32_t mode);
int32_t clear_run_modes();

// Switches on or off: messages, ending the process after a fatal one, and BTK_RUN_DEBUG. Returns
// the old run mode.
int32_t set_debug_mode(int32_t on);
