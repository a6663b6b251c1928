// Trimmed faces of every kind of surface, compared with formulas.
#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <map>
#include <set>

#include "foundation/dpg/error.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_surfaces.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

using Distance = std::function<double(const dmdVector&)>;

// A circle in the parameter plane; in the test with random faces its values are shares of the
// surface's ranges instead.
struct Circle {
  double u, v, radius;
};

// Owns an octree and a face, and so can't be copied. The face goes first in the destructor: its
// tessellation is a set that was added to the octree, which therefore still exists at that moment.
struct Face {
  dotOctree* octree = dotOctreeCreate();
  dglFace* face = dglFaceCreate();

  explicit Face(dglSurface* surface) { dglFaceSetSurface(face, surface); }
  Face(const Face&) = delete;
  ~Face() {
    dglFaceDelete(face);
    dotOctreeDelete(octree);
  }

  // Adds a loop along the border of the surface's ranges.
  dglLoop* addRectangle() {
    dglLoop* loop = dglLoopCreate();
    EXPECT_EQ(dglLoopCreateFromRange(face, loop), 0);
    dglFaceAddLoop(face, loop);
    return loop;
  }
  dglLoop* addCircle(const Circle& circle) {
    const double centre[3] = {circle.u, circle.v, 0};
    return addLoop(dglCurveCreateCircle(centre, kX, kY, kZ, circle.radius));
  }
  // Makes a loop of a single edge that has a curve in the parameter plane but none in space. A
  // null curve gives a loop that can't be used, which the tests of failures rely on.
  dglLoop* addLoop(dglCurve* psCurve) {
    dglLoop* loop = dglLoopCreate();
    dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, psCurve));
    dglFaceAddLoop(face, loop);
    return loop;
  }

  // Returns the first group of the first level, or null after a failure. The group lives in the
  // octree, so it may be used only as long as this object exists. With the default mode this group
  // holds the triangles.
  const dotGroup* tessellate(const dglSettings& limits, uint32_t mode = DGL_TESSELLATE_FACETS) {
    const dotLodSet* set = dglFaceGetTessellation(octree, face, limits, mode);
    return set ? set->lods->groups : nullptr;
  }
};

dmdVector at(const dotVertex* vertex) {
  const float* p = vertex->coord->pos;
  return {p[0], p[1], p[2]};
}

struct Measures {
  double area = 0;
  double distance = 0;     // largest distance between a triangle and the surface
  int turnedOver = 0;      // triangles that face away from the normals in their corners
  int eulerNumber = 0;     // corners - sides + triangles
  int openSides = 0;       // sides that only one triangle has
  bool isManifold = true;  // no side has more than two triangles, and these agree
};

// Corners are told apart by their dotCoord and not by their vertex or position. Vertices that
// share a coordinate but differ in their normals are one corner, while two coordinates at the same
// place are a gap in the mesh and show up as open sides.
Measures measure(const dotGroup* group, const Distance& distance) {
  Measures result;
  std::set<const dotCoord*> corners;
  // Keyed by start and end. Neighbours that agree in direction use their common side in opposite
  // directions, so each direction occurs once. A second use means a third triangle or one that is
  // turned the other way.
  std::map<std::pair<const dotCoord*, const dotCoord*>, int> sides;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    const dmdVector a = at(t->corners[0]), b = at(t->corners[1]), c = at(t->corners[2]);
    const dmdVector normal = cross(b - a, c - a);
    result.area += 0.5 * length(normal);
    // Measures at 28 places per triangle, including its corners and places on its sides.
    constexpr int kSteps = 6;
    for (int i = 0; i <= kSteps; i++) {
      for (int j = 0; i + j <= kSteps; j++) {
        const double s = double(i) / kSteps, r = double(j) / kSteps;
        result.distance =
            std::max(result.distance, std::fabs(distance(a + s * (b - a) + r * (c - a))));
      }
    }
    dmdVector up(0, 0, 0);
    for (int i = 0; i < 3; i++) {
      const float* n = t->corners[i]->normal;
      up = up + dmdVector(n[0], n[1], n[2]);
      corners.insert(t->corners[i]->coord);
      sides[{t->corners[i]->coord, t->corners[(i + 1) % 3]->coord}]++;
    }
    // A triangle without area has a zero normal and counts as turned over, too.
    if (dot(up, normal) <= 0) result.turnedOver++;
    result.eulerNumber++;
  }
  int count = 0;
  for (const auto& [side, uses] : sides) {
    const bool isOpen = !sides.count({side.second, side.first});
    if (uses > 1) result.isManifold = false;
    if (isOpen) result.openSides++;
    // A side with two triangles is in the map twice and counted once, by the order of its ends; an
    // open side is there once. Two triangles with a common side have 6 entries, 4 of them open, so
    // 4 + 1 = 5 sides, and the Euler number is 4 - 5 + 2 = 1.
    count += isOpen || side.first < side.second;
  }
  result.eulerNumber += static_cast<int>(corners.size()) - count;
  return result;
}

