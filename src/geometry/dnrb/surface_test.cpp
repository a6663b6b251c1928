/*
 * Tests how surfaces are created, evaluated, refined, cut and reduced to curves. Tables pair an
 * input with the error code or the shape flags it must lead to. The other tests evaluate a surface
 * at chosen or random parameters and compare the points with curves, with equations or with the
 * surface it was made from. The creating functions return raw pointers, which Surface and Curve
 * take over; null stands for refused input.
 */
#include "geometry/dnrb/surface.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/surface_create.h"
#include "geometry/dnrb/surface_curves.h"
#include "geometry/dnrb/surface_edit.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

constexpr double kPi = std::numbers::pi;
using List = std::vector<double>;

TEST(dnrbSurface, TakesKnotsThatMakeASurface) {
  const List good = {0, 0, 0, 1, 1, 1};
  // Both directions have order 3, so n control points need n + 3 knots. A fall of 1e-6 counts as
  // rounding, one of 0.1 is an error. The domain of u runs from knot 2 to knot countU: for the
  // knots 0 to 5 that is 2 to 3, and each end is then repeated three times. In {0, 1, 1, 1, 1, 2}
  // both limits are 1, so no domain is left. When both directions are empty, the code is the one
  // for u.
  const struct {
    const char* name;
    List u, v;
    int32_t countU;
    int32_t error;
    List expectedU;
  } cases[] = {
      {"clamped", good, good, 3, 0, good},
      {"rounding is ironed out",
       {0, 0, 0, 0.5, 0.499999, 1, 1, 1},
       good,
       5,
       0,
       {0, 0, 0, 0.5, 0.5, 1, 1, 1}},
      {"a knot too often at the end", {0, 0, 0, 1, 0.999999, 1, 1}, good, 4, 0, good},
      {"cut to its domain", {0, 1, 2, 3, 4, 5}, good, 3, 0, {2, 2, 2, 3, 3, 3}},
      {"u falls", {0, 0, 0, 0.5, 0.4, 1, 1}, good, 4, 8008, {}},
      {"u is empty, whatever v is", List(6), List(6), 3, 8007, {}},
      {"v is empty", good, List(6), 3, 8012, {}},
      {"v falls", good, {0, 0, 1, 0, 1, 1}, 3, 8018, {}},
      {"no domain", {0, 1, 1, 1, 1, 2}, good, 3, 8017, {}},
      {"a knot short in u", {0, 0, 0, 1, 1}, good, 3, 8008, {}},
      {"a knot short in v", good, {0, 0, 0, 1, 1}, 3, 8018, {}},
  };
  Random random(20);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    List points(4 * c.countU * 3);
    auto* p = reinterpret_cast<double(*)[4]>(points.data());
    for (int32_t i = 0; i < c.countU * 3; i++) random.controlPoint(true, p[i]);
    // Otherwise the code of an earlier refusal could pass for the result of this case.
    dpgErrorClearLast();
    const Surface surface(dnrbSurfaceCreate(3, static_cast<int32_t>(c.u.size()), c.u.data(), 3,
                                            static_cast<int32_t>(c.v.size()), c.v.data(), c.countU,
                                            3, p, 1, 0));
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
    EXPECT_EQ(surface ? list(surface->knotsU) : List(), c.expectedU);
    EXPECT_EQ(dnrbSurfaceCheck(surface.get()), c.error ? -1 : 0);
  }
}

TEST(dnrbSurface, UnfinishedRecordsAreTheCallers) {
  const double knots[] = {0, 1, 2, 3, 4};
  // Without control points, the knots are taken as they stand and the last argument becomes the
  // shape. With points, knots like these would be cut to their domain, which for order 2 runs from
  // 1 to 3.
  const Surface surface(dnrbSurfaceCreate(2, 5, knots, 2, 5, knots, 3, 3, nullptr, 1, 0x77));
  EXPECT_EQ(surface->shape, 0x77);
  EXPECT_EQ(list(surface->knotsU), (List{0, 1, 2, 3, 4}));
}

