/*
 * Writes dates as text, either in fixed layouts cut out of the C library's ctime text or by a
 * template. A template goes from the public format functions to formatDate, which splits it at
 * each '%', and on to pieceText, which looks up the code of each piece in kCodes. The two stored
 * templates are shared by all threads without a lock; while one is empty, its getter supplies a
 * default. The formatter doesn't read them, so a caller gets the template first and passes it in.
 * The fixed texts of the current time rely on the column positions that ctime_now_padded leaves.
 */
#include "toolkit/time/date_text.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/plat/ascii.h"
#include "toolkit/runtime/table.h"
#include "toolkit/text/languages.h"

namespace {

// Counted without the terminating zero, so buffers have one unit more.
constexpr size_t kTemplateLength = 80;

std::string capitalised(std::string text) {
  if (!text.empty()) std::transform(text.begin() + 1, text.end(), text.begin() + 1, plat::ToLower);
  return text;
}

// 16 bytes are enough for the longest value, "-2147483648".
std::string formatted(const char* format, int32_t value) {
  char text[16];
  snprintf(text, sizeof(text), format, value);
  return text;
}

// Widens each char by itself, which is right for ASCII alone. The caller must provide room for the
// text and its terminating zero.
char16_t* putWide(std::string_view ascii, char16_t* text) {
  *std::copy(ascii.begin(), ascii.end(), text) = 0;
  return text;
}

// ---- Templates

struct StoredTemplate {
  char16_t text[kTemplateLength + 1];

