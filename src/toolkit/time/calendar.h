// Splits times into year, month and so on, reads dates of HTTP headers, and formats times as text.
//
// Works for the years 1970 to 3000. Other years are refused, and other times give an empty text.
// Local time means the time zone of the process. One hour in autumn occurs twice; either of the two
// may be meant.
#pragma once

#include "platform/win/types.h"
#include "toolkit/strings/string.h"
#include "toolkit/time/time.h"

// ---- Fields of a time, in UTC or local time

int btk_time_second(const btkTime* time, bool utc);
int btk_time_minute(const btkTime* time, bool utc);
int btk_time_hour(const btkTime* time, bool utc);
int btk_time_day(const btkTime* time, bool utc);
int btk_time_month(const btkTime* time, bool utc);  // 1 to 12
int btk_time_year(const btkTime* time, bool utc);
int btk_time_weekday(const btkTime* time, bool utc);  // Sunday is 0

// Returns true for leap years. The years 0 to 69 mean 2000 to 2069, and 70 to 99 mean 1970 to 1999.
// This also applies to btk_time_make and to the texts below.
bool btk_time_is_leap_year(int year);

// What kind of time btk_time_make gets: UTC, local time, or local time that is known to be standard
// or summer time.
enum btkDaylight : int {
  BTK_TIME_UTC = -2,
  BTK_TIME_LOCAL = -1,
  BTK_TIME_STANDARD = 0,
  BTK_TIME_SUMMER = 1,
};
// Makes a time from a date and a clock time; `month` is 1 to 12. `daylight`, a btkDaylight, says
// whether they are in UTC or local time. Numbers that are too large or too small are carried over:
// day 30 of February is 1 or 2 March, so check a date that a person typed. If the year isn't within
// 1970 to 3000, returns false, and `target` becomes -1.
bool btk_time_make(btkTime* target, int year, int month, int day, int hour, int minute, int second,
                   int daylight);
bool btk_time_from_filetime(const win::FileTime* time, btkTime* target, bool local);

// ---- Texts. If a text can't be parsed, the results are unchanged

const char* btk_time_month_name(int month);  // 1 is "Jan"
bool btk_time_month_from_name(const btkString& name, int* month);
bool btk_time_parse_clock(const btkString& text, int* hour, int* minute,
                          int* second);  // accepts "7:30", "08:49:37" and "1:05PM"

// Reads a date in the form shown at the end of the line, and returns false if the text has another
// form. If it ends with GMT or UTC, it is read as UTC, otherwise as local time.
bool btk_time_parse_rfc1123(const char* text, btkTime* target);  // Sun, 06 Nov 1994 08:49:37 GMT
bool btk_time_parse_rfc850(const char* text, btkTime* target);   // Sunday, 06-Nov-94 08:49:37 GMT
// Always returns false, since dates in this form ("Sun Nov 6 08:49:37 1994") aren't supported.
bool btk_time_parse_asctime(const char* text, btkTime* target);

// Formats a time like strftime and returns `out`. If the result would have more than 1,023 bytes,
// it is empty. A null `format` means the default format, which all threads share.
btkString* btk_time_format(const btkTime* time, btkString* out, const char* format, bool utc);
btkString btk_time_get_default_format();
void btk_time_set_default_format(const char* format);
