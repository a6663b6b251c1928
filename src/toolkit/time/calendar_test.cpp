/*
 * Checks the calendar functions with fixed examples and against the C library. The process has one
 * time zone, so tests that depend on it come in pairs: a DISABLED_ test prints its findings, and a
 * normal test runs it through runChild with TZ set and compares the output. Whatever a DISABLED_
 * test prints is therefore its result, and an extra output there makes the normal test fail.
 */
#include "toolkit/time/calendar.h"

#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "platform/win/time.h"
#include "toolkit/test_child.h"

namespace {

constexpr int64_t kYear3001 = 32535216000;

TEST(Calendar, ReadsDatesOfHeaders) {
  // The expected seconds tell two refusals apart: -2 means that a word was unreadable and the
  // result kept its start value, and -1 that the date was readable but its year, here 100, was out
  // of range. The case 2147483648 is one more than a signed 32-bit number holds, and the two
  // rfc850 cases with the years 69 and 70 lie on both sides of the century rule.
  const struct {
    bool (*parse)(const char*, btkTime*);
    const char* text;
    int64_t seconds;  // -2: the text is refused, and the result unchanged
  } cases[] = {
      {btk_time_parse_rfc1123, "Sun, 06 Nov 1994 08:49:37 GMT", 784111777},
      {btk_time_parse_rfc850, "Sunday, 06-Nov-94 08:49:37 GMT", 784111777},
      {btk_time_parse_rfc1123, "Tue, 19 Jan 2038 03:14:08 GMT", 2147483648},
      {btk_time_parse_rfc1123, "Fri, 31 Dec 2999 23:59:59 GMT", 32503679999},
      {btk_time_parse_rfc850, "Tuesday, 01-Jan-69 00:00:00 GMT", 3124224000},
      {btk_time_parse_rfc850, "Thursday, 01-Jan-70 00:00:00 GMT", 0},
      {btk_time_parse_rfc1123, "Mon, 01 Jan 0100 00:00:00 GMT", -1},
      {btk_time_parse_rfc1123, "Sun, 06 nov 1994 08:49:37 GMT", -2},
      {btk_time_parse_rfc1123, "Sun, 06 Nov 1994 08 GMT", -2},
      {btk_time_parse_rfc1123, "Sun, xx Nov 1994 08:49:37 GMT", -2},
      {btk_time_parse_rfc1123, "Sun, 06 Nov xx 08:49:37 GMT", -2},
      {btk_time_parse_rfc1123, "Sun Nov  6 08:49:37 1994", -2},
      {btk_time_parse_rfc850, "Sun Nov  6 08:49:37 1994", -2},
      {btk_time_parse_asctime, "Sun Nov  6 08:49:37 1994", -2},
      {btk_time_parse_rfc1123, "", -2},
      {btk_time_parse_rfc850, nullptr, -2},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.text ? each.text : "null");
    // Starts at -2, which no parser stores, so an untouched result can be recognized.
    btkTime time = {-2};
    EXPECT_EQ(each.parse(each.text, &time), each.seconds >= 0);
    EXPECT_EQ(time.seconds, each.seconds);
  }
}

TEST(Calendar, ReadsClocks) {
  const struct {
    const char* text;
    int hour, minute, second;  // -1: the text is refused
  } cases[] = {
      {"12:05AM", 0, 5, 0}, {"12:05PM", 12, 5, 0},      {"1:05PM", 13, 5, 0},
      {"7:30", 7, 30, 0},   {"11:59:30PM", 23, 59, 30}, {"1:05pm", 1, 5, 0},
      {"7", -1, -1, -1},    {"1:2:3:4", -1, -1, -1},    {"", -1, -1, -1},
      {"7:xx", -1, -1, -1},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.text);
    // The start values equal the -1 of the refused cases, so the same comparisons show that a
    // refused text changes nothing.
    int hour = -1, minute = -1, second = -1;
    EXPECT_EQ(btk_time_parse_clock(each.text, &hour, &minute, &second), each.hour >= 0);
    EXPECT_EQ(hour, each.hour);
    EXPECT_EQ(minute, each.minute);
    EXPECT_EQ(second, each.second);
  }
}