// The height of a waved sheet over the unit square, as a NURB surface of one piece.
double waveAt(double x, double y) { return 12 * x * (1 - x) * (1 - 2 * x) * y * y * (1 - y); }
// With these knots the surface is a single cubic Bézier piece, and the heights are products of two
// polynomials. Along u, the values 0, 1, -1, 0 give 3x(1 - x)(1 - 2x); along v, the 4/3 in third
// place gives 4y²(1 - y). Their product is waveAt. Control points spaced by thirds make x equal to
// u and y equal to v, so a hole in the parameters has the same place in the projection.
dglSurface* createWave() {
  constexpr double kKnots[8] = {0, 0, 0, 0, 1, 1, 1, 1};
  const double heightsU[4] = {0, 1, -1, 0}, heightsV[4] = {0, 0, 4.0 / 3, 0};
  double points[16][4];
  for (int i = 0; i < 16; i++) {
    const int u = i % 4, v = i / 4;
    const double point[4] = {u / 3.0, v / 3.0, heightsU[u] * heightsV[v], 1};
    std::copy_n(point, 4, points[i]);
  }
  return dglSurfaceCreateNurb(dnrbSurfaceCreate(4, 8, kKnots, 4, 8, kKnots, 4, 4, points, 1, 0));
}

// Adds up the values in the middle of 1000 equal steps, so `f` isn't asked at the two ends. Calls
// are nested for areas, which takes a million evaluations.
double integral(const std::function<double(double)>& f, double low, double high) {
  constexpr int kSteps = 1000;
  double sum = 0;
  for (int i = 0; i < kSteps; i++) sum += f(low + (i + 0.5) * (high - low) / kSteps);
  return sum * (high - low) / kSteps;
}

// The area of a hole that is a circle in the parameter plane, where the surface is `scale` times as
// large as that, depending on v.
double holeArea(const Circle& hole, const std::function<double(double)>& scale) {
  // Cuts the circle into strips of constant v, with v = hole.v + radius * sin(angle). A strip is 2
  // * radius * cos(angle) wide and radius * cos(angle) high per unit of angle, hence the square.
  // With the scale 1 the integral is pi * radius². Integrating over the angle avoids the steep
  // change of the width at the circle's lowest and highest points.
  const auto strip = [&](double angle) {
    const double v = hole.v + hole.radius * std::sin(angle);
    return 2 * std::pow(hole.radius * std::cos(angle), 2) * scale(v);
  };
  return integral(strip, -kPi / 2, kPi / 2);
}

// The ratio of the sheet's area to that of its projection at a place.
double waveSlope(double x, double y) {
  constexpr double kStep = 1e-5;
  // The length of (1, dz/dx, dz/dy), with both slopes taken from central differences.
  return std::hypot(1, (waveAt(x + kStep, y) - waveAt(x - kStep, y)) / (2 * kStep),
                    (waveAt(x, y + kStep) - waveAt(x, y - kStep)) / (2 * kStep));
}
double waveArea(const Circle& hole) {
  return integral(
      [&](double x) {
        // Beside the hole the root would be of a negative number. There `half` becomes 0, and the
        // two integrals meet at hole.v and cover the whole column.
        const double half =
            std::sqrt(std::max(0.0, std::pow(hole.radius, 2) - std::pow(x - hole.u, 2)));
        const auto along = [&](double y) { return waveSlope(x, y); };
        return integral(along, 0, hole.v - half) + integral(along, hole.v + half, 1);
      },
      0, 1);
}

// `holes` and `area` belong to the ranges that the surface has when the case is made. `distance`
// may be signed, since measure takes the absolute value.
struct Case {
  const char* name;
  dglSurface* surface;
  std::vector<Circle> holes;
  Distance distance;
  double area;
  int eulerNumber;  // 1 minus the number of holes; 2 for a whole sphere
};

