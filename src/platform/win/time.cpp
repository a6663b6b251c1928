/*
 * Converts between the system clock, file times (100 ns steps counted from 1601) and calendar
 * fields, and lets a thread wait. The conversions meet in Ticks, a signed count since 1970:
 * YEAR_1970 is subtracted from a file time on the way in, and fileTimeOf adds it on the way out. A
 * conversion that refuses its input returns through Fail before it writes *result.
 */
#include "platform/win/time.h"

#include <time.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>

#include "platform/plat/time.h"
#include "platform/win/error.h"
#include "platform/win/shared.h"

namespace win {
namespace {

using namespace std::chrono;

using Ticks = duration<int64_t, std::ratio<1, 10000000>>;  // 100 ns, since 1970

constexpr int kFirstYear = 1601;
constexpr int kLastYear = 30827;  // the last year that file times cover completely

Ticks now() {
  timespec time;
  clock_gettime(CLOCK_REALTIME, &time);
  return seconds(time.tv_sec) + Ticks(time.tv_nsec / 100);
}

FileTime fileTimeOf(Ticks time) {
  return FileTimeOf(static_cast<uint64_t>(time.count()) + YEAR_1970);
}

}  // namespace

void GetSystemTime(SystemTime* result) {
  const FileTime time = fileTimeOf(now());
  FileTimeToSystemTime(&time, result);
}

void GetSystemTimeAsFileTime(FileTime* result) { *result = fileTimeOf(now()); }

bool FileTimeToSystemTime(const FileTime* time, SystemTime* result) {
  const uint64_t ticks = TicksOf(*time);
  if (ticks > INT64_MAX) return Fail(ERROR_BAD_ARGUMENT);
  // For times before 1970 the unsigned difference wraps and the cast makes it negative: 0 becomes
  // -YEAR_1970, the start of 1601.
  const Ticks since1970(static_cast<int64_t>(ticks - YEAR_1970));
  // Rounding down, not towards zero, keeps the time of day positive before 1970: one tick before
  // 1970 gives 31 December 1969, 23:59:59.999.
  const sys_days day(floor<days>(since1970));
  const year_month_day date(day);
  const hh_mm_ss clock(floor<milliseconds>(since1970 - day.time_since_epoch()));
  *result = {static_cast<uint16_t>(static_cast<int>(date.year())),
             static_cast<uint16_t>(static_cast<unsigned>(date.month())),
             static_cast<uint16_t>(weekday(day).c_encoding()),
             static_cast<uint16_t>(static_cast<unsigned>(date.day())),
             static_cast<uint16_t>(clock.hours().count()),
             static_cast<uint16_t>(clock.minutes().count()),
             static_cast<uint16_t>(clock.seconds().count()),
             static_cast<uint16_t>(clock.subseconds().count())};
  return true;
}

bool SystemTimeToFileTime(const SystemTime* time, FileTime* result) {
  const year_month_day date(year(time->year), month(time->month), day(time->day));
  // date.ok() knows the lengths of months and the leap years. The weekday isn't looked at.
  if (time->year < kFirstYear || time->year > kLastYear || !date.ok() || time->hour > 23 ||
      time->minute > 59 || time->second > 59 || time->millisecond > 999) {
    return Fail(ERROR_BAD_ARGUMENT);
  }
  const Ticks ticks = Ticks(sys_days(date).time_since_epoch()) + hours(time->hour) +
                      minutes(time->minute) + seconds(time->second) +
                      milliseconds(time->millisecond);
  *result = fileTimeOf(ticks);
  return true;
}

bool FileTimeToLocalFileTime(const FileTime* time, FileTime* result) {
  const uint64_t ticks = TicksOf(*time);
  const Ticks since1970(static_cast<int64_t>(ticks - YEAR_1970));
  const time_t utc = floor<seconds>(since1970).count();
  tm local;
  // tm_gmtoff is the offset at the given moment, so summer time is included when it applied then.
  if (ticks > INT64_MAX || !localtime_r(&utc, &local)) return Fail(ERROR_BAD_ARGUMENT);
  *result = fileTimeOf(since1970 + seconds(local.tm_gmtoff));
  return true;
}

uint64_t GetTickCount64() { return static_cast<uint64_t>(plat::TickMs()); }

void Sleep(uint32_t milliseconds) {
  const Endable endable;
  if (milliseconds == FOREVER) {
    while (true) pause();
  }
  // Splits the time because tv_nsec must stay below a second: 2500 ms becomes 2 s and 500000000
  // ns. After a signal, `left` holds the rest, so the loop doesn't start the wait anew.
  timespec left = {milliseconds / 1000, milliseconds % 1000 * 1000000};
  while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR) continue;
}

}  // namespace win
