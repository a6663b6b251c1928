// The layer over the operating system: its start, which its services see to themselves, and a clock that can be
// replaced.
#pragma once

#include <atomic>
#include <cstdint>

#include "toolkit/core/time.h"

// A status (core/status.h). Each start needs a stop; the last one ends the layer. Other threads wait for a start that
// is under way.
int32_t btk_oslayer_start();
void btk_oslayer_stop();
int32_t btk_oslayer_start_atexit();                           // with the stop when the module ends
inline void* btk_oslayer_start_passthrough(void* argument) {  // which it answers
  btk_oslayer_start();
  return argument;
}

// What the first start and the last stop do, without counting. The status stays.
int32_t btk_oslayer_start_unconditional();
void btk_oslayer_stop_unconditional();

// ---- The time in steps of 100 ns since 1601, UTC

using btkClock = uint64_t (*)();
uint64_t btk_clock_system();
// There is no better one.
inline uint64_t btk_clock_precise() { return btk_clock_system(); }
extern std::atomic<btkClock> btk_clock_filetime;  // what the toolkit asks

void btk_gettimeofday(btkTimeVal* now);  // since 1970, until 2038; nothing for null
