/*
 * Checks basis functions, curve evaluation and the nearest-point search against results obtained
 * in another way. The basis is compared with its recursive definition, derivatives with difference
 * quotients, and the search with dense sampling of random curves. Circles and lines supply values
 * that are known in advance, such as curvature and direction. The search is also run from given
 * starts and with a caller's own distance function.
 */
#include "geometry/dnrb/curve_eval.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "geometry/dnrb/basis.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/curve_edit.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

constexpr double kPi = std::numbers::pi;

TEST(dnrbBasis, IsWhatTheRecursionSays) {
  Random random(3);
  for (int round = 0; round < 60; round++) {
    const int32_t order = random.whole(2, 8);
    const std::vector<double> values = random.knots(order, order + random.whole(0, 6));
    Knots vector(dnrbKnotVectorCreate(order, static_cast<int32_t>(values.size())));
    std::copy(values.begin(), values.end(), vector->knots);
    const double u = random.parameter(vector.get());
    const int32_t span = dnrbKnotVectorFindSpan(vector.get(), u);
    double found[50];
    double derivatives[12][50];
    dnrbBasisFunctions(vector.get(), u, span, found);
    // Asks for 11 derivatives although the order is at most 8. The return value is the degree, and
    // the rows above it must be filled with zeros.
    EXPECT_EQ(dnrbBasisFunctionDerivatives(vector.get(), u, span, 11, derivatives), order - 1);
    for (int32_t j = 0; j < order; j++) {
      // Only `order` basis functions can differ from zero in a span, and the last has the span's
      // number. For order 4 and span 5 they are numbers 2 to 5.
      const int32_t i = span - order + 1 + j;
      EXPECT_NEAR(found[j], basisByDefinition(vector.get(), i, order - 1, u), 1e-13);
      EXPECT_NEAR(derivatives[0][j], found[j], 1e-15);
      for (int32_t k = order; k < 12; k++) EXPECT_EQ(derivatives[k][j], 0);
    }
    // The functions add up to 1 everywhere, so their derivatives to 0.
    for (int32_t k = 1; k < order; k++) {
      double sum = 0, size = 0;
      for (int32_t j = 0; j < order; j++) {
        sum += derivatives[k][j];
        size += std::abs(derivatives[k][j]);
      }
      // The bound is relative to the summed magnitudes, since derivatives grow large over short
      // knot intervals and their rounding errors grow with them.
      EXPECT_LE(std::abs(sum), 1e-12 * size);
    }
  }
}

// Polynomials have exact derivatives: a Bezier curve of the monomials' coefficients would be one
// more way to evaluate, differences of the next lower derivative are an independent one.
TEST(dnrbCurve, DerivativesAreDifferenceQuotients) {
  Random random(4);
  for (int round = 0; round < 60; round++) {
    const int32_t order = random.whole(2, 7);
    const Curve curve = random.curve(order, order + random.whole(0, 5), round % 2);
    const double* knots = curve->knotVector->knots;
    int32_t i;
    // Draws again until the interval isn't empty. In its middle the curve is smooth, whereas a
    // difference taken across a knot could mix two polynomials.
    do { i = random.whole(0, curve->knotVector->knotCount - 2); } while (knots[i] == knots[i + 1]);
    const double middle = (knots[i] + knots[i + 1]) / 2;
    constexpr double kStep = 1e-5;
    double before[5][3], here[5][3], after[5][3];
    dnrbCurveGetDerivatives(curve.get(), middle - kStep, 4, before);
    // Low orders ask for more derivatives than the degree here, which also covers the part of
    // dnrbCurveGetDerivatives above `top`.
    dnrbCurveGetDerivatives(curve.get(), middle, 4, here);
    dnrbCurveGetDerivatives(curve.get(), middle + kStep, 4, after);
    expectNear(here[0], at(curve.get(), middle), 1e-13);
    for (int k = 1; k < 5; k++) {
      // The central difference (after - before) / (2 * kStep), whose error shrinks with the square
      // of the step.
      const dmdVector quotient = 0.5 / kStep * (dmdVector(after[k - 1]) - before[k - 1]);
      const double size = length(here[k]) + length(here[k - 1]) + 1;
      // The tolerance grows with the size of the derivatives, as the error of the quotient depends
      // on still higher ones.
      expectNear(here[k], quotient, 1e-3 * size * size);
    }
  }
}

TEST(dnrbCurve, EndsAreWhereTheControlPointsEnd) {
  Random random(5);
  const Curve curve = random.curve(4, 7, false);
  // Parameters far outside are limited to the range, so they give the first and the last of the 7
  // control points.
  expectNear(at(curve.get(), -100), curve->polygon->controlPoints[0], 1e-15);
  expectNear(at(curve.get(), 100), curve->polygon->controlPoints[6], 1e-15);
}

