/*
 * Converts times between seconds since 1970, std::tm and two kinds of record, ptime and
 * ptimePacked. A change between local time and UTC goes through the seconds: ptime_to_seconds
 * fills a std::tm and lets mktime or timegm count, then ptime_from_tm builds the new record.
 * tm_utc_seconds and packed_to_seconds use the calendar arithmetic of secondsOf instead, which
 * needs no time zone. The functions for the current time share one offset.
 */
#include "toolkit/time/time_records.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstring>

#include "platform/plat/ascii.h"
#include "toolkit/report/messages.h"
#include "toolkit/time/date_text.h"

namespace {

// Days from 1 January of the year 1 to 1 January 1970 in the Gregorian calendar: 1969 * 365 + 492
// - 19 + 4.
constexpr int64_t kDaysUntil1970 = 719162;

// Shared by all threads, hence atomic. Only `now` reads it; conversions of given times ignore it.
std::atomic<int32_t> clockOffset = 0;

// Doesn't check ranges: too many hours or days simply carry over, while day_of_year limits the
// month. For 1 March 2000, newYear is 10957 and the day of the year is 60, so the result is 11017
// * 86400 = 951868800.
int64_t secondsOf(int32_t fullYear, int32_t month, int32_t day, int32_t hour, int32_t minute,
                  int32_t second) {
  const int64_t past = fullYear - 1;  // number of whole years since the year 1
  const int64_t newYear = past * 365 + past / 4 - past / 100 + past / 400 - kDaysUntil1970;
  const int64_t days = newYear + day_of_year(fullYear, month, day);
  return ((days * 24 + hour) * 60 + minute) * 60 + second;
}

bool isFirstDayOrBefore(const ptime& time) {  // whether the date is 1 January 1970 or earlier
  return time.year < 70 || (time.year == 70 && time.month == 0 && time.day == 1);
}

// Returns null and leaves `time` alone if the clock with its offset isn't past the start of 1970.
ptime* now(ptime* time, int32_t kind) {
  const int64_t seconds = time_now(nullptr) + clockOffset;
  if (seconds <= 0) return nullptr;
  ptime_from_tm(kind == PTIME_LOCAL ? time_to_localtime(&seconds) : time_to_gmtime(&seconds), time,
                kind);
  return time;
}

int32_t convert(const ptime* source, ptime* target, int32_t kind) {
  if (!source || !target) return 0;
  // So early a date keeps its clock time and only gets the new kind. A shift by the zone could
  // move it before 1970, where the seconds are negative and the check below fails.
  if (isFirstDayOrBefore(*source) || source->tm_is_local == kind) {
    *target = *source;
    target->tm_is_local = kind;
    return 1;
  }
  const int64_t seconds = ptime_to_seconds(source);
  if (seconds < 0) return 0;
  ptime_from_tm(kind == PTIME_LOCAL ? time_to_localtime(&seconds) : time_to_gmtime(&seconds),
                target, kind);
  return 1;
}

}  // namespace

// ---- The calendar

int32_t is_leap_year(int32_t year) { return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0; }

int32_t day_of_year(int32_t year, int32_t month, int32_t day) {
  static constexpr int32_t kBefore[] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365};
  // Month 12 gives the start of the next year; values outside the table are limited to its ends.
  month = std::clamp(month, 0, 12);
  // The leap day counts only from March on: 1 March 2000 gives 59 + 1 + 1 - 1 = 60.
  return kBefore[month] + (month > 1 ? is_leap_year(year) : 0) + day - 1;
}

int64_t tm_utc_seconds(const std::tm* fields) {
  if (fields->tm_year < 70) return 0;
  return secondsOf(fields->tm_year + 1900, fields->tm_mon, fields->tm_mday, fields->tm_hour,
                   fields->tm_min, fields->tm_sec);
}

int64_t mktime_utc_cached(std::tm* fields) {
  if (!fields) return 0;
  // timegm normalises the fields it gets, so it works on a copy and the caller's date stays as it
  // was.
  std::tm copy = *fields;
  fields->tm_isdst = 0;
  return timegm(&copy);
}

