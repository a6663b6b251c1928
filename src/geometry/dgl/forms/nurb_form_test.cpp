/*
 * Checks that converting curves and surfaces to NURB form, and fitting circles, ellipses and lines
 * back to NURB curves, keeps shape, ends and direction. The originals are fixed shapes or ones
 * drawn from seeded random numbers. A conversion may change how the parameter runs along a shape,
 * so most shapes are compared by searching one of them for the point nearest to a sample of the
 * other. Ends, corners and ruled surfaces are compared at matching parameters instead. The last
 * test chains both directions: an arc becomes a NURB curve, and the fit has to find the arc again.
 */
#include "geometry/dgl/forms/nurb_form.h"

#include <gtest/gtest.h>

#include "geometry/dgl/forms/curve_fit.h"
#include "geometry/dgl/forms/plane_fit.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/test_surfaces.h"

namespace {

constexpr double kExact = 1e-11;

constexpr double kTolerance = 1e-12;  // far below what these tests allow

// The cast is unchecked, so the curve must be of type DGL_CURVE_NURB; other types keep a different
// struct behind data.
std::vector<double> knots(const dglCurve* curve) {
  return list(static_cast<const dnrbCurve*>(curve->data)->knotVector);
}

}  // namespace

TEST(NurbForm, CurvesRunWhereTheyRan) {
  Random random(60);
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    for (int round = 0; round < 20; round++) {
      double range[2] = {curve->range[0], curve->range[1]};
      if (round > 0) {
        range[0] = random.number(curve->range[0], curve->range[1]);
        range[1] = random.number(range[0], curve->range[1]);
      }
      // Round 0 passes null, which stands for the whole curve; later rounds pass a random part
      // whose end is drawn behind its start.
      const ExactCurve nurb(dglCurveToNurb(curve.get(), round > 0 ? range : nullptr));
      ASSERT_TRUE(nurb);
      EXPECT_EQ(nurb->type, DGL_CURVE_NURB);
      expectNear(at(nurb.get(), nurb->range[0]), at(curve.get(), range[0]), kExact);
      expectNear(at(nurb.get(), nurb->range[1]), at(curve.get(), range[1]), kExact);
      double before = nurb->range[0];
      for (int i = 1; i < 30; i++) {
        // Both ends are tested above, so i runs from 1 to 29 and covers only the inner points.
        double target[3], foot[3], t;
        at(curve.get(), range[0] + i / 30.0 * (range[1] - range[0])).store(target);
        const double guess = before + 1.0 / 30 * (nurb->range[1] - nurb->range[0]);
        ASSERT_GT(dglCurveFindPoint(nurb.get(), nullptr, target, kTolerance, &t, foot), 0);
        expectNear(foot, target, kExact);
        // Where a curve meets the same place twice, the free search may report the earlier pass. A
        // second search starts one thirtieth of the range behind the last hit, so that the later
        // pass can be found before the order is judged.
        if (t < before) dglCurveFindPoint(nurb.get(), &guess, target, kTolerance, &t, foot);
        EXPECT_GE(t, before);  // the curve never runs backwards
        before = t;
      }
    }
  }
}

TEST(NurbForm, CurvesHaveTheKnotsOfTheirPieces) {
  const double points[4][3] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}};
  const double square[5][4] = {
      {0, 0, 0, 1}, {1, 0, 0, 1}, {1, 1, 0, 1}, {0, 1, 0, 1}, {0, 0, 0, 1}};
  const double corners[7] = {0, 0, 1, 2, 3, 4, 4};
  const ExactCurve list(dglCurveCreatePolyline(4, points));
  const ExactCurve ring(
      dglCurveCreateNurb(dnrbCurveCreate(2, 7, corners, 5, square, 0, DNRB_CLOSED)));
  const ExactCurve dot(dglCurveCreateDegenerate(kX));
  const double part[2] = {0.5, 2.5}, overSeam[2] = {3, 5}, nothing[2] = {1, 1};
  // The part from 0.5 to 2.5 has points at 0.5, 1, 2 and 2.5. Scaled by (t - 0.5) / 2 they become
  // the knots 0, 0.25, 0.75 and 1, and the first and last are doubled for order 2.
  const ExactCurve cut(dglCurveToNurb(list.get(), part));
  EXPECT_EQ(knots(cut.get()), std::vector<double>({0, 0, 0.25, 0.75, 1, 1}));
  expectNear(at(cut.get(), 0.25), {1, 0, 0}, 0);

  // The ring's knots run from 0 to 4, so the range from 3 to 5 passes the seam. It is joined from
  // the pieces 3 to 4 and 0 to 1, and the seam at the origin lands halfway.
  const ExactCurve joined(dglCurveToNurb(ring.get(), overSeam));
  expectNear(at(joined.get(), 0), {0, 1, 0}, 0);
  expectNear(at(joined.get(), 0.5), {0, 0, 0}, 0);
  expectNear(at(joined.get(), 1), {1, 0, 0}, 0);

  EXPECT_EQ(dglCurveToNurb(nullptr, nullptr), nullptr);
  // A single point has no case in the type switch of the conversion, so the result is null. The
  // polyline below fails for another reason: its range has no length.
  EXPECT_EQ(dglCurveToNurb(dot.get(), nullptr), nullptr);
  EXPECT_EQ(dglCurveToNurb(list.get(), nothing), nullptr);
}

