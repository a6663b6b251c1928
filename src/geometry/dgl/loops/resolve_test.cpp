// Single faces: their loops in the parameter plane, and edges cut in two.
#include <gmock/gmock.h>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/edge_split.h"
#include "geometry/dgl/loops/loop_info.h"
#include "geometry/dgl/loops/loop_seam.h"
#include "geometry/dgl/test_solid.h"

namespace {

// The circle is created with radius 1 times its axes, so the lengths of `from` and `towards` set
// the real radius. `arc(o, 2 * x, 2 * y, kPi)` is half a circle of radius 2 that starts at 2x,
// passes 2y and ends at -2x. The centre needn't be the origin, but `from` and `towards` are
// counted from the centre.
dglCurve* arc(const dmdVector& centre, const dmdVector& from, const dmdVector& towards,
              double angle) {
  double c[3], x[3], y[3];
  centre.store(c);
  from.store(x);
  towards.store(y);
  return trimmed(dglCurveCreateCircle(c, x, y, nullptr, 1), 0, angle);
}

// The edges of one loop, in order; those with `against` run the other way.
struct Side {
  dglCurve* curve;
  bool against = false;
};

// One region with its known area. The curves and the surface belong to the table: the test builds
// faces from copies and releases these originals once all variants of the outline are done.
struct Outline {
  const char* name;
  dglSurface* surface;
  std::vector<Side> sides;
  double area;
  int seam = -1;  // index of the side whose curve a side without a curve shares
};

// Sums the chords between tessellated points, so the result is a little short of the true length.
// It is 0 when there are fewer than two points.
double lengthOf(const dglMSCurve* msCurve, const dglSettings& limits) {
  double(*points)[3] = nullptr;
  const int32_t count = dglMSCurveTessellate(msCurve, limits, &points);
  const dpgOwned<void> owned(points);
  double sum = 0;
  for (int32_t i = 1; i < count; i++) sum += length(dmdVector(points[i]) - points[i - 1]);
  return sum;
}

// Loops that run clockwise when seen from outside, where the normal is (derivative by u) x
// (derivative by v).
std::vector<Outline> outlines() {
  // The areas follow from simple formulas. The cone has radius 1 and height 1, so its slant is
  // sqrt(2) and its whole side pi * sqrt(2); a quarter of that is 1.11, or `kPi * half / 2`. The
  // torus has area 4 * pi * pi * 3 * 1; its quarter spans pi in u and in v on the outer to upper
  // to inner side, where the cosine cancels out, which leaves 3 * pi * pi.
  const dmdVector x = kX, y = kY, z = kZ, o = kOrigin;
  const double half = std::sqrt(0.5);
  return {
      {"rectangle",
       dglSurfaceCreatePlane(kOrigin, kX, kY, kZ),
       {{line(o, 2 * y)}, {line(2 * y, x + 2 * y)}, {line(x, x + 2 * y), true}, {line(o, x), true}},
       2},
      {"half cylinder",
       dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1),
       {{line(x, x + 2 * z)},
        {arc(2 * z, x, y, kPi)},
        {line(o - x, 2 * z - x), true},
        {arc(o, x, y, kPi), true}},
       2 * kPi},
      {"half cylinder across the seam",
       dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1),
       {{line(o - y, 2 * z - y)},
        {arc(2 * z, -1 * y, x, kPi)},
        {line(y, y + 2 * z), true},
        {arc(o, -1 * y, x, kPi), true}},
       2 * kPi},
      {"cylinder with a seam",
       dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1),
       {{line(y, y + 2 * z)},
        {arc(2 * z, y, -1 * x, 2 * kPi)},
        {nullptr, true},
        {arc(o, y, -1 * x, 2 * kPi), true}},
       4 * kPi,
       0},
      {"part of a cone with its apex",
       dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 1, 1, 0),
       {{line(x, z)}, {line(y, z), true}, {arc(o, x, y, kPi / 2), true}},
       kPi * half / 2},
      {"eighth of a sphere",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, x, z, kPi / 2)}, {arc(o, y, z, kPi / 2), true}, {arc(o, x, y, kPi / 2), true}},
       kPi / 2},
      {"the other seven eighths",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, x, y, kPi / 2)}, {arc(o, y, z, kPi / 2)}, {arc(o, x, z, kPi / 2), true}},
       7 * kPi / 2},
      {"eighth with a point at its pole",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, x, z, kPi / 2)},
        {dglCurveCreateDegenerate(kZ)},
        {arc(o, y, z, kPi / 2), true},
        {arc(o, x, y, kPi / 2), true}},
       kPi / 2},
      {"slice of a sphere",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, o - z, x, kPi)}, {arc(o, o - z, y, kPi), true}},
       kPi},
      {"the rest of the sphere",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, o - z, y, kPi)}, {arc(o, o - z, x, kPi), true}},
       3 * kPi},
      {"quarter of a sphere with an edge over its pole",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, -1 * y, z, kPi)}, {arc(o, x, y, kPi / 2), true}, {arc(o, x, -1 * y, kPi / 2)}},
       kPi},
      {"sphere with a seam",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, o - z, y, kPi)}, {nullptr, true}},
       4 * kPi,
       0},
      {"half a sphere with a seam to its pole",
       dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1),
       {{arc(o, x, z, kPi / 2)},
        {nullptr, true},
        {arc(o, x, -1 * y, kPi)},
        {arc(o, x, y, kPi), true}},
       2 * kPi,
       0},
      {"quarter of a torus",
       dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1),
       {{arc(3 * x, x, z, kPi)},
        {arc(o, 2 * x, 2 * y, kPi)},
        {arc(-3 * x, -1 * x, z, kPi), true},
        {arc(o, 4 * x, 4 * y, kPi), true}},
       3 * kPi * kPi},
      {"the rest of the torus",
       dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1),
       {{arc(o, 4 * x, 4 * y, kPi)},
        {arc(-3 * x, -1 * x, z, kPi)},
        {arc(o, 2 * x, 2 * y, kPi), true},
        {arc(3 * x, x, z, kPi), true}},
       9 * kPi * kPi},
  };
}

}  // namespace

