/*
 * Checks surfaces of several kinds against facts that don't come from the evaluation code:
 * implicit equations, normals built from differences between points, expected flags, snapped
 * ranges and reference counts. Most tests run over a table of named cases, and the name goes into
 * the trace of a failure. Where a table holds raw surface pointers, the loop hands each one to an
 * ExactSurface before its checks. The equation test works in a tilted frame, so that mixed-up axes
 * can't cancel out unnoticed, and moves points back into that frame to keep the equations short.
 */
#include "geometry/dgl/surface.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/test_surfaces.h"

namespace {

// A tilted right-handed frame.
const double kCentre[3] = {1, -2, 3}, kU[3] = {0.6, 0, 0.8}, kV[3] = {0, 1, 0},
             kW[3] = {-0.8, 0, 0.6};

// Plain dot products give the coordinates because kU, kV and kW are perpendicular and of length 1.
// For example, kCentre + 2 * kU = (2.2, -2, 4.6) becomes (2, 0, 0).
dmdVector toFrame(const dmdVector& point) {
  const dmdVector p = point - dmdVector(kCentre);
  return {dot(p, kU), dot(p, kV), dot(p, kW)};
}

// Expects frame coordinates, in which the axis along kW is the z axis.
double fromAxis(const dmdVector& p) { return std::hypot(p.x, p.y); }

// Changes the surface in place and returns the same pointer, so that a table entry can be written
// as one expression.
dglSurface* offset(dglSurface* surface, double distance) {
  dglSurfaceSetOffset(surface, distance);
  return surface;
}

// The main axes are the same for each torus here. Only the directions of the tube vary, which
// changes the parameters of a point but not the set of points.
dglSurface* torus(double major, double minor, const double tubeX[3], const double tubeY[3]) {
  return dglSurfaceCreateTorus(kCentre, kU, kV, kW, major, tubeX, tubeY, nullptr, minor);
}

// A surface with an equation that is zero for its points, in units of the surface's size.
struct Case {
  const char* name;
  dglSurface* surface;
  // Takes frame coordinates, so points in space must go through toFrame() first. A plain function
  // pointer is enough because the lambdas in the table capture nothing.
  double (*equation)(const dmdVector&);
};

// Creates new surfaces on each call. The caller has to take over the pointers.
std::vector<Case> surfacesWithEquations() {
  const double inwards[3] = {-kU[0], -kU[1], -kU[2]}, down[3] = {-kW[0], -kW[1], -kW[2]};
  // Takes end points in frame coordinates, so that they can be compared directly with the equation
  // of the case. toSpace is the inverse of toFrame().
  const auto frameLine = [](const dmdVector& a, const dmdVector& b) {
    const auto toSpace = [](const dmdVector& p) {
      return dmdVector(kCentre) + p.x * dmdVector(kU) + p.y * dmdVector(kV) + p.z * dmdVector(kW);
    };
    return line(toSpace(a), toSpace(b));
  };
  // Absolute values appear where a surface goes on past its apex: the second cone has radius 2 - z
  // / 2, which is 0 at z = 4 and would be -4 at z = 12, where the distance from the axis is 4. The
  // offset cylinder has radius 2 + 1, hence the same equation as the cylinder of radius 3. The
  // saddle joins z = 0 at y = 0 to z = x at y = 1, which gives z = x * y.
  return {
      {"cone", dglSurfaceCreateCone(kCentre, kU, kV, kW, 2, 4, 1, 3),
       [](const dmdVector& p) { return fromAxis(p) - 2 - p.z; }},
      {"cone beyond its apex",
       withRange(dglSurfaceCreateCone(kCentre, kU, kV, kW, 2, 4, 1, 0), 0, 2 * kPi, -1, 3),
       [](const dmdVector& p) { return fromAxis(p) - std::fabs(2 - p.z / 2); }},
      {"cylinder", dglSurfaceCreateCylinder(kCentre, kU, nullptr, kW, 3, 5),
       [](const dmdVector& p) { return fromAxis(p) - 3; }},
      {"offset cylinder", offset(dglSurfaceCreateCylinder(kCentre, kU, kV, nullptr, 2, 5), 1),
       [](const dmdVector& p) { return fromAxis(p) - 3; }},
      {"plane", dglSurfaceCreatePlane(kCentre, kU, kV, nullptr),
       [](const dmdVector& p) { return p.z; }},
      {"sphere", dglSurfaceCreateSphere(kCentre, kU, kV, kW, 2),
       [](const dmdVector& p) { return length(p) - 2; }},
      {"sphere beyond its pole",
       withRange(dglSurfaceCreateSphere(kCentre, kU, kV, kW, 2), 0, 2 * kPi, 0, 3),
       [](const dmdVector& p) { return length(p) - 2; }},
      {"torus", torus(5, 2, kU, kW),
       [](const dmdVector& p) { return std::hypot(fromAxis(p) - 5, p.z) - 2; }},
      {"torus whose tube starts inside", torus(5, 2, inwards, kW),
       [](const dmdVector& p) { return std::hypot(fromAxis(p) - 5, p.z) - 2; }},
      {"torus whose tube runs down", torus(5, 2, kU, down),
       [](const dmdVector& p) { return std::hypot(fromAxis(p) - 5, p.z) - 2; }},
      {"torus across its axis", torus(1, 2, kU, kW),
       [](const dmdVector& p) {
         // The tube is wider than the major radius, so part of it reaches over the axis and counts
         // as lying on the other side. There fromAxis(p) + 1 is the distance from the tube's
         // centre. For example, the innermost point of the tube is at 1 - 2 = -1, so fromAxis is 1
         // and z is 0: the first term gives |0 - 2| = 2, the second |2 - 2| = 0.
         return std::min(std::fabs(std::hypot(fromAxis(p) - 1, p.z) - 2),
                         std::fabs(std::hypot(fromAxis(p) + 1, p.z) - 2));
       }},
      {"torus across its axis that starts inside", torus(1, 2, inwards, kW),
       [](const dmdVector& p) {
         return std::min(std::fabs(std::hypot(fromAxis(p) - 1, p.z) - 2),
                         std::fabs(std::hypot(fromAxis(p) + 1, p.z) - 2));
       }},
      {"extruded circle",
       dglSurfaceCreateExtrusion(dglCurveCreateCircle(kCentre, kU, kV, nullptr, 2), kW, 7),
       [](const dmdVector& p) { return fromAxis(p) - 2; }},
      {"hyperboloid of a skew line",
       dglSurfaceCreateRevolve(frameLine({2, -3, -3}, {2, 3, 3}), kCentre, kW),
       [](const dmdVector& p) { return fromAxis(p) - std::hypot(2, p.z); }},
      {"double cone of a line through the axis",
       dglSurfaceCreateRevolve(frameLine({-2, 0, -2}, {3, 0, 3}), kCentre, kW),
       [](const dmdVector& p) { return fromAxis(p) - std::fabs(p.z); }},
      {"saddle between two lines",
       dglSurfaceCreateRuled(frameLine({0, 0, 0}, {1, 0, 0}), frameLine({0, 1, 0}, {1, 1, 1})),
       [](const dmdVector& p) { return p.z - p.x * p.y; }},
      {"cone between a circle and its tip",
       dglSurfaceCreateRuled(dglCurveCreateCircle(kCentre, kU, kV, nullptr, 2),
                             trimmed(frameLine({0, 0, 2}, {0, 0, 3}), 0, 0)),
       [](const dmdVector& p) { return fromAxis(p) + p.z - 2; }},
      {"nurb sphere",
       dglSurfaceCreateNurb(
           dnrbSurfaceCreateSphere(kCentre, kU, kV, kW, 2, 0, 2 * kPi, -kPi / 2, kPi / 2)),
       [](const dmdVector& p) { return length(p) - 2; }},
  };
}

}  // namespace

