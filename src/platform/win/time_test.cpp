/*
 * Checks the time functions against gmtime_r and localtime_r of the C library, with fixed and
 * random moments, then with fields that are no date, and last against the running clock. The
 * conversion test sends each moment from file time to fields and back, and also to local time.
 */
#include "platform/win/time.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <time.h>

#include <random>

using namespace win;

namespace {

// Signed arithmetic, so that a time before 1970 gives a negative number.
int64_t secondsOf(FileTime time) {
  return (static_cast<int64_t>(TicksOf(time)) - static_cast<int64_t>(YEAR_1970)) / 10000000;
}

}  // namespace

TEST(Time, ConvertsAsTheCLibraryDoes) {
  constexpr int64_t kYear1601 = -11644473600;
  constexpr int64_t kYear3000 = 32503680000;
  std::vector<int64_t> times = {
      0,           951782400 /* 29 February 2000 */, int64_t{1} << 31, kYear1601 + 86400, kYear3000,
      910000000000 /* year 30806 */};
  // The fixed seed makes each run test the same moments.
  std::mt19937_64 random(1601);
  std::uniform_int_distribution<int64_t> any(kYear1601 + 86400, kYear3000);
  while (times.size() < 2000) times.push_back(any(random));

  // A zone with summer time, so that the offset is 3600 or 7200 seconds depending on the date. The
  // C library takes over the variable in tzset().
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  for (const int64_t seconds : times) {
    SCOPED_TRACE(seconds);
    // The extra 1234567 ticks are 123.4567 ms. The fields must show 123 ms, and the way back must
    // lack the other 4567 ticks. For negative seconds the product wraps, and adding YEAR_1970
    // brings it back into range.
    const FileTime time =
        FileTimeOf(static_cast<uint64_t>(seconds) * 10000000 + YEAR_1970 + 1234567);
    SystemTime fields;
    ASSERT_TRUE(FileTimeToSystemTime(&time, &fields));
    tm expected;
    gmtime_r(&seconds, &expected);
    ASSERT_EQ(fields.year, expected.tm_year + 1900);
    ASSERT_EQ(fields.month, expected.tm_mon + 1);
    ASSERT_EQ(fields.day, expected.tm_mday);
    ASSERT_EQ(fields.weekday, expected.tm_wday);
    ASSERT_EQ(fields.hour, expected.tm_hour);
    ASSERT_EQ(fields.minute, expected.tm_min);
    ASSERT_EQ(fields.second, expected.tm_sec);
    ASSERT_EQ(fields.millisecond, 123);

    FileTime back, local;
    ASSERT_TRUE(SystemTimeToFileTime(&fields, &back));
    ASSERT_EQ(TicksOf(back), TicksOf(time) - 4567);
    ASSERT_TRUE(FileTimeToLocalFileTime(&time, &local));
    localtime_r(&seconds, &expected);
    ASSERT_EQ(TicksOf(local), TicksOf(time) + static_cast<uint64_t>(expected.tm_gmtoff) * 10000000);
  }
  unsetenv("TZ");
}

TEST(Time, RefusesWhatIsNoDate) {
  // The third field is the weekday and the fourth the day. Each case breaks one limit, such as 29
  // February in 2023, which is no leap year, or hour 24.
  const SystemTime cases[] = {{1600, 12, 0, 31, 0, 0, 0, 0}, {2023, 2, 0, 29, 0, 0, 0, 0},
                              {2023, 13, 0, 1, 0, 0, 0, 0},  {2023, 1, 0, 0, 0, 0, 0, 0},
                              {2023, 1, 0, 1, 24, 0, 0, 0},  {2023, 1, 0, 1, 0, 0, 0, 1000},
                              {30828, 1, 0, 1, 0, 0, 0, 0}};
  FileTime result;
  for (const SystemTime& time : cases) {
    EXPECT_FALSE(SystemTimeToFileTime(&time, &result)) << time.year << " " << time.month;
  }
  // The smallest value above INT64_MAX.
  const FileTime negative = FileTimeOf(uint64_t{1} << 63);
  SystemTime fields;
  EXPECT_FALSE(FileTimeToSystemTime(&negative, &fields));
}

TEST(Time, Now) {
  const int64_t before = time(nullptr);
  FileTime now, again;
  SystemTime fields;
  GetSystemTimeAsFileTime(&now);
  GetSystemTime(&fields);
  EXPECT_TRUE(SystemTimeToFileTime(&fields, &again));
  EXPECT_GE(secondsOf(now), before);
  EXPECT_GE(secondsOf(again), before);
  // The fields drop what is below a millisecond, so they can't be ahead of the clock that is read
  // here.
  EXPECT_LE(secondsOf(again), time(nullptr));
  const uint64_t tick = GetTickCount64();
  Sleep(5);
  EXPECT_GE(GetTickCount64(), tick + 4) << "another clock may be a little behind";
}
