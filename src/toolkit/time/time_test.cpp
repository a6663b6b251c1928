/*
 * Checks the arithmetic of btkTimeVal, a time of 32-bit seconds and microseconds with a value for
 * infinity, and of btkTime, which counts seconds in 64 bits. The largest test pairs edge values
 * with random ones and compares each result with plain integers of up to 128 bits. Others use
 * fixed cases, and one replaces the clock function for a while.
 */
#include "toolkit/time/time.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "toolkit/runtime/table.h"

namespace {

constexpr int32_t kInfinite = BTK_INFINITE_SECONDS;
constexpr int64_t kMillion = 1000000;

// Sets both parts as given, so that tests can also describe values that aren't normalised.
btkTimeVal raw(int32_t seconds, int32_t microseconds) {
  btkTimeVal time;
  time.seconds = seconds;
  time.microseconds = microseconds;
  return time;
}

TEST(btkTimeVal, NormalisesWithOneCarry) {
  // Normalize carries at most one second, then makes the signs agree: -2 s and 1500000 become -1 s
  // and 500000, and then 0 s and -500000. Beyond the range, the result is the lowest time or
  // Infinite.
  const struct {
    btkTimeVal given, expected;
  } cases[] = {
      {raw(0, 1000000), raw(0, 1000000)},  // a whole second may remain
      {raw(0, 1000001), raw(1, 1)},
      {raw(0, 3000000), raw(1, 2000000)},
      {raw(0, -500000), raw(0, -500000)},
      {raw(-1, 500000), raw(0, -500000)},
      {raw(2, -500000), raw(1, 500000)},
      {raw(-2, 1500000), raw(0, -500000)},
      {raw(INT32_MIN, -1000001), raw(INT32_MIN, 0)},
      {raw(kInfinite - 1, 1000001), btkTimeVal::Infinite()},
      {btkTimeVal(1, 999999) + btkTimeVal(0, 2), raw(2, 1)},
      {btkTimeVal(2, 0) - btkTimeVal(0, 500000), raw(1, 500000)},
      {btkTimeVal() - btkTimeVal(0, 500000), raw(0, -500000)},
      {btkTimeVal(1, 500000) * 3, raw(4, 500000)},
      {btkTimeVal(1, 0) / kInfinite, raw(0, 0)},
      {btkTimeVal(2.25), raw(2, 250000)},
      {btkTimeVal(-0.5), raw(0, -500000)},
      {btkTimeVal(-1e20), raw(INT32_MIN, 0)},
      {btkTimeVal(1e20), btkTimeVal::Infinite()},
      {btkTimeVal(std::nan("")), btkTimeVal::Infinite()},
  };
  for (const auto& c : cases) {
    btkTimeVal time = c.given;
    time.Normalize();
    EXPECT_EQ(time, c.expected) << c.expected.seconds << " s " << c.expected.microseconds;
  }
}

// Returns the btkTimeVal for a number of microseconds that may be too large for it.
btkTimeVal expectedOf(__int128 total) {
  if (total / kMillion >= kInfinite) return btkTimeVal::Infinite();
  if (total / kMillion < INT32_MIN) return raw(INT32_MIN, 0);
  // Division truncates towards zero and the remainder has the sign of the total, so -1500000
  // becomes -1 s and -500000.
  return raw(int32_t(total / kMillion), int32_t(total % kMillion));
}

int32_t clamped(__int128 value) {
  return int32_t(std::clamp<__int128>(value, INT32_MIN, INT32_MAX));
}

// Returns microseconds, since the same time can be stored in two ways.
int64_t numberOf(const btkTimeVal& time) {
  // INT32_MIN seconds with negative microseconds lie below the lowest time that saturation gives,
  // so both count as that time.
  return std::max(time.Total(), raw(INT32_MIN, 0).Total());
}
// Prints the operands `a` and `b`, which must be in scope where the macro is used.
#define EXPECT_SAME(time, expected) EXPECT_EQ(numberOf(time), numberOf(expected)) << a << " " << b

TEST(btkTimeVal, CalculatesAsLargeNumbersDo) {
  std::vector<btkTimeVal> values;
  // Besides the limits, these lie where conversions to 32 bits overflow: 2147484 s are 2147484000
  // ms, just above INT32_MAX, and 2147 s pass it in microseconds once 999999 are added.
  for (const int32_t seconds :
       {INT32_MIN, INT32_MIN + 1, -2147484, -1, 0, 1, 2147, 2147484, kInfinite - 1}) {
    for (const int32_t microseconds : {0, 1, 999, 1000, 999999, 1000000}) {
      values.push_back(raw(seconds, seconds < 0 ? -microseconds : microseconds));
    }
  }
  values.push_back(raw(0, -1000));
  std::mt19937 random(1);
  for (int i = 0; i < 50; i++) {
    // The random shift gives small numbers of seconds as well as large ones.
    values.push_back(btkTimeVal(int32_t(random()) >> random() % 32, int32_t(random() % 1000000)));
  }

  for (const btkTimeVal& first : values) {
    if (first.IsInfinite()) continue;
    const int64_t a = first.Total();
    EXPECT_EQ(first.ToMilliseconds(), clamped(a / 1000)) << a;
    EXPECT_EQ(first.ToMicroseconds(), clamped(a)) << a;
    EXPECT_EQ(first.ToNanoseconds(), clamped(__int128{a} * 1000)) << a;
    // Waits are rounded up so that they don't end early: 1 microsecond gives 1 ms, and 1001 give
    // 2. Negative times give 0.
    const int64_t wait = a > 0 ? (a + 999) / 1000 : 0;
    EXPECT_EQ(first.ToWait(), uint32_t(std::min<int64_t>(wait, INT32_MAX))) << a;

    for (const btkTimeVal& second : values) {
      if (second.IsInfinite()) continue;
      const int64_t b = second.Total();
      EXPECT_SAME(first + second, expectedOf(__int128{a} + b));
      EXPECT_SAME(first - second, expectedOf(__int128{a} - b));
      if (b != 0) { EXPECT_EQ(first / second, clamped(a / b)) << a << " " << b; }
      // 0 s with 1000000 microseconds and 1 s with 0 are the same time in two forms, which the
      // operator may order. So pairs within one second are left out if either has no remainder.
      if (a / kMillion != b / kMillion || a % kMillion * (b % kMillion) != 0) {
        EXPECT_EQ(first < second, a < b) << a << " " << b;
      }
    }
    for (const uint32_t b : {0U, 1U, 3U, 1000U, UINT32_MAX}) {
      EXPECT_SAME(first * b, expectedOf(__int128{a} * b));
    }
    for (const int32_t b : {-7, -1, 1, 3, INT32_MIN}) { EXPECT_SAME(first / b, expectedOf(a / b)); }
  }
}

TEST(btkTimeVal, InfiniteStaysInfinite) {
  const btkTimeVal infinite = btkTimeVal::Infinite(), second(1, 0);
  EXPECT_EQ(infinite - infinite, infinite);
  EXPECT_EQ(second - infinite, infinite);
  EXPECT_EQ(second + infinite, infinite);
  EXPECT_EQ(infinite + btkTimeVal(-5, 0), infinite);
  EXPECT_EQ(infinite * 0, infinite);
  EXPECT_EQ(infinite / 2, infinite);
  EXPECT_EQ(infinite / second, kInfinite);
  EXPECT_EQ(second / infinite, 0);
  EXPECT_EQ(infinite.ToWait(), win::FOREVER);
  // A null pointer stands for no limit. A finite time returns its own address, so it must live as
  // long as the pointer is used.
  EXPECT_EQ(infinite.WaitPointer(), nullptr);
  EXPECT_EQ(second.WaitPointer(), &second);
  EXPECT_FALSE(btkDeadline(infinite).HasPassed());
  EXPECT_EQ(btkDeadline(infinite).Left(), infinite);
  // A deadline that has passed leaves 0, not a negative time.
  EXPECT_EQ(btkDeadline(btkTimeVal(-5, 0)).Left(), 0);
}

TEST(btkTimeVal, ComparesWithWholeSeconds) {
  EXPECT_EQ(btkTimeVal(3, 0), 3);
  EXPECT_NE(btkTimeVal(3, 1), 3);
  EXPECT_GT(btkTimeVal(3, 1), 3);
  EXPECT_FALSE(btkTimeVal(3, 0) > 3);
  EXPECT_LT(btkTimeVal(0, -1), 0);
}

// The clock function below captures nothing and reads its seconds from here.
int64_t clockSeconds = 0;

TEST(btkTimeVal, NowEndsWithItsLastYear) {
  btk_ftime_rtl.putInFront([](win::MillisecondTime* now) {
    *now = {clockSeconds, 250};
    return 0;
  });
  clockSeconds = 1800000000;
  EXPECT_EQ(btkTimeVal::Now(), btkTimeVal(1800000000, 250000));
  // This is above INT32_MAX, 2147483647, so the seconds no longer fit.
  clockSeconds = 2200000000;
  EXPECT_EQ(btkTimeVal::Now(), btkTimeVal::Infinite());
  // Takes the replacement away again, so that later tests get the former clock.
  btk_ftime_rtl.dropFront();
}

TEST(btkTime, CountsOnBehindTheLastYearOfTimeVal) {
  const btkTime end{int64_t{INT32_MAX}};
  const btkTime later = end + btkTimeVal(90, 500000);
  EXPECT_EQ(later.seconds, int64_t{INT32_MAX} + 90);
  EXPECT_GT(later, end);
  EXPECT_EQ((later - btkTimeVal(-5, 0)).seconds, int64_t{INT32_MAX} + 95);
  // The half second added above doesn't count. A negative difference becomes 0, and one too large
  // for 32 bits becomes infinite.
  EXPECT_EQ(btkTimeVal::Difference(later, end), 90);
  EXPECT_EQ(btkTimeVal::Difference(end, later), 0);
  EXPECT_TRUE(btkTimeVal::Difference(later, btkTime{0}).IsInfinite());
  btkTime now;
  EXPECT_EQ(btk_time_now(&now), &now);
  EXPECT_GT(now, btkTime{1700000000});
}

}  // namespace
