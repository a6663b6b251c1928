/*
 * Converts curves between the parameters of a surface and space, and checks how far each result
 * strays from the curve it came from. The checks of accuracy go through one measure, which lifts a
 * parameter curve onto its surface and searches the nearest points of the curve in space. Where an
 * exact or a simple form matters, the type, the flags or the number of control points is compared
 * as well. Random shapes come from fixed seeds, so a failing round can be repeated from its traced
 * number. Curves that can't be converted well are tested at the end for stopping at all, not for
 * accuracy.
 */
#include "geometry/dgl/spaces/curve_space.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/spaces/sample.h"
#include "geometry/dgl/test_surfaces.h"
#include "geometry/dnrb/surface_curves.h"
#include "platform/plat/env.h"

namespace {

// The accuracy asked of most conversions here. Bounds such as 2 * kTolerance stand for two
// conversions whose errors may add up.
constexpr double kTolerance = 1e-6;

// The parameter curve yields a point with u in x and v in y; its z isn't used.
dmdVector onSurface(const dglSurface* surface, const dglCurve* psCurve, double t) {
  const dmdVector uv = at(psCurve, t);
  return at(surface, uv.x, uv.y);
}

// Returns the largest distance between a curve on the surface and one in space. Both run from the
// same start to the same end.
double distance(const dglSurface* surface, const dglCurve* psCurve, const dglCurve* msCurve) {
  constexpr int kSamples = 500;
  const double *a = psCurve->range, *b = msCurve->range;
  // The ends are compared directly, without a search. A nearest-point search alone would accept a
  // curve that covers just a part of the other one, or runs against it.
  double worst = std::max(length(onSurface(surface, psCurve, a[0]) - at(msCurve, b[0])),
                          length(onSurface(surface, psCurve, a[1]) - at(msCurve, b[1])));
  for (int i = 0; i <= kSamples; i++) {
    // Both ranges are mapped linearly onto each other to get a first guess. The two curves may run
    // at different speeds, so the search then moves on to the true foot. For a range from 2 to 6,
    // sample 125 of 500 starts the search at 3.
    const double share = static_cast<double>(i) / kSamples, guess = b[0] + share * (b[1] - b[0]);
    const dmdVector on = onSurface(surface, psCurve, a[0] + share * (a[1] - a[0]));
    double target[3], t, foot[3];
    on.store(target);
    // A result above 0 means that a foot was found. The distance is taken from the surface to the
    // curve in space, not the other way round.
    EXPECT_GT(dglCurveFindPoint(msCurve, &guess, target, kTolerance, &t, foot), 0);
    worst = std::max(worst, length(on - foot));
  }
  return worst;
}

// A curve of any kind within a rectangle of parameters.
ExactCurve randomPSCurve(Random& random, const double u[2], const double v[2]) {
  const double middle[3] = {0.5 * (u[0] + u[1]), 0.5 * (v[0] + v[1]), 0};
  // Half axes of 0.4 of each side keep the ellipse between 10% and 90% of the rectangle, so it
  // never touches a side of the surface.
  const double x[3] = {0.4 * (u[1] - u[0]), 0, 0}, y[3] = {0, 0.4 * (v[1] - v[0]), 0};
  const auto place = [&] {
    return dmdVector(random.number(u[0], u[1]), random.number(v[0], v[1]), 0);
  };
  switch (random.whole(0, 3)) {
    case 0:
      return ExactCurve(line(place(), place()));
    case 1:
      // The arc starts at 0.5 and ends between 1 and 6, so it has some length and stays below a
      // full turn of about 6.28.
      return ExactCurve(
          trimmed(dglCurveCreateEllipse(middle, x, y, nullptr, 1, 1), 0.5, random.number(1, 6)));
    case 2: {
      double points[3][3];
      for (auto& point : points) place().store(point);
      return ExactCurve(dglCurveCreatePSList(3, points));
    }
    default: {
      double points[5][3], parameters[5];
      for (int i = 0; i < 5; i++) {
        // The five points advance in u at 10%, 30%, 50%, 70% and 90% of the range, so they can't
        // coincide or turn back. Averaging v with the middle keeps it in the central half, which
        // leaves room for the smooth curve to swing out between its points.
        const double share = 0.1 + 0.2 * i;
        dmdVector(u[0] + share * (u[1] - u[0]), 0.5 * (place().y + middle[1]), 0).store(points[i]);
      }
      return ExactCurve(dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, 5, points, parameters)));
    }
  }
}

}  // namespace

