// Vectors with operators, for use inside functions. Interfaces pass plain double[3].
#pragma once

#include <algorithm>
#include <cmath>

struct dmdVector {
  double x;
  double y;
  double z;

  dmdVector() = default;
  dmdVector(double x, double y, double z) : x(x), y(y), z(z) {}
  dmdVector(const double p[3]) : x(p[0]), y(p[1]), z(p[2]) {}

  void store(double p[3]) const {
    p[0] = x;
    p[1] = y;
    p[2] = z;
  }
};

inline dmdVector operator+(const dmdVector& a, const dmdVector& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline dmdVector operator-(const dmdVector& a, const dmdVector& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline dmdVector operator*(double f, const dmdVector& a) { return {f * a.x, f * a.y, f * a.z}; }

inline double dot(const dmdVector& a, const dmdVector& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline dmdVector cross(const dmdVector& a, const dmdVector& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double squaredLength(const dmdVector& a) { return dot(a, a); }
inline double length(const dmdVector& a) { return std::sqrt(dot(a, a)); }

// Returns the vector scaled to length 1, or `a` itself when its length is 0.
inline dmdVector unit(const dmdVector& a) {
  const double size = length(a);
  return size > 0 ? 1 / size * a : a;
}

// Returns the angle in radians between two vectors of length 1.
inline double angleBetween(const dmdVector& a, const dmdVector& b) {
  return std::acos(std::clamp(dot(a, b), -1.0, 1.0));
}
