// Dates as text, in fixed forms or by a template such as "%dd-%Mmm-%yy" (05-Jan-19), which users
// can choose.
//
// A template is divided at each '%'. Each piece begins with one of the codes below, which is
// replaced by its value; the rest of the piece is copied. A piece that doesn't begin with a code is
// left out completely.
//
//   yyyy yy                 2019  19
//   MMM Mmm Month MONTH     JAN  Jan  January  JANUARY
//   mm m " m"   dd d " d"   01  1  " 1"
//   hh Hh PM   mi ss        14  02  PM   03  22       only if a time is given
//
// Only the first four pieces are used, or eight if a time is given, and only 80 characters. The
// stored templates belong to the whole process, so set them before other threads read them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>

// ---- The system's clock and calendar
//
// Texts and fields that the functions below return are valid until the calling thread's next call.

int64_t time_now(int64_t* seconds);
// Returns local time as a text such as "Sat Jan  5 14:03:22 2019\n". Returns null for a time that
// can't be written in this way.
const char* time_to_ctime(const int64_t* seconds);
std::tm* time_to_gmtime(const int64_t* seconds);
std::tm* time_to_localtime(const int64_t* seconds);
int64_t tm_to_time(std::tm* fields);

// ---- Months, numbered from 1 to 12

const char* month_name_upper(int32_t month);    // "JANUARY"; "???" for an invalid number
const char* month_abbrev_upper(int32_t month);  // "JAN"
// Returns the number of the month with whose name the text begins, from 1 to 12, or 0 if there is
// none. Looks only at a few letters, so other words may give a month, too. Changes the text to
// upper case.
int32_t month_number(char* text);

// ---- The current time

char16_t* date_string_now(char16_t* text);  // " 5-Jan-19 14:03:22"
char* ctime_now_padded(char* text);         // "Sat Jan 05 14:03:22 2019\n"; needs 27 bytes
char16_t* date_stamp_now(char16_t* text);   // "20190105.140322"
int32_t date_today(int32_t* year, int32_t* month, int32_t* day);  // always returns 0

// ---- Templates

// Stores the template by which dates are formatted, such as "%dd-%Mmm-%yy"; datetime_template_set
// stores the one for dates with a time. An empty text means the default template. The result is
// always 0.
int32_t date_template_set(int32_t unused, const char16_t* format, int32_t alsoUnused);
int32_t datetime_template_set(int32_t unused, const char16_t* format, int32_t alsoUnused);
int32_t date_template_get(char16_t* format);  // `format` needs room for 81 characters
int32_t datetime_template_get(char16_t* format);
const char16_t* date_template_text();  // valid until the thread's next call
const char16_t* datetime_template_text();

// Formats a date by a template such as "%dd-%Mmm-%yy" and returns 1. A text that doesn't fit into
// `room` units is cut. Returns 0 if there is no template or no room. The time is only used if
// `hasTime` is set.
int32_t date_template_format(const char16_t* format, int32_t year, int32_t month, int32_t day,
                             int32_t hasTime, int32_t hour, int32_t minute, int32_t second,
                             char16_t* text, int32_t room);
int32_t date_template_format_date(const char16_t* format, int32_t year, int32_t month, int32_t day,
                                  char16_t* text, int32_t room);
