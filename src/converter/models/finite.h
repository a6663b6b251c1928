// Checks that numbers from the host are finite, that is neither infinite nor NaN.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>

inline bool dtarnIsFinite(double value) { return std::isfinite(value); }
inline bool dtarnIsFinite(std::span<const double> values) {
  return std::all_of(values.begin(), values.end(), [](double v) { return std::isfinite(v); });
}

// Returns whether a value is finite and also fits into a `float`.
inline bool dtarnFitsFloat(double value) { return std::fabs(value) <= double{FLT_MAX}; }

// Returns whether all numbers in the arguments are finite. An argument can be a single number, a
// point or a vector.
template <class... Values>
bool dtarnAreFinite(const Values&... values) {
  return (dtarnIsFinite(values) && ...);
}
