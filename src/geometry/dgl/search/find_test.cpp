/*
 * Checks the nearest-point searches of find.h, for curves and for surfaces, through their results
 * alone. Two `find` overloads call them with one shared tolerance and gather flags and outputs in
 * a struct. Three tests use random points: they compare the distance found with the smallest one
 * over evenly spaced samples, or search for a point computed from known parameters. The others
 * have results worked out by hand, for ends, seams and poles, and for input on which the search
 * must return -1.
 */
#include "geometry/dgl/search/find.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/test_surfaces.h"

namespace {

// Both `find` helpers pass this, so a result gets DGL_FIND_FAR beyond 1e-6 and, on a surface,
// DGL_FIND_FAR_10 beyond 1e-5.
constexpr double kTolerance = 1e-6;

// `t` and `point` mean something only if `flags` isn't -1.
struct FoundOnCurve {
  int32_t flags;
  double t, point[3];
};

FoundOnCurve find(const dglCurve* curve, const dmdVector& target, const double* guess = nullptr) {
  // Starts from zeros, so that a search that fails without setting its outputs doesn't leave
  // random values here.
  FoundOnCurve found = {};
  double point[3];
  target.store(point);
  found.flags = dglCurveFindPoint(curve, guess, point, kTolerance, &found.t, found.point);
  return found;
}

// `uv2` and `point2` count only if `flags` contains DGL_FIND_SECOND.
struct FoundOnSurface {
  int32_t flags;
  double uv[2], point[3], uv2[2], point2[3];
};

FoundOnSurface find(const dglSurface* surface, const dmdVector& target,
                    const double* guess = nullptr) {
  FoundOnSurface found = {};
  double point[3];
  target.store(point);
  // `uv2` is never null here, so a second place on a seam is stored each time there is one.
  found.flags = dglSurfaceFindPoint(surface, guess, point, kTolerance, found.uv, found.point,
                                    found.uv2, found.point2);
  return found;
}

}  // namespace

TEST(Find, NoSampleOfACurveIsNearer) {
  constexpr int kSamples = 1000;
  Random random(20);
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    const double first = curve->range[0], step = (curve->range[1] - first) / kSamples;
    std::vector<dmdVector> samples;
    // Includes both ends of the range, which makes 1001 samples; the nearest place is often an
    // end.
    for (int i = 0; i <= kSamples; i++) samples.push_back(at(curve.get(), first + i * step));
    for (int i = 0; i < 200; i++) {
      const dmdVector on = at(curve.get(), random.number(first, curve->range[1]));
      // Every fourth target lies on the curve itself and must be found within the tolerance; the
      // others are moved off it by one, two or three times a random vector.
      const dmdVector target = on + (i % 4) * random.vector();
      const FoundOnCurve found = find(curve.get(), target);
      ASSERT_GT(found.flags, 0);
      EXPECT_GE(found.t, first);
      EXPECT_LE(found.t, curve->range[1]);
      // No error is allowed: the position returned must be exactly what the curve gives at the
      // parameter returned.
      expectNear(found.point, at(curve.get(), found.t), 0);
      // The point from which the target was made is a place on the curve too, and may be nearer
      // than all samples.
      double nearest = length(on - target);
      for (const dmdVector& sample : samples) nearest = std::min(nearest, length(sample - target));
      const double distance = length(dmdVector(found.point) - target);
      EXPECT_LE(distance, nearest + kTolerance);
      // 0x1001 is DGL_FIND_FOUND with DGL_FIND_FAR. Even for targets far away, DGL_FIND_FAR_10
      // isn't expected from the curve search, unlike the surface search.
      EXPECT_EQ(found.flags, distance <= kTolerance ? 1 : 0x1001);
    }
  }
}