TEST(dglSurface, PointsFulfilTheEquationAndNormalsTheDerivatives) {
  constexpr double kStep = 1e-6;
  Random random(11);
  for (const auto& [name, surface, equation] : surfacesWithEquations()) {
    SCOPED_TRACE(name);
    const ExactSurface owner(surface);
    int compared = 0;
    for (int i = 0; i < 200; i++) {
      const double u = random.number(surface->rangeU[0], surface->rangeU[1]);
      const double v = random.number(surface->rangeV[0], surface->rangeV[1]);
      EXPECT_NEAR(equation(toFrame(at(surface, u, v))), 0, 1e-12);
      // The differences aren't divided by the step, since only the direction of their cross
      // product is used. Samples closer than kStep to an end of the range also evaluate a point
      // just outside it.
      const dmdVector byU = at(surface, u + kStep, v) - at(surface, u - kStep, v);
      const dmdVector byV = at(surface, u, v + kStep) - at(surface, u, v - kStep);
      const dmdVector normal = cross(byU, byV);
      // Both differences span two steps, so the cross product is about 4 * kStep * kStep times
      // that of the derivatives. Samples are skipped where the latter is below 0.0025, as rounding
      // errors would decide the direction there.
      if (length(normal) < 1e-2 * kStep * kStep) continue;  // next to a pole
      // The order of the cross product, u before v, fixes the side, so a normal that points the
      // opposite way fails too.
      expectNear(normalAt(surface, u, v), 1 / length(normal) * normal, 1e-3);
      compared++;
    }
    // Keeps the skipping above from hollowing out the test: at most 9 of the 200 samples may be
    // left out.
    EXPECT_GT(compared, 190);
  }
}

