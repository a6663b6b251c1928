// Limits of the kernel: what a job demands of exact geometry and its triangles. Whoever needs them is
// handed them, or the tolerance alone.
#pragma once

#include <cstdint>

constexpr double kNoLimit = 3.4028234663852886e+38;

struct dglSettings {
  double tolerance = kNoLimit;  // between points, in model units
  double maxChordHeight = kNoLimit;
  double maxEdgeAngle = 1.309;  // radians: 75 degrees
  double maxEdgeAngleCos = 0.259;
  double maxEdgeLength = -1;  // none
  int32_t coedgePrefer = 0;
  bool simplifySurfaces = false;  // dglFaceCheck looks for simpler kinds of the same shape
};
