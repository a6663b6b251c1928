// Inside the readers: numbers from a file that geometry can work with.
#pragma once

#include <algorithm>
#include <cmath>

namespace ol {

// Of each container of numbers. Beyond the limit squares and products overflow.
template <class... Values>
bool areFinite(const Values&... values) {
  constexpr double kLimit = 1e30;
  const auto isFinite = [](double value) { return std::fabs(value) < kLimit; };
  return (std::all_of(values.begin(), values.end(), isFinite) && ...);
}

}  // namespace ol
