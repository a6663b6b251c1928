/*
 * Pins down how curves get their flags, what a copy keeps and who holds the members of a
 * composite. Each test builds small curves from shared shapes, then compares whole flag words, so
 * an extra flag fails as surely as a missing one. The earlier tests release their curves by hand;
 * the later ones hold them in ExactCurve.
 */
#include "geometry/dgl/curve.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/test_shapes.h"
#include "geometry/dmd/vec3.h"

namespace {

dglCurve* newCircle(double radius) { return dglCurveCreateCircle(kOrigin, kX, kY, kZ, radius); }

// The cast isn't checked. Circles and ellipses both keep their data in this form, so use it on
// those two types alone.
const dglCurveEllipse* ellipse(const dglCurve* curve) {
  return static_cast<const dglCurveEllipse*>(curve->data);
}

}  // namespace

TEST(dglCurve, FlagsOfACircleFollowItsRange) {
  // A start of 1e-6 still counts as the whole circle, while a full turn from 1 to 1 + 2 pi is
  // closed but trimmed too, since it starts elsewhere.
  const struct {
    const char* name;
    double range[2];
    uint32_t flags;
  } cases[] = {
      {"whole", {0, 2 * kPi}, DGL_CURVE_CLOSED},
      {"whole but for rounding", {1e-6, 2 * kPi}, DGL_CURVE_CLOSED},
      {"half", {0, kPi}, DGL_CURVE_TRIMMED},
      {"whole, turned", {1, 1 + 2 * kPi}, DGL_CURVE_TRIMMED | DGL_CURVE_CLOSED},
      {"empty", {1, 1}, DGL_CURVE_TRIMMED | DGL_CURVE_POINT},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dglCurve* circle = newCircle(1);
    EXPECT_EQ(circle->flags, DGL_CURVE_NATURAL | DGL_CURVE_CLOSED);
    // Flags are worked out afresh here: NATURAL goes in each case, and the half circle also loses
    // the CLOSED it was created with.
    dglCurveCalculateInfo(circle, c.range);
    EXPECT_EQ(circle->flags, c.flags);
    dglCurveRelease(circle);
  }
}

TEST(dglCurve, ShortPointListsAndLinesArePoints) {
  // The last point repeats the first, so all four points make a closed list and the first three an
  // open one.
  const double square[4][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}};
  const double twice[2][3] = {{1, 2, 3}, {1, 2, 3}};
  const struct {
    const char* name;
    dglCurve* curve;
    uint32_t flags;
  } cases[] = {
      {"closed", dglCurveCreatePolyline(4, square), DGL_CURVE_CLOSED},
      {"open", dglCurveCreatePolyline(3, square), 0},
      {"one point", dglCurveCreatePSList(1, square), DGL_CURVE_POINT},
      {"one point twice", dglCurveCreatePolyline(2, twice), DGL_CURVE_POINT},
      {"line without direction", dglCurveCreateLine(kX, kOrigin), DGL_CURVE_POINT},
      {"line", dglCurveCreateLine(kX, kY), DGL_CURVE_STRAIGHT},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(c.curve->flags, c.flags | DGL_CURVE_NATURAL);
    dglCurveRelease(c.curve);
  }
}

TEST(dglCurve, AMissingAxisFollowsFromTheOthers) {
  // The length 2 is deliberate: radii multiply the axes given, so 2 * 3 gives 6 along X and 2 * 5
  // gives 10 along Y.
  const double x[3] = {2, 0, 0};
  dglCurve* curve = dglCurveCreateEllipse(kOrigin, x, nullptr, kZ, 3, 5);
  EXPECT_EQ(ellipse(curve)->axisX[0], 6);
  EXPECT_EQ(ellipse(curve)->axisY[1], 10);  // a missing axisY gets the length of axisX
  dglCurveRelease(curve);
  curve = dglCurveCreateEllipse(kOrigin, x, kY, nullptr, 3, 5);
  // A missing axisZ comes out with length 1, although x has length 2.
  EXPECT_EQ(ellipse(curve)->axisZ[2], 1);
  dglCurveRelease(curve);
}