TEST(Calendar, KnowsLeapYears) {
  // 68 means 2068 and 72 means 1972. 2000 and 2400 are leap years because they are divisible by
  // 400.
  for (const int year : {2000, 2024, 68, 72, 2400})
    EXPECT_TRUE(btk_time_is_leap_year(year)) << year;
  // 2100 is divisible by 100 but not by 400. 1968 and 3004 would be leap years but lie outside the
  // range, and 100 and -4 aren't expanded as short years.
  for (const int year : {2100, 2023, 1968, 3004, 100, -4}) {
    EXPECT_FALSE(btk_time_is_leap_year(year)) << year;
  }
}

TEST(Calendar, TakesFileTimes) {
  btkTime time;
  win::FileTime file = win::FileTimeOf(125911584000000000);  // 2000
  EXPECT_TRUE(btk_time_from_filetime(&file, &time, false));
  EXPECT_EQ(time.seconds, 946684800);
  // 5000000000 seconds don't fit into 32 bits, so a narrower step in the calculation would show up
  // here.
  file = win::FileTimeOf(win::YEAR_1970 + 5000000000 * 10000000);  // 2128
  EXPECT_TRUE(btk_time_from_filetime(&file, &time, false));
  EXPECT_EQ(time.seconds, 5000000000);
  // One tick before 1970 is the nearest value that must be refused.
  file = win::FileTimeOf(win::YEAR_1970 - 1);
  EXPECT_FALSE(btk_time_from_filetime(&file, &time, false));
  EXPECT_EQ(time.seconds, -1);
}

TEST(Calendar, FormatsWithTheDefaultFormat) {
  const btkTime time = {784111777};
  btkString text = "x";
  EXPECT_EQ(btk_time_format(&time, &text, nullptr, true), &text);
  EXPECT_STREQ(text, "Sun Nov 06 08:49:37 94");
  // The default format belongs to the whole process, so it is put back below for the tests that
  // run later.
  const btkString before = btk_time_get_default_format();
  btk_time_set_default_format("%Y");
  EXPECT_STREQ(*btk_time_format(&time, &text, nullptr, true), "1994");
  btk_time_set_default_format(nullptr);
  EXPECT_STREQ(*btk_time_format(&time, &text, nullptr, true), "");
  btk_time_set_default_format(before);

  // A format without % signs yields itself, which makes the length exact: 1023 characters and the
  // final zero fill the buffer of 1024 bytes, and one more character doesn't fit.
  EXPECT_STREQ(*btk_time_format(&time, &text, std::string(1023, 'x').c_str(), true),
               std::string(1023, 'x').c_str());
  EXPECT_STREQ(*btk_time_format(&time, &text, std::string(1024, 'x').c_str(), true), "");
  for (const int64_t outside : {int64_t{-1}, kYear3001}) {
    const btkTime none = {outside};
    EXPECT_STREQ(*btk_time_format(&none, &text, "%Y", true), "");
  }
}

