// Dates as text: fixed forms, and templates such as "%dd-%Mmm-%yy" (05-Jan-19), which users may choose.
//
// A template is cut at each '%'. A piece begins with a code, whose value stands in its place, and goes on with plain
// text; a piece without a code vanishes, its text included:
//
//   yyyy yy                 2019  19
//   MMM Mmm Month MONTH     JAN  Jan  January  JANUARY
//   mm m " m"   dd d " d"   01  1  " 1"
//   hh Hh PM   mi ss        14  02  PM   03  22       with a time only
//
// Four pieces count, eight with a time, and 80 characters. The stored templates belong to the process: set them before
// other threads read them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>

// ---- The clock and the calendar of the system. The texts and fields are the calling thread's until its next call

int64_t time_now(int64_t* seconds);
const char* time_to_ctime(
    const int64_t* seconds);  // "Sat Jan  5 14:03:22 2019\n"; null when there is none
std::tm* time_to_gmtime(const int64_t* seconds);
std::tm* time_to_localtime(const int64_t* seconds);
int64_t tm_to_time(std::tm* fields);

// ---- Months, from 1 to 12

const char* month_name_upper(int32_t month);    // "JANUARY", "???" for other numbers
const char* month_abbrev_upper(int32_t month);  // "JAN"
int32_t month_number(char* text);  // makes it upper case and goes by single letters; 0 for none

// ---- The current time

char16_t* date_string_now(char16_t* text);  // " 5-Jan-19 14:03:22"
char* ctime_now_padded(char* text);         // "Sat Jan 05 14:03:22 2019\n", in 27 bytes
char16_t* date_stamp_now(char16_t* text);   // "20190105.140322"
int32_t date_today(int32_t* year, int32_t* month, int32_t* day);  // 0

// ---- Templates

// 0. An empty one stands for the default.
int32_t date_template_set(int32_t unused, const char16_t* format, int32_t alsoUnused);
int32_t datetime_template_set(int32_t unused, const char16_t* format, int32_t alsoUnused);
int32_t date_template_get(char16_t* format);  // 81 units
int32_t datetime_template_get(char16_t* format);
const char16_t* date_template_text();  // valid until the thread's next call
const char16_t* datetime_template_text();

// 1, or 0 without a template or without room. What doesn't fit is cut.
int32_t date_template_format(const char16_t* format, int32_t year, int32_t month, int32_t day,
                             int32_t hasTime, int32_t hour, int32_t minute, int32_t second,
                             char16_t* text, int32_t room);
int32_t date_template_format_date(const char16_t* format, int32_t year, int32_t month, int32_t day,
                                  char16_t* text, int32_t room);