TEST(dnrbSurface, CornersLieWhereTheyWereGiven) {
  const double corners[12] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0};
  const Surface flat(dnrbSurfaceCreateBilinear(corners));
  EXPECT_EQ(flat->shape, 0);
  expectNear(at(flat.get(), 0.25, 0.5), {0.25, 0.5, 0}, 1e-16);
  // Parameters beyond the range are limited to it: (-1, 2) becomes (0, 1), the third corner, which
  // must be met exactly.
  expectNear(at(flat.get(), -1, 2), {0, 1, 0}, 0);

  // Control points are also given with u changing fastest.
  const double knots[] = {0, 0, 1, 1};
  const double points[][4] = {{0, 0, 0, 1}, {2, 0, 0, 1}, {0, 3, 0, 1}, {2, 3, 0, 1}};
  const Surface raw(dnrbSurfaceCreate(2, 4, knots, 2, 4, knots, 2, 2, points, 0, 0));
  // If v changed faster, the third point would belong here and the result would be {0, 3, 0}.
  expectNear(at(raw.get(), 1, 0), {2, 0, 0}, 0);
}

TEST(dnrbSurface, KnowsClosedAndCollapsedSides) {
  const double o[3] = {}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, z[3] = {0, 0, 1};
  // The first and third corners are the ends of the side at u = 0. They are 5e-6 apart here, which
  // counts as collapsed, and 2e-5 in the next array, which doesn't. So the tolerance must lie
  // between these two lengths.
  const double near[12] = {0, 0, 0, 1, 0, 0, 5e-6, 0, 0, 1, 1, 0};
  const double apart[12] = {0, 0, 0, 1, 0, 0, 2e-5, 0, 0, 1, 1, 0};
  const struct {
    const char* name;
    dnrbSurface* surface;
    uint8_t shape;
  } cases[] = {
      {"cylinder", dnrbSurfaceCreateCylinder(o, x, y, z, 1, 2, 0, 2 * kPi), DNRB_CLOSED_U},
      {"half a cylinder", dnrbSurfaceCreateCylinder(o, x, y, z, 1, 2, 0, kPi), 0},
      {"cone", dnrbSurfaceCreateCone(o, x, y, z, 1, 0, 2, 0, 1), DNRB_COLLAPSED_V_END},
      {"cone the other way", dnrbSurfaceCreateCone(o, x, y, z, 0, 1, 2, 0, 1),
       DNRB_COLLAPSED_V_START},
      {"sphere", dnrbSurfaceCreateSphere(o, x, y, z, 1, 0, 2 * kPi, -kPi / 2, kPi / 2),
       DNRB_CLOSED_U | DNRB_COLLAPSED_V_START | DNRB_COLLAPSED_V_END},
      {"torus", dnrbSurfaceCreateTorus(o, x, y, z, x, z, y, 1, 0.2, 0, 2 * kPi, 0, 2 * kPi),
       DNRB_CLOSED_U | DNRB_CLOSED_V},
      {"corners within the tolerance", dnrbSurfaceCreateBilinear(near), DNRB_COLLAPSED_U_START},
      {"corners apart", dnrbSurfaceCreateBilinear(apart), 0},
  };
  for (const auto& c : cases) EXPECT_EQ(Surface(c.surface)->shape, c.shape) << c.name;
}