// Two straight lines with uneven weights. Equal steps of the parameter are uneven in space, and a
// search from them only finds the foot on the first line, which is 2% further away.
TEST(Find, KeepsTheNearestPlaceOfAnUnevenCurve) {
  const double knots[] = {0, 0, 1, 2, 2};
  // Coordinates are already multiplied by the weight, the fourth number: the corners are (0,
  // -0.7), (0.3, -0.3) and (0.6, 0.4).
  const double points[][4] = {{0, -0.14, 0, 0.2}, {0.06, -0.06, 0, 0.2}, {1.8, 1.2, 0, 3}};
  const ExactCurve curve(dglCurveCreateNurb(dnrbCurveCreate(2, 5, knots, 3, points, 1, DNRB_OPEN)));
  const FoundOnCurve found = find(curve.get(), {-0.4, 0.2, 0});
  // On the second line, with direction (0.3, 0.7), the foot is at the share 0.14 / 0.58 = 7/29,
  // which gives the offsets 2.1/29 and 4.9/29. Its distance is about 0.840, against 0.86 for the
  // foot on the first line.
  expectNear(found.point, {0.3 + 2.1 / 29, -0.3 + 4.9 / 29, 0}, 1e-4);
}

TEST(Find, RoundTripsOnEveryKindOfSurface) {
  constexpr int kSurfaces = 200, kPoints = 50;
  for (const dglSurfaceType type : kSurfaceTypes) {
    SCOPED_TRACE(int(type));
    Random random(30 + type);
    for (int i = 0; i < kSurfaces; i++) {
      const ExactSurface surface = randomSurface(random, type);
      const double *u = surface->rangeU, *v = surface->rangeV;
      for (int k = 0; k < kPoints; k++) {
        const double uv[2] = {random.number(u[0], u[1]), random.number(v[0], v[1])};
        const dmdVector target = at(surface.get(), uv[0], uv[1]);
        const FoundOnSurface free = find(surface.get(), target);
        ASSERT_GT(free.flags, 0);
        // Without a guess, a random point close to a seam may rightly have a second place, so that
        // flag is ignored. Any other extra flag is an error.
        EXPECT_EQ(free.flags & ~DGL_FIND_SECOND, 1) << i << " " << k;
        expectNear(free.point, target, kTolerance);
        expectNear(free.point, at(surface.get(), free.uv[0], free.uv[1]), 0);

        // The guess is off by up to 0.1 in each parameter and may even lie outside the range.
        const double guess[2] = {uv[0] + random.number(-0.1, 0.1),
                                 uv[1] + random.number(-0.1, 0.1)};
        const FoundOnSurface guided = find(surface.get(), target, guess);
        // With a guess the search has to settle on one side of a seam, so here DGL_FIND_SECOND is
        // an error too.
        EXPECT_EQ(guided.flags, 1) << i << " " << k;
        expectNear(guided.point, target, kTolerance);
        // Close to a pole, a point's parameters aren't well defined.
        const dmdVector byU = at(surface.get(), uv[0] + 1e-3, uv[1]) - target;
        if (length(byU) < 1e-5) continue;
        // `byU` is the way for a step of 1e-3 in u, so the slower the point moves with u, the
        // larger the error allowed. A way of 1e-3 allows 1e-4, as for v; the shortest way not
        // skipped, 1e-5, allows 0.01.
        EXPECT_NEAR(guided.uv[0], uv[0], 0.1 * kTolerance / length(byU));
        EXPECT_NEAR(guided.uv[1], uv[1], 1e-4);
      }
    }
  }
}

TEST(Find, NoSampleOfASurfaceIsNearer) {
  constexpr int kSamples = 60;
  for (const dglSurfaceType type : kSurfaceTypes) {
    SCOPED_TRACE(int(type));
    Random random(50 + type);
    for (int i = 0; i < 10; i++) {
      const ExactSurface surface = randomSurface(random, type);
      // The offset of a surface with a crease has a gap there.
      if (i % 2 && type != DGL_SURFACE_RULED) dglSurfaceSetOffset(surface.get(), 0.05);
      const double *u = surface->rangeU, *v = surface->rangeV;
      for (int k = 0; k < 20; k++) {
        const double start[2] = {random.number(u[0], u[1]), random.number(v[0], v[1])};
        const dmdVector target = at(surface.get(), start[0], start[1]) + 0.3 * random.vector();
        const FoundOnSurface found = find(surface.get(), target);
        ASSERT_GT(found.flags, 0);
        double nearest = 1e9;
        for (int a = 0; a <= kSamples; a++) {
          for (int b = 0; b <= kSamples; b++) {
            const dmdVector sample = at(surface.get(), u[0] + a * (u[1] - u[0]) / kSamples,
                                        v[0] + b * (v[1] - v[0]) / kSamples);
            nearest = std::min(nearest, length(sample - target));
          }
        }
        // Only an upper limit can be tested: the grid is coarse, and on closed or endless surfaces
        // the result may lie outside the ranges that were sampled.
        EXPECT_LE(length(dmdVector(found.point) - target), nearest + kTolerance) << i << " " << k;
      }
    }
  }
}

