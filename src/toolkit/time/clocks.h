// Clocks, pauses, random numbers, and a report of how long the steps of a program's start take.
// Only programs outside the repository use this header.
//
//   timing_init();                       // prints the steps if ZEM_DISPLAY_TIMING is set
//   loadFonts();
//   timing_report("Start", "fonts");     // "Start:   0.120 seconds: fonts"
//
// Only one thread at a time may use the report.
#pragma once

#include <atomic>
#include <cstdint>

#include "toolkit/time/time.h"

// ---- Calendar time with milliseconds. The functions return 0

int32_t time_of_day(btkTimeVal* now);
int32_t time_of_day_get(btkTimeVal* now);
int32_t time_of_day_now(btkTimeVal* now);
// Replaces `time`, which must be an earlier result of time_of_day, by the time that has passed
// since then. Always returns 0.
int32_t time_elapsed_since(btkTimeVal* time);
double time_now_seconds();
void btk_time_store(int64_t* seconds);  // seconds since 1970

// This function and the next one do nothing useful. They exist because some callers expect clocks
// that this system doesn't have.
int32_t time_stub_zero(int32_t unused);     // always returns 0
int32_t time_unsupported_op(void* unused);  // always returns 13

// ---- The time in steps of 100 ns since 1601, in UTC

using btkClock = uint64_t (*)();
uint64_t btk_clock_system();
// Returns the current time in steps of 100 ns since 1601. This is the same as btk_clock_system,
// because this system has no better clock.
inline uint64_t btk_clock_precise() { return btk_clock_system(); }
extern std::atomic<btkClock> btk_clock_filetime;  // the clock that the toolkit uses

void btk_gettimeofday(btkTimeVal* now);  // time since 1970, works until 2038; does nothing for null

// ---- Time since the first call

int32_t time_msec_since_first();

struct btkClockReading {
  int32_t elapsed;  // in milliseconds, but rounded to whole seconds
  int32_t clock;    // in milliseconds
  int32_t unused[2];
};
int32_t btk_times(btkClockReading* reading);  // returns reading->elapsed

// ---- Processor time used by this process. The functions return 0

int32_t process_kernel_time(btkTimeVal* time);
int32_t process_user_time(btkTimeVal* time);

// ---- Pauses

// Pauses the calling thread and returns 1. If `time` is zero or negative, returns 0 without a
// pause.
int32_t sleep_interval(btkTimeVal time);
int32_t sleep_usec(int32_t microseconds);  // always returns 1
void btk_sleep_seconds(uint32_t seconds);
uint32_t btk_sleep(uint32_t seconds);  // returns `seconds`
// Pauses the calling thread, but never for more than 3 seconds, and not at all in regression tests.
// Returns 0, or -1 for a negative argument.
int32_t spg_delay(int32_t tenthsOfASecond);

// ---- Random numbers, not for secrets. Two of the 32 bits are always 0

uint32_t time_seed();
uint32_t random32();

// ---- Reports on standard output

int32_t time_report_elapsed(btkTimeVal time, const char* name);  // always returns 0
int32_t time_report_fps(btkTimeVal time, const char* name);      // always returns 0

void timing_init();
int32_t timing_report(const char* label, const char* message);
void timing_print_now(const char* label);
void timing_record(const char* text, double seconds);

// The functions here measure how long a step of the program takes, counted from a reference time.
// If `isSet` is true, `seconds` and `microseconds` become the new reference. Otherwise the old
// reference is stored there, and the current time becomes the new one.
void timing_reference(int32_t isSet, int32_t* seconds, int32_t* microseconds);
void timing_elapsed(int32_t* seconds, int32_t* microseconds, int32_t* nowSeconds,
                    int32_t* nowMicroseconds);

// While the program starts, it records how long each step takes, together with a text. Returns the
// seconds for the first step whose text contains `message`, or 0 if there is none.
// zem_get_startup_timing_between returns the sum of all steps from `first` to `last`.
double zem_get_startup_timing(const char* message);
double zem_get_startup_timing_between(const char* first, const char* last);
