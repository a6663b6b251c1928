#include "geometry/dm/quaternion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "geometry/dm/rotation.h"

namespace {

// Limit for the squared sine of the middle Euler angle. Above it, the first and the last rotation
// are about almost the same axis, and rounding errors would make their two angles inexact. So both
// are replaced by one rotation about z.
constexpr double kGimbal = 0.9999999;

// The order of the axes (0 for x, 1 for y, 2 for z) about which the rotations of Euler angles are
// made: M = R(first) R(second) R(third).
struct EulerOrder {
  int first;
  int second;
  int third;
};

void matrixToEuler(double angles[3], const double m[16], const EulerOrder& order) {
  const auto at = [m](int row, int column) { return m[4 * row + column]; };
  const auto [a, b, c] = order;
  const double sine = -at(a, c);
  if (sine * sine < kGimbal) {
    angles[b] = std::atan2(sine, std::sqrt(1 - sine * sine));
    angles[a] = std::atan2(at(b, c), at(c, c));
    angles[c] = std::atan2(at(a, b), at(a, a));
  } else {  // the other two rotate about one axis, so z gets the whole angle
    angles[b] = sine < 0 ? -std::numbers::pi / 2 : std::numbers::pi / 2;
    angles[a] = angles[c] = 0;
    angles[2] = a == 2 ? std::atan2(-at(c, b), at(b, b)) : std::atan2(-at(b, a), at(b, b));
  }
}

}  // namespace

int dmQuaternionIdentity(float quaternion[4]) {
  for (int i = 0; i < 4; i++) quaternion[i] = i == 3 ? 1.0f : 0.0f;
  return 0;
}

void dmScaleIdentity(float scale[3]) { std::fill_n(scale, 3, 1.0f); }

void dmQuaternionInverse(float out[4], const float quaternion[4]) {
  dmRotationInverse(out, quaternion);
}

void dmQuaternionMultiply(float out[4], const float a[4], const float b[4]) {
  dmRotationProduct(out, a, b);
}

void dmQuaternionRotatePoint(float out[3], const float point[3], const float quaternion[4]) {
  const float p[4] = {point[0], point[1], point[2], 1};
  float turned[4], back[4];
  dmRotationProduct(turned, quaternion, p);
  dmRotationInverse(back, quaternion);
  dmRotationProduct(turned, turned, back);
  std::copy_n(turned, 3, out);
}

void dmMatrixToQuaternion(float quaternion[4], const float matrix[16]) {
  dmRotationToQuaternion(quaternion, matrix);
}

void dmQuaternionToMatrix(double matrix[16], const double quaternion[4]) {
  const auto [x, y, z, w] =
      std::array<double, 4>{quaternion[0], quaternion[1], quaternion[2], quaternion[3]};
  const double m[16] = {1 - 2 * (y * y + z * z),
                        2 * (x * y + z * w),
                        2 * (x * z - y * w),
                        0,
                        2 * (x * y - z * w),
                        1 - 2 * (x * x + z * z),
                        2 * (y * z + x * w),
                        0,
                        2 * (x * z + y * w),
                        2 * (y * z - x * w),
                        1 - 2 * (x * x + y * y),
                        0,
                        0,
                        0,
                        0,
                        1};
  std::copy_n(m, 16, matrix);
}

void dmQuaternionToAxisAngle(double axis[3], double* angle, const double quaternion[4]) {
  const double length = std::hypot(quaternion[0], quaternion[1], quaternion[2]);
  for (int i = 0; i < 3; i++) axis[i] = length > 0 ? quaternion[i] / length : i == 0;
  // When there is hardly any rotation, w may be rounded to more than 1, for which there is no arc
  // cosine.
  *angle = length > 0 ? 2 * std::acos(std::min(quaternion[3], 1.0)) : 0;
}

void dmMatrixToEulerXYZ(double angles[3], const double matrix[16]) {
  matrixToEuler(angles, matrix, {0, 1, 2});
}

void dmMatrixToEulerZXY(double angles[3], const double matrix[16]) {
  matrixToEuler(angles, matrix, {2, 0, 1});
}

void dmQuaternionToEulerXYZ(double angles[3], const double quaternion[4]) {
  double matrix[16];
  dmQuaternionToMatrix(matrix, quaternion);
  dmMatrixToEulerXYZ(angles, matrix);
}

void dmQuaternionToEulerZXY(double angles[3], const double quaternion[4]) {
  double matrix[16];
  dmQuaternionToMatrix(matrix, quaternion);
  dmMatrixToEulerZXY(angles, matrix);
}
