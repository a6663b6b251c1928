// Inside the library: arrays of homogeneous points (w * x, w * y, w * z, w).
#pragma once

#include <cmath>
#include <cstdint>
#include <cstring>

#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"

inline dmdVector dnrbCartesian(const double point[4]) {
  return {point[0] / point[3], point[1] / point[3], point[2] / point[3]};
}

inline void dnrbHomogeneous(const dmdVector& point, double weight, double out[4]) {
  (weight * point).store(out);
  out[3] = weight;
}

// A weighted sum of such points. Compilers take the numbers one by one unless told that they come
// in pairs, and these sums are what evaluation spends its time on.
class dnrbPointSum {
 public:
  void add(double factor, const double point[4]) {
    Pair xy, zw;
    memcpy(&xy, point, sizeof xy);
    memcpy(&zw, point + 2, sizeof zw);
    xy_ += factor * xy;
    zw_ += factor * zw;
  }
  void add(double factor, const dnrbPointSum& sum) {
    xy_ += factor * sum.xy_;
    zw_ += factor * sum.zw_;
  }
  void store(double point[4]) const {
    memcpy(point, &xy_, sizeof xy_);
    memcpy(point + 2, &zw_, sizeof zw_);
  }

 private:
  using Pair = double __attribute__((vector_size(2 * sizeof(double))));
  Pair xy_ = {0, 0};
  Pair zw_ = {0, 0};
};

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
