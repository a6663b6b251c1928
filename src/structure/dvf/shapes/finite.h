// Numbers from models and files that geometry can work with.
#pragma once

#include <algorithm>
#include <cmath>
#include <iterator>

struct dvfShape;

// Of each container of numbers. Beyond the limit squares and products overflow.
template <class... Values>
bool dvfAreFinite(const Values&... values) {
  constexpr double kLimit = 1e30;
  const auto isFinite = [](double value) { return std::fabs(value) < kLimit; };
  return (std::all_of(std::begin(values), std::end(values), isFinite) && ...);
}

// Takes out of the shape what lies anywhere else: datums, exact curves and surfaces, and mass
// properties. Triangles and lines stay, whose points are finite. How much there was.
int dvfShapeDropInfinite(dvfShape* shape);
