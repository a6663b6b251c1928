/*
 * Compares the records with the C library's results and with fixed values. The library's answers
 * depend on the time zone of the process, so the broad comparison is a disabled test that another
 * test starts in a child process, once for each of four zones. It prints the number of faults, and
 * the parent expects exactly 0.
 */
#include "toolkit/time/time_records.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "toolkit/report/messages.h"
#include "toolkit/test_child.h"

namespace {

// Converts times to records and back: random times until 2100, and each minute around the changes
// to and from summer time.
TEST(PortableTime, DISABLED_agreesWithTheLibrary) {
  std::mt19937_64 random(176);
  std::vector<int64_t> times;
  // Three days keep the local dates clear of 1 January 1970, which conversions don't change, in
  // each of the zones.
  for (int i = 0; i < 5000; i++) times.push_back(3 * 86400 + random() % 4102444800);
  // The first two are the changes of the CET zone below, both at 1:00 UTC; the others are those of
  // the EST zone.
  for (const int64_t change : {1711846800, 1729990800, 1710054000, 1730613600}) {  // 2024
    for (int minute = -150; minute < 150; minute++) times.push_back(change + minute * 60);
  }
  int faults = 0;
  for (const int64_t seconds : times) {
    std::tm local, utc;
    localtime_r(&seconds, &local);
    gmtime_r(&seconds, &utc);
    ptime utcTime, localTime, back, expected;
    ptime_from_time_utc(&utcTime, seconds);
    ptime_from_tm(&local, &expected, PTIME_LOCAL);
    bool isRight = ptime_to_seconds(&utcTime) == seconds && ptime_to_local(&utcTime, &localTime) &&
                   memcmp(&localTime, &expected, sizeof(ptime)) == 0 &&
                   mktime_utc_cached(&utc) == seconds && tm_utc_seconds(&utc) == seconds &&
                   mktime_local_cached(&local) == seconds;
    // One hour in autumn occurs twice, so both results are right.
    const int64_t read = ptime_to_seconds(&localTime);
    const int64_t other = read < seconds ? seconds - 3600 : seconds + 3600;
    std::tm otherFields;
    localtime_r(&other, &otherFields);
    // The same hour on the clock 3600 seconds away means that the reading occurs twice: 0:30 and
    // 1:30 UTC on 27 October 2024 are both 2:30 in the CET zone.
    const bool isTwice = otherFields.tm_hour == local.tm_hour;
    isRight = isRight && (read == seconds || (isTwice && read == other));
    isRight = isRight && ptime_to_utc(&localTime, &back) &&
              (isTwice || (memcmp(&back, &utcTime, sizeof(ptime)) == 0 &&
                           ptime_compare(&localTime, &utcTime) == 0));
    // Lists at most five times but counts every fault. These times stand before the count, so the
    // output is "0" only without faults.
    if (!isRight && faults++ < 5) printf("%ld ", seconds);
  }
  printf("%d", faults);
}

TEST(PortableTime, AgreesWithTheLibraryInEveryZone) {
  // In these POSIX strings a positive offset lies west of Greenwich, so IST-5:30 is five and a
  // half hours ahead of UTC. The first two zones have no summer time.
  for (const char* zone :
       {"UTC0", "IST-5:30", "CET-1CEST,M3.5.0,M10.5.0/3", "EST5EDT,M3.2.0,M11.1.0"}) {
    EXPECT_EQ(
        runChild("PortableTime.DISABLED_agreesWithTheLibrary", {std::string("TZ=") + zone}).output,
        "0")
        << zone;
  }
}

TEST(PortableTime, KeepsTheFirstDay) {
  const ptime local = {0, 0, 10, 1, 0, 70, PTIME_LOCAL};
  ptime utc = {};
  EXPECT_EQ(ptime_to_utc(&local, &utc), 1);
  const ptime expected = {0, 0, 10, 1, 0, 70, PTIME_UTC};
  EXPECT_EQ(memcmp(&utc, &expected, sizeof(ptime)), 0);
}

TEST(PortableTime, ComparesAndSubtracts) {
  // Each field of `early` except the year is greater, so only a comparison that starts with the
  // year passes.
  const ptime early = {59, 59, 23, 31, 11, 99, PTIME_UTC}, late = {0, 0, 0, 1, 0, 200, PTIME_UTC};
  EXPECT_LT(ptime_compare(&early, &late), 0);
  EXPECT_GT(ptime_compare(&late, &early), 0);
  EXPECT_EQ(ptime_compare(&late, &late), 0);
  EXPECT_EQ(ptime_compare(&late, nullptr), 0);
  // The difference is a century, which doesn't fit.
  EXPECT_EQ(ptime_diff_seconds(&late, &early), INT32_MAX);
  EXPECT_EQ(ptime_diff_seconds(&late, nullptr), 0);
  const ptime none = {0, 0, 0, 1, 0, 0, PTIME_UTC};
  EXPECT_EQ(ptime_seconds_checked(&none), -1);
  EXPECT_EQ(ptime_to_seconds(nullptr), -1);
}

TEST(PortableTime, NowHasAnOffset) {
  // The clock may advance during the test, so the result must lie between two readings, each with
  // the offset added.
  const int64_t before = time(nullptr);
  ptime_set_offset(3600);
  const int64_t now = ptime_to_seconds(ptime_now_utc(nullptr));
  // The offset belongs to the whole process, so later tests need it back at 0.
  ptime_set_offset(0);
  EXPECT_GE(now, before + 3600);
  EXPECT_LE(now, time(nullptr) + 3600);
}

TEST(PackedTime, HasAText) {
  const struct {
    const char* text;
    int32_t isDate;
    int year, month, day;
  } cases[] = {
      {"05-Jan-19 14:03:22", 1, 19, 0, 5}, {"5-dec-99 14:03:22", 1, 99, 11, 5},
      {"05-Foo-19 14:03:22", 0, 0, 0, 0},  {"5-Jan-119 14:03:22", 0, 0, 0, 0},
      {"05-Jan-19 14:03", 0, 0, 0, 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.text);
    ptimePacked packed = {};
    ASSERT_EQ(packed_parse(each.text, &packed), each.isDate);
    if (!each.isDate) continue;
    EXPECT_EQ(packed.year, each.year);
    EXPECT_EQ(packed.month, each.month);
    EXPECT_EQ(packed.day, each.day);
    EXPECT_EQ(packed.hour * 10000 + packed.minute * 100 + packed.second, 140322);
  }
  char text[40];
  const ptimePacked packed = {22, 3, 14, 5, 0, 0, 119, PTIME_NO_ZONE};
  packed_format(&packed, text);
  EXPECT_STREQ(text, "5-Jan-119 14:03:22");
}

TEST(PackedTime, CountsSeconds) {
  // 2000 is a leap year although 100 divides it, because 400 does, too.
  ptimePacked packed = {0, 0, 0, 1, 2, 0, 100, PTIME_NO_ZONE};
  EXPECT_EQ(packed_to_seconds(&packed), 951868800);  // 1 March 2000, the day after 29 February
  packed.zone = -60;
  EXPECT_EQ(packed_to_seconds(&packed), 951868800 - 3600);

  int64_t seconds = 4102444800;  // 2100
  // The way to local time and back gives the same seconds in whatever zone the test runs.
  EXPECT_EQ(packed_time_now(&packed, &seconds), 1);
  std::tm fields;
  EXPECT_EQ(packed_to_tm(&packed, &fields), 1);
  EXPECT_EQ(mktime_local_cached(&fields), seconds);
}

}  // namespace