TEST(dglFaceResolveLoops, AnyStartAndSenseGiveTheSameRegion) {
  const dglSettings limits = makeLimits(0.02, 0.3, -1);
  // Two separate tables are needed because each pass releases its outline's curves and surface at
  // the end. Passes alternate: 0 takes the first analytic outline, 1 the first of the second
  // table, which is used for NURB forms.
  const std::vector<Outline> analytic = outlines(), nurbs = outlines();
  for (size_t i = 0; i < 2 * analytic.size(); i++) {
    const bool asNurbs = i % 2;
    const Outline& outline = (asNurbs ? nurbs : analytic)[i / 2];
    const size_t count = outline.sides.size();
    for (size_t first = 0; first < count; first++) {
      // Only the senses of two edges distinguish the region from the rest of the surface.
      const size_t choices = count > 2 ? size_t{1} << count : 1;
      // `wrong` is a set of bits, one for each side whose sense is given the wrong way round. Four
      // sides give 16 sets; 5, binary 101, turns sides 0 and 2. Two sides give only the set 0.
      for (size_t wrong = 0; wrong < choices; wrong++) {
        SCOPED_TRACE(std::string(outline.name) + (asNurbs ? ", NURB, first " : ", first ") +
                     std::to_string(first) + ", wrong " + std::to_string(wrong));
        TestSolid solid(limits);
        solid.asNurbs = asNurbs;
        Way way, given;
        for (const Side& side : outline.sides) {
          // A side without a curve takes the edge of an earlier side, so both uses share one edge
          // in space. The side named by `seam` must therefore come first in the list. The curve is
          // copied since the next variant needs it again.
          way.push_back(side.curve ? solid.edge(dglCurveCopy(side.curve, nullptr))
                                   : way[outline.seam]);
          // Set on the copy in `way`, so the two uses of a shared edge can have opposite senses.
          way.back().along = !side.against;
        }
        for (size_t i = 0; i < count; i++) {
          const size_t k = (first + i) % count;
          // The bit goes with the side k and not with the position i, so the same edges are turned
          // whichever edge the loop starts with.
          given.push_back(wrong >> k & 1 ? -way[k] : way[k]);
        }
        dglFace* face = solid.face(dglSurfaceCopy(outline.surface, nullptr), true, {given});
        ASSERT_EQ(dglFaceCheck(face, limits), 0);
        // An outline that already contains its seam has to stay a single loop; a further cut would
        // show up here as a second one.
        if (outline.seam >= 0) { EXPECT_EQ(face->loops->next, nullptr) << "another seam"; }
        ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS),
                  nullptr);
        // Two percent leaves room for flat facets on a curved surface, yet tells an eighth of a
        // sphere, 1.57, from the other seven eighths, 11.0.
        EXPECT_NEAR(areaOf(trianglesOf(face)), outline.area, 0.02 * outline.area);
      }
    }
    for (const Side& side : outline.sides) {
      if (side.curve) dglCurveRelease(side.curve);
    }
    dglSurfaceRelease(outline.surface);
  }
}

