// Calendar fields, the dates of HTTP headers, and time as text.
//
// All of it works from 1970 to 3000: other years fail, and other times are an empty text. Local time is that of
// the process's time zone; where clocks are set back, an hour comes twice and may be read as either.
#pragma once

#include "platform/win/types.h"
#include "toolkit/core/time.h"
#include "toolkit/strings/string.h"

// ---- Fields, in UTC or local time

int btk_time_second(const btkTime* time, bool utc);
int btk_time_minute(const btkTime* time, bool utc);
int btk_time_hour(const btkTime* time, bool utc);
int btk_time_day(const btkTime* time, bool utc);
int btk_time_month(const btkTime* time, bool utc);  // 1 to 12
int btk_time_year(const btkTime* time, bool utc);
int btk_time_weekday(const btkTime* time, bool utc);  // Sunday is 0

// Years 0 to 69 mean 2000 to 2069, and 70 to 99 the last century, here and in the texts below.
bool btk_time_is_leap_year(int year);

// What the fields are: local time, which the system knows to be summer time or not, or UTC.
enum btkDaylight : int {
  BTK_TIME_UTC = -2,
  BTK_TIME_LOCAL = -1,
  BTK_TIME_STANDARD = 0,
  BTK_TIME_SUMMER = 1,
};
// False, and -1 in the target, for what is no time.
bool btk_time_make(btkTime* target, int year, int month, int day, int hour, int minute, int second,
                   int daylight);
bool btk_time_from_filetime(const win::FileTime* time, btkTime* target, bool local);

// ---- Texts. What has the wrong shape leaves the results as they were

const char* btk_time_month_name(int month);  // 1 is "Jan"
bool btk_time_month_from_name(const btkString& name, int* month);
bool btk_time_parse_clock(const btkString& text, int* hour, int* minute,
                          int* second);  // "7:30", "08:49:37", "1:05PM"

// A date in GMT or UTC is read as such, any other one as local time.
bool btk_time_parse_rfc1123(const char* text, btkTime* target);  // Sun, 06 Nov 1994 08:49:37 GMT
bool btk_time_parse_rfc850(const char* text, btkTime* target);   // Sunday, 06-Nov-94 08:49:37 GMT
bool btk_time_parse_asctime(const char* text, btkTime* target);  // takes none

// As strftime, 1,023 bytes at most: a longer text is empty. Without a format the default one holds, which all
// threads share.
btkString* btk_time_format(const btkTime* time, btkString* out, const char* format, bool utc);
btkString btk_time_get_default_format();
void btk_time_set_default_format(const char* format);
