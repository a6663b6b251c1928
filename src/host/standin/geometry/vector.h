// Sums and products of points, which are vectors as well.
#pragma once

#include <cmath>
#include <numbers>

#include "host/standin/geometry/matrix.h"

namespace host {

constexpr double kPi = std::numbers::pi;
// Points that are nearer to each other count as the same; in units of the model.
constexpr double kSame = 1e-6;

inline Point operator+(const Point& a, const Point& b) {
  return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
inline Point operator-(const Point& a, const Point& b) {
  return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
inline Point operator*(double factor, const Point& a) {
  return {factor * a[0], factor * a[1], factor * a[2]};
}
inline double dot(const Point& a, const Point& b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
inline Point cross(const Point& a, const Point& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
inline double length(const Point& a) { return std::hypot(a[0], a[1], a[2]); }
inline double distance(const Point& a, const Point& b) { return length(a - b); }
// Returns the vector with length 1. A vector of length 0 is returned unchanged.
inline Point unit(const Point& a) {
  const double size = length(a);
  return size > 0 ? (1 / size) * a : a;
}
inline Point between(const Point& a, const Point& b, double share) { return a + share * (b - a); }

// Returns the matrix with the axes x, y and their cross product, and the origin.
inline Matrix frameOf(const Point& origin, const Point& x, const Point& y) {
  const Point z = cross(x, y);
  return {x[0], x[1], x[2], 0, y[0],      y[1],      y[2],      0,
          z[0], z[1], z[2], 0, origin[0], origin[1], origin[2], 1};
}

}  // namespace host