namespace {

struct Ends {
  dmdVector start, end;
};

// Also serves curves in the parameter plane, where x and y of the result are u and v.
Ends endsOf(const dglCurve* curve) {
  return {at(curve, curve->range[0]), at(curve, curve->range[1])};
}

// Keeps the order of the loops and of the edges in them, on which tests rely when they pick an
// edge by index. The result is a snapshot: it has to be fetched again after a split or a new
// resolve.
std::vector<dglEdge*> edgesOf(const dglFace* face) {
  std::vector<dglEdge*> edges;
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (dglEdge* edge = loop->edges; edge; edge = edge->next) edges.push_back(edge);
  }
  return edges;
}

// Each edge runs in the parameter plane as it does in space, and starts where the last one ended.
void expectChain(const dglFace* face) {
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    // Begin with the final edge as predecessor, so the first edge is checked against it and the
    // loop is proved closed. Each loop must have at least one edge.
    const dglEdge* last = loop->edges;
    while (last->next) last = last->next;
    for (const dglEdge* edge = loop->edges; edge; last = edge, edge = edge->next) {
      const Ends here = endsOf(edge->primaryPSCurve), before = endsOf(last->primaryPSCurve);
      // Compared in the plane, not in space, so a jump by a whole period fails: u = 0 and u = 2 pi
      // are one point on a cylinder but not one point of the outline.
      expectNear(here.start, before.end, 1e-6);
      // Edges without a curve in space, such as the one along a pole, can only be checked in the
      // parameter plane.
      if (!edge->edge) continue;
      Ends inSpace = endsOf(edge->edge->curve);
      // The parameter curve already runs with the loop, while the curve in space may run against
      // it; only the latter has to be turned.
      if (!edge->edgeSense) std::swap(inSpace.start, inSpace.end);
      expectNear(inSpace.start, at(face->surface, here.start.x, here.start.y), 1e-4);
      expectNear(inSpace.end, at(face->surface, here.end.x, here.end.y), 1e-4);
    }
  }
}

}  // namespace

TEST(dglFaceResolveLoops, AFullCylinderIsCutAlongASeam) {
  const dglSettings limits = makeLimits(0.1, 0.3, -1);
  for (const bool isOutward : {true, false}) {
    SCOPED_TRACE(isOutward);
    TestSolid solid(limits);
    const double up[3] = {0, 0, 3};
    const Use low = solid.edge(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1));
    // With its axes exchanged this circle starts a quarter turn away from the lower one and runs
    // the other way. The two corners are at different u, so no upright seam can meet both of them.
    const Use high = solid.edge(dglCurveCreateCircle(up, kY, kX, nullptr, 1));
    dglFace* face =
        solid.face(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), isOutward, {{low}, {high}});
    ASSERT_EQ(dglFaceCheck(face, limits), 0);
    expectChain(face);
    ASSERT_EQ(face->loops->next, nullptr);
    std::vector<const dglEdge*> seam;
    for (const dglEdge* edge : edgesOf(face)) {
      if (edge->edge->curve->type == DGL_CURVE_LINE) seam.push_back(edge);
    }
    ASSERT_EQ(seam.size(), 2u);
    EXPECT_EQ(seam[0]->edge, seam[1]->edge);
    // The outline follows the seam there and back: one shared curve, used in opposite senses, and
    // as long as the cylinder is high.
    EXPECT_NE(seam[0]->edgeSense, seam[1]->edgeSense);
    EXPECT_NEAR(length(endsOf(seam[0]->edge->curve).end - endsOf(seam[0]->edge->curve).start), 3,
                1e-9);
  }
}

namespace {

using Corners = std::vector<std::array<double, 2>>;

// A torus without what lies within these outlines in the parameter plane.
dglFace* torusWithout(TestSolid* solid, const std::vector<Corners>& holes) {
  // The face starts without loops, and the edges of the holes exist only in the parameter plane,
  // with no curve in space. Corners are (u, v) in radians.
  dglFace* face =
      solid->face(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1), true, {});
  for (const Corners& corners : holes) {
    dglLoop* loop = dglLoopCreate();
    for (size_t i = 0; i < corners.size(); i++) {
      // The remainder leads from the last corner back to the first, so n corners give n edges. Two
      // corners give an edge there and one back, a hole without area.
      const auto &from = corners[i], &to = corners[(i + 1) % corners.size()];
      const double ends[2][3] = {{from[0], from[1], 0}, {to[0], to[1], 0}};
      dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, dglCurveCreatePSList(2, ends)));
    }
    dglFaceAddLoop(face, loop);
  }
  return face;
}

}  // namespace

