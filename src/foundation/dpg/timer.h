// Measuring time: subtract the results of two calls. Only programs outside the repository use this
// header.
#pragma once

#include <chrono>

// Returns milliseconds, with fractions, since a fixed moment in the past.
inline double dpgTimerElapsedMs() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration<double, std::milli>(now).count();
}