// Makes new surfaces in each call, because the Face that a case is used with takes its surface
// over and may flip it.
std::vector<Case> makeCases() {
  const double r = 2;
  const auto toAxis = [](const dmdVector& p) { return std::hypot(p.x, p.y); };
  const auto toSphere = [=](const dmdVector& p) { return length(p) - r; };
  // The distance from the circle of radius 3 in the middle of the tube, less the tube's own radius
  // of 1.
  const auto toTorus = [=](const dmdVector& p) { return std::hypot(toAxis(p) - 3, p.z) - 1; };
  const Circle hole = {1, 1, 0.5}, small = {2.5, 0.3, 0.2}, inWave = {0.3, 0.6, 0.2};
  const auto holes = [&](const std::function<double(double)>& scale) {
    return holeArea(hole, scale) + holeArea(small, scale);
  };
  // How much a small piece of the parameter plane grows on the surface: r² cos(v) on the sphere
  // and 3 + cos(v) on the torus, whose tube has the radius 1.
  const auto parallel = [=](double v) { return r * r * std::cos(v); };
  const auto ring = [](double v) { return 3 + std::cos(v); };

  // The second argument of dglCurveCreateLine is the way from start to end, not the end. The upper
  // line thus runs from (0, 2, 0) to (3, 2, 2), and between the lines z = x * y / 3. The slopes y
  // / 3 and x / 3 give the root in skewArea.
  const double low[3] = {0, 0, 0}, high[3] = {0, 2, 0}, level[3] = {3, 0, 0}, rising[3] = {3, 0, 2};
  const auto skewArea = [] {
    return integral(
        [](double x) {
          return integral([x](double y) { return std::sqrt(1 + (x * x + y * y) / 9); }, 0, 2);
        },
        0, 3);
  };
  // Runs from (-1, 0, -1) to (1, 0, 1) and so crosses the axis half-way.
  const double left[3] = {-1, 0, -1}, upwards[3] = {2, 0, 2};

  // Where a surface closes on itself, the Euler number shows whether the seam was joined. A tube
  // has 0 and with one hole -1; left open at the seam it would be a sheet with one hole, which has
  // 0. A whole torus has 0, and a cone that ends in its apex is like a disc and has 1.
  return {
      {"plane with holes",
       withRange(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ), 0, 3, 0, 2),
       {hole, small},
       [](const dmdVector& p) { return p.z; },
       6 - holes([](double) { return 1; }),
       -1},
      {"half a cylinder with holes",
       withRange(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, r, 1), 0, kPi, 0, 2),
       {hole, small},
       [=](const dmdVector& p) { return toAxis(p) - r; },
       r * (2 * kPi - holes([](double) { return 1; })),
       -1},
      {"a cylinder with a seam",
       withRange(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, r, 1), 0, 2 * kPi, 0, 2),
       {hole},
       [=](const dmdVector& p) { return toAxis(p) - r; },
       r * (4 * kPi - holeArea(hole, [](double) { return 1; })),
       -1},
      {"a cone to its apex",
       withRange(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, r, 3, 1, 0), 0, 2 * kPi, 0, 1),
       {},
       [=](const dmdVector& p) { return (toAxis(p) - r * (1 - p.z / 3)) * 3 / std::hypot(3, r); },
       kPi * r * std::hypot(3, r),
       1},
      {"a sphere",
       withRange(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, r), 0, 2 * kPi, -kPi / 2, kPi / 2),
       {},
       toSphere,
       4 * kPi * r * r,
       2},
      {"a part of a sphere with holes",
       withRange(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, r), 0, 3, -0.5, 1.55),
       {hole, small},
       toSphere,
       3 * r * r * (std::sin(1.55) + std::sin(0.5)) - holes(parallel),
       -1},
      {"a torus",
       withRange(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1), 0, 2 * kPi, 0,
                 2 * kPi),
       {},
       toTorus,
       12 * kPi * kPi,
       0},
      {"the outside of a torus with a hole",
       withRange(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1), 0, 3,
                 -0.75 * kPi, 0.75 * kPi),
       {hole},
       toTorus,
       3 * (4.5 * kPi + std::sqrt(2)) - holeArea(hole, ring),
       0},
      {"a waved NURB surface with a hole",
       createWave(),
       {inWave},
       [](const dmdVector& p) { return (p.z - waveAt(p.x, p.y)) / waveSlope(p.x, p.y); },
       waveArea(inWave),
       0},
      {"a skew sheet between two lines",
       dglSurfaceCreateRuled(dglCurveCreateLine(low, level), dglCurveCreateLine(high, rising)),
       {},
       [](const dmdVector& p) { return p.z - p.x * p.y / 3; },
       skewArea(),
       1},
      // The profile passes the axis in the middle: two cones that share their apex.
      {"a double cone by revolution",
       withRange(dglSurfaceCreateRevolve(dglCurveCreateLine(left, upwards), kOrigin, kZ), 0, 3, 0,
                 1),
       {},
       [=](const dmdVector& p) { return (toAxis(p) - std::fabs(p.z)) / std::sqrt(2); },
       3 * std::sqrt(2),
       1},
  };
}

TEST(dglFaceGetTessellation, FillsTrimmedFacesWithinTheChordHeight) {
  for (const double chord : {0.05, 0.004}) {
    const dglSettings limits = makeLimits(chord, 0.7, -1);
    for (const bool forward : {true, false}) {
      for (const Case& c : makeCases()) {
        SCOPED_TRACE(std::string(c.name) + (forward ? "" : ", backward") + ", chord height " +
                     std::to_string(chord));
        // Flipped before anything is built on the surface, so that loops and normals are made for
        // the backward surface. The same shape, area and Euler number are expected.
        if (!forward) dglSurfaceFlipSense(c.surface);
        Face face(c.surface);
        face.addRectangle();
        for (const Circle& hole : c.holes) face.addCircle(hole);
        const dotGroup* group = face.tessellate(limits);
        ASSERT_NE(group, nullptr);
        const Measures found = measure(group, c.distance);
        EXPECT_LT(found.distance, 1.05 * chord);
        // The tolerance is relative and shrinks with the chord height: 5 % of the area for 0.05,
        // and 0.4 % for 0.004.
        EXPECT_NEAR(found.area, c.area, chord * c.area);
        EXPECT_EQ(found.turnedOver, 0);
        EXPECT_TRUE(found.isManifold);
        EXPECT_EQ(found.eulerNumber, c.eulerNumber);
      }
    }
  }
}

// A sheet between two lines, of which the upper one is turned against the lower one so far that the
// sheet is narrow in the middle. Between them it follows the chord of the turn.
struct TurnedSheet {
  // The upper line is turned by 2.6 radians, about 149 degrees.
  static constexpr double kHeight = 4, kTurn = 2.6;

