/*
 * Checks templates, month names and the texts of the current time. Formatting is tested with a
 * table of templates, since its result depends on the arguments alone. Stored templates and the
 * language belong to the process, so DISABLED_isStored runs in child processes with different
 * settings and prints what it finds. The texts of the current time are compared with strftime for
 * the same second.
 */
#include "toolkit/time/date_text.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "toolkit/test_child.h"

namespace {

// Keeps the low byte of each unit, which is enough for the ASCII texts here.
std::string narrow(const char16_t* text) {
  const std::u16string_view wide = text;
  return {wide.begin(), wide.end()};
}

// The cases share the year 2019, day 5, minute 3 and second 22; month, hour and room vary.
TEST(DateTemplate, GivesWhatItsCodesSay) {
  const struct {
    const char16_t* format;
    bool hasTime;
    int32_t month, hour;
    int32_t room;
    const char* expected;
  } cases[] = {
      {u"%dd-%Mmm-%yy", false, 1, 0, 81, "05-Jan-19"},
      {u"%yyyy/%mm/%dd %hh:%mi:%ss", true, 1, 14, 81, "2019/01/05 14:03:22"},
      {u"%dd-%Mmm-%yy %Hh:%mi:%ss %PM", true, 1, 14, 81, "05-Jan-19 02:03:22 PM"},
      {u"%Hh%PM", true, 1, 0, 81, "12AM"},
      {u"%Hh%PM", true, 1, 12, 81, "12PM"},
      {u"%Month %MONTH %MMM", false, 9, 0, 81, "September SEPTEMBER SEP"},
      {u"%MONTH%MMM", false, 13, 0, 81, "??????"},
      {u"%d.%m.%yy", false, 1, 0, 81, "5.1.19"},
      {u"% d% m", false, 1, 0, 81, " 5 1"},
      {u"Today: %dd", false, 1, 0, 81, "05"},      // the text before the first code is dropped
      {u"%dd%%Mmm%yy", false, 1, 0, 81, "05Jan"},  // the fifth piece, %yy, is ignored
      {u"%d%d%d%d%d%d%d%d", true, 1, 0, 81, "5555555"},  // the ninth piece, the last %d, is ignored
      {u"%mi%hh", false, 1, 0, 81, "1i"},
      {u"%yyyy/%mm", false, 1, 0, 6, "2019/"},
      {u"%yyyy/%mm", false, 1, 0, 7, "2019/0"},
      {u"%yyyy", false, 1, 0, 1, ""},
      {u"%", false, 1, 0, 81, ""},
      {u"", false, 1, 0, 81, ""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(narrow(each.format));
    // The old content shows that an empty result really overwrites the buffer.
    char16_t text[81] = u"x";
    EXPECT_EQ(date_template_format(each.format, 2019, each.month, 5, each.hasTime, each.hour, 3, 22,
                                   text, each.room),
              1);
    EXPECT_EQ(narrow(text), each.expected);
  }
  // One buffer is both template and result, so the formatter must copy the template before it
  // writes.
  char16_t both[81] = u"%dd.%mm.%yyyy";
  EXPECT_EQ(date_template_format_date(both, 2019, 1, 5, both, 81), 1);
  EXPECT_EQ(narrow(both), "05.01.2019");
  char16_t text[2] = u"x";
  // Without room the old text stays, whereas a missing template, tested next, empties it.
  EXPECT_EQ(date_template_format_date(u"%dd", 2019, 1, 5, text, 0), 0);
  EXPECT_EQ(narrow(text), "x");
  EXPECT_EQ(date_template_format_date(nullptr, 2019, 1, 5, text, 2), 0);
  EXPECT_EQ(narrow(text), "");
}

TEST(DateTemplate, DISABLED_isStored) {
  // Reads both templates before anything is set, so these are the defaults.
  printf("%s|%s|", narrow(date_template_text()).c_str(), narrow(datetime_template_text()).c_str());
  // 100 characters are cut to 80, which the size printed below confirms.
  date_template_set(0, std::u16string(100, u'x').c_str(), 0);
  datetime_template_set(0, u"%hh", 0);
  printf("%zu|%s", narrow(date_template_text()).size(), narrow(datetime_template_text()).c_str());
}

TEST(DateTemplate, HasADefaultForTheLanguage) {
  // The defaults for a date are the same in both languages; those for a date with a time differ.
  EXPECT_EQ(runChild("DateTemplate.DISABLED_isStored", {"ZEM_LANG=usascii"}).output,
            "%dd-%Mmm-%yy|%yyyy/%mm/%dd %hh:%mi:%ss|80|%hh");
  EXPECT_EQ(runChild("DateTemplate.DISABLED_isStored", {"ZEM_LANG=german"}).output,
            "%dd-%Mmm-%yy|%dd-%Mmm-%yy %Hh:%mi:%ss %PM|80|%hh");
}

TEST(Months, HaveNumbers) {
  for (int32_t month = 1; month <= 12; month++) {
    // month_number writes to its argument, so it gets strings of its own and not the constant
    // names.
    std::string name = month_name_upper(month), abbreviation = month_abbrev_upper(month);
    EXPECT_EQ(month_number(name.data()), month);
    EXPECT_EQ(month_number(abbreviation.data()), month);
    EXPECT_TRUE(name.starts_with(abbreviation));
  }
  char text[] = "sep", other[] = "xyz", shortOne[] = "j", none[] = "";
  EXPECT_EQ(month_number(text), 9);
  EXPECT_STREQ(text, "SEP");
  EXPECT_EQ(month_number(other), 0);
  // A single "j" lacks the letters that tell January and June apart, so it falls to July.
  EXPECT_EQ(month_number(shortOne), 7);
  EXPECT_EQ(month_number(none), 0);
}

// Compares with the C library. Repeats the comparison if a new second began meanwhile.
TEST(DateNow, AgreesWithTheLibrary) {
  int64_t before;
  char16_t stamp[32], date[32];
  char padded[27];
  int32_t year, month, day;
  // The four texts must come from one second, or a comparison could fail at its turn.
  do {
    before = time_now(nullptr);
    date_stamp_now(stamp);
    date_string_now(date);
    ctime_now_padded(padded);
    date_today(&year, &month, &day);
  } while (time_now(nullptr) != before);
  const std::tm* fields = time_to_localtime(&before);
  char expected[64];
  strftime(expected, sizeof(expected), "%Y%m%d.%H%M%S", fields);
  EXPECT_EQ(narrow(stamp), expected);
  // %e pads the day with a space, as date_string_now does; %d below pads it with a zero, like
  // ctime_now_padded.
  strftime(expected, sizeof(expected), "%e-%b-%y %H:%M:%S", fields);
  EXPECT_EQ(narrow(date), expected);
  strftime(expected, sizeof(expected), "%a %b %d %H:%M:%S %Y\n", fields);
  EXPECT_STREQ(padded, expected);
  EXPECT_EQ(year, fields->tm_year + 1900);
  EXPECT_EQ(month, fields->tm_mon + 1);
  EXPECT_EQ(day, fields->tm_mday);
}

}  // namespace
