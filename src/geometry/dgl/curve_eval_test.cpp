/*
 * Checks the evaluation of curves against values that are known in another way: difference
 * quotients for derivatives and tangents, and points worked out by hand for each parameter. The
 * error cases look at the return value and the last reported code, and build composites with a
 * null member or with themselves as a member. Line intersection runs through one table in both
 * modes, so that each row shows where segments and endless lines differ.
 */
#include "geometry/dgl/curve_eval.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/test_shapes.h"

namespace {

// True away from kinks, where difference quotients from both sides give the same direction.
bool isSmooth(const dmdVector& before, const dmdVector& here, const dmdVector& after) {
  // The limit on the cosine allows a turn of about 0.0014 radians. A step of length zero fails
  // too, because 0 > 0 is false, so the caller can divide by the length of the quotient.
  const dmdVector in = here - before, out = after - here;
  return dot(in, out) > (1 - 1e-6) * length(in) * length(out);
}

}  // namespace

TEST(dglCurveEval, DerivativesAreDifferenceQuotients) {
  constexpr double kStep = 1e-5;
  Random random(1);
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    int compared = 0;
    for (int i = 0; i < 50; i++) {
      // Staying one step away from both ends keeps `t - kStep` and `t + kStep` inside the range,
      // where the curve isn't held at an end point.
      const double t = random.number(curve->range[0] + kStep, curve->range[1] - kStep);
      const dmdVector before = at(curve.get(), t - kStep), after = at(curve.get(), t + kStep);
      // At a corner the quotient averages the directions of both sides, while the derivative
      // belongs to one side only, so the two can't be compared.
      if (!isSmooth(before, at(curve.get(), t), after)) continue;
      const dmdVector quotient = 1 / (2 * kStep) * (after - before);
      double derivative[3], tangent[3];
      ASSERT_TRUE(dglCurveGetDerivative(curve.get(), t, derivative));
      ASSERT_EQ(dglCurveGetTangent(curve.get(), t, tangent), 0);
      expectNear(derivative, quotient, 1e-4 * (1 + length(quotient)));
      expectNear(tangent, 1 / length(quotient) * quotient, 1e-4);
      compared++;
    }
    // Without this count, a curve whose samples were all skipped would pass unchecked.
    EXPECT_GT(compared, 30);
  }
}

