// Starting and stopping the operating-system layer, and a clock that can be replaced. The layer's
// services start it themselves.
#pragma once

#include <atomic>
#include <cstdint>

#include "toolkit/core/time.h"

// Starts the layer and returns a status (core/status.h). For each start there has to be a stop; the
// last stop ends the layer. If another thread is already starting it, waits for that.
int32_t btk_oslayer_start();
void btk_oslayer_stop();
int32_t btk_oslayer_start_atexit();  // the stop is called when the module ends
inline void* btk_oslayer_start_passthrough(void* argument) {  // returns `argument`
  btk_oslayer_start();
  return argument;
}

// Start and stop the layer without counting, and without changing the stored status.
int32_t btk_oslayer_start_unconditional();
void btk_oslayer_stop_unconditional();

// ---- The time in steps of 100 ns since 1601, in UTC

using btkClock = uint64_t (*)();
uint64_t btk_clock_system();
// Same as btk_clock_system, because this system has no better clock.
inline uint64_t btk_clock_precise() { return btk_clock_system(); }
extern std::atomic<btkClock> btk_clock_filetime;  // the clock that the toolkit uses

void btk_gettimeofday(btkTimeVal* now);  // time since 1970, works until 2038; does nothing for null
