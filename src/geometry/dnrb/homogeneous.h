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

// Adds up homogeneous points, each multiplied by a factor. Evaluation spends most of its time on
// these sums. The four coordinates are stored as two pairs, because compilers then use instructions
// that add two numbers at once.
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

// Transforms homogeneous points of any weight, even points at infinity.
void dnrbPointsTransform(int32_t count, double (*points)[4], const double matrix[16]);

// These functions compute matrices that convert points. The point (a, b, c) in a local frame is the
// point origin + a * x + b * y + c * z in the world. dnrbFrameFromLocal converts local points to
// the world, and dnrbFrameToLocal does the reverse. dnrbFrameChange moves points together with
// their frame, from the source frame to the target frame. The last two return false when the axes
// of the local or source frame lie in one plane.
void dnrbFrameFromLocal(double matrix[16], const double origin[3], const double x[3],
                        const double y[3], const double z[3]);
bool dnrbFrameToLocal(double matrix[16], const double origin[3], const double x[3],
                      const double y[3], const double z[3]);
bool dnrbFrameChange(double matrix[16], const double targetOrigin[3], const double targetX[3],
                     const double targetY[3], const double targetZ[3], const double sourceOrigin[3],
                     const double sourceX[3], const double sourceY[3], const double sourceZ[3]);
