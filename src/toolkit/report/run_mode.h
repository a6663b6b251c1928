// The run mode: 0 for normal work, other numbers for tests and traces. Several may be active at once.
#pragma once

#include <cstdint>

enum btkRunMode : int32_t {
  BTK_RUN_NORMAL = 0,
  BTK_RUN_DEBUG = -1,
  BTK_RUN_TEST = -151,
  BTK_RUN_UNBOUND_NAMES = 4321,  // tells of names that nothing is bound to (named_functions.h)
};

int32_t get_run_mode();
int32_t run_mode_is_normal();
int32_t run_mode_is_regression();       // 9029, 9129 or 9229
int32_t run_mode_active(int32_t mode);  // the current one or an added one

// Answers the mode before. A regression run refuses single steps (1111 and 2222), unless ALLOW_SINGLE_STEP is YES.
int32_t set_run_mode(int32_t mode);
int32_t can_change_run_mode(int32_t mode);

// ---- Further modes that count as active. 0

int32_t add_run_mode(int32_t mode);  // refused like a change
int32_t remove_run_mode(int32_t mode);
int32_t clear_run_modes();

// Messages, the stop after a fatal one, and BTK_RUN_DEBUG; or none of them.
int32_t set_debug_mode(int32_t on);