// There and back for each type of surface, with lines, arcs, polylines and smooth curves over the
// whole parameter range.
TEST(CurveSpace, CurvesOnEverySurfaceGoToSpaceAndBack) {
  for (const dglSurfaceType type : kSurfaceTypes) {
    SCOPED_TRACE(int(type));
    // A seed for each type keeps the shapes of one type the same when another type is added or
    // removed.
    Random random(100 + type);
    for (int round = 0; round < 40; round++) {
      SCOPED_TRACE(round);
      const ExactSurface surface = randomSurface(random, type);
      const ExactCurve given = randomPSCurve(random, surface->rangeU, surface->rangeV);
      // Rounds 0, 3, 6 and so on use a backward curve, because the result must keep the direction
      // of the given one.
      if (round % 3 == 0) dglCurveFlipSense(given.get());
      const ExactCurve inSpace(dglMSCurveFromPSCurve(surface.get(), given.get(), kTolerance));
      ASSERT_TRUE(inSpace);
      EXPECT_LE(distance(surface.get(), given.get(), inSpace.get()), kTolerance);
      const ExactCurve back(dglPSCurveFromMSCurve(surface.get(), inSpace.get(), kTolerance));
      ASSERT_TRUE(back);
      // The curve in space may already be one tolerance off the surface, and the way back may add
      // another.
      EXPECT_LE(distance(surface.get(), back.get(), inSpace.get()), 2 * kTolerance);
    }
  }
}