TEST(NurbForm, SurfacesKeepTheirPointsAndSides) {
  constexpr int kSteps = 12;
  for (const dglSurfaceType type : kSurfaceTypes) {
    // A surface that is NURB already converts to null, which the assertion below would reject.
    if (type == DGL_SURFACE_NURB) continue;
    SCOPED_TRACE(int(type));
    Random random(70 + type);
    for (int round = 0; round < 20; round++) {
      SCOPED_TRACE(round);
      const ExactSurface surface = randomSurface(random, type);
      if (round % 2) dglSurfaceFlipSense(surface.get());
      if (type == DGL_SURFACE_RULED && round % 3) withRange(surface.get(), 0.25, 0.75, -0.5, 0.5);
      const ExactSurface nurb(dglSurfaceToNurb(surface.get()));
      ASSERT_TRUE(nurb);
      EXPECT_EQ(dglSurfaceIsForward(nurb.get()), dglSurfaceIsForward(surface.get()));
      const double *u = nurb->rangeU, *v = nurb->rangeV;
      // One counter walks the grid: the remainder gives the step in u, the quotient the step in v.
      // For example, i = 30 is step 6 of 12 in u and step 2 in v. Steps in u stop at 11, so the
      // far edge is reached only by the corner test.
      for (int i = 0; i <= kSteps * kSteps; i++) {
        const double a = u[0] + i % kSteps * (u[1] - u[0]) / kSteps;
        const double b = v[0] + i / kSteps * (v[1] - v[0]) / kSteps;
        double target[3], uv[2], foot[3];
        at(nurb.get(), a, b).store(target);
        ASSERT_GT(dglSurfaceFindPoint(surface.get(), nullptr, target, kTolerance, uv, foot, nullptr,
                                      nullptr),
                  0);
        expectNear(foot, target, kExact);
        // The nearest point alone can't tell the two sides apart; a flipped normal would make this
        // product negative.
        EXPECT_GT(dot(normalAt(nurb.get(), a, b), normalAt(surface.get(), uv[0], uv[1])), 0.99);
      }
      // Corners are compared by parameter, which also shows that u and v are neither swapped nor
      // reversed.
      for (int corner = 0; corner < 4; corner++) {
        const int i = corner % 2, j = corner / 2;
        expectNear(at(nurb.get(), u[i], v[j]),
                   at(surface.get(), surface->rangeU[i], surface->rangeV[j]), kExact);
      }
    }
  }
}

TEST(NurbForm, RuledSurfacesConnectTheSamePoints) {
  const auto quarter = [] {
    return trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), 0, 0.5 * std::numbers::pi);
  };
  const auto withLine = [](dglCurve* first) {
    const double along[3] = {-5, 0, 0};
    dglCurve* members[2] = {first, dglCurveCreateLine(kY, along)};
    return dglCurveCreateComposite(2, members);
  };
  const struct {
    const char* name;
    dglCurve* curve;
  } cases[] = {{"arc", quarter()},
               {"arc and line", withLine(quarter())},
               {"backward", backward(withLine(quarter()))}};
  for (const auto& [name, curve] : cases) {
    SCOPED_TRACE(name);
    const ExactSurface surface(dglSurfaceCreateRuled(curve, dglCurveCreateLine(kZ, kX)));
    const ExactSurface nurb(dglSurfaceToNurb(surface.get()));
    ASSERT_TRUE(nurb);
    for (const double u : {0.0, 0.01, 0.25, 0.4, 0.7, 1.0}) {
      // The same u must give the same point on both sides, or the straight lines between them
      // would connect other points. A rational arc doesn't turn at an even rate as a circle's
      // parameter does, so the bound is wider than kExact.
      for (const double v : {0, 1}) expectNear(at(nurb.get(), u, v), at(surface.get(), u, v), 1e-5);
    }
  }
}

TEST(NurbForm, RuledSurfacesConnectPartsOfTheirCurves) {
  const auto chain = [](double z, double first, double last) {
    const double centre[3] = {0, 0, z};
    dglCurve* members[3] = {
        line({2, -4, z}, {2, 0, z}),
        trimmed(dglCurveCreateCircle(centre, kX, kY, kZ, 2), 0, 0.5 * std::numbers::pi),
        line({0, 2, z}, {-4, 2, z})};
    return trimmed(dglCurveCreateComposite(3, members), first, last);
  };
  // The sides cover different ranges of the same chain, so they reach its joints at different u.
  // At u = 0.3 the first side is at 0.9 and the second at 0.5 + 0.3 * 2 = 1.1.
  const ExactSurface surface(dglSurfaceCreateRuled(chain(0, 0, 3), chain(3, 0.5, 2.5)));
  const ExactSurface nurb(dglSurfaceToNurb(surface.get()));
  ASSERT_TRUE(nurb);
  for (const double u : {0.0, 0.3, 0.4, 0.55, 0.7, 1.0}) {
    expectNear(at(nurb.get(), u, 0.5), at(surface.get(), u, 0.5), 1e-5);
  }
}

