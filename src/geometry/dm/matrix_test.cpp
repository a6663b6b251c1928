/*
 * Tests the single-precision matrices together with quaternions, Euler angles, boxes and small
 * vector helpers. Many checks go there and back or reach the same result in two ways, such as a
 * matrix against its inverse or its decomposed parts. The remaining ones compare with values
 * worked out by hand. `rotation` builds the matrices for the angle tests, and its float results
 * are widened where a function takes doubles.
 */
#include "geometry/dm/matrix.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "geometry/dm/box.h"
#include "geometry/dm/quaternion.h"
#include "geometry/dm/vector.h"

namespace {

constexpr double kPi = std::numbers::pi;

// Rotations about the axes in the order of the angles' names, as row-vector matrices.
void rotation(float matrix[16], const char* order, const double angles[3]) {
  // Sets elements 0, 5, 10 and 15 to 1, which is the identity.
  for (int i = 0; i < 16; i++) matrix[i] = i % 5 == 0;
  for (; *order; order++) {
    // The letter picks the angle, so `angles` is in the order x, y, z whatever the order of the
    // turns.
    const auto angle = static_cast<float>(angles[*order - 'X']);
    if (*order == 'X') dmMatrixRotateX(matrix, angle);
    if (*order == 'Y') dmMatrixRotateY(matrix, angle);
    if (*order == 'Z') dmMatrixRotateZ(matrix, angle);
  }
}

// Each quarter turn takes one axis to the next: y to z about x, z to x about y, and x to y about
// z.
TEST(dmMatrix, RotationsTurnCounterClockwise) {
  const struct {
    const char* axis;
    float from[3];
    float to[3];
  } cases[] = {
      {"X", {0, 1, 0}, {0, 0, 1}}, {"Y", {0, 0, 1}, {1, 0, 0}}, {"Z", {1, 0, 0}, {0, 1, 0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.axis);
    const double angles[3] = {kPi / 2, kPi / 2, kPi / 2};
    float matrix[16];
    rotation(matrix, c.axis, angles);
    float out[3];
    dmMatrixTransformPoint(out, c.from, matrix);
    for (int k = 0; k < 3; k++) EXPECT_NEAR(out[k], c.to[k], 1e-6);
  }
}

TEST(dmQuaternion, EulerAnglesGoThereAndBack) {
  std::mt19937 random(7);
  // Stays below a quarter turn, about 1.571, where the angles would no longer be unique.
  std::uniform_real_distribution<double> angle(-1.5, 1.5);
  for (int i = 0; i < 200; i++) {
    const double angles[3] = {angle(random), angle(random), angle(random)};
    for (const char* order : {"XYZ", "ZXY"}) {
      float single[16];
      rotation(single, order, angles);
      double matrix[16];
      for (int k = 0; k < 16; k++) matrix[k] = single[k];
      double back[3];
      order[0] == 'X' ? dmMatrixToEulerXYZ(back, matrix) : dmMatrixToEulerZXY(back, matrix);
      for (int k = 0; k < 3; k++) EXPECT_NEAR(back[k], angles[k], 1e-4) << order;

      float q[4];
      dmMatrixToQuaternion(q, single);
      // q and -q are the same rotation; the conversion has to choose the one whose w isn't
      // negative.
      EXPECT_GE(q[3], 0);
      const double wide[4] = {q[0], q[1], q[2], q[3]};
      dmQuaternionToMatrix(matrix, wide);
      for (int k = 0; k < 16; k++) EXPECT_NEAR(matrix[k], single[k], 1e-5);
    }
  }
}

TEST(dmQuaternion, RoundingIsNoRotation) {
  // w is the next double above 1, where an arc cosine has no value. The result must still be angle
  // 0 about the x axis.
  const double quaternion[4] = {1e-9, 0, 0, std::nextafter(1.0, 2.0)};
  double axis[3], angle;
  dmQuaternionToAxisAngle(axis, &angle, quaternion);
  EXPECT_EQ(angle, 0);
  EXPECT_EQ(axis[0], 1);
}

// In gimbal lock, two of the three rotations have the same axis.
TEST(dmQuaternion, AtGimbalLockZTakesTheTurn) {
  const struct {
    const char* axes;
    void (*toEuler)(double angles[3], const double matrix[16]);
    double angles[3], expected[3];
  } cases[] = {
      {"Y", dmMatrixToEulerXYZ, {0, kPi / 2, 0}, {0, kPi / 2, 0}},
      {"XYZ", dmMatrixToEulerXYZ, {0.25, kPi / 2, 0.5}, {0, kPi / 2, 0.25}},
      {"XYZ", dmMatrixToEulerXYZ, {0.25, -kPi / 2, 0.5}, {0, -kPi / 2, 0.75}},
      {"ZXY", dmMatrixToEulerZXY, {kPi / 2, 0.25, 0.5}, {kPi / 2, 0, 0.25}},
      {"ZXY", dmMatrixToEulerZXY, {-kPi / 2, 0.25, 0.5}, {-kPi / 2, 0, 0.75}},
  };
  // The first turn ends up about the z axis, against the last turn at +90 degrees and along with
  // it at -90. So z gets 0.5 - 0.25 = 0.25 or 0.5 + 0.25 = 0.75, and the first angle becomes 0.
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.axes << " " << c.angles[0] << " " << c.angles[1]);
    float single[16];
    rotation(single, c.axes, c.angles);
    double matrix[16];
    for (int k = 0; k < 16; k++) matrix[k] = single[k];
    double back[3];
    c.toEuler(back, matrix);
    for (int k = 0; k < 3; k++) EXPECT_NEAR(back[k], c.expected[k], 1e-6);
  }
}

