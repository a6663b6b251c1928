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

// An interval. Both parts always have the same sign, and there are at most a million microseconds.
// If the seconds don't fit into 32 bits, the interval becomes infinite, or the lowest value.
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

  // Rounded towards zero, and limited to 32 bits.
  int32_t ToMilliseconds() const;
  int32_t ToMicroseconds() const;
  int32_t ToNanoseconds() const;
  int64_t Total() const { return int64_t{seconds} * 1000000 + microseconds; }

  // The time for a system call in milliseconds, rounded up. 0 for a negative interval, FOREVER for
  // an infinite one.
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

// If one operand is infinite, the result is that operand. If both are, it is the left one.
btkTimeVal operator+(const btkTimeVal& a, const btkTimeVal& b);
btkTimeVal operator-(const btkTimeVal& a, const btkTimeVal& b);
btkTimeVal& operator-=(btkTimeVal& a, const btkTimeVal& b);
btkTimeVal operator*(const btkTimeVal& a, uint32_t factor);
btkTimeVal operator/(const btkTimeVal& a, int32_t divisor);  // 0 if divisor is BTK_INFINITE_SECONDS
int32_t operator/(const btkTimeVal& a, const btkTimeVal& b);  // how many times b fits into a

// Adds or subtracts the whole seconds of the interval. An infinite interval isn't treated
// specially, so check for it first.
btkTime operator+(const btkTime& time, const btkTimeVal& interval);
btkTime operator-(const btkTime& time, const btkTimeVal& interval);

// The end of a time-out. Changes of the system's clock don't affect it. In the replay of a
// recording (sandbox/controller.h) it uses the recorded times, so a loop ends after the
// same number of rounds.
class btkDeadline {
 public:
  explicit btkDeadline(const btkTimeVal& timeOut);

  btkTimeVal Left() const;  // 0 after the end
  bool HasPassed() const { return Left() == btkTimeVal(); }

 private:
  bool isInfinite_;
  int64_t end_ = 0;  // microseconds
};

// The time limit of a wait, from any of the types that callers use. Negative
// milliseconds mean no limit.
struct btkWaitLimit {
  btkWaitLimit(int32_t limit);
  btkWaitLimit(const btkTimeVal& timeOut) : milliseconds(timeOut.ToWait()) {}
  btkWaitLimit(const btkDeadline& deadline) : btkWaitLimit(deadline.Left()) {}
  uint32_t milliseconds;  // or win::FOREVER
};
