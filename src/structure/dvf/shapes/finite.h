// Finds numbers in models and files that are too large for geometry, infinite or not numbers.
#pragma once

#include <algorithm>
#include <cmath>
#include <iterator>

struct dvfShape;

// Returns whether all numbers in the given containers are usable. Beyond the limit, squares and
// products overflow.
template <class... Values>
bool dvfAreFinite(const Values&... values) {
  constexpr double kLimit = 1e30;
  const auto isFinite = [](double value) { return std::fabs(value) < kLimit; };
  return (std::all_of(std::begin(values), std::end(values), isFinite) && ...);
}

// Removes everything with unusable numbers from the shape: datums, exact curves and surfaces, and
// mass properties. Triangles and lines stay, because their points are always finite. Returns how
// many items were removed.
int dvfShapeDropInfinite(dvfShape* shape);
