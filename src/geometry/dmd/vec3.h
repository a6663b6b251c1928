// Vectors of three doubles. An output may be an input.
#pragma once

#include <cmath>

namespace vec3 {

inline void copy(double out[3], const double v[3]) {
  for (int i = 0; i < 3; i++) out[i] = v[i];
}

inline void scale(double v[3], double factor) {
  for (int i = 0; i < 3; i++) v[i] *= factor;
}

inline double dot(const double a[3], const double b[3]) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

inline void cross(double out[3], const double a[3], const double b[3]) {
  const double x = a[1] * b[2] - a[2] * b[1];
  const double y = a[2] * b[0] - a[0] * b[2];
  const double z = a[0] * b[1] - a[1] * b[0];
  out[0] = x;
  out[1] = y;
  out[2] = z;
}

inline double length(const double v[3]) { return std::sqrt(dot(v, v)); }

// Scales a vector to length 1. False for a vector of length 0, which is unchanged.
inline bool normalise(double v[3]) {
  const double size = length(v);
  if (!(size > 0)) return false;
  scale(v, 1 / size);
  return true;
}

}  // namespace vec3
