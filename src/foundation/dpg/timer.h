// How long something takes: the difference of two calls.
#pragma once

#include <chrono>

// Milliseconds with their fractions, from some moment before the process began.
inline double dpgTimerElapsedMs() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration<double, std::milli>(now).count();
}