// The hole is a band that is longer than the way round the tube, so the second seam can't avoid it.
TEST(dglFaceResolveLoops, ASeamEndsAtTheHoleThatItMeets) {
  const dglSettings limits = makeLimits(0.02, 0.3, -1);
  TestSolid solid(limits);
  // In v the band runs from 0 to 8, more than the 6.28 of a full turn. Over one turn it moves by
  // 2.5 * 6.28 / 8 = 1.96 in u, which is more than its width of 0.5, so it doesn't overlap itself
  // and its area may be subtracted once.
  dglFace* face = torusWithout(&solid, {{{0.5, 0}, {1, 0}, {3.5, 8}, {3, 8}}});
  ASSERT_EQ(dglFaceCheck(face, limits), 0);
  EXPECT_EQ(face->loops->next, nullptr) << "not a single outline";
  expectChain(face);
  ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
  // The area element of this torus is 3 + cos(v). Over v from 0 to 8 that gives 24 + sin(8), times
  // the width of 0.5 in u: 118.4 - 12.5 = 105.9.
  const double area = 12 * kPi * kPi - 0.5 * (24 + std::sin(8));
  EXPECT_NEAR(areaOf(trianglesOf(face)), area, 0.02 * area);
}

// The second hole has no area, so its direction can't tell that it is a hole.
TEST(dglFaceResolveLoops, AHoleMayBeASliver) {
  const dglSettings limits = makeLimits(0.02, 0.3, -1);
  TestSolid solid(limits);
  dglFace* face = torusWithout(&solid, {{{1, 1}, {2, 1}, {2, 2}, {1, 2}}, {{4, 1}, {5, 2}}});
  ASSERT_EQ(dglFaceCheck(face, limits), 0);
  ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
  // Only the square counts: 3 + cos(v) over v from 1 to 2, times a width of 1 in u, is 3.07. The
  // sliver takes nothing away.
  const double area = 12 * kPi * kPi - (3 + std::sin(2) - std::sin(1));
  EXPECT_NEAR(areaOf(trianglesOf(face)), area, 0.02 * area);
}

// Two edges have the same ends and, in the parameter plane, no other points. So only their curves
// in space show whether they bound a narrow face or a slit in the whole torus.
TEST(dglFaceResolveLoops, CurvesInSpaceTellASliverFromTheRestOfATorus) {
  constexpr int kSteps = 16;
  constexpr double kEnds[2][3] = {{0, 0, 0}, {1, 0, 0}};
  for (const bool isSliver : {true, false}) {
    SCOPED_TRACE(isSliver ? "sliver" : "slit");
    const dglSettings limits = makeLimits(0.02, 0.3, -1);
    TestSolid solid(limits);
    double points[kSteps + 1][3];
    for (int i = 0; i <= kSteps; i++) {
      // The upper edge leaves the line v = 0 by at most 0.01, halfway along, and meets it at both
      // ends. The points lie on the torus itself.
      const double u = 1.0 * i / kSteps, v = 0.01 * std::sin(kPi * u), out = 3 + std::cos(v);
      dmdVector(out * std::cos(u), out * std::sin(u), std::sin(v)).store(points[i]);
    }
    const Use low = solid.edge(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, nullptr, 4), 0, 1));
    const Use high = solid.edge(dglCurveCreatePolyline(kSteps + 1, points));
    // Forward along the upper edge and back along the lower one is clockwise seen from outside,
    // which encloses the narrow strip. The opposite order encloses all the rest of the torus.
    dglFace* face = solid.face(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1),
                               true, {isSliver ? Way{high, -low} : Way{low, -high}});
    for (dglEdge* edge = face->loops->edges; edge; edge = edge->next) {
      // Both edges get the same straight list, which drops the bulge of 0.01, so the plane alone
      // shows no difference between them. It is flipped for an edge that runs against its curve,
      // because lists run with the loop.
      dglCurve* list = dglCurveCreatePSList(2, kEnds);
      if (!edge->edgeSense) dglCurveFlipSense(list);
      dglEdgeSetPSCurve(edge, list);
    }
    ASSERT_EQ(dglFaceCheck(face, limits), 0);
    // The strip keeps its two edges. The rest of the torus is closed in both directions and needs
    // seams, which add edges.
    EXPECT_EQ(edgesOf(face).size() == 2, isSliver) << "a seam cuts only a whole torus open";
  }
}