TEST(Find, TellsWhereOnACurve) {
  const double corner[4][3] = {{0, 0, 0}, {10, 0, 0}, {10, 2, 0}, {5, 2, 0}};
  const double square[5][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
  const double single[1][3] = {{1, 2, 3}};
  const ExactCurve lastQuarter(
      trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 2), 1.5 * kPi, 2.5 * kPi));
  const ExactCurve circle(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 2));
  const ExactCurve turned(backward(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 2), 0, 1)));
  const ExactCurve hook(dglCurveCreatePolyline(4, corner));
  const ExactCurve ring(dglCurveCreatePolyline(5, square));
  const ExactCurve point(dglCurveCreatePolyline(1, single));
  const ExactCurve segment(line({0, 0, 0}, {4, 0, 0}));
  // The third member repeats the first, so each point of it has two parameters that are 2 apart,
  // such as 0.5 and 2.5.
  dglCurve* const twice[] = {line({0, 0, 0}, {1, 0, 0}), line({1, 0, 0}, {1, 1, 0}),
                             line({0, 0, 0}, {1, 0, 0})};
  const ExactCurve chain(dglCurveCreateComposite(3, twice));
  // Starts at 0.75, behind the place at 0.5, so only the repetition at 2.5 can give a distance of
  // zero.
  const ExactCurve cut(trimmed(dglCurveCreateComposite(3, twice), 0.75, 3));
  const double nearEnd = 3.9, beforeSeam = 6.2;
  // Where places are equally near, the first one is expected, unless a guess is closer to another:
  // on the ring, the joint is at 0, but at 4 with the guess 3.9. A result stays within the curve's
  // range, so past the circle's seam it is 0.1 and not 2 pi + 0.1.
  const struct {
    const char* name;
    const ExactCurve& curve;
    dmdVector target;
    const double* guess;
    int32_t flags;
    double t;
  } cases[] = {
      {"an angle in the next turn", lastQuarter, {2, 0, 0}, nullptr, 1, 2 * kPi},
      {"before an arc", lastQuarter, {-2, -0.1, 0}, nullptr, 0x1001, 1.5 * kPi},
      {"the axis of a circle", circle, {0, 0, 5}, nullptr, 0x1001, 0},
      {"the start of a circle, guessed at its end", circle, {2, 0, 0}, &beforeSeam, 1, 2 * kPi},
      {"past the seam of a circle",
       circle,
       {2 * std::cos(0.1), 2 * std::sin(0.1), 0},
       &beforeSeam,
       1,
       0.1},
      {"a backward arc", turned, {2, 0, 0}, nullptr, 1, 1},
      {"beyond a line", segment, {9, 1, 0}, nullptr, 0x1001, 1},
      {"next to the end of a line", segment, {4 - 1e-7, 0, 0}, nullptr, 1, 1 - 2.5e-8},
      {"no vertex is near, a segment is", hook, {5, 0.1, 0}, nullptr, 0x1001, 0.5},
      {"the joint of a ring", ring, {0, 0, 0}, nullptr, 1, 0},
      {"the joint of a ring, guessed at its end", ring, {0, 0, 0}, &nearEnd, 1, 4},
      {"a list of one point", point, {1, 2, 4}, nullptr, 0x1001, 0},
      {"two members as near", chain, {0.5, 0, 0}, nullptr, 1, 0.5},
      {"the first of them cut off", cut, {0.5, 0, 0}, nullptr, 1, 2.5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const FoundOnCurve found = find(c.curve.get(), c.target, c.guess);
    EXPECT_EQ(found.flags, c.flags);
    // Strict enough to show that a result isn't moved to a nearby end: 1e-7 before the end of a
    // line of length 4, t must be 1 - 2.5e-8, although the end is within the tolerance.
    EXPECT_NEAR(found.t, c.t, 1e-12);
  }
}

