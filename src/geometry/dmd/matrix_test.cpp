/*
 * Checks transforms and quaternions by round trips on random placements and by hand-written
 * matrices with known answers. The random tests build a matrix from a rotation, scales and a
 * translation, then invert it, or split it and put the parts together again. They share one seeded
 * generator, so the numbers a test gets depend on the tests that ran before it.
 */
#include "geometry/dmd/matrix.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "geometry/dmd/quaternion.h"

namespace {

std::mt19937 randomNumbers(11);

double random(double low, double high) {
  return std::uniform_real_distribution<double>(low, high)(randomNumbers);
}

// A turned, scaled and moved frame.
void placement(double matrix[16], const double scale[3]) {
  // The third component is at least 0.1, so the length that divides the axis can't come near 0.
  double axis[3] = {random(-1, 1), random(-1, 1), random(0.1, 1)};
  const double length = std::hypot(axis[0], axis[1], axis[2]);
  for (double& a : axis) a /= length;
  double q[4];
  dmdQuaternionFromAxisAngle(q, axis, random(0, 6));
  for (int row = 0; row < 3; row++) {
    const double unit[3] = {double(row == 0), double(row == 1), double(row == 2)};
    dmdQuaternionRotatePoint(matrix + 4 * row, unit, q);
    // Scaling whole rows stretches the frame along its own axes before the turn, so the rows stay
    // perpendicular and there is no shear.
    for (int k = 0; k < 3; k++) matrix[4 * row + k] *= scale[row];
    matrix[4 * row + 3] = 0;
    matrix[12 + row] = random(-9, 9);
  }
  matrix[15] = 1;
}

TEST(dmdMatrix, InversesUndoEveryPlacement) {
  for (int i = 0; i < 100; i++) {
    const double scale[3] = {random(0.1, 3), random(0.1, 3), random(-3, -0.1)};
    double matrix[16];
    placement(matrix, scale);
    for (const auto invert : {dmdMatrixInvert, dmdMatrixInvertGeneral}) {
      double product[16];
      ASSERT_EQ(invert(product, matrix), 1);
      // The output is also the second factor, which the header allows. k % 5 == 0 picks the
      // diagonal: elements 0, 5, 10 and 15.
      dmdMatrixMultiply(product, matrix, product);
      for (int k = 0; k < 16; k++) EXPECT_NEAR(product[k], k % 5 == 0, 1e-12);
    }
  }
  // Row 2 is the sum of rows 0 and 1, so the determinant is exactly 0.
  const double flat[16] = {1, 0, 0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 0, 0, 0, 1};
  double out[16];
  EXPECT_EQ(dmdMatrixInvert(out, flat), 0);
  EXPECT_EQ(dmdMatrixInvertGeneral(out, flat), 0);
}

// What the parts put together again must be the matrix, for mirrors too.
TEST(dmdMatrix, DecomposedAndPutTogetherAgain) {
  for (int i = 0; i < 100; i++) {
    const double scale[3] = {random(0.1, 3), random(0.1, 3), random(0.1, 3) * (i % 2 ? 1 : -1)};
    double matrix[16];
    placement(matrix, scale);
    double translation[3];
    double rotation[4];
    double found[3];
    ASSERT_EQ(dmdMatrixDecompose(translation, rotation, found, matrix), 1);
    EXPECT_GE(rotation[3], 0);
    for (int row = 0; row < 3; row++) {
      const double axis[3] = {row == 0 ? found[0] : 0, row == 1 ? found[1] : 0,
                              row == 2 ? found[2] : 0};
      double turned[3];
      dmdQuaternionRotatePoint(turned, axis, rotation);
      for (int k = 0; k < 3; k++) EXPECT_NEAR(turned[k], matrix[4 * row + k], 1e-12);
      EXPECT_EQ(translation[row], matrix[12 + row]);
    }
  }
}

TEST(dmdMatrix, WhatIsNoRotationAndScaleKeepsItsTranslation) {
  // Row 1 isn't perpendicular to row 0, and row 2 has length 0.
  const double matrix[16] = {1, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 4, 5, 6, 1};
  double translation[3];
  double rotation[4];
  double scale[3];
  EXPECT_EQ(dmdMatrixDecompose(translation, rotation, scale, matrix), 0);
  EXPECT_EQ(translation[2], 6);
  EXPECT_EQ(rotation[3], 1);
  EXPECT_EQ(scale[1], 1);
}

TEST(dmdQuaternion, HalfATurnAndMore) {
  const double z[3] = {0, 0, 1};
  const double x[3] = {1, 0, 0};
  double q[4];
  // cos(0.75 pi) is negative, so all four numbers change sign to keep w >= 0. The turn still takes
  // x to -y.
  dmdQuaternionFromAxisAngle(q, z, 1.5 * std::numbers::pi);
  EXPECT_GE(q[3], 0);
  double out[3];
  dmdQuaternionRotatePoint(out, x, q);
  EXPECT_NEAR(out[1], -1, 1e-15);

  // Axes of any length.
  const struct {
    double axis[3], angle, expected[4];
  } vectors[] = {
      {{0, 0, 2},
       0.5 * std::numbers::pi,
       {0, 0, std::sin(0.25 * std::numbers::pi), std::sqrt(0.5)}},
      {{0, 0, 0}, 1, {0, 0, 0, 1}},
      {{0, 5, 0}, 2.5 * std::numbers::pi, {0, std::sqrt(0.5), 0, std::sqrt(0.5)}},
  };
  for (const auto& v : vectors) {
    dmdQuaternionFromVector(q, v.axis, v.angle);
    for (int k = 0; k < 4; k++) EXPECT_NEAR(q[k], v.expected[k], 1e-15);
  }

  // A half turn about x has w = 0, so x, y and z can't be found by dividing by w.
  const double halfTurn[16] = {1, 0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1};
  dmdMatrixToQuaternion(q, halfTurn);
  EXPECT_EQ(q[0], 1);
}

}  // namespace
