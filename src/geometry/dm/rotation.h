// Rotations for the libraries of single and of double precision, with templates for the number
// type.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

// Largest rounding error in the dot product of two perpendicular unit vectors, which should be 0.
template <class T>
constexpr T dmRotationRounding = 4 * std::numeric_limits<T>::epsilon();

// Computes the quaternion (x, y, z, w), with w >= 0, from the rotation part of a 4x4 matrix.
//
// With a positive trace, w is above 1/2. Otherwise the largest diagonal element belongs to the
// largest of x, y and z. So the divisor is never small (K. Shoemake, Polar Matrix Decomposition,
// 1994).
template <class T>
void dmRotationToQuaternion(T q[4], const T m[16]) {
  const auto at = [m](int row, int column) { return m[4 * row + column]; };
  const T trace = at(0, 0) + at(1, 1) + at(2, 2);
  if (trace > 0) {
    const T s = std::sqrt(trace + 1);
    const T f = T(0.5) / s;
    q[0] = (at(1, 2) - at(2, 1)) * f;
    q[1] = (at(2, 0) - at(0, 2)) * f;
    q[2] = (at(0, 1) - at(1, 0)) * f;
    q[3] = s / 2;
  } else {
    int i = at(1, 1) > at(0, 0) ? 1 : 0;
    if (at(2, 2) > at(i, i)) i = 2;
    const int j = (i + 1) % 3;
    const int k = (j + 1) % 3;
    const T s = std::sqrt(at(i, i) - (at(j, j) + at(k, k)) + 1);
    const T f = T(0.5) / s;
    q[i] = s / 2;
    q[j] = (at(i, j) + at(j, i)) * f;
    q[k] = (at(i, k) + at(k, i)) * f;
    q[3] = (at(j, k) - at(k, j)) * f;
  }
  if (q[3] < 0) {
    for (int i = 0; i < 4; i++) q[i] = -q[i];
  }
}

// Multiplies the quaternions a and b. When w is negative in the result, all four numbers are
// negated, which gives the same rotation.
template <class T>
void dmRotationProduct(T out[4], const T a[4], const T b[4]) {
  const T q[4] = {a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1],
                  a[3] * b[1] - a[0] * b[2] + a[1] * b[3] + a[2] * b[0],
                  a[3] * b[2] + a[0] * b[1] - a[1] * b[0] + a[2] * b[3],
                  a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2]};
  for (int i = 0; i < 4; i++) out[i] = q[3] < 0 ? -q[i] : q[i];
}

template <class T>
void dmRotationInverse(T out[4], const T q[4]) {
  const T square = q[0] * q[0] + q[1] * q[1] + q[2] * q[2] + q[3] * q[3];
  for (int i = 0; i < 3; i++) out[i] = -q[i] / square;
  out[3] = q[3] / square;
}

// Replaces a 3x3 matrix M that is almost orthonormal by its orthogonal factor M (MᵀM)^(-1/2). This
// uses the binomial series of (1 + E)^(-1/2) with E = MᵀM - 1 (Å. Björck and C. Bowie, An Iterative
// Algorithm for Computing the Best Estimate of an Orthogonal Matrix, 1971). Nine terms leave an
// error below |E|^10.
template <class T>
void dmRotationOrthonormalise(T matrix[9]) {
  constexpr T kSeries[] = {T(-1.0 / 2),      T(3.0 / 8),        T(-5.0 / 16),
                           T(35.0 / 128),    T(-63.0 / 256),    T(231.0 / 1024),
                           T(-429.0 / 2048), T(6435.0 / 32768), T(-12155.0 / 65536)};
  const auto multiply = [](T out[9], const T a[9], const T b[9]) {
    T product[9];
    for (int i = 0; i < 3; i++) {
      for (int j = 0; j < 3; j++) {
        product[3 * i + j] = a[3 * i] * b[j] + a[3 * i + 1] * b[3 + j] + a[3 * i + 2] * b[6 + j];
      }
    }
    std::copy_n(product, 9, out);
  };
  T error[9];
  for (int i = 0; i < 3; i++) {
    for (int j = 0; j < 3; j++) {
      error[3 * i + j] = matrix[i] * matrix[j] + matrix[3 + i] * matrix[3 + j] +
                         matrix[6 + i] * matrix[6 + j] - T(i == j);
    }
  }
  T power[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  T root[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  for (const T coefficient : kSeries) {
    multiply(power, power, error);
    for (int i = 0; i < 9; i++) root[i] += coefficient * power[i];
  }
  multiply(matrix, matrix, root);
}

// Splits a 4x4 matrix into translation, rotation (a quaternion) and scale; each output may be null.
// A mirroring matrix gives a negative third scale. Returns false for a matrix that also shears or
// that has an axis of length 0; rotation and scale are then those of the identity.
template <class T>
bool dmRotationDecompose(T translation[3], T rotation[4], T scale[3], const T matrix[16]) {
  constexpr T kTiny = dmRotationRounding<T>;
  // Largest squared difference between the third row and the cross product of the other two, which
  // corresponds to 6 degrees. With a larger limit, a slight shear would pass as a rotation; with a
  // smaller one, a rotation that is given with few digits would be refused.
  constexpr T kLargestError = T(0.01);
  if (translation) std::copy_n(matrix + 12, 3, translation);
  if (!rotation && !scale) return true;

  T unit[9];
  T lengths[3];
  bool sound = true;
  for (int row = 0; row < 3; row++) {
    const T* r = matrix + 4 * row;
    lengths[row] = std::hypot(r[0], r[1], r[2]);
    sound = sound && lengths[row] != 0;
    for (int k = 0; k < 3; k++) unit[3 * row + k] = r[k] / lengths[row];
  }
  T error = 0;
  if (sound) {
    T cross[3];
    for (int k = 0; k < 3; k++) {
      const int i = (k + 1) % 3, j = (k + 2) % 3;
      cross[k] = unit[i] * unit[3 + j] - unit[j] * unit[3 + i];
    }
    const auto measure = [&] {
      T sum = 0;
      for (int k = 0; k < 3; k++) sum += (cross[k] - unit[6 + k]) * (cross[k] - unit[6 + k]);
      return sum;
    };
    error = measure();
    if (error > kLargestError) {
      int k = 0;
      while (k < 3 && std::abs(cross[k]) <= kTiny) k++;
      if (k < 3 && cross[k] * unit[6 + k] < 0) {  // a mirror
        for (int i = 6; i < 9; i++) unit[i] = -unit[i];
        lengths[2] = -lengths[2];
        error = measure();
      }
      sound = error <= kLargestError;
    }
  }
  if (!sound) {
    if (scale) std::fill_n(scale, 3, T(1));
    if (rotation) std::fill_n(rotation, 3, T(0));
    if (rotation) rotation[3] = 1;
    return false;
  }
  if (rotation) {
    if (error > kTiny) dmRotationOrthonormalise(unit);
    T full[16] = {};
    for (int i = 0; i < 9; i++) full[i / 3 * 4 + i % 3] = unit[i];
    dmRotationToQuaternion(rotation, full);
  }
  if (scale) std::copy_n(lengths, 3, scale);
  return true;
}
