/*
 * Calculates with intervals and calendar times, and measures deadlines on a steady clock. Results
 * of the interval arithmetic pass through normalised, which aligns the signs and limits the
 * seconds to 32 bits. Operators test for infinite operands first, because infinity is an ordinary
 * number in `seconds` and would otherwise be calculated with. A wait goes from btkDeadline::Left
 * through ToWait to the milliseconds in btkWaitLimit.
 */
#include "toolkit/time/time.h"

#include <algorithm>
#include <chrono>
#include <climits>

#include "platform/win/time.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"

namespace {

constexpr int32_t kMillion = 1000000;

int32_t clamped(int64_t value) {
  return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

btkTimeVal normalised(int64_t seconds, int64_t microseconds) {
  if (microseconds < -kMillion) {
    microseconds += kMillion, seconds--;
  } else if (microseconds > kMillion) {
    microseconds -= kMillion, seconds++;
  }
  // Gives both parts the same sign without changing the sum: 2 s and -300000 us become 1 s and
  // 700000 us.
  if (microseconds < 0 && seconds > 0) {
    microseconds += kMillion, seconds--;
  } else if (microseconds > 0 && seconds < 0) {
    microseconds -= kMillion, seconds++;
  }
  // The constructor with two arguments calls Normalize, which calls this function, so using it
  // here would recurse without end.
  btkTimeVal time;
  time.seconds = clamped(seconds);
  // An infinite or limited result keeps 0 microseconds, so it compares equal to Infinite().
  if (seconds == time.seconds && !time.IsInfinite()) {
    time.microseconds = static_cast<int32_t>(microseconds);
  }
  return time;
}

}  // namespace

btkTimeVal::btkTimeVal(int32_t wholeSeconds, int32_t moreMicroseconds)
    : seconds(wholeSeconds), microseconds(moreMicroseconds) {
  Normalize();
}

btkTimeVal::btkTimeVal(double time) {
  // Written as a negation so that NaN, which fails every comparison, becomes infinite too and
  // never reaches the casts.
  if (!(time < BTK_INFINITE_SECONDS)) {
    seconds = BTK_INFINITE_SECONDS;
    return;
  }
  time = std::max(time, double{INT32_MIN});
  seconds = static_cast<int32_t>(time);
  // Both casts round towards zero, so the signs agree: -1.5 gives -1 and -500000.
  microseconds = static_cast<int32_t>((time - seconds) * kMillion);
}

btkTimeVal btkTimeVal::Now() {
  win::MillisecondTime now = {};
  btk_ftime_rtl(&now);
  return normalised(now.seconds, now.milliseconds * 1000);
}

btkTimeVal btkTimeVal::OfMicroseconds(int64_t total) {
  // Division and remainder round towards zero, so both parts have the sign of `total`.
  return normalised(total / kMillion, total % kMillion);
}

btkTimeVal btkTimeVal::Difference(const btkTime& later, const btkTime& earlier) {
  return normalised(std::max<int64_t>(later.seconds - earlier.seconds, 0), 0);
}

btkTimeVal& btkTimeVal::Normalize() {
  if (!IsInfinite()) *this = normalised(seconds, microseconds);
  return *this;
}

int32_t btkTimeVal::ToMilliseconds() const { return clamped(Total() / 1000); }
int32_t btkTimeVal::ToMicroseconds() const { return clamped(Total()); }
// Even the largest interval is about 2.1e18 ns, which fits into 64 bits before it is limited.
int32_t btkTimeVal::ToNanoseconds() const { return clamped(Total() * 1000); }

uint32_t btkTimeVal::ToWait() const {
  if (IsInfinite()) return win::FOREVER;
  // Rounding up turns 1 us into 1 ms; as 0, it would make a waiting loop spin. Finite waits end at
  // INT32_MAX ms, about 24.8 days.
  return static_cast<uint32_t>(std::clamp<int64_t>((Total() + 999) / 1000, 0, INT32_MAX));
}

void btkTimeVal::Sleep() const { win::Sleep(ToWait()); }

btkTimeVal operator+(const btkTimeVal& a, const btkTimeVal& b) {
  if (a.IsInfinite()) return a;
  if (b.IsInfinite()) return b;
  // Added in 64 bits, so that normalised sees the true sum and can limit it.
  return normalised(int64_t{a.seconds} + b.seconds, int64_t{a.microseconds} + b.microseconds);
}

btkTimeVal operator-(const btkTimeVal& a, const btkTimeVal& b) {
  if (a.IsInfinite()) return a;
  if (b.IsInfinite()) return b;
  return normalised(int64_t{a.seconds} - b.seconds, int64_t{a.microseconds} - b.microseconds);
}

btkTimeVal& operator-=(btkTimeVal& a, const btkTimeVal& b) { return a = a - b; }

btkTimeVal operator*(const btkTimeVal& a, uint32_t factor) {
  if (a.IsInfinite()) return a;
  int64_t total = 0;
  // An overflow takes more than 2000 seconds, so `seconds` isn't 0 and shows the sign. The
  // replacement then becomes infinite or the lowest value.
  if (__builtin_mul_overflow(a.Total(), factor, &total))
    total = a.seconds < 0 ? INT64_MIN : INT64_MAX;
  return btkTimeVal::OfMicroseconds(total);
}

btkTimeVal operator/(const btkTimeVal& a, int32_t divisor) {
  if (a.IsInfinite()) return a;
  if (divisor == 0 || divisor == BTK_INFINITE_SECONDS) return {};
  return btkTimeVal::OfMicroseconds(a.Total() / divisor);
}

int32_t operator/(const btkTimeVal& a, const btkTimeVal& b) {
  // Tested first, so infinite divided by infinite is infinite, not 0.
  if (a.IsInfinite()) return BTK_INFINITE_SECONDS;
  if (b.IsInfinite()) return 0;
  return b.Total() == 0 ? BTK_INFINITE_SECONDS : clamped(a.Total() / b.Total());
}

namespace {

int64_t steadyMicroseconds() {
  using std::chrono::steady_clock, std::chrono::microseconds, std::chrono::duration_cast;
  int64_t now = 0;
  // The reading goes through btkSbCall so that a replay can supply the recorded `now`.
  btkSbCall(
      "steady_clock",
      [&] { now = duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count(); },
      [&](btkSbRecord& record) { record.block(&now, sizeof(now)); });
  return now;
}

}  // namespace

btkDeadline::btkDeadline(const btkTimeVal& timeOut) : isInfinite_(timeOut.IsInfinite()) {
  // An infinite deadline leaves end_ at 0; Left doesn't read it then.
  if (!isInfinite_) end_ = steadyMicroseconds() + timeOut.Total();
}

btkTimeVal btkDeadline::Left() const {
  if (isInfinite_) return btkTimeVal::Infinite();
  return btkTimeVal::OfMicroseconds(std::max<int64_t>(end_ - steadyMicroseconds(), 0));
}

btkWaitLimit::btkWaitLimit(int32_t limit)
    : milliseconds(limit < 0 ? win::FOREVER : static_cast<uint32_t>(limit)) {}

// The microseconds count as well: 3.5 seconds isn't 3.
bool btk_timeval_is(const btkTimeVal& value, int32_t wholeSeconds) { return value == wholeSeconds; }
bool btk_timeval_is_not(const btkTimeVal& value, int32_t wholeSeconds) {
  return value != wholeSeconds;
}

btkTime* btk_time_copy(btkTime* target, const btkTime& source) {
  *target = source;
  return target;
}

btkTime* btk_time_now(btkTime* now) {
  now->seconds = btk_time(nullptr);
  return now;
}

btkTime operator+(const btkTime& time, const btkTimeVal& interval) {
  return {time.seconds + interval.seconds};
}

btkTime operator-(const btkTime& time, const btkTimeVal& interval) {
  // The microseconds are dropped: 10 minus 1.9 seconds gives 9.
  return {time.seconds - interval.seconds};
}
