// Limits of the kernel, shared by everything in the process. The structure model sets them for each
// job (dvfSetTolerance and its kin).
#pragma once

#include <cstdint>

constexpr double kNoLimit = 3.4028234663852886e+38;

struct dglSettings {
  double tolerance = kNoLimit;  // between points, in model units
  double toleranceSquared = kNoLimit;
  double maxChordHeight = kNoLimit;
  double maxChordHeightSquared = kNoLimit;
  double maxEdgeAngle = 1.309;  // radians: 75 degrees
  double maxEdgeAngleCos = 0.259;
  double maxEdgeLength = -1;  // none
  int32_t coedgePrefer = 0;
  bool usePSList = false;
  bool simplifySurfaces = false;  // dglFaceCheck looks for simpler kinds of the same shape
};

extern dglSettings dglLimits;