TEST(dnrbSurfaceCreate, SurfacesThroughCurves) {
  Random random(21);
  const double direction[3] = {1, 2, 3};
  for (int round = 0; round < 30; round++) {
    SCOPED_TRACE(round);
    const int32_t order = random.whole(2, 5);
    const int32_t count = order + random.whole(0, 4);
    const bool rational = round % 2;
    std::vector<Curve> curves;
    std::vector<const dnrbCurve*> pointers;
    for (int i = 0; i < 5; i++) {
      // The first curve never has weights, so in odd rounds the ruled surfaces and the skin must
      // join it with rational curves.
      curves.push_back(random.curve(order, count, rational && i > 0));
      if (i > 0) {  // all curves get the same knots
        std::copy_n(curves[0]->knotVector->knots, order + count, curves[i]->knotVector->knots);
      }
      pointers.push_back(curves.back().get());
    }
    // The extrusion goes from -1 to 3 times the direction. So v = 0.25 gives -1 + 0.25 * 4 = 0,
    // which is the curve itself, and v = 1 gives 3.
    const Surface extrusion(dnrbSurfaceCreateExtrusion(pointers[1], direction, -1, 3));
    const Surface ruled(dnrbSurfaceCreateRuled(pointers.data()));
    const Surface across(dnrbSurfaceCreateRuledAlongU(pointers.data()));
    double vs[5];
    const Surface skin(dnrbSurfaceCreateFromCurves(3, 5, pointers.data(), vs));
    dnrbKnotVectorNormalise(curves[0]->knotVector, 0, 1);
    // The skin's u now runs from 0 to 1, while curves 1 to 4 keep their own range, so `share`
    // converts between them. In a range from 2 to 6, u = 3 becomes 0.25.
    dnrbKnotVectorNormalise(skin->knotsU, 0, 1);
    for (int i = 0; i < 10; i++) {
      const double u = random.parameter(pointers[1]->knotVector);
      const dmdVector p = at(pointers[1], u);
      expectNear(at(extrusion.get(), u, 0.25), p, 1e-13);
      expectNear(at(extrusion.get(), u, 1), p + 3 * dmdVector(direction), 1e-13);
      expectNear(at(ruled.get(), u, 1), p, 1e-13);
      // Here u leads from one curve to the other, and v runs along them.
      expectNear(at(across.get(), 1, u), p, 1e-13);
      const double range[2] = {pointers[1]->knotVector->knots[0],
                               pointers[1]->knotVector->knots[order + count - 1]};
      const double share = (u - range[0]) / (range[1] - range[0]);
      if (share > 0.01 && share < 0.99) {
        for (int c = 1; c < 5; c++) {
          expectNear(at(skin.get(), share, vs[c]), at(pointers[c], u), 1e-9);
        }
      }
    }
  }
}

TEST(dnrbSurfaceCreate, ReportsCurvesThatDontFit) {
  Random random(22);
  const Curve a = random.curve(3, 4, false), b = random.curve(3, 4, false);
  const Curve longer = random.curve(3, 5, false), steeper = random.curve(4, 4, false);
  // The first two curves fit each other. So this list fails with two curves because order 3 needs
  // at least three, and with three because the last has five points instead of four.
  const dnrbCurve* counts[] = {a.get(), b.get(), longer.get()};
  const dnrbCurve* orders[] = {a.get(), steeper.get(), b.get()};
  const dnrbCurve* same[] = {a.get(), a.get(), a.get()};
  double vs[3];
  const struct {
    const char* name;
    int32_t order, count;
    const dnrbCurve* const* curves;
    int32_t error;
  } cases[] = {
      {"too few curves", 3, 2, counts, 8048},
      {"another number of points", 3, 3, counts, 8051},
      {"another order", 3, 3, orders, 8050},
      {"all curves one", 3, 3, same, 8048},
  };
  for (const auto& c : cases) {
    dpgErrorClearLast();
    EXPECT_EQ(dnrbSurfaceCreateFromCurves(c.order, c.count, c.curves, vs), nullptr) << c.name;
    EXPECT_EQ(dpgErrorGetLastCode(), c.error) << c.name;
  }
  // A ruled surface takes the first two curves, here of order 3 and 4.
  EXPECT_EQ(dnrbSurfaceCreateRuled(orders), nullptr);
}

