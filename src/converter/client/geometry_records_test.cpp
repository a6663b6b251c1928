/*
 * Tests that curve and surface records give back what was put into them, and that unsuitable
 * arguments get the right status. Curves are filled here and read mostly with the getters of
 * records.h, so both sides must agree on the layout. Within a test, the steps share one record and
 * rely on what earlier calls, even failed ones, have left in it, so their order matters.
 */
#include "converter/client/geometry_records.h"

#include <gtest/gtest.h>

#include <vector>

#include "converter/client/records.h"

namespace {

// Six different numbers, so that a swapped vector or component shows up in the expectations.
constexpr double kA[3] = {1, 2, 3}, kB[3] = {4, 5, 6};
// The third vector is missing on purpose: it must become zeros.
constexpr ZemSurfaceFrame kFrame = {kA, kB, nullptr, kB};

// Makes a B-spline that points into `*knots`, which must therefore outlive it and keep its size.
ZemCurvedata spline(int degree, std::vector<double>* knots) {
  ZemCurvedata curve = {};
  curve.type = ZEM_CURVE_B_SPLINE;
  curve.degree = degree;
  curve.bspline.knots = knots->data();
  curve.bspline.knotCount = static_cast<int32_t>(knots->size());
  return curve;
}

TEST(GeometryRecords, CurvesAreReadAsTheyWereMade) {
  ZemCurvedata curve;
  double a[3], b[3], number = 0;
  EXPECT_EQ(ZemArrowdataInit(kA, kB, &curve), ZEM_TK_NO_ERROR);
  EXPECT_EQ(ZemArrowdataGet(&curve, a, b), ZEM_TK_NO_ERROR);
  EXPECT_EQ(b[2], 6);
  EXPECT_EQ(ZemCircledataInit(kA, kB, 7, &curve), ZEM_TK_NO_ERROR);
  EXPECT_EQ(ZemCircledataGet(&curve, nullptr, b, &number), ZEM_TK_NO_ERROR);
  EXPECT_EQ(number, 7);
  EXPECT_EQ(ZemCircledataInit(kA, nullptr, 8, &curve), ZEM_TK_BAD_INPUTS);
  EXPECT_EQ(curve.circle.radius, 7) << "nothing is half made";

  // The other 14 numbers are 0. The full length is needed because the function copies 16.
  const int attributes[16] = {1, 2};
  char16_t text[ZEM_PATH_SIZE];
  EXPECT_EQ(ZemTextdataInit(u"M6", kA, 0.5, 3, attributes, &curve), ZEM_TK_NO_ERROR);
  EXPECT_EQ(ZemTextdataGet(&curve, text, a, nullptr, nullptr, nullptr), ZEM_TK_NO_ERROR);
  EXPECT_EQ(std::u16string(text), u"M6");
  EXPECT_EQ(a[1], 2);
  // Asks for the angle alone; the call before skipped it. Each output can be null independently of
  // the others.
  EXPECT_EQ(ZemTextdataGet(&curve, nullptr, nullptr, &number, nullptr, nullptr), ZEM_TK_NO_ERROR);
  EXPECT_EQ(ZemLinedataGet(&curve, a, b), ZEM_TK_INVALID_TYPE);
}

TEST(GeometryRecords, InnerKnotsOfASplineDiffer) {
  // Six knots are the fewest for degree 2, so five are too few. That case gets the same status as
  // coinciding knots, because ZemCurvedataCopy has only one answer for a failed check.
  const struct {
    const char* name;
    int degree;
    std::vector<double> knots;
    int status;
  } cases[] = {
      {"one span", 2, {0, 0, 0, 1, 1, 1}, ZEM_TK_NO_ERROR},
      {"two spans", 1, {0, 0, 0.5, 1, 1}, ZEM_TK_NO_ERROR},
      {"equal inner ones", 1, {0, 0, 0.5, 0.5, 1, 1}, ZEM_TK_BSPL_MULTI_INNER_KNOTS},
      {"too few", 2, {0, 0, 1, 1, 1}, ZEM_TK_BSPL_MULTI_INNER_KNOTS},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<double> knots = c.knots;
    const ZemCurvedata curve = spline(c.degree, &knots);
    ZemCurvedata copy = {};
    EXPECT_EQ(ZemCurvedataCopy(&curve, &copy), c.status);
    // Holds for the failing cases too: the record is copied regardless, and the knots are shared
    // rather than duplicated.
    EXPECT_EQ(copy.bspline.knots, knots.data());
  }
}

TEST(GeometryRecords, SurfacesTakeWhatTheirKindNeeds) {
  ZemSurfacedata surface;
  const double radii[2] = {3, 1};
  EXPECT_EQ(ZemSurfacedataInit(ZEM_SURFACE_TORUS, kFrame, radii, &surface), ZEM_TK_NO_ERROR);
  EXPECT_EQ(surface.frame.values[1], 1);
  EXPECT_EQ(surface.frame.e2[0], 4);
  EXPECT_EQ(surface.frame.e3[0], 0) << "a missing vector";
  // A cone needs a number, so null is refused. The record stays the torus from above, which the
  // next calls read.
  EXPECT_EQ(ZemSurfacedataInit(ZEM_SURFACE_CONE, kFrame, nullptr, &surface), ZEM_TK_BAD_INPUTS);
  double read[2] = {};
  ZemSurfaceFrame frame;
  EXPECT_EQ(ZemSurfacedataGet(&surface, ZEM_SURFACE_TORUS, &frame, read, nullptr), ZEM_TK_NO_ERROR);
  EXPECT_EQ(frame.origin[1], 5);
  EXPECT_EQ(read[0], 3);
  EXPECT_EQ(ZemSurfacedataGet(&surface, ZEM_SURFACE_CONE, nullptr, read, nullptr),
            ZEM_TK_INVALID_TYPE);

  // `read` is now 6 and 1, and `frame` still points into `surface`. The next call thus fills the
  // record from its own vectors, which works only because the new record is built apart from the
  // old one.
  read[0] = 6;
  EXPECT_EQ(ZemSurfacedataInit(ZEM_SURFACE_TORUS, frame, read, &surface), ZEM_TK_NO_ERROR);
  EXPECT_EQ(surface.frame.origin[1], 5) << "the frame belongs to the record";
  EXPECT_EQ(surface.frame.values[0], 6);

  // Seven doubles have the 56 bytes of a block.
  const double block[7] = {1, 2, 3, 4, 5, 6, 7};
  double readBlock[7] = {};
  // Stands for any type that is described neither by numbers nor by curves.
  constexpr int kHostsOwn = 48;
  EXPECT_EQ(ZemSurfacedataBlockInit(kHostsOwn, kFrame, block, &surface), ZEM_TK_NO_ERROR);
  EXPECT_EQ(ZemSurfacedataBlockGet(&surface, kHostsOwn, &frame, readBlock), ZEM_TK_NO_ERROR);
  EXPECT_EQ(frame.e1[0], 1);
  EXPECT_EQ(readBlock[6], 7);
  EXPECT_EQ(ZemSurfacedataGet(&surface, kHostsOwn, nullptr, read, nullptr), ZEM_TK_INVALID_TYPE);
  // A NURBS surface has neither numbers, curves nor a block, so each of these ways to fill it is
  // closed.
  EXPECT_EQ(ZemSurfacedataBlockInit(ZEM_SURFACE_NURBS, kFrame, block, &surface), ZEM_TK_BAD_INPUTS);

  ZemCurvedata point, line, circle;
  ZemPointdataInit(kA, &point);
  ZemLinedataInit(kA, kB, &line);
  ZemCircledataInit(kA, kB, 1, &circle);
  // A point may be one side of a ruled surface but not both, and can't be revolved. The circle
  // fails by its kind although its data are valid. A missing second curve is an error in the
  // arguments, not an unsuitable curve.
  const struct {
    const char* name;
    int type;
    const ZemCurvedata *curve1, *curve2;
    int status;
  } cases[] = {
      {"revolved line", ZEM_SURFACE_REVOLVED, &line, nullptr, ZEM_TK_NO_ERROR},
      {"revolved point", ZEM_SURFACE_REVOLVED, &point, nullptr, ZEM_TK_BAD_SRF_CRV},
      {"from a point to a line", ZEM_SURFACE_RULED, &point, &line, ZEM_TK_NO_ERROR},
      {"from point to point", ZEM_SURFACE_RULED, &point, &point, ZEM_TK_BAD_SRF_CRV},
      {"from a circle", ZEM_SURFACE_RULED, &circle, &line, ZEM_TK_BAD_SRF_CRV},
      {"half of a ruled one", ZEM_SURFACE_RULED, &line, nullptr, ZEM_TK_BAD_INPUTS},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(ZemSurfacedataFromCurvesInit(c.type, kFrame, c.curve1, c.curve2, &surface), c.status);
  }
}

}  // namespace
