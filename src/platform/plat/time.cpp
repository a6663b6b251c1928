/*
 * Reads system clocks in whole milliseconds, and sleeps on after a signal.
 */
#include "platform/plat/time.h"

#include <time.h>

#include <cerrno>

namespace plat {
namespace {

int64_t Milliseconds(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return static_cast<int64_t>(now.tv_sec) * 1000 + now.tv_nsec / 1000000;
}

}  // namespace

int64_t TickMs() { return Milliseconds(CLOCK_BOOTTIME); }

int64_t ElapsedMs() {
  static const int64_t start = Milliseconds(CLOCK_MONOTONIC);
  return Milliseconds(CLOCK_MONOTONIC) - start;
}

void SleepMs(int milliseconds) {
  timespec left = {milliseconds / 1000, milliseconds % 1000 * 1000000L};
  // A signal ends the call early and leaves the remaining time in `left`, so the next round sleeps
  // only for the rest.
  while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR) {}
}

}  // namespace plat