TEST(dnrbSurfaceCreate, FollowsADefinition) {
  const int32_t degrees[2] = {1, 1}, counts[2] = {2, 2}, types[2] = {2, 2}, none[2] = {};
  double points[][4] = {{0, 0, 0, 1}, {4, 0, 0, 1}, {0, 4, 0, 1}, {4, 4, 4, 1}};
  const auto create = [&](const int32_t* d, const int32_t* t) {
    return Surface(dnrbSurfaceCreateFromDNM(-1, d, counts, points, t, none, nullptr, nullptr,
                                            nullptr, nullptr));
  };
  EXPECT_EQ(create(degrees, types)->rational, 0);
  // The lambda refers to `points`, so the next surface is created with this weight. While all
  // weights were 1, the surface wasn't rational.
  points[3][3] = 0.5;
  const Surface weighted = create(degrees, types);
  EXPECT_EQ(weighted->rational, 1);
  // The definition gives plain coordinates beside the weight, but the net stores their product: 4
  // * 0.5 = 2. Evaluation divides by the weight and returns to 4.
  EXPECT_EQ(weighted->net->rows[1][1][0], 2);
  expectNear(at(weighted.get(), 1, 1), {4, 4, 4}, 0);

  const int32_t bad[2] = {1, 7}, negative[2] = {-1, 1};
  EXPECT_EQ(create(degrees, bad), nullptr);
  EXPECT_EQ(create(negative, types), nullptr);
}

// A frame with stretched axes at right angles.
struct Frame {
  // The axes have the lengths 2, 2 and 3, so a shape that ignored them would miss its equation.
  // local() inverts the frame: the point (4, 0, 3) becomes (2 / 2, 0 / 2, 3 / 3) = (1, 0, 1).
  double o[3] = {1, -2, 3}, x[3] = {0, 2, 0}, y[3] = {0, 0, 2}, z[3] = {3, 0, 0};
  dmdVector local(const dmdVector& p) const {
    return {(p.y - o[1]) / 2, (p.z - o[2]) / 2, (p.x - o[0]) / 3};
  }
};

TEST(dnrbSurfaceCreate, RoundSurfacesFulfilTheirEquations) {
  const Frame f;
  const double unitX[3] = {0, 1, 0}, unitZ[3] = {1, 0, 0};
  const double major[3] = {0, 5, 0}, side[3] = {0, 0, 5};
  // The radius falls from 2 to 0.5 over a height of 3, hence 2 - 0.5 * z below.
  const Surface cone(dnrbSurfaceCreateCone(f.o, f.x, f.y, f.z, 2, 0.5, 3, 1, 5));
  // The end angle is smaller than the start, so the arc continues through the full turn, from 270
  // to 450 degrees.
  const Surface cylinder(dnrbSurfaceCreateCylinder(f.o, f.x, f.y, f.z, 2, 3, 1.5 * kPi, kPi / 2));
  const Surface sphere(
      dnrbSurfaceCreateSphere(f.o, f.x, f.y, f.z, 1.5, 0, 2 * kPi, -kPi / 2, kPi / 3));
  // The centre of the tube moves on a circle of radius 5 about the x axis, and the surface must
  // keep the distance 2 from that circle.
  const Surface torus(dnrbSurfaceCreateTorus(f.o, major, side, unitZ, unitX, unitZ, side, 1, 2, 0,
                                             2 * kPi, 0, 2 * kPi));
  // A step of 1/16 is exact in binary, so both loops reach the edge at 1 and also meet the joints
  // of the arcs.
  for (double u = 0; u <= 1; u += 1.0 / 16) {
    for (double v = 0; v <= 1; v += 1.0 / 16) {
      const dmdVector a = f.local(at(cone.get(), u, v));
      EXPECT_NEAR(std::hypot(a.x, a.y), 2 - 0.5 * a.z, 1e-13);
      EXPECT_NEAR(a.z, 3 * v, 1e-13);
      const dmdVector b = f.local(at(cylinder.get(), u, v));
      EXPECT_NEAR(std::hypot(b.x, b.y), 2, 1e-13);
      EXPECT_GE(b.x, -1e-13);  // angles go from -90 to 90 degrees
      const dmdVector c = f.local(at(sphere.get(), u, v));
      EXPECT_NEAR(length(c), 1.5, 1e-13);
      EXPECT_LE(c.z, 1.5 * std::sin(kPi / 3) + 1e-13);
      const dmdVector d = at(torus.get(), u, v) - f.o;
      EXPECT_NEAR(std::hypot(std::hypot(d.y, d.z) - 5, d.x), 2, 1e-13);
    }
  }
  // Within an arc the angle doesn't grow evenly with the parameter, but the joint at u = 0.25 lies
  // at 90 degrees. At 60 degrees of latitude, y is 1.5 * cos(60 degrees) = 0.75.
  expectNear(f.local(at(sphere.get(), 0.25, 1)), {0, 0.75, 1.5 * std::sin(kPi / 3)}, 1e-13);
  // A quarter turn moves the centre of the tube from y to z, and a quarter of the way round the
  // tube points along the axis x.
  expectNear(at(torus.get(), 0.25, 0.25) - f.o, {2, 0, 5}, 1e-13);
}