// Circles and lines along one parameter are lines in the other space, to the last digits.
TEST(CurveSpace, ExactFormsAreExact) {
  const double apex[3] = {0, 0, 2};
  const double down[3] = {-1, 0, -2};
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 1));
  // The radius is 1 at v = 0 and shrinks to the apex at height 2, where v = 1. The line from the
  // apex to (-1, 0, 0) therefore runs from v = 1 to v = 0 at u = pi.
  const ExactSurface cone(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 2, 1, 0));
  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 2));
  const ExactSurface torus(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1));
  const ExactSurface plane(dglSurfaceCreatePlane(apex, kX, kY, kZ));
  const auto circle = [](double radius, double height, double first, double last) {
    const double centre[3] = {0, 0, height};
    return ExactCurve(trimmed(dglCurveCreateCircle(centre, kX, kY, kZ, radius), first, last));
  };
  const ExactCurve half = circle(2, 3, 1, 1 + kPi), whole = circle(2, 3, 0, 2 * kPi);
  // On a ball of radius 2, the circle at latitude 0.5 has the radius 2 cos 0.5 and the height 2
  // sin 0.5, so v is 0.5 all along it.
  const ExactCurve latitude = circle(2 * std::cos(0.5), 2 * std::sin(0.5), 0.5, 2);
  // The tube has the radius 1 and its centre line the radius 3, so this is the highest circle of
  // the torus, at v = pi / 2. It crosses u = 0 and must go on from negative to positive values
  // without a jump.
  const ExactCurve crown = circle(3, 1, -1, 1);
  const ExactCurve ruling(line({0, 2, -1}, {0, 2, 5}));
  const ExactCurve seam(line({2, 0, 5}, {2, 0, -1}));
  const ExactCurve toApex(dglCurveCreateLine(apex, down));
  // Starts at the pole (0, 0, 2) and bends towards the x axis. At the pole itself u has no value,
  // so the expected 0 must come from the rest of the curve, which lies on the seam.
  const ExactCurve meridian(trimmed(dglCurveCreateCircle(kOrigin, kZ, kX, nullptr, 2), 0, 1));
  const ExactCurve tilted(dglCurveCreateCircle(apex, kX, kZ, nullptr, 1));
  const struct {
    const char* name;
    const ExactSurface& surface;
    const ExactCurve& curve;
    double start[2], end[2];
    uint32_t marks;
  } cases[] = {
      {"half a circle round a cylinder", cylinder, half, {1, 3}, {1 + kPi, 3}, 0},
      {"a whole one", cylinder, whole, {0, 3}, {2 * kPi, 3}, 0},
      {"a line of a cylinder", cylinder, ruling, {kPi / 2, -1}, {kPi / 2, 5}, 0},
      {"the seam", cylinder, seam, {0, 5}, {0, -1}, DGL_CURVE_ON_SEAM},
      {"from the apex of a cone", cone, toApex, {kPi, 1}, {kPi, 0}, DGL_CURVE_POLE_V_START},
      {"a circle of latitude", sphere, latitude, {0.5, 0.5}, {2, 0.5}, 0},
      {"from a pole",
       sphere,
       meridian,
       {0, kPi / 2},
       {0, kPi / 2 - 1},
       DGL_CURVE_POLE_V_START | DGL_CURVE_ON_SEAM},
      {"the top of a torus", torus, crown, {-1, kPi / 2}, {1, kPi / 2}, 0},
  };
  // Other flags are ignored. A case with marks 0 also demands that none of the flags in this mask
  // are set.
  constexpr uint32_t kMarks = DGL_CURVE_ON_SEAM | 0x6640;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactCurve psCurve(dglPSCurveFromMSCurve(c.surface.get(), c.curve.get(), kTolerance));
    ASSERT_TRUE(psCurve);
    // It isn't enough that the result is near: it has to be a straight line, with the range from 0
    // to 1 that the next checks use.
    ASSERT_EQ(psCurve->type, DGL_CURVE_LINE);
    EXPECT_EQ(psCurve->flags & kMarks, c.marks);
    expectNear(at(psCurve.get(), 0), {c.start[0], c.start[1], 0}, 1e-12);
    expectNear(at(psCurve.get(), 1), {c.end[0], c.end[1], 0}, 1e-12);
    const ExactCurve back(dglMSCurveFromPSCurve(c.surface.get(), psCurve.get(), kTolerance));
    ASSERT_TRUE(back);
    // For balls and tori, the way back just has to give a result. Cylinders and cones must also
    // give a form that isn't a NURB and agrees to the last digits.
    if (c.surface->type == DGL_SURFACE_CYLINDER || c.surface->type == DGL_SURFACE_CONE) {
      EXPECT_NE(back->type, DGL_CURVE_NURB);
      EXPECT_LE(distance(c.surface.get(), psCurve.get(), back.get()), 1e-12);
    }
  }
  // In a plane's parameters, a curve keeps its type. A curve perpendicular to the plane can't be
  // projected.
  const ExactCurve flat(dglPSCurveFromMSCurve(plane.get(), half.get(), kTolerance));
  // The plane lies at height 2 and the half circle at height 3. A plane takes the projection of a
  // curve, so this gap of 1 is no reason to fail, unlike on curved surfaces.
  EXPECT_EQ(flat->type, DGL_CURVE_ELLIPSE);
  EXPECT_FALSE(ExactCurve(dglPSCurveFromMSCurve(plane.get(), tilted.get(), kTolerance)));
}

