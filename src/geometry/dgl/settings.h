// What a job demands of exact geometry and its triangles. There is no global copy: functions take
// these settings, or the tolerance alone, as an argument.
#pragma once

#include <cstdint>

constexpr double kNoLimit = 3.4028234663852886e+38;

struct dglSettings {
  double tolerance = kNoLimit;  // largest distance between points that count as one, in model units
  double maxChordHeight = kNoLimit;
  double maxEdgeAngle = 1.309;  // radians: 75 degrees
  double maxEdgeAngleCos = 0.259;
  double maxEdgeLength = -1;  // negative: no limit
  int32_t coedgePrefer = 0;
  // Whether dglFaceCheck replaces surfaces by simpler kinds of the same shape, for example a flat
  // ruled surface by a plane.
  bool simplifySurfaces = false;
};