// Whatever the profile is and however askew the reference: distance from the axis and height stay.
TEST(dnrbSurfaceCreate, RevolvingTurnsTheProfile) {
  Random random(23);
  for (int round = 0; round < 20; round++) {
    const Curve profile = random.curve(4, 6, round % 2);
    double axis[3], reference[3], origin[3];
    random.vector().store(axis);
    random.vector().store(reference);
    random.vector().store(origin);
    const double angle = random.number(0.1, 6);
    const Surface surface(
        dnrbSurfaceCreateRevolve(origin, axis, reference, profile.get(), 0, angle));
    const dmdVector unit = 1 / length(axis) * dmdVector(axis);
    for (int i = 0; i < 10; i++) {
      const double v = random.parameter(profile->knotVector);
      const dmdVector start = at(profile.get(), v) - origin;
      expectNear(at(surface.get(), 0, v) - origin, start, 1e-12);
      // The angle that belongs to a random u isn't known here. But height along the axis and
      // distance from the origin survive any turn, and together they determine the distance from
      // the axis.
      const dmdVector turned = at(surface.get(), random.number(0, 1), v) - origin;
      EXPECT_NEAR(dot(turned, unit), dot(start, unit), 1e-12);
      EXPECT_NEAR(length(turned), length(start), 1e-12);
      // Right-handed about the axis.
      const dmdVector end = at(surface.get(), 1, v) - origin;
      const dmdVector across = start - dot(start, unit) * unit;
      // The part along the axis stays and the part across it turns. With z as the axis and 90
      // degrees, (1, 0, 2) would become (0, 1, 2).
      const dmdVector expected = dot(start, unit) * unit + std::cos(angle) * across +
                                 std::sin(angle) * cross(unit, across);
      expectNear(end, expected, 1e-12);
    }
  }
}

TEST(dnrbSurfaceCreate, ReportsShapesWithoutASurface) {
  const Frame f;
  const double zero[3] = {};
  const double a[3] = {1, 0, 0}, b[3] = {1, 1, 0};
  const Curve line(dnrbCurveCreateLine(a, b));
  // Equal limits or zero lengths cause most of these refusals. For the parallel axes, f.x is both
  // axis and reference, so their cross product is zero and gives no direction for a frame.
  const struct {
    const char* name;
    dnrbSurface* surface;
  } cases[] = {
      {"cone without radius", dnrbSurfaceCreateCone(f.o, f.x, f.y, f.z, 0, 0, 1, 0, 1)},
      {"no angle", dnrbSurfaceCreateCylinder(f.o, f.x, f.y, f.z, 1, 1, 2, 2)},
      {"no latitude", dnrbSurfaceCreateSphere(f.o, f.x, f.y, f.z, 1, 0, 1, 1, 1)},
      {"no axis", dnrbSurfaceCreateRevolve(f.o, zero, f.x, line.get(), 0, 1)},
      {"parallel axes", dnrbSurfaceCreateRevolve(f.o, f.x, f.x, line.get(), 0, 1)},
      {"torus without radius",
       dnrbSurfaceCreateTorus(f.o, zero, f.y, f.z, f.x, f.z, f.y, 1, 1, 0, 1, 0, 1)},
  };
  for (const auto& c : cases) EXPECT_EQ(c.surface, nullptr) << c.name;
}