int64_t mktime_local_cached(std::tm* fields) {
  if (!fields) return 0;
  // tm_isdst goes in with the copy, so it can choose between the two readings of a repeated hour.
  std::tm copy = *fields;
  const int64_t seconds = mktime(&copy);
  fields->tm_isdst = copy.tm_isdst;
  return seconds;
}

// ---- Records

int32_t ptime_copy(const ptime* source, ptime* target) {
  *target = *source;
  return 1;
}

// The zeros for null include the year, so ptime_seconds_checked returns -1 for such a record.
void ptime_from_tm(const std::tm* fields, ptime* time, int32_t kind) {
  *time = fields ? ptime{fields->tm_sec,
                         fields->tm_min,
                         fields->tm_hour,
                         fields->tm_mday,
                         fields->tm_mon,
                         fields->tm_year,
                         kind}
                 : ptime{0, 0, 0, 0, 0, 0, kind};
}

int64_t ptime_to_tm(const ptime* time, std::tm* fields, int32_t justCopies) {
  *fields = {};
  fields->tm_sec = time->second;
  fields->tm_min = time->minute;
  fields->tm_hour = time->hour;
  fields->tm_mday = time->day;
  fields->tm_mon = time->month;
  fields->tm_year = time->year;
  // A negative value lets mktime find out whether summer time applies, as the record doesn't say.
  fields->tm_isdst = -1;
  return justCopies ? 0 : ptime_fill_tm(fields, time->tm_is_local);
}

// Only the computed members go back to `fields`. A date such as 31 April stays as given, though
// the weekday and the seconds are those of 1 May.
int64_t ptime_fill_tm(std::tm* fields, int32_t kind) {
  if (!fields) return std::max<int64_t>(time_now(nullptr), 0);
  std::tm filled = *fields;
  const int64_t seconds = kind == PTIME_LOCAL ? mktime(&filled) : timegm(&filled);
  fields->tm_wday = filled.tm_wday;
  fields->tm_yday = filled.tm_yday;
  fields->tm_isdst = filled.tm_isdst;
  return seconds;
}

int64_t ptime_to_seconds(const ptime* time) {
  if (!time) return -1;
  std::tm fields;
  return ptime_to_tm(time, &fields, 0);
}

int64_t ptime_seconds_checked(const ptime* time) {
  return time && time->year != 0 ? ptime_to_seconds(time) : -1;
}

// Each record is converted by its own kind, so a local and a UTC one may be mixed.
int32_t ptime_diff_seconds(const ptime* a, const ptime* b) {
  if (!a || !b) return 0;
  const int64_t difference = ptime_to_seconds(a) - ptime_to_seconds(b);
  return static_cast<int32_t>(std::clamp<int64_t>(difference, INT32_MIN, INT32_MAX));
}

int32_t ptime_set_offset(int32_t seconds) {
  clockOffset = seconds;
  return 0;
}

// Has its own record per thread, separate from that of ptime_now_local, so both results can be
// used side by side.
ptime* ptime_now_utc(ptime* time) {
  static thread_local ptime own;
  return now(time ? time : &own, PTIME_UTC);
}

ptime* ptime_now_local(ptime* time) {
  static thread_local ptime own;
  return now(time ? time : &own, PTIME_LOCAL);
}

void ptime_from_time_utc(ptime* time, int64_t seconds) {
  ptime_from_tm(time_to_gmtime(&seconds), time, PTIME_UTC);
}

int32_t ptime_to_local(const ptime* source, ptime* target) {
  return convert(source, target, PTIME_LOCAL);
}

int32_t ptime_to_utc(const ptime* source, ptime* target) {
  return convert(source, target, PTIME_UTC);
}

int32_t ptime_compare(const ptime* a, const ptime* b) {
  if (!a || !b) {
    msg_fatal("ptime_compare", "bad parameters");
    return 0;
  }
  ptime first = *a, second = *b;
  // Records of the same kind are compared as they are. For mixed kinds both go through
  // ptime_to_utc, which merely copies the one that is already in UTC.
  if (a->tm_is_local != b->tm_is_local && !(ptime_to_utc(a, &first) && ptime_to_utc(b, &second))) {
    msg_fatal("ptime_compare", "tm_is_local should be the same for time1 and time2");
    return 0;
  }
  // The largest unit comes first, so the first difference decides: the years 200 and 99 give 101,
  // whatever the months are.
  for (const auto field :
       {&ptime::year, &ptime::month, &ptime::day, &ptime::hour, &ptime::minute, &ptime::second}) {
    if (first.*field != second.*field) return first.*field - second.*field;
  }
  return 0;
}

