// The arc that an angular dimension has in place of a straight dimension line.
#pragma once

#include <optional>
#include <vector>

#include "geometry/dmd/vector.h"

struct dtarnDimensionLocation;

struct dtarnDimensionArc {
  dmdVector centre;
  double radius;
  // Unit vectors that start at the centre. `start` points to the first arrow. `side` is at a right
  // angle to it, on the side to which the arc runs.
  dmdVector start, side;
  double angle;  // from the first arrow to the second, in radians; above 0

  dmdVector pointAt(double at) const;
  double angleOf(const dmdVector& point) const;  // from the first arrow, 0 to 2 pi
  // Returns points along the arc between two angles, for drawing it as short lines. The angles are
  // in radians and count from the first arrow.
  std::vector<dmdVector> divide(double from, double to) const;
};

// Finds the arc of an angular dimension. Its centre is the point at which the two witness lines
// meet, the lines that lead from the measured edges to the arc. `degrees` is the value of the
// dimension. Returns nothing when the host's points don't determine an arc.
std::optional<dtarnDimensionArc> dtarnDimensionFindArc(const dtarnDimensionLocation& location,
                                                       double degrees);