// Hosts compute where a surface ends. That place may lie a rounding error behind a joint or knot.
TEST(NurbForm, RuledSurfacesMayEndBesideAJointOrKnot) {
  const auto chain = [](double z, int count) {
    dglCurve* lines[3];
    for (int i = 0; i < count; i++) {
      lines[i] = line({6.0 * i / count, 0, z}, {6.0 * (i + 1) / count, 0, z});
    }
    return count == 1 ? lines[0] : dglCurveCreateComposite(count, lines);
  };
  // A cubic spline: order 4 and 7 control points need 11 knots, and the inner ones lie at 0.25,
  // 0.5 and 0.75.
  const auto spline = [](double z) {
    const double knots[11] = {0, 0, 0, 0, 0.25, 0.5, 0.75, 1, 1, 1, 1};
    double points[7][4];
    for (int i = 0; i < 7; i++) {
      const double point[4] = {8.0 * i, z + i % 3, z, 1};
      std::copy_n(point, 4, points[i]);
    }
    return dglCurveCreateNurb(dnrbCurveCreate(4, 11, knots, 7, points, 0, DNRB_OPEN));
  };
  const struct {
    const char* name;
    dglCurve *first, *second;
    double end;
  } cases[] = {
      {"a joint of both sides", chain(0, 3), chain(4, 3), 1.0 / 3},
      {"a joint of the first side", chain(0, 3), chain(4, 1), 1.0 / 3},
      {"a joint of the second side", chain(0, 1), chain(4, 3), 1.0 / 3},
      {"a knot of both sides", spline(0), spline(4), 0.5},
      {"a knot of the first side", spline(0), chain(4, 1), 0.5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactSurface surface(dglSurfaceCreateRuled(c.first, c.second));
    // The end passes the joint or knot by 1e-15, which leaves a sliver of almost no length behind
    // it.
    withRange(surface.get(), 0, c.end + 1e-15, 0, 1);
    const ExactSurface nurb(dglSurfaceToNurb(surface.get()));
    ASSERT_TRUE(nurb);
    for (const double u : {0.0, 0.5, 1.0}) {
      for (const int v : {0, 1}) {
        // The NURB surface runs from 0 to 1 in u again, so its u is scaled by the end. The extra
        // 1e-15 vanishes in the bound.
        expectNear(at(nurb.get(), u, v), at(surface.get(), u * c.end, v), 1e-9);
      }
    }
  }
}

TEST(NurbForm, FittedCurvesRecoverTheirOriginals) {
  Random random(90);
  for (int round = 0; round < 40; round++) {
    SCOPED_TRACE(round);
    const RandomFrame f(random);
    const bool circle = round % 2, whole = round % 5 == 0;
    const double first = random.number(-7, 7);
    // On a whole turn the last sample falls on the first, so the fit has to add a turn to the last
    // angle to get a full range.
    const double last = first + (whole ? 2 * kPi : random.number(0.5, 6));
    ExactCurve original(
        trimmed(circle ? dglCurveCreateCircle(f.origin, f.x, f.y, f.z, random.number(0.1, 9))
                       : dglCurveCreateEllipse(f.origin, f.x, f.y, f.z, random.number(0.5, 2),
                                               random.number(0.5, 2)),
                first, last));
    if (round % 3 == 0) dglCurveFlipSense(original.get());
    const ExactCurve nurb(dglCurveToNurb(original.get(), nullptr));
    const uint8_t kind = circle ? DGL_CURVE_CIRCLE : DGL_CURVE_ELLIPSE;
    const ExactCurve found(dglCurveFromNurb(nurb.get(), kind));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->type, kind);
    for (int i = 0; i <= 10; i++) {
      double target[3], t, foot[3];
      at(found.get(), found->range[0] + i * (found->range[1] - found->range[0]) / 10).store(target);
      ASSERT_GT(dglCurveFindPoint(original.get(), nullptr, target, kTolerance, &t, foot), 0);
      expectNear(foot, target, 1e-8);
    }
    // A shorter or reversed arc would also lie on the original, so the ends are compared too.
    expectNear(at(found.get(), found->range[0]), at(original.get(), first), 1e-8);
    expectNear(at(found.get(), found->range[1]), at(original.get(), last), 1e-8);
  }
  const ExactCurve bump(wave(2, 3, 1)), part(trimmed(wave(2, 3, 1), 0, 0.8));
  // The circle through the first three samples has to miss the fourth by more than the fit allows.
  EXPECT_FALSE(dglCurveFromNurb(part.get(), DGL_CURVE_CIRCLE));
  const ExactCurve chord(dglCurveFromNurb(bump.get(), DGL_CURVE_LINE));
  // The chord is built from its start and the vector to its end, so parameter 1 is the curve's
  // end, however bent the curve is.
  expectNear(at(chord.get(), 1), {3, 0, 0}, 1e-12);
}