// At a pole u jumps by half a turn, and at a seam it would jump by a whole period. The converted
// curve has to stay continuous through both.
TEST(CurveSpace, PolesAndSeamsAreCrossed) {
  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1));
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  const double aslant[3] = {std::cos(1), std::sin(1), 0}, tilt[3] = {0, 0.6, 0.8};
  double beside[3] = {1e-3, 0, 0};  // past the pole, not over it
  // The arc from 0.3 to 2.5 contains pi / 2, where it meets the pole. It comes up at u = 1 and
  // goes down on the opposite side, hence a turn of pi.
  const ExactCurve overPole(
      trimmed(dglCurveCreateCircle(kOrigin, aslant, kZ, nullptr, 1), 0.3, 2.5));
  // The plane of this circle is 1e-3 from the axis. Its radius makes 1e-6 + (1 - 1e-6) = 1, so it
  // still lies on the ball. Here u does change continuously, but by almost pi within a very short
  // way.
  const ExactCurve besidePole(
      trimmed(dglCurveCreateCircle(beside, kY, kZ, nullptr, std::sqrt(1 - 1e-6)), 0.3, 2.5));
  // The long axis cancels the tilt: y = sin(t) / 0.6 * 0.6 = sin(t), and x = cos(t). So u equals
  // the ellipse's parameter, and going from -1 to 2 gives a turn of 3 across the seam at 0.
  const ExactCurve overSeam(
      trimmed(dglCurveCreateEllipse(kOrigin, kX, tilt, nullptr, 1, 1 / 0.6), -1, 2));
  const struct {
    const char* name;
    const ExactSurface& surface;
    const ExactCurve& curve;
    double turn;  // of u from the start to the end
  } cases[] = {
      {"over a pole", sphere, overPole, kPi},
      {"beside a pole", sphere, besidePole, kPi},
      {"over a seam", cylinder, overSeam, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactCurve psCurve(dglPSCurveFromMSCurve(c.surface.get(), c.curve.get(), kTolerance));
    ASSERT_TRUE(psCurve);
    EXPECT_LE(distance(c.surface.get(), psCurve.get(), c.curve.get()), kTolerance);
    const double turn = at(psCurve.get(), 1).x - at(psCurve.get(), 0).x;
    // The sign is dropped since half a turn either way round a pole leads to the same side. The
    // bound of 0.01 covers the arc beside the pole, which turns by about 0.002 less than pi.
    EXPECT_NEAR(std::fabs(turn), c.turn, 0.01);
  }

  const ExactCurve seam(line({1, 0, 0}, {1, 0, 1}));
  // The same line fits both sides of the range: u = 0 by default and u = 2 pi with useSecond.
  const ExactCurve first(dglCurveToPSCurve(cylinder.get(), seam.get(), false, kTolerance));
  const ExactCurve second(dglCurveToPSCurve(cylinder.get(), seam.get(), true, kTolerance));
  expectNear(at(first.get(), 1), {0, 1, 0}, 1e-12);
  expectNear(at(second.get(), 1), {2 * kPi, 1, 0}, 1e-12);
}

// Edges of imprecise models miss the poles of a ball by a little.
TEST(CurveSpace, EdgesPassBesidePoles) {
  // The gap is 600 times the tolerance passed below, but tiny compared with the ball.
  constexpr double kRadius = 5, kBeside = 6e-4;
  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, kRadius));
  const ExactSurface ball(dglSurfaceToNurb(sphere.get()));
  for (int i = 0; i < 60; i++) {
    SCOPED_TRACE(i);
    // Poles are near at two places of the circle, pi apart. An arc of length 4 is longer than
    // that, so wherever it starts, it passes at least one of them.
    const double angle = 0.1 + 0.7 * i, start = std::remainder(1.3 * i, 2 * kPi);
    const dmdVector aside = {std::cos(angle), std::sin(angle), 0};
    double centre[3], along[3];
    (kBeside * aside).store(centre);
    cross(kZ, aside).store(along);
    const double radius = std::sqrt(kRadius * kRadius - kBeside * kBeside);
    const ExactCurve edge(
        trimmed(dglCurveCreateCircle(centre, along, kZ, nullptr, radius), start, start + 4));
    const ExactCurve psCurve(dglPSCurveFromMSCurve(ball.get(), edge.get(), 1e-6));
    ASSERT_TRUE(psCurve);
    // Twice the gap leaves room for a parameter curve that goes through the pole while the edge
    // passes beside it.
    EXPECT_LE(distance(ball.get(), psCurve.get(), edge.get()), 2 * kBeside);
  }
}

// At the joints of its profile, the parameter of an extrusion changes its speed.
TEST(CurveSpace, CreasesBecomeCorners) {
  // Each line takes one unit of u, but the first is 1 long and the second 4. A straight slope in
  // space therefore has a corner in the parameters at u = 1.
  dglCurve* const profile[] = {line({0, 0, 0}, {1, 0, 0}), line({1, 0, 0}, {5, 0, 0}),
                               line({5, 0, 0}, {5, 3, 0})};
  const ExactSurface surface(dglSurfaceCreateExtrusion(dglCurveCreateComposite(3, profile), kZ, 1));
  const ExactCurve slope(line({0, 0, 0}, {5, 0, 10}));
  const ExactCurve psCurve(dglPSCurveFromMSCurve(surface.get(), slope.get(), kTolerance));
  ASSERT_TRUE(psCurve);
  EXPECT_LE(distance(surface.get(), psCurve.get(), slope.get()), 1e-8);
  // A fifth of the slope is (1, 0, 2): the end of the first profile line, so u = 1, at height v =
  // 2.
  expectNear(at(psCurve.get(), 0.2), {1, 2, 0}, 1e-8);
  // A smooth curve squeezed round the corner would need many more points than one with a real
  // corner there.
  EXPECT_LT(static_cast<dnrbCurve*>(psCurve->data)->polygon->controlPointCount, 30);
}