TEST(dnrbCurve, ACircleIsBentAlikeEverywhere) {
  const Curve circle(dnrbCurveCreateBaseCircularArc(0.25, 0, 2 * kPi));
  for (double u = 0; u <= 1; u += 1.0 / 50) {
    double curvature, tangent[3];
    dnrbCurveGetCurvature(circle.get(), u, &curvature);
    dnrbCurveGetTangent(circle.get(), u, tangent);
    // The curvature of a circle is 1 / radius, here 1 / 0.25.
    EXPECT_NEAR(curvature, 4, 1e-11);
    EXPECT_NEAR(length(tangent), 1, 1e-14);
    // The circle is centred at the origin, so its tangent is perpendicular to the point itself.
    EXPECT_NEAR(dot(tangent, at(circle.get(), u)), 0, 1e-14);
  }
  const double range[2] = {0, 0.25}, outside[2] = {2, 3};
  double maximum, spread, mean[3];
  ASSERT_EQ(dnrbCurveGetMaxCurvature(circle.get(), range, 4, &maximum), 0);
  EXPECT_NEAR(maximum, 4, 1e-11);
  ASSERT_EQ(dnrbCurveGetTangentSpread(circle.get(), range, 4, &spread, mean), 0);
  // A quarter of the circle turns the tangent from the direction of +y to that of -x, by kPi / 2.
  // The mean thus points between the two, with x and y near -0.64 and 0.64.
  EXPECT_NEAR(spread, kPi / 2, 1e-12);
  EXPECT_LT(mean[0], -0.5);
  EXPECT_GT(mean[1], 0.5);
  EXPECT_EQ(dnrbCurveGetMaxCurvature(circle.get(), outside, 4, &maximum), -1);
}

TEST(dnrbCurve, StraightOrAPoint) {
  const double a[3] = {1, 1, 1}, b[3] = {1, 1, 3};
  const Curve line(dnrbCurveCreateLine(a, b));
  const Curve raised(dnrbCurveElevateDegree(line.get(), 4));
  const Curve circle(dnrbCurveCreateBaseCircularArc(1, 0, 2 * kPi));
  EXPECT_TRUE(dnrbCurveIsStraight(line.get(), 0));
  // The raised line has inner control points, so this result doesn't come from the early return
  // for two points.
  EXPECT_TRUE(dnrbCurveIsStraight(raised.get(), 1e-7));
  // The ends of the full circle coincide, so it isn't straight at any tolerance.
  EXPECT_FALSE(dnrbCurveIsStraight(circle.get(), 100));
  // The line is 2 long, so both control points are 1 away from their mean.
  EXPECT_FALSE(dnrbCurveIsPoint(line.get(), 0.99));
  EXPECT_TRUE(dnrbCurveIsPoint(line.get(), 1.01));
}

// Against a great many samples of curves that wind about themselves.
TEST(dnrbCurve, FindsTheNearestParameter) {
  Random random(6);
  for (int round = 0; round < 200; round++) {
    SCOPED_TRACE(round);
    const int32_t order = random.whole(2, 5);
    const Curve curve = random.curve(order, order + random.whole(0, 6), round % 2);
    double range[2];
    dnrbCurveGetKnotRange(curve.get(), range);
    const double on = random.number(range[0], range[1]);
    // In every fourth round the target lies on the curve itself. Otherwise it is shifted a little.
    const dmdVector target = at(curve.get(), on) + (round % 4 ? 0.1 : 0) * random.vector();
    double point[3], foot[3], u;
    target.store(point);
    ASSERT_EQ(dnrbCurveFindParameter(curve.get(), 1e-9, nullptr, nullptr, nullptr, point, &u, foot),
              1);
    expectNear(foot, at(curve.get(), u), 1e-14);
    double nearest = length(at(curve.get(), on) - target);
    for (int i = 0; i <= 2000; i++) {
      const double sample = range[0] + i * (range[1] - range[0]) / 2000;
      nearest = std::min(nearest, length(at(curve.get(), sample) - target));
    }
    // Only an upper bound can be tested: the search may well find a point nearer than all samples.
    EXPECT_LE(length(dmdVector(foot) - target), nearest + 1e-6);
  }
}

TEST(dnrbCurve, SearchesFromAGivenStartAndAcrossTheSeam) {
  const Curve circle(dnrbCurveCreateBaseCircularArc(1, 0, 2 * kPi));
  // The point lies just below the x axis, so its nearest parameter is slightly less than 1, while
  // the search starts just above 0. It has to cross the seam.
  const double point[3] = {2, -0.02, 0};
  const double start = 0.01;
  double u, foot[3];
  dnrbCurveFindParameter(circle.get(), 1e-9, nullptr, nullptr, &start, point, &u, foot);
  EXPECT_GT(u, 0.99);
  // The nearest point of a unit circle lies in the direction of `point`, at length 1.
  expectNear(foot, 1 / length(point) * dmdVector(point), 2e-5);
  // A search with a given start mustn't have built the table of samples.
  EXPECT_EQ(circle->samples, nullptr);

  // From a start on the far side, Newton's method alone doesn't find the nearest point.
  const double behind = 0.45;
  dnrbCurveFindParameter(circle.get(), 1e-9, nullptr, nullptr, &behind, point, &u, foot);
  expectNear(foot, 1 / length(point) * dmdVector(point), 2e-5);
}

TEST(dnrbCurve, MeasuresWithTheCallersFunction) {
  const double a[3] = {0, 0, 0}, b[3] = {4, 0, 0}, point[3] = {3, 1, 0};
  const Curve line(dnrbCurveCreateLine(a, b));
  struct Last {
    double x;
  } last = {};
  // Without captures, the lambda converts to the plain function pointer dnrbCurveDistance. Its
  // state goes through `data`.
  const auto distance = [](const dnrbCurve*, const double p[3], const double c[3], void* data) {
    static_cast<Last*>(data)->x = c[0];
    return (p[0] - c[0]) * (p[0] - c[0]);  // ignores the height
  };
  double u, foot[3];
  dnrbCurveFindParameter(line.get(), 1e-6, distance, &last, nullptr, point, &u, foot);
  // The measured distance is zero at x = 3, which is 3 / 4 of the way along the line.
  EXPECT_NEAR(u, 0.75, 1e-6);
  // Compared exactly, because the last call has to be for the very point that is returned.
  EXPECT_EQ(last.x, foot[0]);
}

}  // namespace