// A cylinder between two slanted planes. The points of its edges stand far apart.
TEST(dglFaceResolveLoops, PointsAndTheCurveInSpaceAreCutInOnePlace) {
  constexpr int kSteps = 8;
  constexpr double kSlope = 0.5;
  const dglSettings limits = makeLimits(0.01, 0.3, -1);
  TestSolid solid(limits);
  const double heights[2] = {0, 3}, starts[2] = {0, 2};
  std::vector<Way> rims;
  for (int i = 0; i < 2; i++) {
    // With this axis the rim has the height `heights[i]` + 0.5 * cos(u), the same formula as for
    // the places below. The rims start at u = 0 and u = 2, so one seam can't pass through both
    // corners.
    const double centre[3] = {0, 0, heights[i]}, x[3] = {1, 0, kSlope};
    dglCurve* rim = dglCurveCreateEllipse(centre, x, kY, nullptr, 1, 1);
    rims.push_back({solid.edge(trimmed(rim, starts[i], starts[i] + 2 * kPi))});
  }
  dglFace* face =
      solid.face(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), true, {-rims[0], rims[1]});
  for (int i = 0; i < 2; i++) {
    double places[kSteps + 1][3] = {};
    for (int k = 0; k <= kSteps; k++) {
      // The lower rim is used backwards, so its list falls from 2 pi to 0, while the upper one
      // rises from 2 to 2 + 2 pi.
      const double u = starts[i] + 2 * kPi * (i == 0 ? kSteps - k : k) / kSteps;
      places[k][0] = u;
      places[k][1] = heights[i] + kSlope * std::cos(u);
    }
    dglEdgeSetPSCurve(edgesOf(face)[i], dglCurveCreatePSList(kSteps + 1, places));
  }
  ASSERT_EQ(dglFaceCheck(face, limits), 0);
  // Two uses of the seam, one rim left whole and the other cut into two pieces.
  EXPECT_EQ(edgesOf(face).size(), 5u);
  // The points are 45 degrees apart, so a chord between them can be off the curve by 0.5 * (1 -
  // cos(22.5 degrees)) = 0.038 in height. That is far more than the 1e-4 allowed here, so a cut
  // that takes one end from the list and the other from the curve without bringing them together
  // fails.
  expectChain(face);
}

// An edge may pass the position of its end before it ends there.
TEST(dglLoopInfoFindSeamPosition, AvoidsPlacesThatAnEdgePassesTwice) {
  const dglSettings limits = makeLimits(0.1, 0.3, -1);
  TestSolid solid(limits);
  dglFace* face = solid.face(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), true, {});
  // u runs to 4 and then back to 3, where the edge ends, and the second edge passes from 3 to 4
  // once more. A seam at the corner u = 3 would thus cross the loop several times. The other
  // corner, at 0 and 2 pi, is passed once.
  const double there[4][3] = {{0, 0, 0}, {1, 0, 0}, {4, 1, 0}, {3, 2, 0}};
  const double back[2][3] = {{3, 2, 0}, {2 * kPi, 0, 0}};
  dglLoop* loop = dglLoopCreate();
  dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, dglCurveCreatePSList(4, there)));
  dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, dglCurveCreatePSList(2, back)));
  dglFaceAddLoop(face, loop);
  const dglLoopPlane plane(face->surface, limits);
  std::vector<dglLoopInfo> infos(1);
  ASSERT_EQ(dglLoopInfoCreate(face, &plane, loop, &infos[0]), 0);
  const double x = dglLoopInfoFindSeamPosition(infos, 0);
  // Positions count whole periods, so the corner at u = 0 or 2 pi is a whole number, while the one
  // at u = 3 would give 0.477.
  EXPECT_NEAR(x, std::round(x), 1e-9) << "not where both edges meet";
}

