/*
 * Checks the functions that derive or change curves by evaluating source and result at matching
 * parameters instead of comparing control points. The helper expectSame carries most of this: it
 * walks the whole range of the result and the interval [a, b] of the source in step, so it also
 * covers segments and, with a above b, a reversed curve. Random curves give breadth, while small
 * curves with written-out knots pin down the exact knot vectors. Joined curves are compared piece
 * by piece, since their parameters are rescaled.
 */
#include "geometry/dnrb/curve_edit.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

using List = std::vector<double>;

// Expects `changed` to be the part [a, b] of `curve`, with a proportional parameter.
void expectSame(const dnrbCurve* changed, const dnrbCurve* curve, double a, double b,
                double tolerance) {
  // A failed ASSERT leaves only this helper, so the test that called it goes on.
  ASSERT_EQ(dnrbCurveCheck(changed), 0);
  double range[2];
  dnrbCurveGetKnotRange(changed, range);
  for (int i = 0; i <= 40; i++) {
    // With a = 2 and b = 4, i = 10 gives the share 0.25 and the source parameter 2.5. Shares 0 and
    // 1 hit both ends exactly.
    const double share = i / 40.0;
    expectNear(at(changed, (1 - share) * range[0] + share * range[1]),
               at(curve, (1 - share) * a + share * b), tolerance);
  }
}

TEST(dnrbCurveEdit, RefiningCuttingAndElevatingKeepTheShape) {
  Random random(7);
  for (int round = 0; round < 100; round++) {
    SCOPED_TRACE(round);
    const int32_t order = random.whole(2, 6);
    const Curve curve = random.curve(order, order + random.whole(0, 6), round % 2);
    double range[2];
    dnrbCurveGetKnotRange(curve.get(), range);

    List values(random.whole(1, 5));
    for (double& value : values) value = random.number(range[0], range[1]);
    // dnrbCurveRefineKnots requires ascending values.
    std::sort(values.begin(), values.end());
    const auto count = static_cast<int32_t>(values.size());
    const Curve refined(dnrbCurveRefineKnots(curve.get(), count, values.data()));
    EXPECT_EQ(refined->polygon->controlPointCount, curve->polygon->controlPointCount + count);
    expectSame(refined.get(), curve.get(), range[0], range[1], 1e-12);

    double a = random.parameter(curve->knotVector), b = random.parameter(curve->knotVector);
    if (a > b) std::swap(a, b);
    const Curve segment(dnrbCurveCreateSegment(curve.get(), a, b));
    // Null is expected exactly when both draws gave the same parameter, because a segment needs u1
    // < u2.
    ASSERT_EQ(!segment, a == b);
    if (segment) expectSame(segment.get(), curve.get(), a, b, 1e-12);

    // When 0 is added, the loop in dnrbCurveElevateDegree doesn't run and the result is a plain
    // copy.
    const Curve elevated(dnrbCurveElevateDegree(curve.get(), order + random.whole(0, 4)));
    expectSame(elevated.get(), curve.get(), range[0], range[1], 1e-12);
  }
}

TEST(dnrbCurveEdit, KnotsOfCutAndElevatedCurves) {
  const double corner[][4] = {{0, 0, 0, 1}, {1, 0, 0, 1}, {2, 1, 0, 1},
                              {3, 3, 0, 1}, {4, 0, 0, 1}, {5, 1, 0, 1}};
  // The knot 1 occurs as often as the order, 3 times, so the curve may jump there from corner[2]
  // to corner[3].
  const double torn[] = {0, 0, 0, 1, 1, 1, 2, 2, 2};  // a curve of two separate pieces
  const Curve curve(dnrbCurveCreate(3, 9, torn, 6, corner, 0, 0));
  const Curve second(dnrbCurveCreateSegment(curve.get(), 1, 2));
  EXPECT_EQ(list(second->knotVector), (List{1, 1, 1, 2, 2, 2}));
  // The segment has to begin with the second piece, at (3, 3), and not at (2, 1), where the first
  // one ends.
  expectNear(at(second.get(), 1), corner[3], 0);

  const Curve elevated(dnrbCurveElevateDegree(curve.get(), 4));
  // Each distinct knot occurs once more, 4 times for order 4, so the jump at 1 survives.
  EXPECT_EQ(list(elevated->knotVector), (List{0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2}));
  for (const double u : {0.0, 0.3, 0.999, 1.0, 1.5, 2.0}) {
    expectNear(at(elevated.get(), u), at(curve.get(), u), 1e-14);
  }

  // In turn: an empty part, a start below the range, an end above it, and ends in descending
  // order.
  const double outside[][2] = {{1, 1}, {-0.1, 1}, {1, 2.1}, {2, 1}};
  for (const auto& ends : outside) {
    EXPECT_EQ(dnrbCurveCreateSegment(curve.get(), ends[0], ends[1]), nullptr);
  }
  EXPECT_EQ(dnrbCurveElevateDegree(curve.get(), 2), nullptr);
  EXPECT_EQ(dnrbCurveElevateDegree(curve.get(), 51), nullptr);
}