TEST(Find, TellsWhatIsSpecialAboutAPlace) {
  const auto torus = [](double minor) {
    return dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 1, kX, kZ, nullptr, minor);
  };
  const double back[3] = {0, -1, 0}, half[2] = {kPi, 2 * kPi}, none[2] = {0, 1};
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 1));
  const ExactSurface halfCylinder(
      withRange(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 1), 0, kPi, 0, 1));
  const ExactSurface cone(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 1, 1, 0));
  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1));
  const ExactSurface beyondPole(
      withRange(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1), 0, 2 * kPi, 0.5 * kPi, 1.5 * kPi));
  // With radii 1 and 2 the spindle cuts its own axis where 1 + 2 cos v = 0, at v = 2/3 pi and a
  // height of sqrt(3). There all u give one point.
  const ExactSurface ring(torus(0.5)), spindle(torus(2));
  const ExactSurface ball(dglSurfaceCreateRevolve(
      trimmed(dglCurveCreateCircle(kOrigin, kX, kZ, back, 1), -0.5 * kPi, 0.5 * kPi), kOrigin, kZ));
  const ExactSurface plane(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
  const ExactSurface nurbSphere(dglSurfaceCreateNurb(
      dnrbSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1, 0, 2 * kPi, -kPi / 2, kPi / 2)));
  const double guess[2] = {1.25, 0.4}, nurbGuess[2] = {0.3, 0.4};
  constexpr int32_t kOnSeam = DGL_FIND_FOUND | DGL_FIND_SECOND;
  // Expected at poles and apexes, where u then keeps the value of the guess. On a cylinder's axis
  // all u are equally near too, but their points differ, so the flag must be absent.
  constexpr int32_t kNoU = DGL_FIND_FOUND | DGL_FIND_U_UNDETERMINED;
  const double s = std::sqrt(0.5);
  // 0x3001 is found, far and further than ten tolerances. `u2` and `v2` are compared only in cases
  // with a second place.
  const struct {
    const char* name;
    const ExactSurface& surface;
    dmdVector target;
    const double* guess;
    int32_t flags;
    double u, v, u2 = 0, v2 = 0;
  } cases[] = {
      {"a seam", cylinder, {2, 0, 0.5}, nullptr, kOnSeam, 0, 0.5, 2 * kPi, 0.5},
      {"next to a seam", cylinder, {2, -1e-8, 0.5}, nullptr, kOnSeam, 0, 0.5, 2 * kPi, 0.5},
      {"a seam from a guess", cylinder, {2, 0, 0.5}, guess, 1, 0, 0.5},
      {"the axis of a cylinder", cylinder, {0, 0, 0.5}, guess, 0x3001, 0, 0.5},
      {"beside half a cylinder", halfCylinder, {0.1, -2, 5}, nullptr, 0x3001, 0, 5},
      {"an apex", cone, {0, 0, 1}, guess, kNoU, 1.25, 1},
      {"beyond an apex", cone, {1, 0, 2}, half, 1, kPi, 2},
      {"a pole", sphere, {0, 0, 1}, nullptr, kNoU, 0, kPi / 2},
      {"the other pole from a guess", sphere, {0, 0, -1}, guess, kNoU, 1.25, -kPi / 2},
      {"latitudes beyond a pole",
       beyondPole,
       {-s, 0, s},
       nullptr,
       kOnSeam,
       0,
       0.75 * kPi,
       2 * kPi,
       0.75 * kPi},
      {"both seams of a torus", ring, {1.5, 0, 0}, nullptr, kOnSeam, 0, 0, 2 * kPi, 2 * kPi},
      {"the outside of a spindle", spindle, {0, 3, 0}, none, 1, kPi / 2, 0},
      {"the inside of a spindle", spindle, {0, 1, 0}, nullptr, 1, 1.5 * kPi, kPi},
      {"where a spindle meets its axis",
       spindle,
       {0, 0, std::sqrt(3)},
       guess,
       kNoU,
       1.25,
       kPi * 2 / 3},
      {"the pole of a turned arc", ball, {0, 0, 1}, guess, kNoU, 1.25, kPi / 2},
      {"far above a plane", plane, {7, -8, 9}, nullptr, 0x3001, 7, -8},
      {"a pole of a nurb sphere", nurbSphere, {0, 0, 1}, nurbGuess, kNoU, 0.3, 1},
      {"the seam of a nurb sphere", nurbSphere, {1, 0, 0}, nullptr, kOnSeam, 0, 0.5, 1, 0.5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FoundOnSurface found = find(c.surface.get(), c.target, c.guess);
    EXPECT_EQ(found.flags, c.flags) << std::hex << found.flags;
    // Which side of a seam comes first isn't laid down, so the places are sorted by u to match the
    // table. The points needn't be swapped, as they must be equal anyway.
    if (found.flags & DGL_FIND_SECOND && found.uv[0] > found.uv2[0]) std::swap(found.uv, found.uv2);
    EXPECT_NEAR(found.uv[0], c.u, 1e-7);
    EXPECT_NEAR(found.uv[1], c.v, 1e-7);
    if (!(found.flags & DGL_FIND_SECOND)) continue;
    EXPECT_NEAR(found.uv2[0], c.u2, 1e-7);
    EXPECT_NEAR(found.uv2[1], c.v2, 1e-7);
    expectNear(found.point2, found.point, 1e-7);
  }
}