// Half a can: its lid and its wall share an arc, which is cut from the side of the lid.
TEST(dglEdgeSplit, ThePiecesStaySharedWithTheOtherFace) {
  const dglSettings limits = makeLimits(0.0001, 0.3, -1);
  const dmdVector x = kX, y = kY, z = kZ, o = kOrigin;
  const struct {
    const char* name;
    bool isBackward;  // the arc runs against its own parameter
    bool isLidFirst;  // the wall isn't resolved before the cut
  } cases[] = {{"forward", false, false}, {"backward", true, false}, {"wall later", true, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestSolid solid(limits);
    dglCurve* curve = arc(z, x, y, kPi);
    // Flipping the curve and the sense together leaves the path of `rim` in space unchanged, so
    // the same loops fit all cases.
    if (c.isBackward) dglCurveFlipSense(curve);
    Use rim = solid.edge(curve);
    rim.along = !c.isBackward;
    dpgAttrListSetId(&rim.edge->attributes, "rim");
    const double top[3] = {0, 0, 1};
    // The arc comes first in the loop of the lid, which is why the splits below find it at index
    // 0.
    dglFace* lid = solid.face(dglSurfaceCreatePlane(top, kX, kY, kZ), true,
                              {{-rim, solid.edge(line(x + z, z - x))}});
    dglFace* wall = solid.face(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), true,
                               {{solid.edge(line(x, x + z)), rim, solid.edge(line(z - x, o - x)),
                                 -solid.edge(arc(o, x, y, kPi))}});
    ASSERT_EQ(dglFaceCheck(lid, limits), 0);
    if (!c.isLidFirst) { ASSERT_EQ(dglFaceCheck(wall, limits), 0); }

    for (const double share : {0.3, 0.5, 0.2}) {  // of the edge that is left
      // Fetched anew in each round, since the piece at the front is the one to be cut again. As
      // shares of the arc the pieces become 0.3 and 0.7, then 0.15, 0.15 and 0.7, and finally
      // 0.03, 0.12, 0.15 and 0.7.
      dglEdge* edge = edgesOf(lid)[0];
      const double* range = edge->primaryPSCurve->range;
      dglEdgeSplit(lid, edge, range[0] + share * (range[1] - range[0]), limits);
    }
    ASSERT_EQ(dglFaceResolveLoops(wall, limits), 0);
    ASSERT_EQ(dglFaceResolveLoops(lid, limits), 0);
    expectChain(lid);
    expectChain(wall);
    // The four pieces of the arc with the straight edge of the lid, and with the three other edges
    // of the wall.
    EXPECT_EQ(edgesOf(lid).size(), 5u);
    EXPECT_EQ(edgesOf(wall).size(), 7u);
    double sum = 0;
    std::vector<std::string> numbers;
    for (const dglEdge* edge : edgesOf(lid)) {
      if (edge->edge->curve->type != DGL_CURVE_CIRCLE) continue;
      const dglEdge* partner = dglEdgeGetPartner(edge);
      ASSERT_NE(partner, nullptr);
      EXPECT_EQ(partner->loop->face, wall);
      EXPECT_NE(partner->edgeSense, edge->edgeSense);
      EXPECT_STREQ(dpgAttrListGetId(&edge->edge->attributes), "rim");
      numbers.push_back(dpgAttrListGetSId(&edge->edge->attributes));
      sum += lengthOf(edge->edge, limits);
    }
    EXPECT_NEAR(sum, kPi, 1e-3);
    // The front piece keeps 0 and each cut puts its new piece right behind it: 0 1, then 0 2 1,
    // then 0 3 2 1. All of them keep the id of the arc.
    EXPECT_THAT(numbers, testing::ElementsAre("0", "3", "2", "1"));
  }
}

// Pages of a book, which share its spine.
TEST(dglEdgeSplit, AllFacesAtACurveGetThePieces) {
  const dglSettings limits = makeLimits(0.01, 0.3, -1);
  const dmdVector z = kZ, o = kOrigin;
  TestSolid solid(limits);
  const Use spine = solid.edge(line(o, z));
  for (const double angle : {0.0, 1.0, 2.0, 3.0}) {
    const dmdVector d(std::cos(angle), std::sin(angle), 0);
    double x[3];
    d.store(x);
    solid.face(
        dglSurfaceCreatePlane(kOrigin, x, kZ, nullptr), true,
        {{spine, solid.edge(line(z, z + d)), solid.edge(line(z + d, d)), solid.edge(line(d, o))}});
  }
  solid.check();
  dglEdgeSplit(solid.faces[0], edgesOf(solid.faces[0])[0], 0.5, limits);
  // The second cut comes through another face, so it also shows that this face already has the
  // pieces from the first one.
  dglEdgeSplit(solid.faces[3], edgesOf(solid.faces[3])[0], 0.2, limits);
  solid.check();
  for (const dglFace* face : solid.faces) {
    expectChain(face);
    EXPECT_EQ(edgesOf(face).size(), 6u);
    // Three pieces of the spine and three other edges. The spine runs the same way in all pages,
    // so its middle piece is at index 1 in each, and it must be one shared edge and not a copy.
    EXPECT_EQ(edgesOf(face)[1]->edge, edgesOf(solid.faces[0])[1]->edge);
  }
}

