/*
 * Reads clocks, pauses the thread, makes random numbers and measures how long the steps of a
 * program take. For the measurements, timing_init stores a reference time, and each timing_report
 * takes the time since then, records it in `steps` and moves the reference forward. The
 * zem_get_startup_timing functions later search these records by their text. Steps are recorded
 * whether or not they are displayed, which depends on an environment variable that timing_init
 * reads.
 */
#include "toolkit/time/clocks.h"

#include <sys/resource.h>

#include <algorithm>
#include <mutex>
#include <random>
#include <string>
#include <vector>

#include "platform/plat/lasting.h"
#include "platform/win/time.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr int32_t kQuickDelays = 73;  // a run mode

struct Step {
  std::string text;
  double seconds;
};

struct {
  btkTimeVal reference;
  bool isDisplayed = false;
} timing;
plat::Lasting<std::vector<Step>> steps;

double secondsOf(const btkTimeVal& time) { return time.seconds + time.microseconds * 1e-6; }

btkTimeVal timeOf(const timeval& time) {
  return {static_cast<int32_t>(time.tv_sec), static_cast<int32_t>(time.tv_usec)};
}

rusage usage() {
  rusage used = {};
  getrusage(RUSAGE_SELF, &used);
  return used;
}

}  // namespace

// ---- Calendar time

int32_t time_of_day(btkTimeVal* now) {
  *now = btkTimeVal::Now();
  return 0;
}
int32_t time_of_day_get(btkTimeVal* now) { return time_of_day(now); }
int32_t time_of_day_now(btkTimeVal* now) { return time_of_day(now); }

// `time` is both input and output: it holds an earlier time and receives the time that has passed
// since.
int32_t time_elapsed_since(btkTimeVal* time) {
  *time = btkTimeVal::Now() - *time;
  return 0;
}

double time_now_seconds() { return secondsOf(btkTimeVal::Now()); }
void btk_time_store(int64_t* seconds) { btk_time(seconds); }

int32_t time_stub_zero(int32_t) { return 0; }
int32_t time_unsupported_op(void*) {
  constexpr int32_t kUnsupported = 13;
  return kUnsupported;
}

// ---- The time in steps of 100 ns

uint64_t btk_clock_system() {
  win::FileTime now;
  btk_GetSystemTimeAsFileTime(&now);
  return win::TicksOf(now);
}

// Holds the function that btk_gettimeofday calls, loaded anew each time, so storing another one
// changes the clock from the next call on.
constinit std::atomic<btkClock> btk_clock_filetime{btk_clock_system};

void btk_gettimeofday(btkTimeVal* now) {
  if (!now) return;
  // Ten ticks of 100 ns make a microsecond. 15,000,000 ticks after the start of 1970 are 1,500,000
  // microseconds, stored as 1 second and 500,000 microseconds.
  const uint64_t microseconds = (btk_clock_filetime.load()() - win::YEAR_1970) / 10;
  now->seconds = static_cast<int32_t>(microseconds / 1000000);
  now->microseconds = static_cast<int32_t>(microseconds % 1000000);
}

// ---- Time since the first call

int32_t time_msec_since_first() {
  // Set during the first call, which therefore returns about 0.
  static const btkTimeVal first = btkTimeVal::Now();
  return (btkTimeVal::Now() - first).ToMilliseconds();
}

int32_t btk_times(btkClockReading* reading) {
  static const int64_t first = btk_time(nullptr);
  static const uint64_t start = win::GetTickCount64();
  // Comes from the calendar clock in whole seconds, so the returned value moves in steps of 1000.
  // The second field uses the tick counter and is finer.
  const int64_t elapsed = (btk_time(nullptr) - first) * 1000;
  *reading = {
      static_cast<int32_t>(elapsed), static_cast<int32_t>(win::GetTickCount64() - start), {}};
  return reading->elapsed;
}

// ---- Processor time

int32_t process_kernel_time(btkTimeVal* time) {
  *time = timeOf(usage().ru_stime);
  return 0;
}
int32_t process_user_time(btkTimeVal* time) {
  *time = timeOf(usage().ru_utime);
  return 0;
}

// ---- Pauses

int32_t sleep_interval(btkTimeVal time) {
  if (time.seconds < 0 || time.microseconds < 0 || time == 0) return 0;
  // The limit of 1,000,000 seconds keeps the product within the 32 bits that Sleep gets. A
  // positive time below a millisecond is raised to 1: 300 microseconds would otherwise become 0.
  const int64_t milliseconds =
      std::min(time.seconds, 1000000) * int64_t{1000} + time.microseconds / 1000;
  win::Sleep(static_cast<uint32_t>(std::max<int64_t>(milliseconds, 1)));
  return 1;
}

int32_t sleep_usec(int32_t microseconds) {
  // Fractions of a millisecond are dropped: 1999 pauses for 1 ms, and 999 calls Sleep with 0.
  if (microseconds > 0) win::Sleep(microseconds / 1000);
  return 1;
}

void btk_sleep_seconds(uint32_t seconds) { win::Sleep(seconds * 1000); }

uint32_t btk_sleep(uint32_t seconds) {
  btk_sleep_seconds(seconds);
  return seconds;
}