TEST(Find, FailsWhereNothingIsNearest) {
  const double zero[3] = {0, 0, 0};
  dglCurve* self = line({0, 0, 0}, {1, 0, 0});
  const ExactCurve endless(dglCurveCreateComposite(1, &self));
  // Makes the composite its own member. The search must give up with -1 instead of following it
  // forever.
  static_cast<dglCurveComposite*>(endless->data)->curves[0] = endless.get();
  EXPECT_EQ(find(endless.get(), {1, 2, 3}).flags, -1);
  // Puts the real member back, so that the curve is destroyed in the state in which it was
  // created.
  static_cast<dglCurveComposite*>(endless->data)->curves[0] = self;

  // Both axes are kX, so the ellipse has no plane. `thin` below is a cylinder with the same
  // defect.
  const ExactCurve flat(dglCurveCreateEllipse(kOrigin, kX, kX, kZ, 1, 1));
  const ExactCurve circle(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1));
  EXPECT_EQ(find(flat.get(), {1, 2, 3}).flags, -1);
  EXPECT_EQ(find(circle.get(), {NAN, 2, 3}).flags, -1);
  circle->type = 99;
  EXPECT_EQ(find(circle.get(), {1, 2, 3}).flags, -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9011);
  // The type is restored, as in the sphere's case below, because destroying the object may depend
  // on it.
  circle->type = DGL_CURVE_CIRCLE;

  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1));
  const ExactSurface noFrame(dglSurfaceCreatePlane(nullptr, nullptr, nullptr, nullptr));
  const ExactSurface noCurve(dglSurfaceCreateExtrusion(nullptr, kZ, 1));
  const ExactSurface thin(dglSurfaceCreateCylinder(kOrigin, kX, kX, kZ, 1, 1));
  // All points of a sphere are equally near to its centre, so none is the nearest. A circle's
  // axis, in contrast, gives the start of the range.
  EXPECT_EQ(find(sphere.get(), zero).flags, -1);
  EXPECT_EQ(find(sphere.get(), {0, INFINITY, 0}).flags, -1);
  // Unlike `noCurve`, this extrusion is created with a curve and loses it afterwards, so values
  // set up on creation can't be relied on.
  const ExactSurface curveGone(
      dglSurfaceCreateExtrusion(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), kZ, 1));
  dglSurfaceExtrusionSetCurve(curveGone.get(), nullptr);
  for (const auto* surface : {&noFrame, &noCurve, &curveGone, &thin}) {
    EXPECT_EQ(find(surface->get(), {1, 2, 3}).flags, -1);
  }
  sphere->type = 99;
  EXPECT_EQ(find(sphere.get(), {1, 2, 3}).flags, -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9010);
  sphere->type = DGL_SURFACE_SPHERE;
}
