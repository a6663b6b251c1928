// Time records with a calendar date and a clock time, which also say whether they are in local time
// or UTC. They are stored in files.
//
// They have no information about summer time. One hour in autumn occurs twice; either of the two
// may be meant. Conversions don't change records up to and including 1 January 1970.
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
int32_t day_of_year(int32_t year, int32_t month, int32_t day);  // counts from 0; `month` is 0 to 11

int64_t tm_utc_seconds(const std::tm* fields);  // 0 for years before 1970

// Returns the seconds since 1970 for a date and time in UTC; mktime_local_cached does that for
// local time. Both return 0 for null and -1 for an invalid time, and set fields->tm_isdst.
int64_t mktime_utc_cached(std::tm* fields);
int64_t mktime_local_cached(std::tm* fields);

inline int64_t time_diff(int64_t a, int64_t b) { return a - b; }
inline int64_t time_add(int64_t a, int64_t b) { return a + b; }

// ---- Records

int32_t ptime_copy(const ptime* source, ptime* target);  // always returns 1
// Copies a date and time to a ptime. `kind`, a ptimeKind, says whether it is UTC or local time. If
// `fields` is null, the date and the time become zeros.
void ptime_from_tm(const std::tm* fields, ptime* time, int32_t kind);
// Copies a date and time to `fields`. With `justCopies`, that is all, and the result is 0.
// Otherwise also computes the weekday and the other fields, and returns the seconds since 1970.
int64_t ptime_to_tm(const ptime* time, std::tm* fields, int32_t justCopies);
// Returns the seconds since 1970 for a date and time, and computes the weekday and the other
// fields. `kind`, a ptimeKind, says whether it is UTC or local time. If `fields` is null, returns
// the current time.
int64_t ptime_fill_tm(std::tm* fields, int32_t kind);

int64_t ptime_to_seconds(const ptime* time);  // -1 for null
// Returns the seconds since 1970 for a date and time. Returns -1 for null, and also for the year
// 1900, which means that the record holds no time; ptime_to_seconds doesn't check that.
int64_t ptime_seconds_checked(const ptime* time);
// Returns the difference a - b in seconds, limited to 32 bits. Returns 0 if one of them is null.
int32_t ptime_diff_seconds(const ptime* a, const ptime* b);

// Sets a number of seconds that ptime_now_utc and ptime_now_local add to the current time. Always
// returns 0.
int32_t ptime_set_offset(int32_t seconds);
// Writes the current time to `time` and returns that. If `time` is null, returns a record that is
// valid until the thread's next call.
ptime* ptime_now_utc(ptime* time);
ptime* ptime_now_local(ptime* time);
void ptime_from_time_utc(ptime* time, int64_t seconds);

int32_t ptime_to_local(const ptime* source, ptime* target);  // Returns 1 on success, else 0.
int32_t ptime_to_utc(const ptime* source, ptime* target);
int32_t ptime_compare(const ptime* a, const ptime* b);  // negative, 0 or positive

// ---- Packed time records

struct ptimePacked {
  int8_t second, minute, hour, day, month, isSummer;
  int16_t year;  // since 1900
  int16_t zone;  // in minutes, or PTIME_NO_ZONE
};
static_assert(sizeof(ptimePacked) == 10);
inline constexpr int16_t PTIME_NO_ZONE = 9999;

// Copies a date and time to a ptimePacked, which needs less memory than a ptime; packed_to_tm does
// the reverse. Both return 1, or 0 if a pointer is null.
int32_t tm_to_packed(const std::tm* fields, ptimePacked* packed);
int32_t packed_to_tm(const ptimePacked* packed, std::tm* fields);
// Stores the time `*seconds`, counted from 1970, in a ptimePacked, which needs little memory. If
// `*seconds` is 0, it becomes the current time first. Returns 1, or 0 on failure.
int32_t packed_time_now(ptimePacked* packed, int64_t* seconds);
int64_t packed_to_seconds(const ptimePacked* packed);

// Writes a time such as "5-Jan-119 14:03:22", where the year counts from 1900. packed_parse can't
// read this form. Always returns 0.
int32_t packed_format(const ptimePacked* packed, char* text);
// Reads a time such as "05-Jan-19 14:03:22", with a year of two digits. Returns 1, or 0 if the text
// has another form.
int32_t packed_parse(const char* text, ptimePacked* packed);
