// Straight lines between two points.
#pragma once

#include <algorithm>

#include "geometry/dmd/vector.h"

// Returns the square of the distance between `p` and the nearest point of the line from `a` to `b`.
inline double dmdSquaredDistanceFromSegment(const dmdVector& p, const dmdVector& a,
                                            const dmdVector& b) {
  const dmdVector from = p - a, way = b - a;
  const double size = squaredLength(way);
  const double share = size > 0 ? std::clamp(dot(from, way) / size, 0.0, 1.0) : 0;
  return squaredLength(from - share * way);
}
