// Whether numbers of the host are numbers: neither infinite nor the result of a failed sum.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>

inline bool dtarnIsFinite(double value) { return std::isfinite(value); }
inline bool dtarnIsFinite(std::span<const double> values) {
  return std::all_of(values.begin(), values.end(), [](double v) { return std::isfinite(v); });
}

// Whether it also stays finite in single precision.
inline bool dtarnFitsFloat(double value) { return std::fabs(value) <= double{FLT_MAX}; }

// Of several, points and vectors among them.
template <class... Values>
bool dtarnAreFinite(const Values&... values) {
  return (dtarnIsFinite(values) && ...);
}