// An edge may be much further away from its surface than the tolerance. Then its projection
// shouldn't get a control point for every tolerance.
TEST(CurveSpace, EdgesBesideTheirSurfaceStaySimple) {
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  const ExactSurface surface(dglSurfaceToNurb(cylinder.get()));
  ASSERT_TRUE(surface);
  constexpr int kPoints = 12;
  constexpr double kGap = 400 * kTolerance;
  double points[kPoints][3], parameters[kPoints];
  for (int i = 0; i < kPoints; i++) {
    // The points lie alternately 4e-4 inside and outside the cylinder. That is below the 1000
    // tolerances, here 1e-3, up to which a curve counts as lying on its surface.
    const double angle = 1 + 0.1 * i, radius = 1 + (i % 2 ? kGap : -kGap);
    dmdVector(radius * std::cos(angle), radius * std::sin(angle), 0.1 + 0.07 * i).store(points[i]);
  }
  const ExactCurve edge(
      dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, kPoints, points, parameters)));
  const ExactCurve psCurve(dglPSCurveFromMSCurve(surface.get(), edge.get(), kTolerance));
  ASSERT_TRUE(psCurve);
  EXPECT_LE(distance(surface.get(), psCurve.get(), edge.get()), 2 * kGap);
  // The waves across the surface must not be followed with ever more samples, as no parameter
  // curve can come closer than the gap.
  EXPECT_LT(static_cast<dnrbCurve*>(psCurve->data)->polygon->controlPointCount, 50);
}

// The highest circle of a torus in NURB form runs along a joint of the surface, not across it, so
// neither side of the joint is the right one for all samples.
TEST(CurveSpace, CurvesMayRunAlongCreases) {
  const double centre[3] = {0, 0, 1}, above[3] = {0, 0, 2};
  const ExactSurface torus(dglSurfaceCreateTorus(centre, kX, kY, kZ, 2, kX, kZ, nullptr, 1));
  const ExactSurface nurb(dglSurfaceToNurb(torus.get()));
  for (int i = 0; i < 20; i++) {
    // A start at i radians puts the seam at another place of the circle each time; for i = 0 the
    // circle starts on it.
    const double x[3] = {std::cos(i), std::sin(i), 0};
    const ExactCurve top(dglCurveCreateCircle(above, x, nullptr, kZ, 2));
    const ExactCurve psCurve(dglPSCurveFromMSCurve(nurb.get(), top.get(), kTolerance));
    ASSERT_TRUE(psCurve) << i;
    EXPECT_LE(distance(nurb.get(), psCurve.get(), top.get()), kTolerance);
  }
}

TEST(CurveSpace, ParametersFollowToNurbForms) {
  for (const dglSurfaceType type : kSurfaceTypes) {
    if (type == DGL_SURFACE_NURB) continue;
    SCOPED_TRACE(int(type));
    Random random(150 + type);
    for (int round = 0; round < 15; round++) {
      SCOPED_TRACE(round);
      const ExactSurface surface = randomSurface(random, type);
      const ExactSurface nurb(dglSurfaceToNurb(surface.get()));
      const ExactCurve curve = randomPSCurve(random, surface->rangeU, surface->rangeV);
      if (round % 3 == 0) dglCurveFlipSense(curve.get());
      // Set by hand, wherever the curve really starts, to see whether the flag survives the change
      // of surface.
      curve->flags |= DGL_CURVE_POLE_V_START;
      const ExactCurve moved(
          dglPSCurveToSurface(surface.get(), curve.get(), nurb.get(), kTolerance));
      ASSERT_TRUE(moved);
      const ExactCurve inSpace(dglMSCurveFromPSCurve(surface.get(), curve.get(), kTolerance));
      EXPECT_LE(distance(nurb.get(), moved.get(), inSpace.get()), 2 * kTolerance);
      // The flags refer to the geometry's own parameter. If just one of the two curves is
      // backward, the start of one is the end of the other, and the flag must have moved there.
      const bool turned = (moved->flags ^ curve->flags) & DGL_CURVE_BACKWARD;
      EXPECT_TRUE(moved->flags & (turned ? DGL_CURVE_POLE_V_END : DGL_CURVE_POLE_V_START));
    }
  }
}

