/*
 * Turns seconds since 1970 into date fields and text, and dates in text back into seconds. The
 * header parsers split a text into words and hand them to makeFromWords, which reads the numbers
 * and ends in btk_time_make, where short years are expanded and the range is checked. In the other
 * direction, the field functions and btk_time_format go through fieldsOf, which leaves the time
 * zone rules to the C library. The default format is shared by all threads and guarded by its own
 * mutex.
 */
#include "toolkit/time/calendar.h"

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <mutex>
#include <string>

#include "platform/plat/lasting.h"
#include "platform/win/time.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr int kFirstYear = 1970, kLastYear = 3000;
constexpr int64_t kEnd = 32535216000;  // start of the year 3001
constexpr int64_t kTicksPerSecond = 10000000;

bool isInRange(int64_t seconds) { return seconds >= 0 && seconds < kEnd; }

// Doesn't check the range; btk_time_format does that before it calls this. The _r functions fill
// the caller's struct, so threads don't overwrite each other's result.
std::tm fieldsOf(const btkTime& time, bool utc) {
  std::tm fields = {};
  const time_t seconds = time.seconds;
  utc ? gmtime_r(&seconds, &fields) : localtime_r(&seconds, &fields);
  return fields;
}

// Expands two-digit years: 94 becomes 1994 and 69 becomes 2069. Others pass through, so 100 stays
// 100 and fails the callers' check against kFirstYear.
int fullYear(int year) {
  if (year < 0 || year > 99) return year;
  return year < 70 ? year + 2000 : year + 1900;
}

// Reads the number at the start of a word and ignores the rest of the word. Returns false if the
// word doesn't begin with a digit.
bool readNumber(const btkString& word, int* number) {
  *number = atoi(word);
  return word.view().find_first_of("0123456789") == 0;
}

// Makes a time from the words of a date, such as "06", "Nov", "1994" and "08:49:37". Returns false
// if a word is invalid.
bool makeFromWords(const btkString& day, const btkString& monthName, const btkString& year,
                   const btkString& clock, const btkString& zone, btkTime* target) {
  int yearNumber, month, dayNumber, hour, minute, second;
  // A bad word ends the function before `target` is touched. A readable date with a year out of
  // range gets as far as btk_time_make, which sets `target` to -1.
  if (!readNumber(year, &yearNumber) || !btk_time_month_from_name(monthName, &month) ||
      !readNumber(day, &dayNumber) || !btk_time_parse_clock(clock, &hour, &minute, &second)) {
    return false;
  }
  const bool isUtc = zone == "GMT" || zone == "UTC";
  return btk_time_make(target, yearNumber, month, dayNumber, hour, minute, second,
                       isUtc ? BTK_TIME_UTC : BTK_TIME_LOCAL);
}

struct DefaultFormat {
  std::mutex mutex;
  std::string text = "%a %b %d %H:%M:%S %y";
};
plat::Lasting<DefaultFormat> defaultFormat;

}  // namespace

// ---- Fields

int btk_time_second(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_sec; }
int btk_time_minute(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_min; }
int btk_time_hour(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_hour; }
int btk_time_day(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_mday; }
// The C library counts months from 0 and years from 1900, hence the additions here and in
// btk_time_year. btk_time_make subtracts the same amounts.
int btk_time_month(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_mon + 1; }
int btk_time_year(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_year + 1900; }
int btk_time_weekday(const btkTime* time, bool utc) { return fieldsOf(*time, utc).tm_wday; }

bool btk_time_is_leap_year(int year) {
  year = fullYear(year);
  return year >= kFirstYear && year <= kLastYear && std::chrono::year(year).is_leap();
}

bool btk_time_make(btkTime* target, int year, int month, int day, int hour, int minute, int second,
                   int daylight) {
  target->seconds = -1;
  year = fullYear(year);
  if (year < kFirstYear || year > kLastYear) return false;
  std::tm fields = {};
  fields.tm_sec = second;
  fields.tm_min = minute;
  fields.tm_hour = hour;
  fields.tm_mday = day;
  fields.tm_mon = month - 1;
  fields.tm_year = year - 1900;
  // For local time, -1 lets mktime find out whether summer time applies, while 0 and 1 state it.
  // timegm works in UTC.
  fields.tm_isdst = daylight;
  const int64_t seconds = daylight == BTK_TIME_UTC ? timegm(&fields) : mktime(&fields);
  // Also catches the -1 with which mktime reports failure, and local times in 1970 that fall
  // before the start of 1970 in UTC.
  if (!isInRange(seconds)) return false;
  target->seconds = seconds;
  return true;
}