  // The vector from the middle of the sheet to its right side at the share v of the height. It is
  // a straight blend of both ends, so its length falls from 1 to cos(1.3) = 0.27 at v = 0.5 and
  // grows to 1 again.
  static dmdVector halfWidth(double v) {
    return {1 - v + v * std::cos(kTurn), v * std::sin(kTurn), 0};
  }
  static dglSurface* create() {
    double corners[4][3];
    for (int i = 0; i < 4; i++) {
      // The division i / 2 is one of whole numbers on purpose: the corners are left and right
      // below (v = 0), then left and right above (v = 1).
      const double side = i % 2 ? 1 : -1, v = i / 2;
      (side * halfWidth(v) + dmdVector(0, 0, v * kHeight)).store(corners[i]);
    }
    return dglSurfaceCreateNurb(dnrbSurfaceCreateBilinear(corners[0]));
  }
  static double distance(const dmdVector& p) {
    const dmdVector along = halfWidth(p.z / kHeight), change = halfWidth(1) - halfWidth(0);
    // Zero exactly where p lies on the line through the sheet at its height. Divided by the length
    // of its gradient, it becomes a distance to first order, good for points near the sheet. The
    // third part of the gradient comes from the turning of `along` with z.
    const double beside = p.x * along.y - p.y * along.x;
    return beside / std::hypot(along.y, along.x, (p.x * change.y - p.y * change.x) / kHeight);
  }
  static double area() {
    const dmdVector change = halfWidth(1) - halfWidth(0);
    return integral(
        [=](double v) {
          const auto strip = [=](double x) {
            // The two factors are the derivatives of the point x * halfWidth(v) + (0, 0, v *
            // kHeight) by x and by v.
            return length(cross(halfWidth(v), x * change + dmdVector(0, 0, kHeight)));
          };
          return integral(strip, -1, 1);
        },
        0, 1);
  }
};

// The straight sides have no corners between their ends, but the sheet needs vertices near them.
// Triangles that reach from side to side would be near the sheet, but face in wrong directions.
TEST(dglFaceGetTessellation, FollowsATurnedSheet) {
  for (const double chord : {0.05, 0.004}) {
    SCOPED_TRACE(chord);
    const dglSettings limits = makeLimits(chord, 0.7, -1);
    Face face(TurnedSheet::create());
    face.addRectangle();
    const dotGroup* group = face.tessellate(limits);
    ASSERT_NE(group, nullptr);
    const Measures found = measure(group, TurnedSheet::distance);
    // More generous than for the plain shapes: twice the chord height, and an area within 15 % or
    // 1.2 %.
    EXPECT_LT(found.distance, 2 * chord);
    EXPECT_NEAR(found.area, TurnedSheet::area(), 3 * chord * TurnedSheet::area());
    EXPECT_EQ(found.eulerNumber, 1);
  }
}

// This surface has straight lines in both directions, so only rounding errors decide in which one a
// square seems to bend more. Squares that are cut in one direction only become strips, and the face
// looks wrinkled.
TEST(dglFaceGetTessellation, CutsATwistedSheetBothWays) {
  const dglSettings limits = makeLimits(0.003, 0.7, -1);
  constexpr double kKnots[4] = {0, 0, 1, 1};
  // z = x * y / 3, turned a little so that the points need rounding
  const double s = std::sin(0.3), c = std::cos(0.3);
  // The corners (0, 0, 0), (3, 0, 0), (0, 2, 0) and (3, 2, 2), turned by 0.3 about the y axis. For
  // example, (3, 2, 2) becomes (3c - 2s, 2, 3s + 2c).
  const double points[4][4] = {
      {0, 0, 0, 1}, {3 * c, 0, 3 * s, 1}, {0, 2, 0, 1}, {3 * c - 2 * s, 2, 3 * s + 2 * c, 1}};
  Face face(
      dglSurfaceCreateNurb(dnrbSurfaceCreate(2, 4, kKnots, 2, 4, kKnots, 2, 2, points, 1, 0)));
  face.addRectangle();
  const dotGroup* group = face.tessellate(limits);
  ASSERT_NE(group, nullptr);
  double bent = 0, area = 0;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    const dmdVector a = at(t->corners[0]),
                    normal = cross(at(t->corners[1]) - a, at(t->corners[2]) - a);
    dmdVector up(0, 0, 0);
    for (const dotVertex* corner : t->corners) {
      up = up + dmdVector(corner->normal[0], corner->normal[1], corner->normal[2]);
    }
    // `normal` is as long as twice the triangle's area, so each sine is weighted by the area. The
    // factor 2 is in `area` as well and cancels in the ratio, which is the mean sine over the
    // sheet.
    bent += length(cross(normal, up)) / length(up);  // sine of the angle between them
    area += length(normal);
  }
  EXPECT_LT(bent / area, 0.03);  // strips make it 0.05
}

