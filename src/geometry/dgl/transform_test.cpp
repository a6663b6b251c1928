/*
 * Checks that a transformed curve, surface or face is the original with its points moved by the
 * matrix. The first two tests sample many kinds of shape at random parameters and compare the copy
 * with `moved` of the source point at the same parameter. The others build one small case each and
 * pin down a detail: geometry that is reached along several paths, a pass mask that stops a
 * repeated step, parameter maps, weighted control points, offsets and datum axes.
 */
#include "geometry/dgl/transform.h"

#include <gtest/gtest.h>

#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/test_shapes.h"
#include "geometry/dmd/matrix.h"

namespace {

// Gives the position that a test expects, by transforming the bare point. The array p serves as
// both input and output.
dmdVector moved(const dmdVector& point, const double matrix[16]) {
  double p[3];
  point.store(p);
  dmdMatrixTransformPoint(p, p, matrix);
  return p;
}

// Turned about (1, 1, 1) by a third of a turn, scaled, moved.
constexpr double kTurn[16] = {0, 2, 0, 0, 0, 0, 2, 0, 2, 0, 0, 0, 5, -3, 1, 1};
// Negates x, so the determinant is -1 and a right-handed frame becomes left-handed.
constexpr double kMirror[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
// Neither keeps right angles nor stretches the axes equally. Only the curve test uses it.
constexpr double kShear[16] = {1, 0.5, 0, 0, 0, 3, 0.25, 0, 0, 0, 1, 0, 7, 0, 0, 1};
constexpr double kTwice[16] = {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1};

std::vector<Named<ExactSurface>> allSurfaces() {
  Random random(5);
  dglCurve* rail = line({0, 0, 0}, {2, 0, 0});
  std::vector<Named<ExactSurface>> surfaces;
  const auto add = [&](const char* name, dglSurface* surface) {
    surfaces.push_back({name, ExactSurface(surface)});
  };
  add("cone", dglSurfaceCreateCone(kX, kX, kY, kZ, 1, 2, 1, 3));
  add("cylinder", dglSurfaceCreateCylinder(kX, kX, kY, kZ, 1, 2));
  add("extrusion", dglSurfaceCreateExtrusion(wave(2, 5, 1), kZ, 3));
  add("nurb", dglSurfaceCreateNurb(random.surface(3, 5, 4, 6, true).release()));
  add("plane", dglSurfaceCreatePlane(kX, kX, kY, kZ));
  add("revolve", dglSurfaceCreateRevolve(wave(2, 5, 1), kY, kX));
  // Both sides are the same curve object, so a transform that handled each side by itself would
  // move it twice.
  add("ruled between a curve and itself", dglSurfaceCreateRuled(rail, rail));
  add("sphere", dglSurfaceCreateSphere(kX, kX, kY, kZ, 2));
  add("torus", dglSurfaceCreateTorus(kX, kX, kY, kZ, 3, kX, kZ, nullptr, 1));
  add("offset sphere", dglSurfaceCreateSphere(kX, kX, kY, kZ, 2));
  // Applies to the entry added last, so it has to come directly after the second sphere.
  dglSurfaceSetOffset(surfaces.back().shape.get(), 0.5);
  return surfaces;
}

}  // namespace

TEST(dglTransform, MovesEveryKindOfCurve) {
  Random random(2);
  for (const double* matrix : {kTurn, kMirror, kShear}) {
    double inverse[16];
    ASSERT_EQ(dmdMatrixInvert(inverse, matrix), 1);
    for (const auto& [name, curve] : allCurves()) {
      SCOPED_TRACE(name);
      const ExactCurve copy(dglCurveCopy(curve.get(), matrix));
      const ExactCurve back(dglCurveCopy(copy.get(), inverse));
      // A copy keeps the flags of its source except DGL_CURVE_NATURAL, which has to be cleared.
      EXPECT_EQ(copy->flags, curve->flags & ~DGL_CURVE_NATURAL);
      for (int i = 0; i < 10; i++) {
        const double t = random.number(curve->range[0], curve->range[1]);
        const dmdVector point = at(curve.get(), t);
        // Uses the same t for both curves: a transform must keep the parameters as well as the
        // shape.
        expectNear(at(copy.get(), t), moved(point, matrix), 1e-11);
        expectNear(at(back.get(), t), point, 1e-11);
      }
    }
  }
}

TEST(dglTransform, MovesAndScalesEveryKindOfSurface) {
  Random random(2);
  for (const auto& [name, surface] : allSurfaces()) {
    SCOPED_TRACE(name);
    for (const double* matrix : {kTurn, kTwice, kMirror}) {
      const ExactSurface copy(dglSurfaceCopy(surface.get(), matrix));
      // Compares addresses, not elements: of the three matrices only the mirror may reverse the
      // orientation.
      EXPECT_EQ(dglSurfaceIsForward(copy.get()), matrix != kMirror);
      if (matrix == kTwice) {  // transforms the copy in place, too
        dglSurfaceTransform(copy.get(), kTurn, 0);
        dglSurfaceScale(copy.get(), 3, 0);
      }
      for (int i = 0; i < 10; i++) {
        const double u = random.number(surface->rangeU[0], surface->rangeU[1]);
        const double v = random.number(surface->rangeV[0], surface->rangeV[1]);
        dmdVector expected = moved(at(surface.get(), u, v), matrix);
        // Repeats the three steps in their order. The point (1, 0, 0) becomes (2, 0, 0), then (5,
        // 1, 1) by kTurn, then (15, 3, 3), so the last scaling also enlarges the translation.
        if (matrix == kTwice) expected = 3 * moved(expected, kTurn);
        expectNear(at(copy.get(), u, v), expected, 1e-11);
        if (matrix != kMirror) continue;
        // The outward side of the mirrored surface is still outside.
        const dmdVector normal = normalAt(surface.get(), u, v);
        // Negating x in both tangents turns their cross product (x, y, z) into (x, -y, -z). That
        // is the opposite of the mirrored normal (-x, y, z), which is why the copy must not count
        // as forward.
        expectNear(normalAt(copy.get(), u, v), {normal.x, -normal.y, -normal.z}, 1e-9);
      }
    }
  }
}

TEST(dglTransform, APassReachesSharedGeometryOnce) {
  dglCurve* circle = dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1);
  const auto* ellipse = static_cast<const dglCurveEllipse*>(circle->data);
  dglCurveScale(circle, 10, DGL_PASS_UNITS);
  // Has no effect, since the first call has already marked the circle with this pass. Its axis
  // stays at 10 instead of growing to 100.
  dglCurveScale(circle, 10, DGL_PASS_UNITS);
  EXPECT_EQ(ellipse->axisX[0], 10);
  // The normal keeps its length 1 when the circle grows.
  EXPECT_EQ(ellipse->axisZ[2], 1);
  dglCurveScale(circle, 10, 0);
  // Without a mask nothing is remembered between calls, so both take effect: 10 * 10 * 10 = 1000.
  dglCurveScale(circle, 10, 0);
  EXPECT_EQ(ellipse->axisX[0], 1000);
  dglCurveRelease(circle);
}