// Covers a composite that is cut within its members, contains a backward member and is itself
// turned.
TEST(CurveSpace, CompositesGoMemberByMember) {
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  for (const bool turned : {false, true}) {
    dglCurve* const members[] = {
        line({0, 1, -3}, {0, 1, 0}),
        backward(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), 1, kPi / 2)),
        line({std::cos(1), std::sin(1), 0}, {std::cos(1), std::sin(1), 4})};
    // Each member takes one unit of the parameter. The range from 0.5 to 1.5 covers half of the
    // line and half of the arc and leaves out the third member, hence two members in the result.
    const ExactCurve chain(trimmed(dglCurveCreateComposite(3, members), 0.5, 1.5));
    if (turned) dglCurveFlipSense(chain.get());
    const ExactCurve psCurve(dglPSCurveFromMSCurve(cylinder.get(), chain.get(), kTolerance));
    ASSERT_TRUE(psCurve);
    EXPECT_EQ(static_cast<dglCurveComposite*>(psCurve->data)->curveCount, 2);
    EXPECT_LE(distance(cylinder.get(), psCurve.get(), chain.get()), 1e-9);
  }
}

// Each member is converted on its own and may land in another period of u. They must be shifted by
// whole periods until they meet.
TEST(CurveSpace, MembersMeetWhereTheSeamLiesBetweenThem) {
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  const double centre[3] = {0, 0, 0.5};
  const auto arc = [&](double first, double last) {
    return trimmed(dglCurveCreateCircle(centre, kX, kY, kZ, 1), first, last);
  };
  // With -2 the arcs meet at angle 0, right on the seam. With 0 the chain starts there, and with
  // 2.5 the second arc, from 4.5 to 7.5, crosses it at 2 pi.
  for (const double start : {-2.0, 0.0, 2.5}) {
    dglCurve* const members[] = {arc(start, start + 2), arc(start + 2, start + 5)};
    const ExactCurve chain(dglCurveCreateComposite(2, members));
    const ExactCurve psCurve(dglPSCurveFromMSCurve(cylinder.get(), chain.get(), kTolerance));
    // The arcs are 2 and 3 long, so u must change by 5 in all. A missing shift would change this
    // by about 6.28.
    EXPECT_NEAR(at(psCurve.get(), 2).x - at(psCurve.get(), 0).x, 5, 1e-9);
    EXPECT_NEAR(at(psCurve.get(), 1 - 1e-9).x, at(psCurve.get(), 1 + 1e-9).x, 1e-7);
  }
}