// Sweeps along a way with a corner make such surfaces: the seam has two points at one parameter.
TEST(dglFaceGetTessellation, ClosesTheSeamOfATubeThatJumps) {
  constexpr double kJump = 1e-9;
  // With order 2 the surface is linear between knots. Along v it passes from the row at x = 0 to
  // the one at x = 3 within a parameter step of 1e-9, which is the jump.
  constexpr double kAround[6] = {0, 0, 1, 2, 3, 3}, kAlong[6] = {0, 0, 1, 1 + kJump, 2, 2};
  // The last point repeats the first and closes the tube around a triangle.
  const double ring[4][2] = {{0, 0}, {1, 0}, {0, 1}, {0, 0}};
  const double rows[4][2] = {{0, 0}, {0, 1}, {3, 1}, {3, 2}};  // x, z
  double points[16][4], seam[4][3];
  for (int i = 0; i < 16; i++) {
    const double *corner = ring[i % 4], *row = rows[i / 4];
    const double point[4] = {corner[0] + row[0], corner[1], row[1], 1};
    std::copy_n(point, 4, points[i]);
    // The first point of each row lies on the seam, so these four make up its curve in space.
    if (i % 4 == 0) std::copy_n(point, 3, seam[i / 4]);
  }
  Face face(
      dglSurfaceCreateNurb(dnrbSurfaceCreate(2, 6, kAround, 2, 6, kAlong, 4, 4, points, 1, 0)));
  dglMSCurve* curve = dglMSCurveCreate(dglCurveCreatePolyline(4, seam));
  const double corners[5][3] = {{0, 0, 0}, {0, 2, 0}, {3, 2, 0}, {3, 0, 0}, {0, 0, 0}};
  dglLoop* loop = dglLoopCreate();
  for (int i = 0; i < 4; i++) {
    const bool isSeam = i % 2 == 0;
    // Edges 0 and 2 are the two sides of the seam, at u = 0 and u = 3. They share one curve in
    // space and run along it in opposite directions, so the mesh can have the same corners on
    // both. The edges at the ends of the tube have no curve in space.
    dglLoopAddEdge(loop, dglEdgeCreate(isSeam ? curve : nullptr, i < 2,
                                       dglCurveCreatePolyline(2, &corners[i])));
  }
  dglFaceAddLoop(face.face, loop);
  const dotGroup* group = face.tessellate(makeLimits(0.01, 0.7, -1));
  ASSERT_NE(group, nullptr);
  // Sides at both ends of the tube.
  EXPECT_EQ(measure(group, [](const dmdVector&) { return 0; }).openSides, 6);
}

// In the parameter plane the edges of a ring are straight. In space a long triangle beside the
// inner one would cut across the hollow.
TEST(dglFaceGetTessellation, StaysOutsideOfHollowEdges) {
  constexpr double kInner = 1, kTurn = 3;
  for (const double outer : {1.05, 1.2, 1.5, 2.0}) {
    for (const double chord : {0.02, 0.002}) {
      for (const double hole : {0.02, 0.2, 0.45}) {
        SCOPED_TRACE(std::to_string(outer) + " " + std::to_string(chord) + " " +
                     std::to_string(hole));
        const dglSettings limits = makeLimits(chord, 0.7, -1);
        Face face(dglSurfaceCreateNurb(
            dnrbSurfaceCreateCone(kOrigin, kX, kY, kZ, kInner, outer, 1e-3, 0, kTurn)));
        face.addRectangle();
        face.addCircle({0.5, 0.5, hole});
        const dotGroup* group = face.tessellate(limits);
        ASSERT_NE(group, nullptr);
        // Looks only at the distance from the axis: 0 within the ring, else how far a place
        // reaches into the hollow or beyond the outer edge. A side between two points of the inner
        // edge that are 0.4 radians apart reaches 1 - cos(0.2) = 0.02 into it.
        const Measures found = measure(group, [=](const dmdVector& p) {
          return std::max({0.0, kInner - std::hypot(p.x, p.y), std::hypot(p.x, p.y) - outer});
        });
        EXPECT_LT(found.distance, 1.5 * chord);
      }
    }
  }
}

// Each corner must lie on one of the circles, which rules out corners inside the face and those
// made where polylines cross. Compares x and y with u and v, so it suits only the plane that these
// tests use. The tolerance leaves room for positions stored as floats.
void expectCornersOn(const std::vector<Circle>& circles, const dotGroup* group) {
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    for (const dotVertex* corner : t->corners) {
      const dmdVector p = at(corner);
      double beside = 1;
      for (const Circle& c : circles) {
        beside = std::min(beside, std::fabs(std::hypot(p.x - c.u, p.y - c.v) - c.radius));
      }
      EXPECT_LT(beside, 1e-6) << p.x << " " << p.y;
    }
  }
}

// A sickle thinner than its edges bend between two corners. A place where their polylines cross
// would be a corner that no neighbour has.
TEST(dglFaceGetTessellation, KeepsTheCornersOfThinFaces) {
  constexpr double kHalf = 0.6;  // half the angle of the lower arc
  for (const double thickness : {0.004, 0.01}) {
    SCOPED_TRACE(thickness);
    const dglSettings limits = makeLimits(0.02, 1.3, -1);
    // The lower arc belongs to the unit circle. Its ends are `across` beside the y axis and `low`
    // below its top. The upper arc has the same ends, but its top is higher by the thickness.
    const double across = std::sin(kHalf), low = 1 - std::cos(kHalf), high = low + thickness;
    // The radius of an arc from half its width and its height. For the thickness 0.01 they are
    // 0.565 and 0.185, which gives the radius 0.956 and a centre at y = 0.054.
    const double radius = (across * across + high * high) / (2 * high);
    const double half = std::asin(across / radius), middle = 1 + thickness - radius;
    const auto addArc = [&](dglLoop* loop, double centre, double size, double from, double to) {
      const double origin[3] = {0, centre, 0};
      dglCurve* arc = dglCurveCreateCircle(origin, kX, kY, kZ, size);
      // Angles are counted from the y axis, positive to the left. The range must rise, so the
      // direction of travel goes into the sense of the edge instead.
      const double range[2] = {kPi / 2 + std::min(from, to), kPi / 2 + std::max(from, to)};
      dglCurveCalculateInfo(arc, range);
      dglLoopAddEdge(loop, dglEdgeCreate(dglMSCurveCreate(arc), from < to, nullptr));
    };
    Face face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
    dglLoop* loop = dglLoopCreate();
    addArc(loop, 0, 1, -kHalf, kHalf);
    // The way back along the upper arc is split at -0.2, away from its top, so the loop has a
    // third corner there that must survive.
    addArc(loop, middle, radius, half, -0.2);
    addArc(loop, middle, radius, -0.2, -half);
    dglFaceAddLoop(face.face, loop);
    // These edges have curves in space only, while tessellation works with curves in the parameter
    // plane, so the check has to come first.
    ASSERT_EQ(dglFaceCheck(face.face, limits), 0);
    const dotGroup* group = face.tessellate(limits);
    ASSERT_NE(group, nullptr);
    expectCornersOn({{0, 0, 1}, {0, middle, radius}}, group);
    const Measures found = measure(group, [](const dmdVector&) { return 0; });
    EXPECT_EQ(found.eulerNumber, 1);
    EXPECT_TRUE(found.isManifold);
  }
}

