// Inside the library: arrays of homogeneous points (w * x, w * y, w * z, w).
#pragma once

#include <cmath>
#include <cstdint>

#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"

inline dmdVector dnrbCartesian(const double point[4]) {
  return {point[0] / point[3], point[1] / point[3], point[2] / point[3]};
}

inline void dnrbHomogeneous(const dmdVector& point, double weight, double out[4]) {
  (weight * point).store(out);
  out[3] = weight;
}

inline bool dnrbPointsAreFinite(int32_t count, const double (*points)[4]) {
  for (int32_t i = 0; i < count; i++) {
    for (int k = 0; k < 4; k++) {
      if (!std::isfinite(points[i][k])) return false;
    }
  }
  return true;
}

// Moves points of any weight, those at infinity too.
void dnrbPointsTransform(int32_t count, double (*points)[4], const double matrix[16]);

// The matrices of frames (control_polygon.h). The last two answer false for a flat frame.
void dnrbFrameFromLocal(double matrix[16], const double origin[3], const double x[3],
                        const double y[3], const double z[3]);
bool dnrbFrameToLocal(double matrix[16], const double origin[3], const double x[3],
                      const double y[3], const double z[3]);
bool dnrbFrameChange(double matrix[16], const double targetOrigin[3], const double targetX[3],
                     const double targetY[3], const double targetZ[3], const double sourceOrigin[3],
                     const double sourceX[3], const double sourceY[3], const double sourceZ[3]);