// At a pole the points for different u coincide, so the derivative by u vanishes and the usual
// cross product has no direction. The normal there is compared with one a little further along v.
// The tolerance leaves room for the bend in between: on a sphere the normal turns by 0.01 radians.
TEST(dglSurface, PolesHaveTheNormalOfTheirSurroundings) {
  const double profile[3][3] = {{0, 0, 0}, {2, 0, 1}, {2, 0, 3}};
  const struct {
    const char* name;
    dglSurface* surface;
    // The sign of `inwards` leads from the pole into the surface: 1 for a pole at the start of the
    // range of v, -1 for one at its end. The lemon starts where its tube meets the axis, at 1 + 2
    // * cos(v) = 0, so v = kPi * 2 / 3.
    double v, inwards;
  } cases[] = {
      {"sphere, north", dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 2), kPi / 2, -1},
      {"sphere, south", dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 2), -kPi / 2, 1},
      {"cone from its apex", dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 2, 4, 0, 1), 0, 1},
      {"cone to its apex", dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 2, 4, 1, 0), 1, -1},
      {"lemon",
       withRange(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 1, kX, kZ, nullptr, 2), 0, 2 * kPi,
                 kPi * 2 / 3, kPi * 4 / 3),
       kPi * 2 / 3, 1},
      {"revolved profile", dglSurfaceCreateRevolve(dglCurveCreatePolyline(3, profile), kOrigin, kZ),
       0, 1},
      {"cone to one point of a ruled surface",
       dglSurfaceCreateRuled(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1),
                             dglCurveCreateDegenerate(kZ)),
       1, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactSurface owner(c.surface);
    // The normal at the tip of a cone depends on u, so one value wouldn't do. These values also
    // fit the ruled surface, whose u ends at 1.
    for (const double u : {0.0, 0.2, 0.9}) {
      expectNear(normalAt(c.surface, u, c.v), normalAt(c.surface, u, c.v + 0.01 * c.inwards), 0.05);
    }
  }
}

TEST(dglSurface, FlagsFollowTheRanges) {
  constexpr uint32_t kClosed = DGL_SURFACE_CLOSED_U, kTrimmed = DGL_SURFACE_TRIMMED_U,
                     kStart = DGL_SURFACE_POLE_V_START, kEnd = DGL_SURFACE_POLE_V_END,
                     kTrimmedV = DGL_SURFACE_TRIMMED_V, kClosedV = DGL_SURFACE_CLOSED_V;
  // These are functions because each entry needs a surface of its own, whose range the loop
  // changes.
  const auto cylinder = [] { return dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1); };
  const auto sphere = [] { return dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1); };
  // The radius is scaled by 1 + (s1 - 1) * v. With s1 = 0.5 it reaches zero at v = 2, so that cone
  // gets a pole only when its range is extended that far.
  const auto cone = [](double s1) {
    return dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 1, 1, s1);
  };
  const auto circle = [] { return dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1); };
  const struct {
    const char* name;
    dglSurface* surface;
    double u[2], v[2];
    uint32_t flags;
  } cases[] = {
      {"whole cylinder", cylinder(), {0, 2 * kPi}, {0, 1}, kClosed},
      {"cylinder that snaps", cylinder(), {5e-8, 6.2831853}, {0, 1}, kClosed},
      {"cylinder from another angle", cylinder(), {1, 1 + 2 * kPi}, {0, 1}, kTrimmed | kClosed},
      {"half a cylinder", cylinder(), {0, kPi}, {0, 0.5}, kTrimmed | kTrimmedV},
      {"whole sphere", sphere(), {0, 2 * kPi}, {-kPi / 2, kPi / 2}, kClosed | kStart | kEnd},
      {"half a sphere", sphere(), {0, 2 * kPi}, {0, kPi / 2}, kClosed | kTrimmedV | kEnd},
      {"cone to its apex", cone(0), {0, 2 * kPi}, {0, 1}, kClosed | kEnd},
      {"cone with its apex beyond", cone(0.5), {0, 2 * kPi}, {0, 1}, kClosed},
      {"cone made longer to its apex", cone(0.5), {0, 2 * kPi}, {0, 2}, kClosed | kTrimmedV | kEnd},
      {"cone like a cylinder", cone(1), {0, 2 * kPi}, {0, 1}, kClosed},
      {"torus",
       dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1),
       {0, 2 * kPi},
       {0, 2 * kPi},
       kClosed | kClosedV},
      {"ruled between circles", dglSurfaceCreateRuled(circle(), circle()), {0, 1}, {0, 1}, kClosed},
      {"half of it", dglSurfaceCreateRuled(circle(), circle()), {0.5, 1}, {0, 1}, kTrimmed},
      {"ruled between a circle and a line",
       dglSurfaceCreateRuled(circle(), line({0, 0, 1}, {1, 0, 1})),
       {0, 1},
       {0, 1},
       0},
      {"revolved circle",
       dglSurfaceCreateRevolve(circle(), kX, kY),
       {0, 2 * kPi},
       {0, 2 * kPi},
       kClosed | kClosedV},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactSurface owner(c.surface);
    // Copies, because dglSurfaceSetRange may write snapped values back into its arguments.
    double u[2] = {c.u[0], c.u[1]}, v[2] = {c.v[0], c.v[1]};
    dglSurfaceSetRange(c.surface, u, v);
    // The table leaves out the two masked flags. Other flags must match exactly, so an unexpected
    // one fails as well.
    EXPECT_EQ(c.surface->flags & ~(DGL_SURFACE_STRAIGHT_V | DGL_SURFACE_PLANAR), c.flags);
    EXPECT_EQ(c.surface->rangeU[1], u[1]);
  }
}