TEST(CurveSpace, PointsAndListsHaveTheirOwnForms) {
  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1));
  const ExactCurve dot(dglCurveCreateDegenerate(kZ));
  // The point becomes a list of two equal parameter points. At the pole v is fixed at pi / 2, but
  // u could be anything.
  const ExactCurve atPole(dglPSCurveFromMSCurve(sphere.get(), dot.get(), kTolerance));
  ASSERT_TRUE(atPole);
  EXPECT_EQ(atPole->type, DGL_CURVE_PSLIST);
  EXPECT_EQ(atPole->flags & 0x6640, 0x6040);
  EXPECT_NEAR(at(atPole.get(), 0).y, kPi / 2, 1e-9);

  // Has length in the parameter plane but is the single point (0, 0, 1) in space.
  const ExactCurve alongPole(line({1, kPi / 2, 0}, {2, kPi / 2, 0}));
  const ExactCurve inSpace(dglMSCurveFromPSCurve(sphere.get(), alongPole.get(), kTolerance));
  expectNear(at(inSpace.get(), 0), kZ, 1e-15);

  const double slant[3] = {0, 0.6, 0.8};
  const ExactCurve circle(trimmed(dglCurveCreateCircle(kOrigin, kX, slant, nullptr, 1), 1, 2));
  // The variable holds for the whole process, so it is set for one conversion and reset before
  // anything is checked.
  plat::PutEnv("dgl_USE_PSLIST=1");
  const ExactCurve list(dglPSCurveFromMSCurve(sphere.get(), circle.get(), kTolerance));
  plat::PutEnv("dgl_USE_PSLIST=");
  EXPECT_EQ(list->type, DGL_CURVE_PSLIST);
  // A polyline cuts the bends between its samples, so it is allowed far more than a smooth curve.
  EXPECT_LE(distance(sphere.get(), list.get(), circle.get()), 1000 * kTolerance);

  // At least 4 away from the ball and about 3.2 long. A curve may be off by 5% of its length, here
  // 0.16, so this one is refused.
  const ExactCurve elsewhere(line({5, 0, 0}, {5, 1, 3}));
  EXPECT_FALSE(ExactCurve(dglPSCurveFromMSCurve(sphere.get(), elsewhere.get(), kTolerance)));
}

TEST(CurveSpace, EveryClosedProfileGoesRound) {
  const double square[5][3] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}};
  const double centre[3] = {5, 0, 0};
  const auto ring = [&] {
    // The two arcs meet at angle 2 and again at 0, which makes the profile closed with a joint
    // inside.
    dglCurve* const members[] = {trimmed(dglCurveCreateCircle(centre, kX, kY, kZ, 1), 0, 2),
                                 trimmed(dglCurveCreateCircle(centre, kX, kY, kZ, 1), 2, 2 * kPi)};
    dglCurve* curve = dglCurveCreateComposite(2, members);
    curve->flags |= DGL_CURVE_CLOSED;
    return curve;
  };
  const struct {
    const char* name;
    ExactSurface surface;
    int along;  // 0: u is closed, 1: v is closed
  } cases[] = {
      {"polyline",
       ExactSurface(dglSurfaceCreateExtrusion(dglCurveCreatePolyline(5, square), kZ, 1)), 0},
      {"composite", ExactSurface(dglSurfaceCreateExtrusion(ring(), kZ, 1)), 0},
      {"turned composite", ExactSurface(dglSurfaceCreateRevolve(ring(), kOrigin, kY)), 1},
      {"ruled",
       ExactSurface(dglSurfaceCreateRuled(ring(), dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1))),
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const dglSurface* surface = c.surface.get();
    const double* range = c.along == 0 ? surface->rangeU : surface->rangeV;
    // For a range from 0 to 2, the line below goes from 1.5 to 2.5, beyond the end of the range,
    // so points there must be taken one period back.
    const double quarter = 0.25 * (range[1] - range[0]);
    // A line across the seam: from the last quarter of the range into the first.
    const ExactCurve given(c.along == 0
                               ? line({range[1] - quarter, 0, 0}, {range[1] + quarter, 1, 0})
                               : line({0.5, range[1] - quarter, 0}, {1.5, range[1] + quarter, 0}));
    const ExactCurve inSpace(dglMSCurveFromPSCurve(surface, given.get(), kTolerance));
    ASSERT_TRUE(inSpace);
    EXPECT_LE(distance(surface, given.get(), inSpace.get()), kTolerance);
    const ExactCurve back(dglPSCurveFromMSCurve(surface, inSpace.get(), kTolerance));
    ASSERT_TRUE(back);
    EXPECT_LE(distance(surface, back.get(), inSpace.get()), 2 * kTolerance);
  }
}