  int32_t set(const char16_t* format) {
    // Null counts as an empty text, which brings the default back. copy_n returns the end of the
    // copy, and that is where the terminating zero goes.
    const std::u16string_view given = format ? format : u"";
    *std::copy_n(given.begin(), std::min(given.size(), kTemplateLength), text) = 0;
    return 0;
  }
  int32_t get(char16_t* format, std::string_view standard) const {
    // A stored template is copied as a whole array, so `format` needs all 81 units even if the
    // template is short.
    text[0] ? static_cast<void>(memcpy(format, text, sizeof(text)))
            : static_cast<void>(putWide(standard, format));
    return 0;
  }
};
// Initialised at compile time, so a template set while other static objects are being constructed
// isn't overwritten.
constinit StoredTemplate dateTemplate = {}, dateTimeTemplate = {};

struct Date {
  int32_t year, month, day;
  bool hasTime;
  int32_t hour, minute, second;
};

struct Code {
  std::u16string_view name;
  bool needsTime;
  std::string (*value)(const Date& date);
};

// The codes that stand for parts of a date in a template such as "%dd-%Mmm-%yy". The first one that
// fits is used, so "yyyy" must come before "yy".
const Code kCodes[] = {
    {u"yyyy", false, [](const Date& date) { return formatted("%d", date.year); }},
    {u"yy", false, [](const Date& date) { return formatted("%.2d", date.year % 100); }},
    {u"MMM", false, [](const Date& date) { return std::string(month_abbrev_upper(date.month)); }},
    {u"Mmm", false, [](const Date& date) { return capitalised(month_abbrev_upper(date.month)); }},
    {u"Month", false, [](const Date& date) { return capitalised(month_name_upper(date.month)); }},
    {u"MONTH", false, [](const Date& date) { return std::string(month_name_upper(date.month)); }},
    {u"mm", false, [](const Date& date) { return formatted("%.2d", date.month); }},
    {u"mi", true, [](const Date& date) { return formatted("%.2d", date.minute); }},
    {u"m", false, [](const Date& date) { return formatted("%d", date.month); }},
    {u"dd", false, [](const Date& date) { return formatted("%.2d", date.day); }},
    {u"d", false, [](const Date& date) { return formatted("%d", date.day); }},
    {u" d", false, [](const Date& date) { return formatted("%2d", date.day); }},
    {u" m", false, [](const Date& date) { return formatted("%2d", date.month); }},
    {u"hh", true, [](const Date& date) { return formatted("%.2d", date.hour); }},
    {u"Hh", true,
     [](const Date& date) { return formatted("%.2d", date.hour % 12 ? date.hour % 12 : 12); }},
    {u"PM", true, [](const Date& date) { return std::string(date.hour >= 12 ? "PM" : "AM"); }},
    {u"ss", true, [](const Date& date) { return formatted("%.2d", date.second); }},
};

std::u16string pieceText(std::u16string_view piece, const Date& date) {
  for (const Code& code : kCodes) {
    // A code that needs a time is passed over without one, and the search goes on. In January,
    // "mi" then fits "m" and gives "1i".
    if (!piece.starts_with(code.name) || (code.needsTime && !date.hasTime)) continue;
    const std::string value = code.value(date);
    return std::u16string(value.begin(), value.end()).append(piece.substr(code.name.size()));
  }
  // No code fits, so the whole piece disappears, including its ordinary characters.
  return {};
}

int32_t formatDate(const char16_t* format, const Date& date, char16_t* text, int32_t room) {
  // Without room not even a terminating zero can be written, so `text` stays untouched.
  if (!text || room < 1) return 0;
  const std::u16string_view given = format ? format : u"";
  const std::u16string copy(given.substr(0, kTemplateLength));  // `text` may be the template
  text[0] = 0;
  if (!format) return 0;
  std::u16string_view rest = copy;
  std::u16string result;
  // The text before the first '%' counts as a piece, even if it is empty. "%dd-%Mmm-%yy" therefore
  // uses up all four: "", "dd-", "Mmm-" and "yy".
  for (int left = date.hasTime ? 8 : 4; left > 0 && !rest.empty(); left--) {
    // After the last '%', find returns npos, which min turns into the length of the rest. The
    // limit two lines below does the same when there is no '%' left to skip.
    const size_t end = std::min(rest.find(u'%'), rest.size());
    result += pieceText(rest.substr(0, end), date);
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  // Keeps one unit for the terminating zero: with a room of 6, "2019/01" becomes "2019/". The
  // result is still 1 after a cut.
  result.resize(std::min<size_t>(result.size(), room - 1));
  memcpy(text, result.c_str(), (result.size() + 1) * sizeof(char16_t));
  return 1;
}

}  // namespace

// ---- Clock and calendar

int64_t time_now(int64_t* seconds) { return btk_time(seconds); }

const char* time_to_ctime(const int64_t* seconds) {
  static thread_local char text[32];
  return ctime_r(seconds, text);
}

std::tm* time_to_gmtime(const int64_t* seconds) {
  static thread_local std::tm fields;
  return gmtime_r(seconds, &fields);
}

// Has its own buffer, so a result of time_to_gmtime stays valid beside this one.
std::tm* time_to_localtime(const int64_t* seconds) {
  static thread_local std::tm fields;
  return localtime_r(seconds, &fields);
}

// mktime takes the fields as local time and also corrects them in place, such as day 32 of January
// to 1 February. It returns -1 if it can't convert them.
int64_t tm_to_time(std::tm* fields) { return mktime(fields); }

// ---- Months

const char* month_name_upper(int32_t month) {
  static constexpr const char* kNames[] = {"JANUARY",   "FEBRUARY", "MARCH",    "APRIL",
                                           "MAY",       "JUNE",     "JULY",     "AUGUST",
                                           "SEPTEMBER", "OCTOBER",  "NOVEMBER", "DECEMBER"};
  return month >= 1 && month <= 12 ? kNames[month - 1] : "???";
}

const char* month_abbrev_upper(int32_t month) {
  static constexpr const char* kNames[] = {"JAN", "FEB", "MAR", "APR", "MAY", "JUN",
                                           "JUL", "AUG", "SEP", "OCT", "NOV", "DEC"};
  return month >= 1 && month <= 12 ? kNames[month - 1] : "???";
}

int32_t month_number(char* text) {
  const size_t length = strlen(text);
  std::transform(text, text + length, text, plat::ToUpper);
  // Missing letters count as 0, so a short text isn't read beyond its end.
  const char second = length > 1 ? text[1] : 0, third = length > 2 ? text[2] : 0;
  switch (text[0]) {
    case 'A':
      return second == 'P' ? 4 : 8;
    case 'D':
      return 12;
    case 'F':
      return 2;
    case 'J':
      // "JAN" is found by its second letter and "JUN" by its third. Everything else with J is
      // July, even "J" alone.
      return second == 'A' ? 1 : third == 'N' ? 6 : 7;
    case 'M':
      return third == 'R' ? 3 : 5;
    case 'N':
      return 11;
    case 'O':
      return 10;
    case 'S':
      return 9;
    default:
      return 0;
  }
}

// ---- The current time

char* ctime_now_padded(char* text) {
  const int64_t now = time_now(nullptr);
  // The text of ctime takes 26 bytes with its zero. If the conversion fails, the buffer stays an
  // empty string.
  memset(text, 0, 27);
  if (const char* current = time_to_ctime(&now)) strcpy(text, current);
  // The day is in columns 8 and 9, with a space before a single digit.
  if (text[8] == ' ') text[8] = '0';
  return text;
}

char16_t* date_string_now(char16_t* text) {
  char now[27];
  ctime_now_padded(now);
  // Takes back the zero that ctime_now_padded put before a single-digit day.
  if (now[8] == '0') now[8] = ' ';
  char result[32];
  // The columns are 8 for the day, 4 for the month, 22 for the last two digits of the year and 11
  // for the time. The precisions cut each part out of the longer text. `text` needs 19 units.
  snprintf(result, sizeof(result), "%2.2s-%3.3s-%2.2s %8.8s", now + 8, now + 4, now + 22, now + 11);
  return putWide(result, text);
}

char16_t* date_stamp_now(char16_t* text) {
  char now[27];
  ctime_now_padded(now);
  // month_number needs a text that ends after the month, and it changes that text to upper case,
  // so it gets a copy.
  char month[4] = {now[4], now[5], now[6], 0};
  char result[32];
  // Starting at 11, 14 and 17 leaves out the colons. The day has two digits because it was padded.
  // `text` needs 16 units.
  snprintf(result, sizeof(result), "%.4s%.2d%.2s.%.2s%.2s%.2s", now + 20, month_number(month),
           now + 8, now + 11, now + 14, now + 17);
  return putWide(result, text);
}

int32_t date_today(int32_t* year, int32_t* month, int32_t* day) {
  const int64_t now = time_now(nullptr);
  const std::tm* fields = time_to_localtime(&now);
  // The library counts years from 1900 and months from 0. Null pointers are skipped, so a caller
  // can ask for some of the parts.
  if (year) *year = fields->tm_year + 1900;
  if (month) *month = fields->tm_mon + 1;
  if (day) *day = fields->tm_mday;
  return 0;
}

// ---- Templates

int32_t date_template_set(int32_t, const char16_t* format, int32_t) {
  return dateTemplate.set(format);
}

int32_t datetime_template_set(int32_t, const char16_t* format, int32_t) {
  return dateTimeTemplate.set(format);
}

int32_t date_template_get(char16_t* format) { return dateTemplate.get(format, "%dd-%Mmm-%yy"); }

int32_t datetime_template_get(char16_t* format) {
  constexpr int32_t kEnglish = 1;
  return dateTimeTemplate.get(format, btk_get_language_id() == kEnglish
                                          ? "%yyyy/%mm/%dd %hh:%mi:%ss"
                                          : "%dd-%Mmm-%yy %Hh:%mi:%ss %PM");
}

const char16_t* date_template_text() {
  // A copy for each thread, apart from that of datetime_template_text, so both texts can be used
  // together. A template set later shows up at the next call.
  static thread_local char16_t text[kTemplateLength + 1];
  date_template_get(text);
  return text;
}

const char16_t* datetime_template_text() {
  static thread_local char16_t text[kTemplateLength + 1];
  datetime_template_get(text);
  return text;
}

int32_t date_template_format(const char16_t* format, int32_t year, int32_t month, int32_t day,
                             int32_t hasTime, int32_t hour, int32_t minute, int32_t second,
                             char16_t* text, int32_t room) {
  return formatDate(format, {year, month, day, hasTime != 0, hour, minute, second}, text, room);
}

int32_t date_template_format_date(const char16_t* format, int32_t year, int32_t month, int32_t day,
                                  char16_t* text, int32_t room) {
  return formatDate(format, {year, month, day, false, 0, 0, 0}, text, room);
}
