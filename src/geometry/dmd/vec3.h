// Vectors of three doubles. An output may be an input.
#pragma once

#include <cmath>

namespace vec3 {

inline void Copy(double out[3], const double v[3]) {
  for (int i = 0; i < 3; i++) out[i] = v[i];
}

inline void Scale(double v[3], double factor) {
  for (int i = 0; i < 3; i++) v[i] *= factor;
}

inline double Dot(const double a[3], const double b[3]) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

inline void Cross(double out[3], const double a[3], const double b[3]) {
  const double x = a[1] * b[2] - a[2] * b[1];
  const double y = a[2] * b[0] - a[0] * b[2];
  const double z = a[0] * b[1] - a[1] * b[0];
  out[0] = x;
  out[1] = y;
  out[2] = z;
}

inline double Length(const double v[3]) { return std::sqrt(Dot(v, v)); }

// False for a vector of length 0, which stays as it is.
inline bool Normalise(double v[3]) {
  const double length = Length(v);
  if (!(length > 0)) return false;
  Scale(v, 1 / length);
  return true;
}

}  // namespace vec3
