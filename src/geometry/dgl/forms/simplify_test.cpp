/*
 * Checks that swept surfaces turn into the expected simpler surface, or into none, without a
 * change of shape or side. One table pairs each surface with the type it should become. Each
 * result is then compared both ways: sampled points and normals of the old surface must be found
 * on the new one, and a corner of the new one must be found on the old. The small helpers build
 * the table's entries inline.
 */
#include "geometry/dgl/forms/simplify.h"

#include <gtest/gtest.h>

#include "geometry/dgl/search/find.h"
#include "geometry/dgl/test_surfaces.h"

namespace {

// Angles are in radians, and without `first` and `last` the circle makes a whole turn.
dglCurve* circle(const dmdVector& centre, const double x[3], const double y[3], double radius,
                 double first = 0, double last = 2 * kPi) {
  double point[3];
  centre.store(point);
  return trimmed(dglCurveCreateCircle(point, x, y, nullptr, radius), first, last);
}

// Returns its argument, so that a surface with an offset can be written as a single table entry.
dglSurface* offset(dglSurface* surface, double distance) {
  dglSurfaceSetOffset(surface, distance);
  return surface;
}

}  // namespace

TEST(dglSimplify, FindsTheSimplerSurface) {
  constexpr double kTolerance = 1e-9;
  // `almostUp` is off by 1e-8, which is under the limit of 1e-6 for parallel directions in
  // simplify.cpp, so its circle still becomes a cylinder. `aslant` is far over the limit.
  const double down[3] = {0, 0, -1}, aslant[3] = {0.3, 0, 1}, almostUp[3] = {1e-8, 0, 1};
  // Some entries reach branches that are easy to break. For the "other half" of the turned circle,
  // the arc from 2 to 4 has its middle at 3, where the cosine is negative, so latitudes are
  // measured from the opposite direction and run from pi - 2 = 1.14 to pi - 4 = -0.86. The two
  // arcs of different lengths pass the checks in `fromCircles`, and only the comparison of points
  // in `finish` rejects them, as the straight lines between them cut through the inside of the
  // cylinder.
  const struct {
    const char* name;
    dglSurface* surface;
    int type;  // 0: there is none
  } cases[] = {
      {"extruded circle", dglSurfaceCreateExtrusion(circle({1, 2, 3}, kX, kY, 2), kZ, 5),
       DGL_SURFACE_CYLINDER},
      {"extruded circle, downwards",
       dglSurfaceCreateExtrusion(circle({1, 2, 3}, kX, kY, 2, 1, 3), down, 5),
       DGL_SURFACE_CYLINDER},
      {"extruded backward arc",
       dglSurfaceCreateExtrusion(backward(circle({1, 2, 3}, kX, kY, 2, 1, 3)), kZ, 5),
       DGL_SURFACE_CYLINDER},
      {"extruded circle with an offset",
       offset(dglSurfaceCreateExtrusion(circle({1, 2, 3}, kX, kY, 2), down, 5), 0.5),
       DGL_SURFACE_CYLINDER},
      {"extruded circle, aslant",
       dglSurfaceCreateExtrusion(circle({1, 2, 3}, kX, kY, 2), aslant, 5), 0},
      {"extruded circle, aslant by rounding",
       dglSurfaceCreateExtrusion(circle({1, 2, 3}, kX, kY, 2), almostUp, 5), DGL_SURFACE_CYLINDER},
      {"extruded line",
       dglSurfaceCreateExtrusion(backward(trimmed(line({1, 0, 0}, {1, 2, 0}), 0.5, 2)), kZ, 5),
       DGL_SURFACE_PLANE},
      {"extruded line, aslant", dglSurfaceCreateExtrusion(line({1, 0, 0}, {3, 0, 0}), aslant, 5),
       0},
      {"turned circle on the axis",
       dglSurfaceCreateRevolve(circle({0, 0, 3}, kX, kZ, 2, -1, 1), kOrigin, kZ),
       DGL_SURFACE_SPHERE},
      {"turned circle on the axis, other half",
       dglSurfaceCreateRevolve(circle({0, 0, 3}, kX, kZ, 2, 2, 4), kOrigin, kZ),
       DGL_SURFACE_SPHERE},
      {"turned circle", dglSurfaceCreateRevolve(circle({5, 0, 3}, kX, kZ, 2, 1, 4), kOrigin, kZ),
       DGL_SURFACE_TORUS},
      {"turned circle that runs the other way",
       dglSurfaceCreateRevolve(circle({5, 0, 3}, kZ, kX, 2, 1, 4), kOrigin, kZ), DGL_SURFACE_TORUS},
      {"turned circle beside the axis's plane",
       dglSurfaceCreateRevolve(circle({5, 1, 3}, kX, kZ, 2), kOrigin, kZ), 0},
      {"turned line along the axis",
       dglSurfaceCreateRevolve(line({2, 0, 0}, {2, 0, 5}), kOrigin, kZ), DGL_SURFACE_CYLINDER},
      {"turned line almost along the axis",
       dglSurfaceCreateRevolve(line({2, 0, 0}, {2.001, 0, 5}), kOrigin, kZ), DGL_SURFACE_CONE},
      {"turned line towards the axis",
       dglSurfaceCreateRevolve(line({2, 0, 0}, {1, 0, -5}), kOrigin, kZ), DGL_SURFACE_CONE},
      {"turned line from the axis",
       dglSurfaceCreateRevolve(line({0, 0, 0}, {0, 3, 5}), kOrigin, kZ), DGL_SURFACE_CONE},
      {"turned line past the axis",
       dglSurfaceCreateRevolve(line({2, -3, 0}, {2, 3, 5}), kOrigin, kZ), 0},
      {"two equal circles",
       dglSurfaceCreateRuled(circle({0, 0, 0}, kX, kY, 2), circle({0, 0, 3}, kX, kY, 2)),
       DGL_SURFACE_CYLINDER},
      {"two circles",
       dglSurfaceCreateRuled(circle({0, 0, 0}, kX, kY, 2, 1, 3),
                             circle({0, 0, -3}, kX, kY, 1, 1, 3)),
       DGL_SURFACE_CONE},
      {"two arcs of different lengths",
       dglSurfaceCreateRuled(circle({0, 0, 0}, kX, kY, 2, 1, 3),
                             circle({0, 0, 3}, kX, kY, 2, 1, 2)),
       0},
      {"two lines", dglSurfaceCreateRuled(line({0, 0, 0}, {3, 0, 0}), line({0, 2, 1}, {3, 2, 1})),
       DGL_SURFACE_PLANE},
      {"two skew lines",
       dglSurfaceCreateRuled(line({0, 0, 0}, {3, 0, 0}), line({0, 2, 0}, {3, 2, 1})), 0},
      {"a sphere", dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactSurface surface(c.surface);
    const ExactSurface simple(dglSurfaceFromSurface(surface.get()));
    // A failed ASSERT leaves the whole test, so the cases after it don't run. The trace names the
    // case.
    ASSERT_EQ(simple ? simple->type : 0, c.type);
    if (!simple) continue;
    // `finish` flips the sense of the new surface when its own normals oppose the old ones. If the
    // senses differ, the new normals must therefore be negated before they are compared.
    const bool turned = dglSurfaceIsForward(simple.get()) != dglSurfaceIsForward(surface.get());
    const double *u = surface->rangeU, *v = surface->rangeV;
    // Takes ten steps in u and eleven in v: i = 57 gives 0.7 of the range in u and 5.1 / 11 = 0.46
    // of that in v. The added 0.1 keeps v off its start, where the cone that begins on the axis
    // has its tip and no normal.
    for (int i = 0; i <= 100; i++) {
      const double a = u[0] + i % 10 * (u[1] - u[0]) / 10,
                   b = v[0] + (i / 10 + 0.1) * (v[1] - v[0]) / 11;
      double target[3], uv[2], foot[3];
      at(surface.get(), a, b).store(target);
      ASSERT_EQ(dglSurfaceFindPoint(simple.get(), nullptr, target, kTolerance, uv, foot, nullptr,
                                    nullptr) &
                    0x1001,
                1);
      expectNear(foot, target, 1e-8);
      const dmdVector normal = (turned ? -1 : 1) * normalAt(simple.get(), uv[0], uv[1]);
      expectNear(normal, normalAt(surface.get(), a, b), 1e-8);
    }
    // The new surface isn't larger than the old one.
    const dmdVector end = at(simple.get(), simple->rangeU[1], simple->rangeV[1]);
    // The loop above can't notice a new surface that is too large, since it only asks whether old
    // points lie on it. Hence this search in the other direction.
    double target[3], uv[2], foot[3];
    end.store(target);
    ASSERT_GT(
        dglSurfaceFindPoint(surface.get(), nullptr, target, kTolerance, uv, foot, nullptr, nullptr),
        0);
    expectNear(foot, end, 1e-8);
    EXPECT_LE(uv[1], v[1] + 1e-8);
  }
}