// Holes so close to the border and to each other that the polylines cross.
TEST(dglFaceGetTessellation, KeepsTheCornersOfHolesBesideTheBorder) {
  constexpr double kGap = 0.002;
  // The first hole reaches to x = 0.998, just inside the border at 1. Its left end is at 0.198 and
  // the right end of the second hole at 0.196. Both gaps are 0.002, a tenth of the chord height.
  const std::vector<Circle> circles = {{0, 0, 1}, {0.6 - kGap, 0, 0.4}, {-0.3 - 2 * kGap, 0, 0.5}};
  for (const int count : {2, 3}) {
    SCOPED_TRACE(count);
    const dglSettings limits = makeLimits(0.02, 1.3, -1);
    Face face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
    for (int i = 0; i < count; i++) {
      const double centre[3] = {circles[i].u, circles[i].v, 0};
      dglCurve* circle = dglCurveCreateCircle(centre, kX, kY, kZ, circles[i].radius);
      // Different starts, so that corners aren't side by side.
      const double range[2] = {0.2 * i, 0.2 * i + 2 * kPi};
      dglCurveCalculateInfo(circle, range);
      dglLoop* loop = dglLoopCreate();
      dglLoopAddEdge(loop, dglEdgeCreate(dglMSCurveCreate(circle), i == 0, nullptr));
      dglFaceAddLoop(face.face, loop);
    }
    ASSERT_EQ(dglFaceCheck(face.face, limits), 0);
    const dotGroup* group = face.tessellate(limits);
    ASSERT_NE(group, nullptr);
    expectCornersOn(circles, group);
    const Measures found = measure(group, [](const dmdVector&) { return 0; });
    // One circle is the border and the others are holes: 1 - (count - 1).
    EXPECT_EQ(found.eulerNumber, 2 - count);
    EXPECT_TRUE(found.isManifold);
  }
}

// Returns the area of a surface without some holes, as a sum of small squares. Holes are given
// relative to the ranges.
double areaOver(const dglSurface* surface, const std::vector<Circle>& holes) {
  constexpr int kSteps = 80;
  const double *u = surface->rangeU, *v = surface->rangeV;
  const auto corner = [&](int i, int j) {
    return at(surface, u[0] + i * (u[1] - u[0]) / kSteps, v[0] + j * (v[1] - v[0]) / kSteps);
  };
  double area = 0;
  for (int i = 0; i < kSteps; i++) {
    for (int j = 0; j < kSteps; j++) {
      const auto isInHole = [=](const Circle& hole) {
        // A square counts as a whole or not at all, by its centre. The rough edge of the holes
        // that results is covered by the tolerance of the test below.
        return std::hypot((i + 0.5) / kSteps - hole.u, (j + 0.5) / kSteps - hole.v) < hole.radius;
      };
      if (std::any_of(holes.begin(), holes.end(), isInHole)) continue;
      const dmdVector rising = corner(i + 1, j + 1) - corner(i, j);
      // Half the cross product of the diagonals is the area of a flat four-sided figure.
      area += 0.5 * length(cross(rising, corner(i, j + 1) - corner(i + 1, j)));
    }
  }
  return area;
}

TEST(dglFaceGetTessellation, FillsRandomFaces) {
  for (int seed = 0; seed < 180; seed++) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    // The seed alone decides the surface, holes and limits, so a case that fails can be repeated
    // by its number. The 180 seeds use each of nine surface types 20 times.
    Random random(seed);
    dglSurface* surface = randomSurface(random, kSurfaceTypes[seed % 9]).release();
    std::vector<Circle> holes;
    for (int count = random.whole(0, 4); count > 0; count--) {
      // Keeps a hole at least 0.02 from the borders: with r = 0.1 its centre lies between 0.12 and
      // 0.88. A hole that comes too close to an earlier one is dropped, so there may be fewer than
      // drawn.
      const double r = random.number(0.02, 0.15), most = 0.98 - r;
      const Circle hole = {random.number(1 - most, most), random.number(1 - most, most), r};
      const auto meets = [&](const Circle& other) {
        return std::hypot(hole.u - other.u, hole.v - other.v) < hole.radius + other.radius + 0.01;
      };
      if (std::none_of(holes.begin(), holes.end(), meets)) holes.push_back(hole);
    }
    // The chord height is set between 1e-4 and 1e-2 of this size, so surfaces of different scale
    // are treated alike. The area is measured before tessellation, which may change the surface's
    // ranges.
    const double area = areaOver(surface, holes), size = std::sqrt(area);
    const dglSettings limits =
        makeLimits(size * std::pow(10, random.number(-4, -2)), random.number(0.2, 1.3), -1);

    Face face(surface);
    const double *u = surface->rangeU, *v = surface->rangeV;
    // Serve as the axes of the ellipses. A circle in shares of the ranges is stretched in the
    // parameters when the two ranges differ in length.
    const double alongU[3] = {u[1] - u[0], 0, 0}, alongV[3] = {0, v[1] - v[0], 0};
    face.addRectangle();
    for (const Circle& hole : holes) {
      const double centre[3] = {u[0] + hole.u * alongU[0], v[0] + hole.v * alongV[1], 0};
      face.addLoop(
          dglCurveCreateEllipse(centre, alongU, alongV, nullptr, hole.radius, hole.radius));
    }
    const dotGroup* group = face.tessellate(limits);
    ASSERT_NE(group, nullptr);
    const Measures found = measure(group, [](const dmdVector&) { return 0; });
    EXPECT_NEAR(found.area, area, 0.03 * area);
    EXPECT_TRUE(found.isManifold);
  }
}