// Faces that can't be resolved fail alone.
TEST(dglFaceResolveLoops, AnOpenFaceFailsWithAReport) {
  const dglSettings limits = makeLimits(0.01, 0.3, -1);
  TestSolid solid(limits);
  const Use low = solid.edge(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1));
  // With one rim only, the wall has no end on the other side, and a cylinder has no pole at which
  // it could close. The floor shares this rim and must still resolve after the wall has failed.
  dglFace* wall = solid.face(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), true, {{-low}});
  dglFace* floor = solid.face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ), false, {{low}});
  EXPECT_EQ(dglFaceCheck(wall, limits), -1);
  EXPECT_EQ(dglFaceCheck(floor, limits), 0);
  EXPECT_NE(dglFaceGetTessellation(solid.octree, floor, limits, DGL_TESSELLATE_FACETS), nullptr);

  dglFace* bare = solid.face(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ), true, {});
  dglLoop* loop = dglLoopCreate();
  // This edge has neither a curve in space nor one in the parameter plane, so there is nothing to
  // make its outline from.
  dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, nullptr));
  dglFaceAddLoop(bare, loop);
  EXPECT_EQ(dglFaceCheck(bare, limits), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9064);
}

TEST(dglFaceResolveLoops, PublishesEdgesOnce) {
  const dglSettings limits;
  // Static, so that the lambda below can reach it without a capture.
  static dglEdgeList* list;
  list = dglEdgeListCreate();
  // Put back before the list is deleted; otherwise later tests would get a list that is gone.
  const auto saved = dglContainerGetEdgeList;
  dglContainerGetEdgeList = [](dvfContainer*) { return list; };
  TestSolid solid(limits);
  dglFace* face = solid.face(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1), true, {});
  dglFace* head = nullptr;
  dglFaceLink(&head, reinterpret_cast<dvfContainer*>(&head), face);
  // The count stays 0 while publishing is off, becomes 1 when it is asked for, and is still 1 when
  // it is asked for again. Each resolve also clears the request.
  for (const bool isWanted : {false, true, true}) {
    face->publishEdges = isWanted;
    EXPECT_EQ(dglFaceResolveLoops(face, limits), 0);
    EXPECT_EQ(list->count, isWanted);  // the seam is listed
    EXPECT_EQ(face->publishEdges, 0);
  }
  dglContainerGetEdgeList = saved;
  dglEdgeListDelete(list);
}

TEST(dglFaceCheck, TakesASimplerSurfaceWhenAsked) {
  const dglSettings limits = makeLimits(0.01, 0.3, -1);
  const dmdVector x = kX, y = kY, z = kZ, o = kOrigin;
  for (const bool hasPSCurves : {false, true}) {
    SCOPED_TRACE(hasPSCurves);
    TestSolid solid(limits);
    dglFace* face =
        solid.face(dglSurfaceCreateExtrusion(arc(o, x, y, kPi), kZ, 2), true,
                   {{solid.edge(line(x, x + 2 * z)), solid.edge(arc(2 * z, x, y, kPi)),
                     -solid.edge(line(o - x, 2 * z - x)), -solid.edge(arc(o, x, y, kPi))}});
    if (hasPSCurves) {
      // In this case the outline is first resolved on the extrusion, so the face already has
      // parameter curves when its surface is exchanged.
      ASSERT_EQ(dglFaceCheck(face, limits), 0);
      EXPECT_EQ(face->surface->type, DGL_SURFACE_EXTRUSION);
    }
    dglSettings simplifying = limits;
    simplifying.simplifySurfaces = true;
    ASSERT_EQ(dglFaceCheck(face, simplifying), 0);
    EXPECT_EQ(face->surface->type, DGL_SURFACE_CYLINDER);
    EXPECT_EQ(face->secondarySurface, nullptr);
    // Evaluates the parameter curves on the cylinder that the face has now, so curves that fit
    // only the extrusion would fail.
    expectChain(face);
    ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
    EXPECT_NEAR(areaOf(trianglesOf(face)), 2 * kPi, 0.1);
  }
}

// A host's list of parameters may go round a closed surface without end, as hosts compute it where
// the surface nearly is a point.
TEST(dglFaceResolveLoops, ListsThatJumpAreMadeAnew) {
  const dglSettings limits = makeLimits(0.01, 0.3, -1);
  const dmdVector x = kX, y = kY, z = kZ, o = kOrigin;
  // The first and last places are the ends of the rim, but the middle one is more than 1e12 turns
  // away.
  const double list[3][3] = {{0, 0, 0}, {8e12, 0, 0}, {kPi, 0, 0}};
  for (const bool isInSpace : {true, false}) {
    SCOPED_TRACE(isInSpace);
    TestSolid solid(limits);
    const Use rim = solid.edge(arc(o, x, y, kPi));
    dglFace* face = solid.face(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), true,
                               {{solid.edge(line(x, x + 2 * z)), solid.edge(arc(2 * z, x, y, kPi)),
                                 -solid.edge(line(o - x, 2 * z - x)), -rim}});
    for (dglEdge* edge = face->loops->edges; edge; edge = edge->next) {
      if (edge->edge != rim.edge) continue;
      dglEdgeSetPSCurve(edge, dglCurveCreatePSList(3, list));
      // Without its curve in space, the edge has only the bad list, and the face has to fail. The
      // exchange clears the pointer before the release, so that the edge doesn't keep a curve that
      // is gone.
      if (!isInSpace) dglCurveRelease(std::exchange(rim.edge->curve, nullptr));
    }
    const bool isGood = dglFaceCheck(face, limits) == 0;
    EXPECT_EQ(isGood, isInSpace);
    if (!isGood) continue;
    ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
    EXPECT_NEAR(areaOf(trianglesOf(face)), 2 * kPi, 0.1);
  }
}