int32_t spg_delay(int32_t tenths) {
  if (tenths < 0) return -1;
  // Longer delays are cut to 30 tenths, which is 3 seconds, or 300 ms in the mode kQuickDelays. In
  // regression mode there is no pause, but the checks and the result are the same.
  if (tenths > 30) {
    tenths = 30;
    if (!run_mode_is_normal()) {
      stdout_printf("spg_delay: More than a 3 second delay requested.\n");
    }
  }
  if (!run_mode_is_regression()) win::Sleep(tenths * (get_run_mode() == kQuickDelays ? 10 : 100));
  return 0;
}

// ---- Random numbers

uint32_t time_seed() {
  const btkTimeVal now = btkTimeVal::Now();
  // The largest sum is 99999 * 4096 + 99999 = 409,695,903, so it can't overflow.
  return (static_cast<uint32_t>(now.seconds % 100000) << 12) + now.microseconds % 100000;
}

uint32_t random32() {
  static constinit std::mutex lock;
  // Covers the seeding and both draws, so that threads neither share a draw nor mix their halves.
  const std::lock_guard guard(lock);
  // This generator is separate from rand(), because the CAD program in this process may use that.
  static std::minstd_rand generator(time_seed());
  // Drops the low 8 bits and keeps 15. The two draws land in bits 16 to 30 and 0 to 14, so results
  // don't exceed 0x7FFF7FFF.
  const auto next = [] { return static_cast<uint32_t>(generator()) >> 8 & 0x7FFF; };
  const uint32_t high = next();
  return high << 16 | next();
}

// ---- Reports

int32_t time_report_elapsed(btkTimeVal time, const char* name) {
  stdout_printf("elapsed time for %s was %d seconds, %d microseconds\n", name, time.seconds,
                time.microseconds);
  return 0;
}

int32_t time_report_fps(btkTimeVal time, const char* name) {
  // `time` is the duration of one frame: 40,000 microseconds print as 25.000.
  stdout_printf("frames per second for %s was %.3f\n", name, 1 / secondsOf(time));
  return 0;
}

void timing_init() {
  // Set before the early return, since timing_report needs a reference even when nothing is
  // displayed.
  timing.reference = btkTimeVal::Now();
  if (!btk_getenv("ZEM_DISPLAY_TIMING")) return;
  timing.isDisplayed = true;
  timing_print_now("\nRunning Application");
}

int32_t timing_report(const char* label, const char* message) {
  const btkTimeVal now = btkTimeVal::Now();
  const btkTimeVal elapsed = now - timing.reference;
  // Cuts to whole milliseconds for both the display and the record: 1 second and 234,567
  // microseconds become 1.234.
  const int32_t milliseconds = elapsed.microseconds / 1000;
  if (timing.isDisplayed) {
    stdout_printf("%27s: %3d.%03d seconds: %s\n", label, elapsed.seconds, milliseconds, message);
  }
  timing_record((std::string(label) + ":" + message + "\n").c_str(),
                elapsed.seconds + milliseconds / 1000.0);
  // Uses the time taken at the start, so the time spent on printing and recording counts towards
  // the next step. The return value is the microsecond part of that clock time, not of the elapsed
  // time.
  timing.reference = now;
  return now.microseconds;
}

void timing_print_now(const char* label) {
  if (!timing.isDisplayed) return;
  const btkTimeVal now = btkTimeVal::Now();
  stdout_printf("%s, time is %d.%02d seconds.\n", label, now.seconds, now.microseconds / 10000);
}

void timing_record(const char* text, double seconds) { steps->push_back({text, seconds}); }

// With `isSet`, the pointers are inputs. Otherwise they receive the old reference, and a new
// measurement starts now; timing_elapsed reads without restarting.
void timing_reference(int32_t isSet, int32_t* seconds, int32_t* microseconds) {
  if (isSet) {
    timing.reference = {*seconds, *microseconds};
    return;
  }
  *seconds = timing.reference.seconds;
  *microseconds = timing.reference.microseconds;
  timing.reference = btkTimeVal::Now();
}

void timing_elapsed(int32_t* seconds, int32_t* microseconds, int32_t* nowSeconds,
                    int32_t* nowMicroseconds) {
  const btkTimeVal now = btkTimeVal::Now();
  const btkTimeVal elapsed = now - timing.reference;
  *seconds = elapsed.seconds;
  *microseconds = elapsed.microseconds;
  *nowSeconds = now.seconds;
  *nowMicroseconds = now.microseconds;
}

double zem_get_startup_timing(const char* message) {
  for (const Step& step : *steps) {
    // Any part of "label:message" may match, and the earliest matching step wins, so `message`
    // should be specific.
    if (step.text.find(message) != step.text.npos) return step.seconds;
  }
  dbg_err_crash("zem_get_startup_timing", "Message not found");
  return 0;
}

double zem_get_startup_timing_between(const char* first, const char* last) {
  double sum = 0;
  bool isCounting = false;
  for (const Step& step : *steps) {
    // Adds up the steps from the first match to the last, both included: with steps A, B and C of
    // 1, 2 and 4 seconds, A to C gives 7. A step that contains both texts counts as a beginning
    // and doesn't end the sum. If no end is found, the sum runs through the final step.
    const bool isFirst = step.text.find(first) != step.text.npos;
    if (!isFirst && step.text.find(last) != step.text.npos) return sum + step.seconds;
    isCounting |= isFirst;
    if (isCounting) sum += step.seconds;
  }
  return sum;
}
