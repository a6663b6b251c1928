// The arc of an angular dimension.
#pragma once

#include <optional>
#include <vector>

#include "geometry/dmd/vector.h"

struct dtarnDimensionLocation;

struct dtarnDimensionArc {
  dmdVector centre;
  double radius;
  // Unit vectors from the centre: to the first arrow, and at a right angle to it in the direction
  // of the arc.
  dmdVector start, side;
  double angle;  // from the first arrow to the second, in radians; above 0

  dmdVector pointAt(double at) const;
  double angleOf(const dmdVector& point) const;  // from the first arrow, 0 to 2 pi
  // Returns points along the arc between two angles.
  std::vector<dmdVector> divide(double from, double to) const;
};

// Finds the arc, whose centre is where the witness lines meet. `degrees` is the value of the
// dimension. Returns nothing when the host's points don't determine an arc.
std::optional<dtarnDimensionArc> dtarnDimensionFindArc(const dtarnDimensionLocation& location,
                                                       double degrees);
