#include "geometry/dgl/curve.h"

#include <gtest/gtest.h>

#include <numbers>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dnrb/curve.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

dglCurve* Circle(double radius) { return dglCurveCreateCircle(kOrigin, kX, kY, kZ, radius); }

const dglCurveEllipse* Ellipse(const dglCurve* curve) {
  return static_cast<const dglCurveEllipse*>(curve->data);
}

}  // namespace

TEST(dglCurve, FlagsOfACircleFollowItsRange) {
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
    dglCurve* circle = Circle(1);
    EXPECT_EQ(circle->flags, DGL_CURVE_NATURAL | DGL_CURVE_CLOSED);
    dglCurveCalculateInfo(circle, c.range);
    EXPECT_EQ(circle->flags, c.flags);
    dglCurveRelease(circle);
  }
}

TEST(dglCurve, ShortPointListsAndLinesArePoints) {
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
  const double x[3] = {2, 0, 0};
  dglCurve* curve = dglCurveCreateEllipse(kOrigin, x, nullptr, kZ, 3, 5);
  EXPECT_EQ(Ellipse(curve)->axisX[0], 6);
  EXPECT_EQ(Ellipse(curve)->axisY[1], 10);  // the length of x, too
  dglCurveRelease(curve);
  curve = dglCurveCreateEllipse(kOrigin, x, kY, nullptr, 3, 5);
  EXPECT_EQ(Ellipse(curve)->axisZ[2], 1);
  dglCurveRelease(curve);
}

TEST(dglCurve, CopiesAreMovedAndKeepRangeAndSense) {
  dglCurve* arc = Circle(2);
  const double quarter[2] = {0, kPi / 2};
  dglCurveCalculateInfo(arc, quarter);
  dglCurveFlipSense(arc);

  const double twiceAndUp[16] = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 9, 1};
  dglCurve* copy = dglCurveCopy(arc, twiceAndUp);
  EXPECT_EQ(copy->type, DGL_CURVE_CIRCLE);
  EXPECT_EQ(copy->refCount, 0);
  EXPECT_EQ(copy->range[1], kPi / 2);
  EXPECT_EQ(copy->flags, DGL_CURVE_TRIMMED | DGL_CURVE_BACKWARD);
  EXPECT_EQ(Ellipse(copy)->point[2], 9);
  EXPECT_DOUBLE_EQ(vec3::Length(Ellipse(copy)->axisX), 4);
  EXPECT_DOUBLE_EQ(vec3::Length(Ellipse(copy)->axisZ), 1);
  dglCurveRelease(copy);

  arc->type = 99;
  EXPECT_EQ(dglCurveCopy(arc, nullptr), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 9024);
  arc->type = DGL_CURVE_CIRCLE;
  dglCurveRelease(arc);
}

TEST(dglTransform, APassReachesSharedGeometryOnce) {
  dglCurve* circle = Circle(1);
  dglCurveScale(circle, 10, DGL_PASS_UNITS);
  dglCurveScale(circle, 10, DGL_PASS_UNITS);
  EXPECT_EQ(Ellipse(circle)->axisX[0], 10);
  EXPECT_EQ(Ellipse(circle)->axisZ[2], 1);
  dglCurveScale(circle, 10, 0);
  dglCurveScale(circle, 10, 0);
  EXPECT_EQ(Ellipse(circle)->axisX[0], 1000);
  dglCurveRelease(circle);
}

TEST(dglTransform, ControlPointsMoveByTheirPlaceInSpace) {
  const double knots[4] = {0, 0, 1, 1}, points[2][4] = {{2, 0, 0, 2}, {5, 0, 0, 1}};
  dglCurve* curve = dglCurveCreateNurb(dnrbCurveCreate(2, 4, knots, 2, points, 1, 0));
  const double move[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 1};
  dglCurve* copy = dglCurveCopy(curve, move);
  const auto* moved = static_cast<const dnrbCurve*>(copy->data)->polygon->controlPoints;
  EXPECT_EQ(moved[0][0], 4);  // weight 2
  EXPECT_EQ(moved[0][3], 2);
  EXPECT_EQ(moved[1][0], 6);
  EXPECT_EQ(static_cast<const dnrbCurve*>(curve->data)->polygon->controlPoints[0][0], 2);
  dglCurveRelease(copy);
  dglCurveRelease(curve);
}

TEST(dglTransform, AnOffsetGrowsWithTheModelMirroredOrNot) {
  for (const double mirror : {1, -1}) {
    dglSurface* surface = dpgPoolNew<dglSurface>();
    surface->type = DGL_SURFACE_CYLINDER;
    surface->data = dpgPoolNew<dglSurfaceFrame>();
    surface->flags = DGL_SURFACE_OFFSET;
    surface->offset = 1;
    const double matrix[16] = {3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 3 * mirror, 0, 0, 0, 0, 1};
    dglSurfaceTransform(surface, matrix, 0);
    EXPECT_DOUBLE_EQ(surface->offset, 3);
    dglSurfaceRelease(surface);
  }
}

TEST(dglTransform, DatumAxesKeepTheirLengthUnlessItCounts) {
  const double matrix[16] = {0, 5, 0, 0, -5, 0, 0, 0, 0, 0, 5, 0, 1, 0, 0, 1};
  for (const uint32_t hasLength : {0, 1}) {
    double point[3] = {1, 0, 0}, axis[3] = {2, 0, 0};
    uint32_t flags = hasLength;
    dglDatumAxisTransform(point, axis, &flags, matrix, DGL_PASS_UNITS);
    dglDatumAxisTransform(point, axis, &flags, matrix, DGL_PASS_UNITS);
    EXPECT_DOUBLE_EQ(point[0], 1);
    EXPECT_DOUBLE_EQ(point[1], 5);
    EXPECT_DOUBLE_EQ(axis[1], hasLength ? 10 : 2);
    EXPECT_EQ(flags, hasLength | DGL_PASS_UNITS);
  }
}
