// Finds numbers in models and files that are too large for geometry, infinite or not numbers.
#pragma once

#include <algorithm>
#include <cmath>
#include <iterator>

struct dvfShape;

// Returns true if all numbers in the given arrays are finite and smaller than 1e30. With larger
// ones, products would overflow.
template <class... Values>
bool dvfAreFinite(const Values&... values) {
  constexpr double kLimit = 1e30;
  const auto isFinite = [](double value) { return std::fabs(value) < kLimit; };
  return (std::all_of(std::begin(values), std::end(values), isFinite) && ...);
}

// Removes everything from the shape that contains infinite or much too large numbers: datums, exact
// curves and surfaces, and mass properties. Triangles and lines stay, because their points are
// always finite. Returns the number of removed items.
int dvfShapeDropInfinite(dvfShape* shape);
