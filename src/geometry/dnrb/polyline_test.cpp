/*
 * Checks the thinning of polylines and the choice of sample parameters. A table of small polylines
 * pins down the exact flags, and a randomized run then measures the distance of each removed point
 * from the segment that replaced it. The last two tests go from knots to parameters, once through
 * a full circle and once with control points that coincide.
 */
#include "geometry/dnrb/polyline.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

using Flags = std::vector<uint32_t>;
constexpr uint32_t F = DNRB_POINT_FIXED;

TEST(dnrbPolylineThin, TakesOutWhatNobodyMisses) {
  const double off = -1;
  const struct {
    const char* name;
    std::vector<std::array<double, 3>> points;
    Flags flags;
    double tolerance, maxAngle, maxLength;
    Flags expected;
  } cases[] = {
      {"on the chord", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {0, 5, 0}, 0, off, off, {0, 1, 0}},
      {"too far off", {{0, 0, 0}, {1, 0.1, 0}, {2, 0, 0}}, {0, 1, 0}, 0.05, off, off, {0, 0, 0}},
      {"near enough", {{0, 0, 0}, {1, 0.1, 0}, {2, 0, 0}}, {0, 0, 0}, 0.2, off, off, {0, 1, 0}},
      {"fixed", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {0, F, 0}, 1, off, off, {0, F, 0}},
      {"a turn of 45 degrees",
       {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}},
       {0, 0, 0},
       9,
       0.5236,
       off,
       {0, 0, 0}},
      {"a turn of 20 degrees",
       {{0, 0, 0}, {1, 0, 0}, {2, 0.364, 0}},
       {0, 0, 0},
       9,
       0.5236,
       off,
       {0, 1, 0}},
      {"no segment above 1",
       {{0, 0, 0}, {0.4, 0, 0}, {0.8, 0, 0}, {1.2, 0, 0}, {1.6, 0, 0}, {2, 0, 0}},
       {0, 0, 0, 0, 0, 0},
       0,
       off,
       1,
       {0, 1, 0, 1, 0, 0}},
      {"without a limit",
       {{0, 0, 0}, {1, 9, 0}, {2, 0, 0}},
       {0, 0, 0},
       3.4028234663852886e38,
       off,
       off,
       {0, 1, 0}},
      {"all one point", {{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, {0, 0, 0}, 0, off, off, {0, 1, 0}},
      {"two points", {{1, 1, 1}, {2, 1, 1}}, {7, 7}, 9, off, off, {0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Flags flags = c.flags;
    dnrbPolylineThin(static_cast<int32_t>(c.points.size()),
                     reinterpret_cast<const double(*)[3]>(c.points[0].data()), flags.data(),
                     c.tolerance, c.maxAngle, c.maxLength, 1);
    EXPECT_EQ(flags, c.expected);
  }
}

// Projects p on the segment and clamps the share to 0..1, so that beyond an end the distance to
// that end counts. A segment without length would give 0 / 0, so its share is 0.
double distanceFromSegment(const dmdVector& p, const dmdVector& a, const dmdVector& b) {
  const dmdVector way = b - a;
  const double size = squaredLength(way);
  const double share = size == 0 ? 0 : std::clamp(dot(p - a, way) / size, 0.0, 1.0);
  return length(a + share * way - p);
}

// Every point that went lies within the tolerance of the segment that took its place.
TEST(dnrbPolylineThin, StaysWithinTheToleranceOfAllPoints) {
  Random random(10);
  for (int round = 0; round < 60; round++) {
    constexpr int32_t kStride = 3;
    const int32_t count = random.whole(3, 200);
    // Entries that the stride skips stay NaN, so reading one by mistake brings NaN into the
    // calculation.
    std::vector<double> numbers(3 * kStride * count, std::nan(""));
    auto* points = reinterpret_cast<double(*)[3]>(numbers.data());
    for (int32_t i = 0; i < count; i++) {
      const double t = 6.0 * i / count;
      const double noise = random.number(-0.01, 0.01);
      dmdVector(t, std::sin(t) + noise, std::cos(2 * t)).store(points[kStride * i]);
    }
    const double tolerance = random.number(0, 0.2);
    Flags flags(count);
    dnrbPolylineThin(count, points, flags.data(), tolerance, -1, -1, kStride);
    // The last point known to stay; the points between it and the next one that stays were
    // replaced by one segment.
    int32_t kept = 0;
    for (int32_t i = 1; i < count; i++) {
      if (flags[i] == DNRB_POINT_REMOVED) continue;
      for (int32_t j = kept + 1; j < i; j++) {
        EXPECT_LE(
            distanceFromSegment(points[kStride * j], points[kStride * kept], points[kStride * i]),
            tolerance + 1e-12);
      }
      kept = i;
    }
    // If the last point had been removed, the loop would have ended without checking the points
    // after `kept`.
    EXPECT_EQ(kept, count - 1);
  }
}

TEST(dnrbCurveSamples, FollowTheCurveWithinTheTolerance) {
  const Curve circle(dnrbCurveCreateBaseCircularArc(1, 0, 2 * std::numbers::pi));
  uint32_t counts[2];
  // The first round has the tolerance 0 and the second 10, which leaves only the samples at the
  // knots.
  for (int round = 0; round < 2; round++) {
    double* parameters;
    dnrbCurveGetSampleParameters(circle.get(), round ? 10 : 0, &counts[round], &parameters);
    for (const double corner : {0.0, 0.25, 0.5, 0.75, 1.0}) {
      EXPECT_TRUE(std::binary_search(parameters, parameters + counts[round], corner));
    }
    free(parameters);
  }
  EXPECT_EQ(counts[0], 9u);  // one sample within each quarter
  EXPECT_EQ(counts[1], 5u);
}

TEST(dnrbCurveSamples, ControlPointsThatAreOneGiveEqualSteps) {
  // The first interval depends on control points 0 to 3, whose lengths are all 0, so there is
  // nothing to scale by and the steps are thirds. The second depends on points 1 to 4 with the
  // lengths 0, 0, 0 and 1, which puts two samples on its start.
  const double knots[] = {0, 0, 0, 0, 1, 2, 2, 2, 2};
  const double lengths[] = {0, 0, 0, 0, 1};
  double parameters[7];
  uint32_t count;
  dnrbKnotVectorSampleParameters(4, 9, knots, lengths, &count, parameters);
  const double expected[] = {0, 1.0 / 3, 2.0 / 3, 1, 1, 1, 2};
  ASSERT_EQ(count, 7u);
  for (int i = 0; i < 7; i++) EXPECT_NEAR(parameters[i], expected[i], 1e-15);
}

}  // namespace