// The part of a ball outside a cylinder. The poles of the ball lie in the face, and the curves
// along them aren't edges in space, in whatever form they are.
TEST(dglFaceMakeNurbForm, KeepsThePolesOfAFace) {
  const dglSettings limits = makeLimits(0.01, 0.3, -1);
  // The ball is tilted about the x axis. With radius 2 its upper pole is at (0, -1.2, 1.6), which
  // is 1.2 from the axis of the cylinder of radius 1 and so outside it, within the face. The lower
  // pole lies opposite.
  const double y[3] = {0, 0.8, 0.6}, z[3] = {0, -0.6, 0.8};
  TestSolid solid(limits);
  // A ball of radius 2 meets a cylinder of radius 1 at the heights of plus and minus sqrt(4 - 1).
  const dmdVector up = std::sqrt(3) * dmdVector(kZ);
  const auto rim = [&](double side, double start) {
    const dmdVector x = {std::cos(start), std::sin(start), 0};
    return solid.edge(arc(side * up, x, cross(kZ, x), 2 * kPi));
  };
  dglFace* face =
      solid.face(dglSurfaceCreateSphere(kOrigin, kX, y, z, 2), true, {{rim(1, 4)}, {-rim(-1, 1)}});
  ASSERT_EQ(dglFaceCheck(face, limits), 0);
  ASSERT_EQ(dglFaceMakeNurbForm(face, limits), 0);
  // After the swap, the second check and the tessellation work on the other form of the surface.
  ASSERT_EQ(dglFaceSwapSurfaces(face), 0);
  ASSERT_EQ(dglFaceCheck(face, limits), 0);
  ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
  // A zone of a ball has the area 2 * pi * radius * height, here 2 * pi * 2 * 2 * sqrt(3) = 43.5.
  EXPECT_NEAR(areaOf(trianglesOf(face)), 8 * std::sqrt(3) * kPi, 0.4);
}

// Halves of a ball that is a turned arc. Their edges pass a little beside both poles.
TEST(dglFaceCheck, EdgesMayPassBesidePoles) {
  dglSettings limits = makeLimits(0.05, 0.35, -1);
  limits.tolerance = 1e-5;
  // The edges miss the poles by 3e-4, thirty times the tolerance of 1e-5, so they don't count as
  // passing through them.
  constexpr double kRadius = 5, kBeside = 3e-4;
  for (int i = 0; i < 10; i++) {
    SCOPED_TRACE(i);
    // Over the ten rounds the cutting plane turns once round the axis, and the points where the
    // two edges meet move along the circle.
    const double angle = 0.1 + 0.7 * i, start = 1.3 * i;
    const dmdVector aside = {std::cos(angle), std::sin(angle), 0}, ahead = cross(kZ, aside);
    // The circle's plane is `kBeside` away from the centre of the ball, so its radius has to
    // shrink by this much for the edges to lie on the surface.
    const double radius = std::sqrt(kRadius * kRadius - kBeside * kBeside);
    TestSolid solid(limits);
    const auto half = [&](double from) {
      double centre[3], x[3];
      (kBeside * aside).store(centre);
      ahead.store(x);
      return solid.edge(
          trimmed(dglCurveCreateCircle(centre, x, kZ, nullptr, radius), from, from + kPi));
    };
    dglFace* face = solid.face(
        dglSurfaceCreateRevolve(
            trimmed(dglCurveCreateCircle(kOrigin, kX, kZ, nullptr, kRadius), -kPi / 2, kPi / 2),
            kOrigin, kZ),
        true, {{half(start), half(start + kPi)}});
    ASSERT_EQ(dglFaceCheck(face, limits), 0);
    ASSERT_NE(dglFaceGetTessellation(solid.octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
    // Half of 4 * pi * 25 is 157.1. Moving the cut by 3e-4 changes this by less than 0.01, far
    // below the limit, which is there for the facets.
    EXPECT_NEAR(areaOf(trianglesOf(face)), 2 * kPi * kRadius * kRadius, 4);
  }
}