// Outer loops of a forward surface run clockwise in its parameters, holes the other way; those of a
// backward surface the reverse.
TEST(dglFaceGetTessellation, FindsTypesAndDirectionsOfLoops) {
  const dglSettings limits = makeLimits(0.01, 0.7, -1);
  const struct {
    const char* name;
    uint8_t type;  // given type of the hole
    uint32_t mode;
    uint8_t expected;
  } cases[] = {
      {"unknown", DGL_LOOP_UNKNOWN, 0, DGL_LOOP_INNER},
      {"right", DGL_LOOP_INNER, 0, DGL_LOOP_INNER},
      {"wrong, but not asked for", DGL_LOOP_OUTER, 0, DGL_LOOP_OUTER},
      {"wrong", DGL_LOOP_OUTER, DGL_TESSELLATE_LOOP_TYPES, DGL_LOOP_INNER},
  };
  for (const auto& c : cases) {
    // Bit 0 chooses a forward surface, bit 1 reverses the outer loop and bit 2 the hole. Variant
    // 5, for example, is a forward surface with a reversed hole. The result must be the same
    // whatever the loops looked like before.
    for (int variant = 0; variant < 8; variant++) {
      const bool forward = variant & 1;
      SCOPED_TRACE(std::string(c.name) + ", variant " + std::to_string(variant));
      Face face(withRange(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ), 0, 3, 0, 2));
      if (!forward) dglSurfaceFlipSense(face.face->surface);
      dglLoop* const loops[2] = {face.addCircle({1.5, 1, 0.9}), face.addCircle({1.5, 1, 0.4})};
      loops[1]->type = c.type;
      for (int i = 0; i < 2; i++) {
        if (variant & (2 << i)) dglLoopReverse(loops[i]);
      }
      ASSERT_NE(face.tessellate(limits, DGL_TESSELLATE_FACETS | c.mode), nullptr);
      EXPECT_EQ(loops[0]->type, DGL_LOOP_OUTER);
      EXPECT_EQ(loops[1]->type, c.expected);
      for (const dglLoop* loop : loops) {
        // The circles are made counter-clockwise, so the sense of the curve tells the direction of
        // the loop.
        const bool clockwise = !dglCurveIsForward(loop->edges->primaryPSCurve);
        // Goes by the type that the loop has in the end. In the case that keeps a wrong type, the
        // hole runs like an outer loop.
        EXPECT_EQ(clockwise == forward, loop->type == DGL_LOOP_OUTER);
      }
    }
  }
}

TEST(dglFaceGetTessellation, MakesOutlines) {
  const dglSettings limits = makeLimits(0.01, 0.7, -1);
  // 2 asks for outlines alone, 3 for outlines and triangles.
  for (const uint32_t mode : {2u, 3u}) {
    Face face(withRange(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 1), 0, 3, 0, 2));
    face.addRectangle();
    face.addCircle({1, 1, 0.5});
    ASSERT_NE(face.tessellate(limits, mode), nullptr);
    size_t lines = 0, triangles = 0;
    // Outlines and triangles use different kinds of vertices and so are in different groups; all
    // groups are searched for both.
    for (const dotGroup* group = face.face->tessellation->lods->groups; group;
         group = group->next) {
      triangles += group->triangleCount;
      std::map<const dotCoord*, int> ends;
      for (const dotLine* line = group->lines; line; line = line->next, lines++) {
        for (const dotVertex* end : line->ends) {
          EXPECT_NEAR(std::hypot(at(end).x, at(end).y), 2, 1e-5);
          ends[end->coord]++;
        }
      }
      // In a closed polyline each point ends one line and starts another.
      for (const auto& [end, count] : ends) EXPECT_EQ(count, 2);  // closed
    }
    EXPECT_GT(lines, 12u);
    EXPECT_EQ(triangles > 0, mode == 3);
  }
}

double longestSide(const dotGroup* group) {
  double longest = 0;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    for (int i = 0; i < 3; i++) {
      longest = std::max(longest, length(at(t->corners[i]) - at(t->corners[(i + 1) % 3])));
    }
  }
  return longest;
}