TEST(dglCurveEval, EachKindIsWhereItsParameterSays) {
  const double points[3][3] = {{0, 0, 0}, {2, 0, 0}, {2, 4, 0}};
  const double square[5][4] = {
      {0, 0, 0, 1}, {1, 0, 0, 1}, {1, 1, 0, 1}, {0, 1, 0, 1}, {0, 0, 0, 1}};
  // The knots run from 0 to 4, so the closed curve repeats after 4: the parameter 5 means 1, and
  // -1 means 3.
  const double knots[7] = {0, 0, 1, 2, 3, 4, 4};
  // Each member takes up one unit of the composite's parameter, whatever its own range. At 2.5 the
  // third member is half done, which is 0.5 + 0.5 * 0.5 = 0.75 on the line and gives x = 3. At
  // 1.25 the backward member turns 0.25 into 0.75, also x = 3.
  dglCurve* const members[] = {line({0, 0, 0}, {4, 0, 0}), backward(line({0, 2, 0}, {4, 2, 0})),
                               trimmed(line({0, 3, 0}, {4, 3, 0}), 0.5, 1)};
  const ExactCurve composite(dglCurveCreateComposite(3, members));
  const ExactCurve polyline(dglCurveCreatePolyline(3, points));
  const ExactCurve closed(
      dglCurveCreateNurb(dnrbCurveCreate(2, 7, knots, 5, square, 0, DNRB_CLOSED)));
  const ExactCurve circle(backward(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 2)));
  const struct {
    const char* name;
    const dglCurve* curve;
    double t;
    dmdVector point;
  } cases[] = {
      {"circle from its end", circle.get(), kPi / 2, {0, -2, 0}},
      {"composite, second member runs backward", composite.get(), 1.25, {3, 2, 0}},
      {"composite, third member is trimmed", composite.get(), 2.5, {3, 3, 0}},
      {"composite at its end", composite.get(), 3, {4, 3, 0}},
      {"composite a little before its start", composite.get(), -0.5, {-2, 0, 0}},
      {"composite far before its start", composite.get(), -1.5, {0, 0, 0}},
      {"polyline within", polyline.get(), 1.25, {2, 1, 0}},
      {"polyline before its start", polyline.get(), -1, {0, 0, 0}},
      {"polyline beyond its end", polyline.get(), 3, {2, 4, 0}},
      {"closed nurb goes round", closed.get(), 5, {1, 0, 0}},
      {"closed nurb goes round backwards", closed.get(), -1, {0, 1, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    expectNear(at(c.curve, c.t), c.point, 1e-14);
  }
}

TEST(dglCurveEval, PointsHaveNoTangentAndBadCurvesNoPoint) {
  double out[3] = {5, 5, 5};
  const ExactCurve point(dglCurveCreateDegenerate(kX)), one(dglCurveCreatePolyline(1, &kX));
  for (const dglCurve* curve : {point.get(), one.get()}) {
    EXPECT_EQ(dglCurveGetTangent(curve, 0, out), -1);
    EXPECT_EQ(dpgErrorGetLastCode(), 9013);
    // The tangent is stored only on success, so the 5 from the start must survive.
    EXPECT_EQ(out[0], 5);
  }
  // A composite without a member, and one that contains itself.
  dglCurve* member = line({0, 0, 0}, {1, 0, 0});
  dglCurve* const members[] = {member, nullptr};
  const ExactCurve composite(dglCurveCreateComposite(2, members));
  EXPECT_EQ(dglCurveGetPoint(composite.get(), 0.5, out), 0);
  EXPECT_EQ(dglCurveGetPoint(composite.get(), 1.5, out), -1);
  // Asking for the end of the composite selects its last member, which is the composite again, so
  // the search goes deeper until the nesting limit stops it.
  static_cast<dglCurveComposite*>(composite->data)->curves[1] = composite.get();
  EXPECT_EQ(dglCurveGetPoint(composite.get(), 2, out), -1);
  EXPECT_EQ(dglCurveCopy(composite.get(), nullptr), nullptr);
}

// A segment excludes its start and includes its end, hence the different results for the two rows
// that meet at an end of the first line. The skew rows are 1e-7 apart, more than the allowed 1e-8,
// once on each side to cover both signs of the distance.
TEST(dglCurveEval, LinesMeet) {
  const struct {
    const char* name;
    dmdVector p1, d1, p2, d2;
    int lines, segments;
    dmdVector point;
  } cases[] = {
      {"crossing", {0, 0, 1}, {4, 0, 0}, {1, -1, 1}, {0, 4, 0}, 1, 1, {1, 0, 1}},
      {"on the extension of the first",
       {0, 0, 0},
       {1, 0, 0},
       {2, -1, 0},
       {0, 4, 0},
       1,
       0,
       {2, 0, 0}},
      {"on the extension of the second",
       {0, 0, 0},
       {4, 0, 0},
       {1, 1, 0},
       {0, 4, 0},
       1,
       0,
       {1, 0, 0}},
      {"at the start of the first", {0, 0, 0}, {4, 0, 0}, {0, -1, 0}, {0, 4, 0}, 1, 0, {0, 0, 0}},
      {"at the end of the first", {-4, 0, 0}, {4, 0, 0}, {0, -1, 0}, {0, 4, 0}, 1, 1, {0, 0, 0}},
      {"parallel", {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {-2, 0, 0}, 0, 0, {}},
      {"skew", {0, 0, 0}, {1, 0, 0}, {0, -1, 1e-7}, {0, 2, 0}, 0, 0, {}},
      {"skew on the other side", {0, 0, 0}, {1, 0, 0}, {0, -1, -1e-7}, {0, 2, 0}, 0, 0, {}},
      {"without direction", {0, 0, 0}, {0, 0, 0}, {0, -1, 0}, {0, 2, 0}, 0, 0, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    double v[4][3], point[3];
    c.p1.store(v[0]);
    c.d1.store(v[1]);
    c.p2.store(v[2]);
    c.d2.store(v[3]);
    EXPECT_EQ(dglLineLineIntersect(v[0], v[1], v[2], v[3], DGL_INTERSECT_SEGMENTS, point),
              c.segments);
    EXPECT_EQ(dglLineLineIntersect(v[0], v[1], v[2], v[3], DGL_INTERSECT_LINES, point), c.lines);
    // The call for endless lines comes last, so `point` holds its result even when the segments
    // don't meet.
    if (c.lines) expectNear(point, c.point, 1e-14);
  }
  const ExactCurve circle(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1)),
      a(line({0, 0, 0}, {1, 0, 0}));
  double point[3];
  // The result -1 sets an unsupported type apart from 0, which means that the lines don't meet.
  EXPECT_EQ(dglCurveCurveIntersect(a.get(), circle.get(), 0, point), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9062);
}