TEST(dnrbCurveEdit, JoinsCurvesOfAnyOrderAndWeight) {
  const double a[3] = {5, 0, 0}, b[3] = {2, 0, 0};
  const Curve line(dnrbCurveCreateLine(a, b));
  const Curve arc(dnrbCurveCreateBaseCircularArc(2, 0, 1.5));
  const dnrbCurve* two[] = {line.get(), arc.get()};
  const Curve joined(dnrbCurveJoin(2, two));
  // The line is raised to the arc's order 3. The inner knot occurs only twice, as the pieces share
  // the control point at the joint.
  EXPECT_EQ(list(joined->knotVector), (List{0, 0, 0, 0.5, 0.5, 1, 1, 1}));
  for (double u = 0; u < 0.5; u += 1.0 / 32) {
    expectNear(at(joined.get(), u), at(line.get(), 2 * u), 1e-14);
    expectNear(at(joined.get(), u + 0.5), at(arc.get(), 2 * u), 1e-14);
  }

  // A chain of random curves, each moved to where the one before ends. All of them have other
  // weights at the joints.
  Random random(8);
  std::vector<Curve> curves;
  std::vector<const dnrbCurve*> pointers;
  double total = 0;
  dmdVector end(0, 0, 0);
  for (int i = 0; i < 6; i++) {
    const int32_t order = random.whole(2, 5);
    curves.push_back(random.curve(order, order + random.whole(0, 3), i != 2));
    dnrbCurve* curve = curves.back().get();
    double range[2], origin[3];
    dnrbCurveGetKnotRange(curve, range);
    (end - at(curve, range[0])).store(origin);
    const double axes[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // With unit axes this is a mere shift, which puts the curve's start on the previous end.
    dnrbCurveTransform(curve, origin, axes[0], axes[1], axes[2]);
    end = at(curve, range[1]);
    total += range[1] - range[0];
    pointers.push_back(curve);
  }
  const Curve chain(dnrbCurveJoin(6, pointers.data()));
  ASSERT_EQ(dnrbCurveCheck(chain.get()), 0);
  double offset = 0;
  for (const dnrbCurve* curve : pointers) {
    double range[2];
    dnrbCurveGetKnotRange(curve, range);
    for (int i = 0; i <= 20; i++) {
      const double way = i / 20.0 * (range[1] - range[0]);
      // Joining keeps the length of each parameter range and then scales the sum to 1. For two
      // curves with ranges of length 2 and 3, the middle of the second is at (2 + 1.5) / 5 = 0.7.
      expectNear(at(chain.get(), (offset + way) / total), at(curve, range[0] + way), 1e-10);
    }
    offset += range[1] - range[0];
  }
  EXPECT_EQ(dnrbCurveJoin(0, nullptr), nullptr);
}

TEST(dnrbCurveEdit, ReversesWithinTheSameRange) {
  Random random(9);
  const Curve curve = random.curve(4, 9, true);
  const Curve copy(dnrbCurveCopy(curve.get()));
  double range[2], u;
  dnrbCurveGetKnotRange(curve.get(), range);
  const double point[3] = {};
  // This search comes before the reversal so that the copy already holds samples, which
  // dnrbCurveReverse has to drop.
  dnrbCurveGetNearestSample(copy.get(), point, &u);
  EXPECT_EQ(dnrbCurveReverse(copy.get()), 0);
  // The swapped ends make expectSame walk the source backwards.
  expectSame(copy.get(), curve.get(), range[1], range[0], 1e-13);
  double mirrored;
  dnrbCurveGetNearestSample(copy.get(), point, &mirrored);
  EXPECT_NEAR(mirrored, range[0] + range[1] - u, 1e-12) << "samples of the old direction";
  EXPECT_EQ(dnrbCurveReverse(nullptr), -1);
}

}  // namespace
