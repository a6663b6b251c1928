// The arc of a dimension of an angle.
#pragma once

#include <optional>
#include <vector>

#include "geometry/dmd/vector.h"

struct dtarnDimensionLocation;

struct dtarnDimensionArc {
  dmdVector centre;
  double radius;
  dmdVector start, side;  // of length 1: to the first arrow, and from there on
  double angle;           // to the second arrow, in radians; above 0

  dmdVector pointAt(double at) const;
  double angleOf(const dmdVector& point) const;  // 0 to 2 pi
  // A line along a part of it.
  std::vector<dmdVector> divide(double from, double to) const;
};

// Where the witness lines meet. None when nothing tells: `degrees` is the value.
std::optional<dtarnDimensionArc> dtarnDimensionFindArc(const dtarnDimensionLocation& location,
                                                       double degrees);
