// Time-outs and intervals (btkTimeVal), and calendar time (btkTime).
//
// If an operation consists of several waits, make a btkDeadline of its time-out once and wait for
// the time that is left. Using the same btkTimeVal for each wait would let a slow peer delay the
// caller for ever.
#pragma once

#include <compare>
#include <cstdint>

inline constexpr int32_t BTK_INFINITE_SECONDS = 0x7FFFFFFF;

// Calendar time: seconds since 1970, UTC. -1 after a failed conversion.
struct btkTime {
  int64_t seconds = -1;
  auto operator<=>(const btkTime&) const = default;
};

btkTime* btk_time_now(btkTime* now);
btkTime* btk_time_copy(btkTime* target, const btkTime& source);  // returns `target`

// A time interval. Both members always have the same sign, and there are at most a million
// microseconds. If the seconds don't fit into 32 bits, the interval becomes infinite, or if it is
// negative, the lowest possible value.
struct btkTimeVal {
  int32_t seconds = 0;
  int32_t microseconds = 0;

  btkTimeVal() = default;
  btkTimeVal(int32_t wholeSeconds, int32_t moreMicroseconds);  // normalised
  explicit btkTimeVal(double time);

  static btkTimeVal Infinite() { return {BTK_INFINITE_SECONDS, 0}; }
  static btkTimeVal Now();  // calendar time in whole milliseconds, until 2038
  static btkTimeVal OfMicroseconds(int64_t total);
  static btkTimeVal Difference(const btkTime& later, const btkTime& earlier);  // at least 0

  bool IsInfinite() const { return seconds == BTK_INFINITE_SECONDS; }

  // Moves at most one second from the microseconds to the seconds, so three million microseconds
  // become two million.
  btkTimeVal& Normalize();

  // Returns the interval in milliseconds, rounded towards zero. If the result doesn't fit into 32
  // bits, returns the nearest number that does. The next two functions do the same in other units.
  int32_t ToMilliseconds() const;
  int32_t ToMicroseconds() const;
  int32_t ToNanoseconds() const;
  int64_t Total() const { return int64_t{seconds} * 1000000 + microseconds; }

  // Returns the interval in milliseconds, rounded up, as system calls expect it for a wait. Returns
  // 0 for a negative interval and FOREVER for an infinite one.
  uint32_t ToWait() const;
  const btkTimeVal* WaitPointer() const { return IsInfinite() ? nullptr : this; }

  void Sleep() const;  // rounds up to milliseconds; returns immediately for a negative interval

  bool operator==(const btkTimeVal&) const = default;
  auto operator<=>(const btkTimeVal&) const = default;
  auto operator<=>(int32_t wholeSeconds) const { return *this <=> btkTimeVal(wholeSeconds, 0); }
  bool operator==(int32_t wholeSeconds) const { return *this == btkTimeVal(wholeSeconds, 0); }
};

bool btk_timeval_is(const btkTimeVal& value, int32_t wholeSeconds);
bool btk_timeval_is_not(const btkTimeVal& value, int32_t wholeSeconds);

// Adds or subtracts two intervals. If one of them is infinite, the result is that one; if both are,
// it is `a`.
btkTimeVal operator+(const btkTimeVal& a, const btkTimeVal& b);
btkTimeVal operator-(const btkTimeVal& a, const btkTimeVal& b);
btkTimeVal& operator-=(btkTimeVal& a, const btkTimeVal& b);
btkTimeVal operator*(const btkTimeVal& a, uint32_t factor);
btkTimeVal operator/(const btkTimeVal& a, int32_t divisor);  // 0 if divisor is BTK_INFINITE_SECONDS
int32_t operator/(const btkTimeVal& a, const btkTimeVal& b);  // how many times b fits into a

// Adds the whole seconds of an interval to a calendar time. An infinite interval isn't treated
// specially, so check for it first.
btkTime operator+(const btkTime& time, const btkTimeVal& interval);
btkTime operator-(const btkTime& time, const btkTimeVal& interval);

// The moment at which a time-out ends. Changes of the system's clock don't affect it. When a
// recorded run of the program is replayed (sandbox/controller.h), it uses the recorded times, so a
// loop ends after the same number of rounds.
class btkDeadline {
 public:
  explicit btkDeadline(const btkTimeVal& timeOut);

  btkTimeVal Left() const;  // 0 after the end
  bool HasPassed() const { return Left() == btkTimeVal(); }

 private:
  bool isInfinite_;
  int64_t end_ = 0;  // microseconds
};

// The time limit of a wait. Functions that wait have a parameter of this type, so callers can pass
// milliseconds, a btkTimeVal or a btkDeadline. Negative milliseconds mean no limit.
struct btkWaitLimit {
  btkWaitLimit(int32_t limit);
  btkWaitLimit(const btkTimeVal& timeOut) : milliseconds(timeOut.ToWait()) {}
  btkWaitLimit(const btkDeadline& deadline) : btkWaitLimit(deadline.Left()) {}
  uint32_t milliseconds;  // or win::FOREVER
};