TEST(dglFaceGetTessellation, KeepsSidesBelowTheGreatestLength) {
  // In the strip each long side needs 25000 pieces, which tests the limit with very many corners
  // on the border.
  const struct {
    const char* name;
    dglSurface* surface;
    double limit;
  } cases[] = {
      {"half a cylinder",
       withRange(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 1), 0, 3, 0, 2), 0.4},
      {"a strip of many pieces",
       withRange(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ), 0, 25000, 0, 1), 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const dglSettings limits = makeLimits(0.05, 1.309, c.limit);
    Face face(c.surface);
    face.addRectangle();
    face.addCircle({1, 0.5, 0.25});
    const dotGroup* group = face.tessellate(limits);
    ASSERT_NE(group, nullptr);
    EXPECT_LE(longestSide(group), c.limit * 1.0001);
  }
}

// In polygons, triangles may have their three corners in a line.
TEST(dglFaceGetTessellation, KeepsSidesBelowTheGreatestLengthInPolygons) {
  // The areas in the table follow from the corners: 12 * 3 + 3 * 9 = 63 for the angle, and two
  // halves of (20 + 10) / 2 * 8.66 for the hexagon, together 259.8.
  constexpr double kProfile[7][3] = {{0, 0, 0},  {12, 0, 0}, {12, 3, 0}, {3, 3, 0},
                                     {3, 12, 0}, {0, 12, 0}, {0, 0, 0}};
  constexpr double kHexagon[7][3] = {{10, 0, 0},     {5, 8.66, 0},  {-5, 8.66, 0}, {-10, 0, 0},
                                     {-5, -8.66, 0}, {5, -8.66, 0}, {10, 0, 0}};
  const struct {
    const char* name;
    const double (*corners)[3];
    double limit, area;
  } cases[] = {{"an angle", kProfile, 1.25, 63}, {"a hexagon", kHexagon, 0.9, 259.8}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const dglSettings limits = makeLimits(0.03, 1.309, c.limit);
    Face face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
    face.addLoop(dglCurveCreatePolyline(7, c.corners));
    const dotGroup* group = face.tessellate(limits);
    ASSERT_NE(group, nullptr);
    EXPECT_LE(longestSide(group), c.limit * 1.0001);
    const Measures measures = measure(group, [](const dmdVector& p) { return p.z; });
    // The face is flat with straight sides, so cutting it into triangles loses no area and only
    // rounding is allowed for.
    EXPECT_NEAR(measures.area, c.area, 1e-4);
    EXPECT_EQ(measures.eulerNumber, 1);
  }
}

// The ranges of a surface follow the loops of its face.
TEST(dglFaceGetTessellation, GivesEachFaceASurfaceOfItsOwn) {
  const dglSettings limits = makeLimits(0.01, 0.7, -1);
  dglSurface* shared = dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 1);
  Face left(shared), right(shared);
  left.addCircle({1, 0, 0.5});
  right.addCircle({4, 3, 0.25});
  ASSERT_NE(left.tessellate(limits), nullptr);
  ASSERT_NE(right.tessellate(limits), nullptr);
  // The circle about u = 1 with radius 0.5 ends at u = 1.5. With one surface for both faces, the
  // second tessellation would have moved this limit to the other circle, which ends at 4.25.
  EXPECT_NEAR(left.face->surface->rangeU[1], 1.5, 1e-6);
  EXPECT_NEAR(right.face->surface->rangeV[0], 2.75, 1e-6);
}

TEST(dglFaceGetTessellation, LeavesNothingOfAFaceThatFails) {
  const dglSettings limits = makeLimits(0.01, 0.7, -1);
  const double nowhere[3] = {NAN, 0, 0};
  // `spoil` gets a face with a good plane and no loop, and brings it into the state that must fail
  // with `error`.
  const struct {
    const char* name;
    std::function<void(Face*)> spoil;
    int32_t error;
  } cases[] = {
      {"no loop", [](Face*) {}, 9034},
      {"a plane without a frame",
       [](Face* face) {
         dglFaceSetSurface(face->face, dglSurfaceCreatePlane(nullptr, nullptr, nullptr, nullptr));
         face->addCircle({0, 0, 1});
       },
       9033},
      {"an edge without a curve in the parameter plane", [](Face* face) { face->addLoop(nullptr); },
       9004},
      {"a loop that is there and back",
       [](Face* face) {
         const double points[4][3] = {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {1, 0, 0}};
         face->addLoop(dglCurveCreatePSList(4, points));
       },
       9006},
      {"a loop that isn't finite",
       [&](Face* face) { face->addLoop(dglCurveCreateCircle(nowhere, kX, kY, kZ, 1)); }, 9004},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Face face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
    c.spoil(&face);
    EXPECT_EQ(face.tessellate(limits), nullptr);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
    EXPECT_EQ(face.face->tessellation, nullptr);
    // The set was added to the octree before the work began, so this shows that it was taken out
    // again. No vertices may stay behind either.
    EXPECT_EQ(face.octree->lodSets, nullptr);
    EXPECT_EQ(face.octree->vertexCount, 0u);
  }
}

// A loop that can't be used is moved behind the others.
TEST(dglFaceGetTessellation, DoesWithoutABrokenLoop) {
  const dglSettings limits = makeLimits(0.01, 0.7, -1);
  Face face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
  dglLoop* broken = face.addLoop(nullptr);
  dglLoop* good = face.addCircle({0, 0, 1});
  ASSERT_NE(face.tessellate(limits), nullptr);
  EXPECT_EQ(face.face->loops, good);
  EXPECT_EQ(good->next, broken);
  // The broken loop gives no polygon whose side could be found, so its type stays open.
  EXPECT_EQ(broken->type, DGL_LOOP_UNKNOWN);
}

}  // namespace