TEST(dglTransform, SharedGeometryMovesOnce) {
  // With mask 0 a curve must still move once per call, however many paths lead to it. With a pass
  // bit it must also ignore the second call.
  for (const uint32_t mask : {0u, uint32_t{DGL_PASS_UNITS}}) {
    SCOPED_TRACE(mask);
    // One curve is both sides of a seam, the surface's profile and a member of the boundary.
    dglCurve* shared = line({1, 0, 0}, {1, 0, 1});
    dglCurve* const members[] = {shared, shared};
    dglMSCurve* seam = dglMSCurveCreate(shared);
    dglLoop* loop = dglLoopCreate();
    dglLoopAddEdge(loop, dglEdgeCreate(seam, 1, nullptr));
    dglLoopAddEdge(loop, dglEdgeCreate(seam, 0, nullptr));
    dglLoopAddEdge(
        loop, dglEdgeCreate(dglMSCurveCreate(dglCurveCreateComposite(2, members)), 1, nullptr));
    dglFace* face = dglFaceCreate();
    dglFaceAddLoop(face, loop);
    dglFaceSetSurface(face, dglSurfaceCreateRevolve(shared, kOrigin, kZ));
    const uint32_t flags = shared->flags;

    dglFaceScale(face, 3, mask);
    expectNear(at(shared, 1), {3, 0, 3}, 0);
    // With mask 0 this also proves that the traversal leaves no mark of its own behind.
    EXPECT_EQ(shared->flags, flags | mask);
    dglFaceTransform(face, kTwice, mask);
    // The point (1, 0, 1) is at (3, 0, 3) after the scaling. Doubling gives (6, 0, 6), unless the
    // mask shows that this pass is already done.
    expectNear(at(shared, 1), mask ? dmdVector(3, 0, 3) : dmdVector(6, 0, 6), 0);
    dglFaceDelete(face);
  }
}