TEST(dmMatrix, OrthonormaliseMendsASlightlyWrongRotation) {
  const double angles[3] = {0.3, -0.7, 1.1};
  float matrix[16];
  rotation(matrix, "XYZ", angles);
  // Disturbs two rows slightly, so they are neither exactly perpendicular nor of length 1.
  matrix[1] += 0.02f;
  matrix[6] -= 0.01f;
  matrix[12] = 5;
  // Also covers the case that input and output are the same array.
  dmMatrixOrthonormalise(matrix, matrix);
  for (int i = 0; i < 3; i++) {
    for (int j = 0; j < 3; j++) {
      const float* a = matrix + 4 * i;
      const float* b = matrix + 4 * j;
      // The product of a row with itself must be 1, and with another row 0.
      EXPECT_NEAR(a[0] * b[0] + a[1] * b[1] + a[2] * b[2], i == j, 1e-5);
    }
  }
  EXPECT_EQ(matrix[12], 5);
}

TEST(dmBox, Rays) {
  const float box[6] = {0, 0, 0, 2, 2, 2};
  const struct {
    const char* name;
    float origin[3];
    float direction[3];
    int result;
    float distance;
  } cases[] = {
      {"from inside", {1, 1, 1}, {2, 0, 0}, 1, 0.5f},
      {"from outside", {-1, 1, 1}, {1, 0, 0}, 2, 1},
      {"away from the box", {-1, 1, 1}, {-1, 0, 0}, 0, 0},
      {"past a corner", {-1, 1, 1}, {1, 2, 0}, 0, 0},
      {"on a face", {0, 1, 1}, {1, 0, 0}, 1, 0},
  };
  // From inside, the face at x = 2 is 1 away and the direction has length 2, so the distance is
  // 0.5. Past the corner, the ray meets x = 0 at t = 1, where y = 1 + 2 = 3 is above 2, a miss.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // A miss leaves `distance` alone, so the 0 set here is what those cases compare.
    float distance = 0;
    EXPECT_EQ(dmRayBoxIntersect(box, c.origin, c.direction, &distance), c.result);
    EXPECT_FLOAT_EQ(distance, c.distance);
  }
  const float point[3] = {1, 1, 1};
  const float direction[3] = {1, -4, 0};
  float exit[3];
  // The ray reaches y = 0 at t = 0.25 but x = 2 only at t = 1. So it leaves through face 1, the
  // minimum y, at x = 1 + 0.25.
  EXPECT_EQ(dmBoxExitFace(box, point, direction, exit), 1);
  EXPECT_FLOAT_EQ(exit[0], 1.25f);
}

TEST(dmVector, Tolerances) {
  const float a[2] = {100, 0};
  const float b[2] = {100.5f, 0};
  EXPECT_EQ(dmVectorEqualAbs(a, a, 2, 0), -1);
  EXPECT_EQ(dmVectorEqualAbs(a, b, 2, 0.5f), 0);
  // The difference of 0.5 on 100 is 0.005, which lies between the two relative tolerances.
  EXPECT_EQ(dmVectorEqualRel(a, b, 2, 0.01f), 0);
  EXPECT_EQ(dmVectorEqualRel(a, b, 2, 0.001f), -1);
}

TEST(dmMatrix, InverseAndParts) {
  float matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  const float scale[3] = {2, 3, 4}, move[3] = {5, 6, 7}, point[3] = {0.5f, -1, 2};
  // Scales, then turns, then moves. The parts found below can equal these inputs only because the
  // steps come in this order.
  dmMatrixScale(matrix, scale);
  dmMatrixRotateZ(matrix, 0.7f);
  dmMatrixTranslate(matrix, move);

  float back[16], at[3];
  dmMatrixInvert(back, matrix);
  dmMatrixTransformPoint(at, point, matrix);
  dmMatrixTransformPoint(at, at, back);
  for (int i = 0; i < 3; i++) EXPECT_NEAR(at[i], point[i], 1e-6);

  float translation[3], rotation[4], sizes[3];
  EXPECT_EQ(dmMatrixDecompose(translation, rotation, sizes, matrix), 1);
  // Applies the parts one by one: the scale here, which gives (1, -3, 8), then the quaternion,
  // then the translation in the comparison.
  const float stretched[3] = {2 * point[0], 3 * point[1], 4 * point[2]};
  dmQuaternionRotatePoint(at, stretched, rotation);
  float expected[3];
  dmMatrixTransformPoint(expected, point, matrix);
  for (int i = 0; i < 3; i++) {
    EXPECT_NEAR(sizes[i], scale[i], 1e-5);
    EXPECT_NEAR(at[i] + translation[i], expected[i], 1e-5);
  }
}

TEST(dmVector, GreatestOfThree) {
  // The fourth number is the expected index. The ties fix which one wins: 1 over 0, 0 over 2, and
  // 1 over 2.
  const float cases[][4] = {{2, 2, 1, 1}, {2, 1, 2, 0}, {1, 2, 2, 1}, {1, 2, 3, 2}};
  for (const auto& c : cases) EXPECT_EQ(dmMaxIndex3(c), c[3]);
}

}  // namespace
