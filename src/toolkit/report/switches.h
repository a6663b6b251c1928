// Small global switches, for tests and for services that only some hosts have.
#pragma once

#include <cstdint>

// ---- Tests. They are running when Z_PERF is set or the run mode is one for tests

int32_t regression_testing();

// Sets `*prefix` to the beginning of registry keys that only tests use, so that tests don't change
// the settings of the user. Leaves it unchanged unless tests are running.
void regtest_registry_prefix(const char** prefix);

// ---- Input mode: 0 when a user can answer questions

int32_t get_input_mode();
// Inside the library: stores the input mode, which is 0 when a user can answer questions, and
// returns the old one. Only set_input_mode (files/services/input_mode.h) calls this.
int32_t btkStoreInputMode(int32_t mode);

// ---- Other switches

enum btkThrottleEvent : int32_t { BTK_THROTTLE_RESET = 2, BTK_THROTTLE_COUNT = 3 };
int32_t event_throttle(int32_t event);  // returns 0 for the first 49 counted events, then 1

int32_t util_flag();
int32_t set_util_flag(int32_t value);  // returns the old value

// Returns 1 when the application should show what the user picks (selects), else 0. That is so if
// the environment variable ZEM_SHOW_PICKS_MODE was set at the first call, or if the run mode 1112,
// which a test can set (run_mode.h), was active at any call.
int32_t show_picks_mode();

// ---- Values that the toolkit only stores

uint32_t set_aux_value(uint32_t value);  // returns the old value
uint32_t aux_value();
uint32_t util_counter_next();  // begins with 1
uint32_t util_counter_get();
uint32_t util_value_set(uint32_t value);  // returns the new value
uint32_t util_value_get();