TEST(dglSurface, RangesSnapToQuarterTurns) {
  const struct {
    const char* name;
    uint32_t mode;
    // Ends inside the range snap from further away than ends outside it: 5e-6 snaps but 2e-5
    // doesn't, against 5e-8 and 2e-7 outside. With DGL_RANGE_WIDEN, an end outside stays, since
    // snapping it would shorten the range.
    double first, last, snappedFirst, snappedLast;
  } cases[] = {
      {"a little inside", DGL_RANGE_U, 5e-6, kPi - 5e-6, 0, kPi},
      {"a hair outside", DGL_RANGE_U, -5e-8, kPi + 5e-8, 0, kPi},
      {"a hair outside, widened only", DGL_RANGE_U | DGL_RANGE_WIDEN, -5e-8, kPi + 5e-8, -5e-8,
       kPi + 5e-8},
      {"too far", DGL_RANGE_U, 2e-5, kPi + 2e-7, 2e-5, kPi + 2e-7},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactSurface cylinder(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1));
    double range[2] = {c.first, c.last};
    dglSurfaceCalculateInfo(cylinder.get(), c.mode, range, nullptr);
    // Exact comparison: a snapped end has to be the very value of 0 or kPi, not just close to it.
    EXPECT_EQ(range[0], c.snappedFirst);
    EXPECT_EQ(range[1], c.snappedLast);
    EXPECT_EQ(cylinder->rangeV[1], 1);
  }
}

TEST(dglSurface, ATorusWithoutMajorRadiusIsASphere) {
  const ExactSurface surface(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 0, kX, kZ, nullptr, 3));
  // Stops the test on another type. The points below then show that u and v keep their meaning on
  // the sphere: u turns about kZ and v rises towards it.
  ASSERT_EQ(surface->type, DGL_SURFACE_SPHERE);
  expectNear(at(surface.get(), kPi / 2, 0), {0, 3, 0}, 1e-12);
  expectNear(at(surface.get(), 0, kPi / 2), {0, 0, 3}, 1e-12);
}

TEST(dglSurface, CurvesComeAndGoWithTheirReferences) {
  dglCurve* circle = dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1);
  // The second reference belongs to the test. It keeps the circle alive, and its count readable,
  // after the surface has let go of it.
  circle->refCount++;
  const ExactSurface surface(dglSurfaceCreateRuled(circle, nullptr));
  // Still 2, so the surface took over the reference passed to it instead of adding one.
  EXPECT_EQ(circle->refCount, 2);
  EXPECT_EQ(surface->rangeU[1], 0);  // unknown until there is a second curve
  EXPECT_EQ(dglSurfaceRuledSetCurve2(surface.get(), circle), 0);
  EXPECT_EQ(surface->rangeU[1], 1);
  EXPECT_EQ(dglSurfaceRuledSetCurves(surface.get(), 0x3, nullptr, nullptr), 0);
  // Both places in the surface have given back their references, which leaves the test's own.
  EXPECT_EQ(circle->refCount, 1);
  EXPECT_EQ(dglSurfaceRevolveSetCurve(surface.get(), circle), -1);
  dglCurveRelease(circle);

  double point[3];
  const double uv[2] = {0, 0};
  EXPECT_EQ(dglSurfaceGetPoint(surface.get(), uv, point), -1);
  EXPECT_EQ(dglSurfaceCreateNurb(nullptr), nullptr);
  // Must follow the failed call directly, since it reads the most recent error.
  EXPECT_EQ(dpgErrorGetLastCode(), 9053);
}