// In its middle, this strip is twisted and almost as narrow as a point, so all places across it are
// near.
TEST(CurveSpace, SidesOfATwistedStripStayStraight) {
  constexpr double kCoarse = 3e-5;
  // Two equal knots at each end make one linear piece across the strip, and four make one cubic
  // piece along it.
  const double across[4] = {0, 0, 1, 1}, along[8] = {0, 0, 0, 0, 1, 1, 1, 1};
  // The points come in pairs across the strip, 0.3 to 2 apart, while it is 24 high. The pairs
  // point in different directions, which twists it.
  const double points[8][4] = {{5, 2, 0, 1},      {4, 1.7, 0.1, 1},  {7, 0, 8, 1},
                               {7, -0.3, 8.1, 1}, {-7, -7, 16, 1},   {-5, -6.7, 16.1, 1},
                               {2, -2, 24, 1},    {0, -2.2, 24.1, 1}};
  dnrbSurface* strip = dnrbSurfaceCreate(2, 4, across, 4, 8, along, 2, 4, points, 0, 0);
  const ExactSurface surface(dglSurfaceCreateNurb(strip));
  const ExactCurve side(dglCurveCreateNurb(dnrbSurfaceCreateCurveUMin(strip)));
  const ExactCurve psCurve(dglPSCurveFromMSCurve(surface.get(), side.get(), kCoarse));
  ASSERT_TRUE(psCurve);
  // The side has a constant u. Samples that slid across the narrow middle would still be near in
  // space but would bend the line.
  EXPECT_EQ(psCurve->type, DGL_CURVE_LINE);
  EXPECT_LE(distance(surface.get(), psCurve.get(), side.get()), kCoarse);
}

// A curve that jumps to and fro on its surface could need any number of samples.
TEST(CurveSpace, WildCurvesHaveFewSamples) {
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  // The first 800 samples are 2048 / 3 turns apart. Each half of that, and of its halves, ends a
  // third of a turn away, so the curve seems to jump there, too.
  const double end = 800 * 2 * std::numbers::pi * 2048 / 3;
  const ExactCurve manyTurns(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), 0, end));
  dglSampleNode* first = nullptr;
  // Sampling must succeed, not give up. The list then belongs to the caller, who frees it after
  // counting.
  ASSERT_GE(dglCurveSample({manyTurns.get(), nullptr, cylinder.get(), kTolerance}, &first), 0);
  int count = 0;
  for (const dglSampleNode* node = first; node; node = node->next) count++;
  dglSampleFree(first);
  EXPECT_LT(count, 10000);
}

// Bad geometry ends with a null, soon and without a crash.
TEST(CurveSpace, HopelessCurvesFail) {
  const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
  // Both axes of the circle are the same, so this cylinder is flattened and has no proper inside
  // or normal.
  const ExactSurface flat(dglSurfaceCreateCylinder(kOrigin, kX, kX, kZ, 1, 1));
  // The square of 1e300 is beyond the largest double, so lengths computed from it become infinite.
  const ExactCurve endless(line({1e300, 0, 0}, {-1e300, 1, 0}));
  const ExactCurve manyTurns(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), 0, 1e200));
  const ExactCurve noNumber(line({NAN, 0, 0}, {1, 0, 0}));
  const ExactCurve slope(line({1, 0, 0}, {0.9, 0.4, 1}));
  EXPECT_FALSE(ExactCurve(dglMSCurveFromPSCurve(flat.get(), noNumber.get(), kTolerance)));
  EXPECT_FALSE(ExactCurve(dglPSCurveFromMSCurve(cylinder.get(), noNumber.get(), kTolerance)));
  EXPECT_FALSE(ExactCurve(dglPSCurveFromMSCurve(flat.get(), slope.get(), kTolerance)));
  // Either a curve or null is fine here and for the next one; the call just has to return. Near
  // 1e200, neighbouring doubles are many turns apart, so angles mean nothing.
  ExactCurve(dglMSCurveFromPSCurve(cylinder.get(), endless.get(), kTolerance));
  ExactCurve(dglPSCurveFromMSCurve(cylinder.get(), manyTurns.get(), kTolerance));

  const double tilt[3] = {0, 1, 0.5};
  const ExactCurve section(trimmed(dglCurveCreateEllipse(kOrigin, kX, tilt, nullptr, 1, 1), 0, 2));
  constexpr double kTooFine = 1e-18;  // finer than doubles can tell
  // Doubles near 1 are about 2e-16 apart, some 200 times this tolerance. Refining can't reach it
  // and has to stop for another reason.
  ExactCurve(dglPSCurveFromMSCurve(cylinder.get(), section.get(), kTooFine));
}
