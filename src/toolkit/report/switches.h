// Small switches of the process, for tests and for services that only some hosts have.
#pragma once

#include <cstdint>

// ---- Tests: Z_PERF is set, or the run mode is one of theirs

int32_t regression_testing();

// Keeps the settings of tests apart from the user's. Leaves `prefix` alone unless tests run.
void regtest_registry_prefix(const char** prefix);

// ---- The storage manager's services (named_functions.h), as they are at the first call. 0 without them

int64_t smgr_api_get_stored_version(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t smgr_api_dex_is_allowed(intptr_t a);
int64_t smgr_api_is_stored_in_dex(intptr_t a, intptr_t b);

// ---- Input mode: 0 when somebody can answer questions

int32_t get_input_mode();
void set_input_mode(int32_t mode);  // tells the listeners, when that is a change

// Any function with these arguments, the data being what it was registered with. The id, or -1.
using btkInputModeListener = int32_t(int32_t id, void* null, int32_t mode, void* data);
int32_t input_mode_listen(btkInputModeListener* listener, void* data);
int32_t input_mode_unlisten(btkInputModeListener* listener);  // each time that it listens. 0
int32_t input_mode_unlisten_id(int32_t id);                   // 0
int32_t input_mode_key();  // of these events (files/handles/notifications.h)

// ---- Others

enum btkThrottleEvent : int32_t { BTK_THROTTLE_RESET = 2, BTK_THROTTLE_COUNT = 3 };
int32_t event_throttle(int32_t event);  // 0 for the first 49 counted ones, else 1

int32_t util_flag();
int32_t set_util_flag(int32_t value);  // the one before

// Whether a program shows what is picked: ZEM_SHOW_PICKS_MODE at the first call, or run mode 1112 at any.
int32_t show_picks_mode();

// ---- Values that nothing else reads

uint32_t set_aux_value(uint32_t value);  // the one before
uint32_t aux_value();
uint32_t util_counter_next();  // from 1 on
uint32_t util_counter_get();
uint32_t util_value_set(uint32_t value);  // the new one
uint32_t util_value_get();
