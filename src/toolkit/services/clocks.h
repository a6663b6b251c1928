// Clocks, pauses, random numbers, and a report of how long the steps of a program's start take.
//
//   timing_init();                       ZEM_DISPLAY_TIMING prints the steps
//   loadFonts();
//   timing_report("Start", "fonts");     "Start:   0.120 seconds: fonts"
//
// One thread at a time uses the report.
#pragma once

#include "toolkit/core/time.h"

// ---- Calendar time, to the millisecond. 0

int32_t time_of_day(btkTimeVal* now);
int32_t time_of_day_get(btkTimeVal* now);
int32_t time_of_day_now(btkTimeVal* now);
int32_t time_elapsed_since(btkTimeVal* time);  // which becomes the time since then
double time_now_seconds();
void btk_time_store(int64_t* seconds);  // since 1970

// For callers of clocks that this system doesn't have.
int32_t time_stub_zero(int32_t unused);     // 0
int32_t time_unsupported_op(void* unused);  // 13

// ---- Time since the first call

int32_t time_msec_since_first();

struct btkClockReading {
  int32_t elapsed;  // whole seconds, in milliseconds
  int32_t clock;    // milliseconds
  int32_t unused[2];
};
int32_t btk_times(btkClockReading* reading);  // `elapsed`

// ---- The processor's time for this process. 0

int32_t process_kernel_time(btkTimeVal* time);
int32_t process_user_time(btkTimeVal* time);

// ---- Pauses

int32_t sleep_interval(btkTimeVal time);   // 0: not at all, for nothing and less
int32_t sleep_usec(int32_t microseconds);  // 1
void btk_sleep_seconds(uint32_t seconds);
uint32_t btk_sleep(uint32_t seconds);  // the same number
// 3 seconds at most; none in regression tests. 0, or -1 for less than nothing.
int32_t spg_delay(int32_t tenthsOfASecond);

// ---- Random numbers, for no secrets. Two bits of the 32 are always 0

uint32_t time_seed();
uint32_t random32();

// ---- Reports on standard output

int32_t time_report_elapsed(btkTimeVal time, const char* name);  // 0
int32_t time_report_fps(btkTimeVal time, const char* name);      // 0

void timing_init();
int32_t timing_report(const char* label, const char* message);
void timing_print_now(const char* label);
void timing_record(const char* text, double seconds);

// Sets the time that steps count from, or answers it and starts anew.
void timing_reference(int32_t isSet, int32_t* seconds, int32_t* microseconds);
void timing_elapsed(int32_t* seconds, int32_t* microseconds, int32_t* nowSeconds,
                    int32_t* nowMicroseconds);

// Of the first step whose text holds the message, and of all from one to another. 0 for none.
double zem_get_startup_timing(const char* message);
double zem_get_startup_timing_between(const char* first, const char* last);
