#include "geometry/dmd/quaternion.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "geometry/dm/rotation.h"

void dmdQuaternionInverse(double out[4], const double quaternion[4]) {
  dmRotationInverse(out, quaternion);
}

void dmdQuaternionMultiply(double out[4], const double a[4], const double b[4]) {
  dmRotationProduct(out, a, b);
}

void dmdQuaternionFromAxisAngle(double out[4], const double axis[3], double angle) {
  assert(angle == 0 || !(std::abs(std::hypot(axis[0], axis[1], axis[2]) - 1) > 1e-6));
  const double sign = std::cos(angle / 2) < 0 ? -1 : 1;
  for (int i = 0; i < 3; i++) out[i] = sign * std::sin(angle / 2) * axis[i];
  out[3] = sign * std::cos(angle / 2);
}

// Rotates a point by multiplying quaternions. The point gets the scalar part w = 1, which is still
// 1 in the result. So dmdQuaternionMultiply, which negates products with a negative w, can't
// reverse the point.
void dmdQuaternionRotatePoint(double out[3], const double point[3], const double quaternion[4]) {
  const double extended[4] = {point[0], point[1], point[2], 1};
  double inverse[4];
  double product[4];
  dmdQuaternionInverse(inverse, quaternion);
  dmdQuaternionMultiply(product, extended, inverse);
  dmdQuaternionMultiply(product, quaternion, product);
  std::copy_n(product, 3, out);
}

void dmdQuaternionFromVector(double out[4], const double axis[3], double angle) {
  const double length = std::hypot(axis[0], axis[1], axis[2]);
  // A shorter axis than this is only a rounding error and gives no rotation.
  const bool turns = length >= dmRotationRounding<double>;
  const double unit[3] = {axis[0] / length, axis[1] / length, axis[2] / length};
  const double none[3] = {};
  dmdQuaternionFromAxisAngle(out, turns ? unit : none, turns ? angle : 0);
}