TEST(dglTransform, MapsParameterPlanes) {
  double map[16];
  const double unit[2] = {0, 1}, twoToFour[2] = {2, 4}, down[2] = {9, 5}, empty[2] = {7, 7};
  dglMatrixSetIdentity(map);
  dglSurfaceMapRangeU(map, unit, twoToFour);
  dglSurfaceMapRangeV(map, twoToFour, down);
  // u = 0.5 lies halfway in 0 to 1 and so becomes 3, halfway in 2 to 4. v = 3 lies halfway in 2 to
  // 4 and becomes 7, halfway from 9 down to 5. The third coordinate is dropped.
  expectNear(moved({0.5, 3, 8}, map), {3, 7, 0}, 1e-14);
  dglMatrixSwapUV(map);
  dglSurfaceMapRangeU(map, down, unit);  // applied after the previous steps
  // The swap turns (3, 7) into (7, 3), and 7 lies halfway from 9 to 5, which gives 0.5.
  expectNear(moved({0.5, 3, 8}, map), {0.5, 3, 0}, 1e-14);
  // A source range of length 0 can't be stretched, so its values go to the start of the target
  // range.
  dglSurfaceMapRangeV(map, empty, unit);
  expectNear(moved({0.5, 3, 8}, map), {0.5, 0, 0}, 1e-14);

  // The normal of a circle in the parameters can't follow the map, which flattens it.
  const ExactCurve circle(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1));
  dglMatrixSetIdentity(map);
  dglMatrixSwapUV(map);
  dglPSCurveTransform(circle.get(), map);
  expectNear(at(circle.get(), 0), {0, 1, 0}, 0);
  // The swap exchanges the circle's x and y axes, and (0, 1, 0) x (1, 0, 0) = (0, 0, -1).
  expectNear(static_cast<dglCurveEllipse*>(circle->data)->axisZ, {0, 0, -1}, 0);
}

TEST(dglTransform, ControlPointsMoveByTheirPlaceInSpace) {
  const double knots[4] = {0, 0, 1, 1}, points[2][4] = {{2, 0, 0, 2}, {5, 0, 0, 1}};
  dglCurve* curve = dglCurveCreateNurb(dnrbCurveCreate(2, 4, knots, 2, points, 1, 0));
  const double move[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 1};
  dglCurve* copy = dglCurveCopy(curve, move);
  const auto* moved = static_cast<const dnrbCurve*>(copy->data)->polygon->controlPoints;
  // The stored x is x times weight. 2 with weight 2 stands for the place 1, which moves to 2 and
  // is stored as 4.
  EXPECT_EQ(moved[0][0], 4);  // weight 2
  EXPECT_EQ(moved[0][3], 2);
  EXPECT_EQ(moved[1][0], 6);
  // The source must keep its own control points.
  EXPECT_EQ(static_cast<const dnrbCurve*>(curve->data)->polygon->controlPoints[0][0], 2);
  dglCurveRelease(copy);
  dglCurveRelease(curve);
}

TEST(dglTransform, AnOffsetGrowsWithTheModelMirroredOrNot) {
  for (const double mirror : {1, -1}) {
    const ExactSurface surface(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
    dglSurfaceSetOffset(surface.get(), 1);
    const double matrix[16] = {3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 3 * mirror, 0, 0, 0, 0, 1};
    dglSurfaceTransform(surface.get(), matrix, 0);
    // Radius 1 and offset 1 both grow to 3, which puts the point at x = 6. If the mirror changed
    // the sign of the offset, x would be 0.
    expectNear(at(surface.get(), 0, 1), {6, 0, 3 * mirror}, 1e-12);
  }
}

TEST(dglTransform, DatumAxesKeepTheirLengthUnlessItCounts) {
  const double matrix[16] = {0, 5, 0, 0, -5, 0, 0, 0, 0, 0, 5, 0, 1, 0, 0, 1};
  for (const uint32_t hasLength : {0, 1}) {
    double point[3] = {1, 0, 0}, axis[3] = {2, 0, 0};
    uint32_t flags = hasLength;
    dglDatumAxisTransform(point, axis, &flags, matrix, DGL_PASS_UNITS);
    // The flag set by the first call must stop this one; otherwise the point would go on from (1,
    // 5, 0) to (-24, 5, 0).
    dglDatumAxisTransform(point, axis, &flags, matrix, DGL_PASS_UNITS);
    EXPECT_DOUBLE_EQ(point[0], 1);
    EXPECT_DOUBLE_EQ(point[1], 5);
    // The matrix makes the axis five times as long, 10. When flag 1 is not set, only the direction
    // changes and the length stays 2.
    EXPECT_DOUBLE_EQ(axis[1], hasLength ? 10 : 2);
    EXPECT_EQ(flags, hasLength | DGL_PASS_UNITS);
  }
}
