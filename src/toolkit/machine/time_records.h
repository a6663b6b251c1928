// Portable time records: a calendar date and a clock time that say whether they are local or UTC. Files carry them.
//
// Local times know nothing of summer time, so where clocks are set back, an hour comes twice and may be read as either.
// Records on or before 1 January 1970 don't change when they are converted.
#pragma once

#include <cstdint>
#include <ctime>

enum ptimeKind : int32_t { PTIME_UTC = 0, PTIME_LOCAL = 1 };

struct ptime {
  int32_t second, minute, hour;
  int32_t day;
  int32_t month;  // 0 to 11
  int32_t year;   // since 1900
  int32_t tm_is_local;
};
static_assert(sizeof(ptime) == 28);

// ---- The calendar

int32_t is_leap_year(int32_t year);
int32_t day_of_year(int32_t year, int32_t month, int32_t day);  // from 0 on; months from 0 to 11

int64_t tm_utc_seconds(const std::tm* fields);  // 0 for years before 1970

// Seconds since 1970, 0 for null and -1 for what is no time. They set the record's flag of summer time.
int64_t mktime_utc_cached(std::tm* fields);
int64_t mktime_local_cached(std::tm* fields);

inline int64_t time_diff(int64_t a, int64_t b) { return a - b; }
inline int64_t time_add(int64_t a, int64_t b) { return a + b; }

// ---- Records

int32_t ptime_copy(const ptime* source, ptime* target);                // 1
void ptime_from_tm(const std::tm* fields, ptime* time, int32_t kind);  // zeros from null
// 0, or the seconds since 1970 when it may compute: then the weekday and the other fields are there, too.
int64_t ptime_to_tm(const ptime* time, std::tm* fields, int32_t justCopies);
int64_t ptime_fill_tm(std::tm* fields, int32_t kind);  // its seconds; the current time for null

int64_t ptime_to_seconds(const ptime* time);  // -1 for null
int64_t ptime_seconds_checked(
    const ptime* time);  // and for the year 1900, which means that there is none
int32_t ptime_diff_seconds(const ptime* a,
                           const ptime* b);  // a - b, as far as 32 bits reach; 0 with null

int32_t ptime_set_offset(int32_t seconds);  // what every "now" is ahead of the clock. 0
ptime* ptime_now_utc(
    ptime* time);  // without a record, into one that is the thread's until its next call
ptime* ptime_now_local(ptime* time);
void ptime_from_time_utc(ptime* time, int64_t seconds);

int32_t ptime_to_local(const ptime* source, ptime* target);  // 1, or 0 when it fails
int32_t ptime_to_utc(const ptime* source, ptime* target);
int32_t ptime_compare(const ptime* a, const ptime* b);  // below 0, 0 or above 0

// ---- Packed records

struct ptimePacked {
  int8_t second, minute, hour, day, month, isSummer;
  int16_t year;  // since 1900
  int16_t zone;  // minutes, or PTIME_NO_ZONE
};
static_assert(sizeof(ptimePacked) == 10);
inline constexpr int16_t PTIME_NO_ZONE = 9999;

int32_t tm_to_packed(const std::tm* fields, ptimePacked* packed);  // 1, or 0 with null
int32_t packed_to_tm(const ptimePacked* packed, std::tm* fields);
int32_t packed_time_now(ptimePacked* packed, int64_t* seconds);  // the time given, unless it is 0
int64_t packed_to_seconds(const ptimePacked* packed);

// "5-Jan-119 14:03:22" and "05-Jan-19 14:03:22": the year is that since 1900, and reading takes two digits of it.
int32_t packed_format(const ptimePacked* packed, char* text);  // 0; at most 40 bytes
int32_t packed_parse(const char* text, ptimePacked* packed);   // 1, or 0 for no date