TEST(dglCurve, CopiesAreMovedAndKeepRangeAndSense) {
  dglCurve* arc = newCircle(2);
  const double quarter[2] = {0, kPi / 2};
  dglCurveCalculateInfo(arc, quarter);
  dglCurveFlipSense(arc);

  // Scales by 2 and moves by 9 along Z; the translation sits in elements 12 to 14. The radius 2
  // becomes 4, while axisZ keeps length 1.
  const double twiceAndUp[16] = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 9, 1};
  dglCurve* copy = dglCurveCopy(arc, twiceAndUp);
  EXPECT_EQ(copy->type, DGL_CURVE_CIRCLE);
  EXPECT_EQ(copy->refCount, 0);
  EXPECT_EQ(copy->range[1], kPi / 2);
  EXPECT_EQ(copy->flags, DGL_CURVE_TRIMMED | DGL_CURVE_BACKWARD);
  EXPECT_EQ(ellipse(copy)->point[2], 9);
  EXPECT_DOUBLE_EQ(vec3::length(ellipse(copy)->axisX), 4);
  EXPECT_DOUBLE_EQ(vec3::length(ellipse(copy)->axisZ), 1);
  dglCurveRelease(copy);

  // No curve has type 99, so the copy must fail with an error code. The real type is put back
  // before the release, so that type and data match again.
  arc->type = 99;
  EXPECT_EQ(dglCurveCopy(arc, nullptr), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 9024);
  arc->type = DGL_CURVE_CIRCLE;
  dglCurveRelease(arc);
}

TEST(dglCurve, ACompositeIsClosedWhenItsEndsAreEqual) {
  // The smallest double above zero: a gap even this small leaves the composite open, so ends are
  // compared without a tolerance.
  const double nearly = std::nextafter(0.0, 1);
  const struct {
    const char* name;
    std::vector<dglCurve*> members;
    uint32_t flags;
  } cases[] = {
      {"one circle", {newCircle(1)}, DGL_CURVE_CLOSED},
      {"one line", {line({0, 0, 0}, {1, 0, 0})}, 0},
      {"there and back",
       {line({0, 0, 0}, {1, 0, 0}), line({1, 0, 0}, {0, 0, 0})},
       DGL_CURVE_CLOSED},
      {"almost back", {line({0, 0, 0}, {1, 0, 0}), line({1, 0, 0}, {0, nearly, 0})}, 0},
      {"without its last member", {line({0, 0, 0}, {1, 0, 0}), nullptr}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto count = static_cast<int32_t>(c.members.size());
    const ExactCurve composite(dglCurveCreateComposite(count, c.members.data()));
    EXPECT_EQ(composite->flags, c.flags | DGL_CURVE_NATURAL);
    EXPECT_EQ(composite->range[1], count);
    // The composite holds one reference to its member. The count is still 1 after the copy, which
    // therefore doesn't share that member.
    EXPECT_EQ(c.members[0]->refCount, 1);
    const ExactCurve copy(dglCurveCopy(composite.get(), nullptr));
    EXPECT_EQ(copy->flags, c.flags);
    EXPECT_EQ(c.members[0]->refCount, 1);
  }
  EXPECT_EQ(dglCurveCreateComposite(0, nullptr), nullptr);
  EXPECT_EQ(dglCurveCreatePolyline(-3, nullptr), nullptr);
}

// Without these marks, a copied face would get edges at its poles.
TEST(dglCurve, CopiesKeepTheMarksOfAParameterPlane) {
  const ExactCurve curve(line({0, 0, 0}, {1, 0, 0}));
  curve->flags |= DGL_CURVE_POLE | DGL_CURVE_POLE_V_END | DGL_PASS_UNITS;
  const ExactCurve copy(dglCurveCopy(curve.get(), nullptr));
  EXPECT_EQ(copy->flags, curve->flags & ~DGL_CURVE_NATURAL);
}