// Compares with the C library in the time zone of the process: random times, and each minute around
// the changes to and from summer time.
TEST(Calendar, DISABLED_agreesWithTheLibrary) {
  // The fixed seed gives the same times in each run, so a difference can be reproduced.
  std::mt19937_64 random(110);
  std::vector<int64_t> times;
  // Stays one day away from both ends of the range, so that the local date is within 1970 to 3000
  // in each zone too.
  for (int i = 0; i < 5000; i++) times.push_back(86400 + random() % (kYear3001 - 2 * 86400));
  // The changes of 31 March and 27 October in central Europe, then those of 10 March and 3
  // November in the eastern United States.
  for (const int64_t change : {1711846800, 1729990800, 1710054000, 1730613600}) {  // 2024
    // Covers two and a half hours on each side, which includes the skipped and the repeated hour.
    for (int minute = -150; minute < 150; minute++) times.push_back(change + minute * 60);
  }
  int faults = 0;
  for (const time_t seconds : times) {
    const btkTime time = {seconds};
    for (const bool utc : {false, true}) {
      std::tm fields;
      utc ? gmtime_r(&seconds, &fields) : localtime_r(&seconds, &fields);
      char expected[100];
      strftime(expected, sizeof(expected), "%Y-%m-%d %H:%M:%S %j %w %Z", &fields);
      btkString text;
      btk_time_format(&time, &text, "%Y-%m-%d %H:%M:%S %j %w %Z", utc);
      const int year = btk_time_year(&time, utc), month = btk_time_month(&time, utc);
      const int day = btk_time_day(&time, utc), hour = btk_time_hour(&time, utc);
      const int minute = btk_time_minute(&time, utc), second = btk_time_second(&time, utc);
      char read[100];
      snprintf(read, sizeof(read), "%04d-%02d-%02d %02d:%02d:%02d", year, month, day, hour, minute,
               second);
      btkTime made;
      // A local clock time in the repeated hour stands for two times. Passing tm_isdst, whose 0
      // and 1 match BTK_TIME_STANDARD and BTK_TIME_SUMMER, selects the right one, so the result
      // must equal the original time.
      const bool isMade = btk_time_make(&made, year, month, day, hour, minute, second,
                                        utc ? int{BTK_TIME_UTC} : fields.tm_isdst);
      // `read` holds the separate fields in the form in which `expected` begins, so this checks
      // the field functions as well as the formatting.
      const bool isSame = text == expected && std::string(expected).starts_with(read) &&
                          btk_time_weekday(&time, utc) == fields.tm_wday && isMade && made == time;
      // Shows no more than five differences but counts them all. Without any, the final count "0"
      // is the whole output.
      if (!isSame && faults++ < 5) printf("%ld %s %s\n", seconds, expected, text.c_str());
    }
  }
  printf("%d", faults);
}

TEST(Calendar, AgreesWithTheLibraryInEveryZone) {
  // Signs in TZ are reversed: IST-5:30 is ahead of UTC. The last zone has its summer time across
  // the turn of the year and shifts the clock by only half an hour.
  for (const char* zone : {"UTC0", "IST-5:30", "CET-1CEST,M3.5.0,M10.5.0/3",
                           "EST5EDT,M3.2.0,M11.1.0", "X-10:30Y-11,M10.1.0,M4.1.0"}) {
    EXPECT_EQ(
        runChild("Calendar.DISABLED_agreesWithTheLibrary", {std::string("TZ=") + zone}).output, "0")
        << zone;
  }
}

TEST(Calendar, DISABLED_readsLocalDates) {
  btkTime gmt, local;
  btk_time_parse_rfc1123("Sat, 06 Jul 2052 08:00:00 GMT", &gmt);
  // The same clock time without a zone, so it is read as local time.
  btk_time_parse_rfc1123("Sat, 06 Jul 2052 08:00:00", &local);
  win::FileTime file = win::FileTimeOf(win::YEAR_1970 + gmt.seconds * 10000000);
  btkTime fromFile;
  btk_time_from_filetime(&file, &fromFile, true);
  printf("%ld %ld", gmt.seconds - local.seconds, gmt.seconds - fromFile.seconds);
}

TEST(Calendar, ReadsOnlyDatesWithoutAZoneAsLocal) {
  // In July this zone is two hours ahead of UTC, so 08:00 local time is 06:00 UTC, 7200 seconds
  // earlier. The second number shows the same for the file time.
  EXPECT_EQ(runChild("Calendar.DISABLED_readsLocalDates", {"TZ=CET-1CEST,M3.5.0,M10.5.0/3"}).output,
            "7200 7200");
}

}  // namespace