// With `local`, the ticks count a local clock time: they are split into fields without a zone
// shift, and btk_time_make then reads these as local time. Otherwise the ticks are UTC and need
// only a new origin and unit.
bool btk_time_from_filetime(const win::FileTime* time, btkTime* target, bool local) {
  target->seconds = -1;
  if (local) {
    win::SystemTime fields;
    return win::FileTimeToSystemTime(time, &fields) &&
           btk_time_make(target, fields.year, fields.month, fields.day, fields.hour, fields.minute,
                         fields.second, BTK_TIME_LOCAL);
  }
  const uint64_t ticks = win::TicksOf(*time);
  // The ticks are unsigned, so an earlier time would wrap to a huge number in the subtraction.
  if (ticks < win::YEAR_1970) return false;
  target->seconds = static_cast<int64_t>((ticks - win::YEAR_1970) / kTicksPerSecond);
  return true;
}

// ---- Texts

const char* btk_time_month_name(int month) {
  static constexpr const char* kNames[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                           "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  // `month` must be 1 to 12, as it isn't checked here.
  return kNames[month - 1];
}

bool btk_time_month_from_name(const btkString& name, int* month) {
  for (int i = 1; i <= 12; i++) {
    // The comparison is exact, so "nov" isn't found.
    if (name.view() != btk_time_month_name(i)) continue;
    *month = i;
    return true;
  }
  return false;
}

bool btk_time_parse_clock(const btkString& text, int* hour, int* minute, int* second) {
  const int count = text.WordCount(":");
  if (count != 2 && count != 3) return false;
  // Numbers are collected here first, so that a bad word leaves the caller's variables unchanged.
  // Without a third word, the seconds stay 0.
  int fields[3] = {};
  for (int i = 0; i < count; i++) {
    if (!readNumber(text.GetWord(i, ":"), &fields[i])) return false;
  }
  *hour = fields[0];
  *minute = fields[1];
  *second = fields[2];
  // AM or PM is attached to the last number, which readNumber has read without it. The remainder
  // handles twelve o'clock: 12:05AM becomes hour 0, 12:05PM becomes 0 + 12 = 12, and 1:05PM
  // becomes 13. Lower-case letters have no effect.
  const btkString last = text.GetWord(count - 1, ":");
  if (last.view().ends_with("AM")) {
    *hour %= 12;
  } else if (last.view().ends_with("PM")) {
    *hour = *hour % 12 + 12;
  }
  return true;
}

bool btk_time_parse_rfc1123(const char* text, btkTime* target) {
  const btkString date = text;
  // Word 0 is the weekday, which isn't compared with the date.
  const auto word = [&](int index) { return date.GetWord(index, " "); };
  return makeFromWords(word(1), word(2), word(3), word(4), word(5), target);
}

bool btk_time_parse_rfc850(const char* text, btkTime* target) {
  const btkString date = text;
  const btkString day = date.GetWord(1, " ");
  const auto field = [&](int index) { return day.GetWord(index, "-"); };
  return makeFromWords(field(0), field(1), field(2), date.GetWord(2, " "), date.GetWord(3, " "),
                       target);
}

bool btk_time_parse_asctime(const char*, btkTime*) { return false; }

btkString* btk_time_format(const btkTime* time, btkString* out, const char* format, bool utc) {
  const btkString used = format ? btkString(format) : btk_time_get_default_format();
  char text[1024];
  size_t length = 0;
  if (isInRange(time->seconds) && !used.IsEmpty()) {
    const std::tm fields = fieldsOf(*time, utc);
    length = btk_strftime(text, sizeof(text), used, &fields);
  }
  *out = btkString(std::string_view(text, length));
  return out;
}

btkString btk_time_get_default_format() {
  DefaultFormat& format = *defaultFormat;
  const std::lock_guard lock(format.mutex);
  // The result is built before the lock is released, so another thread can't change the text
  // meanwhile.
  return btkString(std::string_view(format.text));
}

void btk_time_set_default_format(const char* format) {
  DefaultFormat& current = *defaultFormat;
  const std::lock_guard lock(current.mutex);
  // A std::string can't be made from null, so null becomes an empty format, for which
  // btk_time_format gives an empty text.
  current.text = format ? format : "";
}