TEST(dnrbSurfaceEdit, RefiningAndCuttingKeepTheShape) {
  Random random(24);
  for (int round = 0; round < 40; round++) {
    SCOPED_TRACE(round);
    const int32_t p = random.whole(2, 5), q = random.whole(2, 5);
    const Surface surface =
        random.surface(p, p + random.whole(0, 4), q, q + random.whole(0, 4), round % 2);
    List values[2];
    for (int k = 0; k < 2; k++) {
      values[k].resize(random.whole(0, 4));
      const dnrbKnotVector* vector = k ? surface->knotsV : surface->knotsU;
      for (double& value : values[k]) {
        value = random.number(vector->knots[0], vector->knots[vector->knotCount - 1]);
      }
      // Knots must ascend, and so must those that are to be inserted.
      std::sort(values[k].begin(), values[k].end());
    }
    const Surface refined(dnrbSurfaceRefineKnots(
        surface.get(), static_cast<int32_t>(values[0].size()), values[0].data(),
        static_cast<int32_t>(values[1].size()), values[1].data()));
    ASSERT_EQ(dnrbSurfaceCheck(refined.get()), 0);

    double u[2], v[2];
    for (double& end : u) end = random.parameter(surface->knotsU);
    for (double& end : v) end = random.parameter(surface->knotsV);
    std::sort(u, u + 2);
    std::sort(v, v + 2);
    const Surface part(dnrbSurfaceExtract(surface.get(), u[0], u[1], v[0], v[1]));
    // Two random parameters may coincide. Then the part would have no extent and must be null, and
    // in no other case.
    ASSERT_EQ(!part, u[0] == u[1] || v[0] == v[1]);
    for (int i = 0; i < 10; i++) {
      const double a = random.parameter(surface->knotsU), b = random.parameter(surface->knotsV);
      expectNear(at(refined.get(), a, b), at(surface.get(), a, b), 1e-12);
      if (!part) continue;
      const double c = random.number(u[0], u[1]), d = random.number(v[0], v[1]);
      // The part keeps the parameters of the whole surface, so (c, d) names the same point on
      // both.
      expectNear(at(part.get(), c, d), at(surface.get(), c, d), 1e-12);
    }
    if (!part) continue;
    double rangeU[2], rangeV[2];
    ASSERT_EQ(dnrbSurfaceCheck(part.get()), 0);
    dnrbSurfaceGetRange(part.get(), rangeU, rangeV);
    EXPECT_EQ(rangeU[0], u[0]);
    EXPECT_EQ(rangeV[1], v[1]);
  }
}

TEST(dnrbSurfaceCurves, AreTheSurfaceAlongOneParameter) {
  Random random(25);
  for (int round = 0; round < 20; round++) {
    const Surface surface = random.surface(random.whole(2, 4), 5, random.whole(2, 4), 6, round % 2);
    double u[2], v[2];
    dnrbSurfaceGetRange(surface.get(), u, v);
    const double a = random.parameter(surface->knotsU), b = random.parameter(surface->knotsV);
    // `other` is the parameter that stays constant along the curve. At the smallest u the curve
    // runs along v, so its own parameter t becomes the second argument of at().
    const struct {
      dnrbCurve* curve;
      bool alongU;
      double other;
    } cases[] = {
        {dnrbSurfaceCreateCurveUMin(surface.get()), false, u[0]},
        {dnrbSurfaceCreateCurveUMax(surface.get()), false, u[1]},
        {dnrbSurfaceCreateCurveVMin(surface.get()), true, v[0]},
        {dnrbSurfaceCreateCurveVMax(surface.get()), true, v[1]},
        {dnrbSurfaceCreateCurveAtU(surface.get(), a), false, a},
        {dnrbSurfaceCreateCurveAtV(surface.get(), b), true, b},
    };
    for (const auto& c : cases) {
      const Curve curve(c.curve);
      const double t = random.parameter(curve->knotVector);
      const dmdVector expected =
          c.alongU ? at(surface.get(), t, c.other) : at(surface.get(), c.other, t);
      expectNear(at(curve.get(), t), expected, 1e-13);
    }
  }
}

}  // namespace