// ---- Packed records

int32_t tm_to_packed(const std::tm* fields, ptimePacked* packed) {
  if (!fields || !packed) return 0;
  *packed = {static_cast<int8_t>(fields->tm_sec),   static_cast<int8_t>(fields->tm_min),
             static_cast<int8_t>(fields->tm_hour),  static_cast<int8_t>(fields->tm_mday),
             static_cast<int8_t>(fields->tm_mon),   static_cast<int8_t>(fields->tm_isdst),
             static_cast<int16_t>(fields->tm_year), PTIME_NO_ZONE};
  return 1;
}

int32_t packed_to_tm(const ptimePacked* packed, std::tm* fields) {
  if (!packed || !fields) return 0;
  *fields = {};
  fields->tm_sec = packed->second;
  fields->tm_min = packed->minute;
  fields->tm_hour = packed->hour;
  fields->tm_mday = packed->day;
  fields->tm_mon = packed->month;
  fields->tm_year = packed->year;
  // Unlike a ptime, the packed record keeps this, so mktime can tell the two passes of a repeated
  // hour apart.
  fields->tm_isdst = packed->isSummer;
  fields->tm_wday = fields->tm_yday = -1;
  return 1;
}

int32_t packed_time_now(ptimePacked* packed, int64_t* seconds) {
  // A null pointer and a stored 0 both mean the current time.
  const int64_t used = seconds && *seconds ? *seconds : time_now(nullptr);
  if (used == 0 || !tm_to_packed(time_to_localtime(&used), packed)) return 0;
  if (seconds) *seconds = used;
  return 1;
}

// Reads the fields as UTC and ignores isSummer. `zone` holds the minutes to add, so -60 lowers the
// result by 3600. Unlike tm_utc_seconds, this also counts times before 1970, as negative numbers.
int64_t packed_to_seconds(const ptimePacked* packed) {
  const int64_t seconds = secondsOf(packed->year + 1900, packed->month, packed->day, packed->hour,
                                    packed->minute, packed->second);
  return packed->zone == PTIME_NO_ZONE ? seconds : seconds + packed->zone * 60;
}

int32_t packed_format(const ptimePacked* packed, char* text) {
  char month[4];
  snprintf(month, sizeof(month), "%s", month_abbrev_upper(packed->month + 1));
  for (char* letter = month + 1; *letter; letter++) *letter = plat::ToLower(*letter);
  // %2.2d asks for at least two digits, not at most two: 5 becomes 05, but 119 stays 119.
  sprintf(text, "%d-%3.3s-%2.2d %02d:%02d:%02d", packed->day, month, packed->year, packed->hour,
          packed->minute, packed->second);
  return 0;
}

int32_t packed_parse(const char* text, ptimePacked* packed) {
  int day, year, hour, minute, second;
  char name[4];
  // The widths reject a year of three digits. In "5-Jan-119 14:03:22" the year takes 11 and the
  // hour takes 9, then a blank stands where a colon must follow, so sscanf returns 4.
  if (!text ||
      sscanf(text, "%2d-%3s-%2d %2d:%2d:%2d", &day, name, &year, &hour, &minute, &second) != 6) {
    return 0;
  }
  const int32_t month = month_number(name);
  // month_number looks only at a few letters, so check that the whole name is right.
  if (strcmp(name, month_abbrev_upper(month)) != 0) return 0;
  *packed = {static_cast<int8_t>(second),    static_cast<int8_t>(minute),
             static_cast<int8_t>(hour),      static_cast<int8_t>(day),
             static_cast<int8_t>(month - 1), -1,
             static_cast<int16_t>(year),     PTIME_NO_ZONE};
  return 1;
}
