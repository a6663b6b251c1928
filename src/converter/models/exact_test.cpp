// Converts solids with exact surfaces in different ways: to the host's triangles, to triangles
// computed from the surfaces, and to surfaces and edges.
#include <functional>
#include <numbers>
#include <set>

#include "converter/models/passes.h"
#include "converter/models/test_convert.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/test_triangles.h"
#include "structure/dvf/shapes/shape_walk.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr double kPi = std::numbers::pi;

// Returns the distance from `p` to the nearest point of the segment from `a` to `b`. The clamp
// keeps that point between the ends: for p = (5, 4, 0), a = (0, 0, 0) and b = (2, 0, 0) the share
// 10 / 4 becomes 1, and the distance is that to `b`, 5. A segment without length counts as the
// point `a`.
double distance(const dmdVector& p, const dmdVector& a, const dmdVector& b) {
  const dmdVector way = b - a;
  const double squared = squaredLength(way);
  const double share = squared > 0 ? std::clamp(dot(p - a, way) / squared, 0.0, 1.0) : 0;
  return length(p - a - share * way);
}

// What the last conversion handed to the writer of shape files.
struct Found {
  // All corners are in the units of the converted model, which are metres.
  std::vector<Corners> triangles;
  std::vector<std::string> faces;  // "A10 5, 2 loops": the id and the kind of surface
  // For each edge, the loops that use it: true if the loop runs along the edge.
  std::map<const dglMSCurve*, std::vector<bool>> uses;
  std::vector<std::string> lines;  // ids of edges that are shown
  double worst = 0;  // greatest distance between an edge and its face, relative to the edge's size
  // The same for the middles between neighbouring points of curves that are lists of points.
  double worstBetween = 0;
  double worstGap = 0;  // greatest distance between consecutive edges of a loop
  // Greatest distance of edges beyond the range of their plane, relative to the range.
  double beyond = 0;
};
// A global variable because the writers are plain functions without an argument for a test's own
// data. The examining functions only add to it, so it must be reset before each conversion.
Found found;

// Takes the share of the curve's range, 0 for the start and 1 for the end, so callers needn't know
// the range. The coordinates start as NaN, so that a point which isn't filled in can't pass for a
// real one.
dmdVector pointAt(const dglCurve* curve, double share) {
  double point[3] = {NAN, NAN, NAN};
  dglCurveGetPoint(curve, curve->range[0] + share * (curve->range[1] - curve->range[0]), point);
  return point;
}

dmdVector pointAt(const dglSurface* surface, const dmdVector& uv) {
  double point[3] = {NAN, NAN, NAN};
  const double parameters[2] = {uv.x, uv.y};
  dglSurfaceGetPoint(surface, parameters, point);
  return point;
}

// Returns those points of a curve in surface parameters that are exact: for a list of points, the
// points themselves.
std::vector<dmdVector> cornersOf(const dglCurve* curve) {
  // A list of n points has n - 1 steps, so 5 points are read at the shares 0, 0.25, 0.5, 0.75 and
  // 1. This hits the points themselves if the parameter grows evenly from one to the next. Other
  // curves are read at 9 places.
  const int steps = curve->type == DGL_CURVE_PSLIST
                        ? static_cast<const dglCurvePolyline*>(curve->data)->pointCount - 1
                        : 8;
  std::vector<dmdVector> corners;
  for (int i = 0; i <= steps; i++)
    corners.push_back(pointAt(curve, static_cast<double>(i) / steps));
  return corners;
}

// Measures how far the edge's curve in surface parameters, mapped through the surface, strays from
// the edge's curve in space. The latter is replaced by a chain of 2000 short chords, and the
// result is relative to the edge's size. Edges that lack one of the two curves are skipped.
void examine(const dglFace* face, const dglEdge* edge) {
  const dglCurve* space = edge->edge ? edge->edge->curve : nullptr;
  if (!space || !edge->primaryPSCurve) return;
  constexpr int kSteps = 2000;
  std::vector<dmdVector> chain;
  for (int i = 0; i <= kSteps; i++)
    chain.push_back(pointAt(space, static_cast<double>(i) / kSteps));
  // The size is measured from the start to a point a third of the way along, because the two ends
  // of a closed edge coincide. For a full circle of radius 5 this gives about 8.66.
  const double reach = length(chain[kSteps / 3] - chain[0]);
  const auto missOf = [&](const dmdVector& uv) {
    const dmdVector point = pointAt(face->surface, uv);
    // If the point is NaN, no comparison succeeds and this stays infinite. The failure then shows
    // up in found.worst instead of being lost.
    double nearest = HUGE_VAL;
    for (int i = 0; i < kSteps; i++) {
      nearest = std::min(nearest, distance(point, chain[i], chain[i + 1]));
    }
    return nearest / reach;
  };
  const std::vector<dmdVector> corners = cornersOf(edge->primaryPSCurve);
  for (const dmdVector& uv : corners) found.worst = std::max(found.worst, missOf(uv));
  // Between the points of a list the curve is straight in surface parameters and may leave the
  // edge, so the middles are measured separately. Tests can then set different limits for points
  // and middles.
  if (edge->primaryPSCurve->type != DGL_CURVE_PSLIST) return;
  for (size_t i = 1; i < corners.size(); i++) {
    found.worstBetween = std::max(found.worstBetween, missOf(0.5 * (corners[i - 1] + corners[i])));
  }
}

// Projects points of the edge onto the two sides of the plane's range that start at its first
// corner. A share from 0 to 1 lies within the range. On a side of length 40, a point at 41 has the
// share 1.025 and counts as 0.025 beyond, and one at -1 counts as 0.025, too.
void examinePlane(const dglSurface* plane, const dglMSCurve* edge) {
  constexpr int kSteps = 2000;
  const double *u = plane->rangeU, *v = plane->rangeV;
  const dmdVector corner = pointAt(plane, {u[0], v[0], 0});
  for (const dmdVector& other : {dmdVector(u[1], v[0], 0), dmdVector(u[0], v[1], 0)}) {
    const dmdVector side = pointAt(plane, other) - corner;
    for (int i = 0; i <= kSteps; i++) {
      const double share =
          dot(pointAt(edge->curve, static_cast<double>(i) / kSteps) - corner, side) /
          squaredLength(side);
      found.beyond = std::max({found.beyond, -share, share - 1});
    }
  }
}

// Collects the triangles of each face, with or without a surface. Everything else needs the
// surface, so a face that consists only of triangles adds no entry to found.faces or found.uses.
void examine(const dglFace* face) {
  const std::vector<Corners> triangles = trianglesOf(face);
  found.triangles.insert(found.triangles.end(), triangles.begin(), triangles.end());
  if (!face->surface) return;
  int loops = 0;
  for (const dglLoop* loop = face->loops; loop; loop = loop->next, loops++) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      // Edges are told apart by the address of their curve. Both faces at an edge must therefore
      // refer to the same curve, or the edge would appear as two with one use each.
      if (edge->edge) found.uses[edge->edge].push_back(edge->edgeSense);
      examine(face, edge);
      if (edge->edge && face->surface->type == DGL_SURFACE_PLANE) {
        examinePlane(face->surface, edge->edge);
      }
      // After the last edge comes the first, so the closing point is checked as well. A loop with
      // a single edge is compared with itself.
      const dglEdge* next = edge->next ? edge->next : loop->edges;
      if (!edge->primaryPSCurve || !next->primaryPSCurve) continue;
      // The ends are compared in space and not in parameters. On a closed surface, the same point
      // can have two different parameters, such as 0 and 360 degrees.
      const dmdVector end = pointAt(face->surface, pointAt(edge->primaryPSCurve, 1));
      const dmdVector start = pointAt(face->surface, pointAt(next->primaryPSCurve, 0));
      found.worstGap = std::max(found.worstGap, length(end - start));
    }
  }
  const char* id = dpgAttrListGetId(&face->attributes);
  found.faces.push_back(std::string(id ? id : "?") + " " + std::to_string(face->surface->type) +
                        ", " + std::to_string(loops) + (loops == 1 ? " loop" : " loops"));
}

// Stands in for the writers of shape files and examines the finished node while its faces still
// exist. It returns 0 so that the job goes on as after a successful write.
int noteExact(dvfFile*, dvfAssembly* node) {
  dvfForEachContainer(node->shape, [](dvfContainer* container) {
    for (const dglFace* face = container->faces; face; face = face->next) examine(face);
    for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
      for (int32_t i = 0; i < list->count; i++) {
        found.lines.push_back(dpgAttrListGetId(&list->curves[i]->attributes));
      }
    }
  });
  return 0;
}

class Exact : public ConvertTest {
 protected:
  // The table of writers is global, so it is saved here before the entries are replaced, and the
  // destructor puts it back for the tests that follow. Several versions of the output format are
  // replaced alike, so the tests needn't care which of them a job picks.
  Exact() : writers_(dvfWriters) {
    dvfWriters.olV6 = dvfWriters.olV7 = dvfWriters.olV7a = dvfWriters.olV7b = noteExact;
    dvfWriters.olV8 = dvfWriters.olV9 = noteExact;
  }
  ~Exact() override { dvfWriters = writers_; }

  // Returns the number of failed jobs.
  int convert(const std::string& name) {
    // Without this, the triangles of the previous case would be added to those of the next one.
    found = {};
    return ConvertTest::convert(name);
  }
  // `solid` is a piece of JSON with its key, such as "box": [40, 30, 10]. It is placed in a part
  // in millimetres with one feature, number 5, and one solid, number 10.
  int convertSolid(const std::string& solid) {
    model("solid.prt", R"({"units": "mm", "features": [{"id": 5, "type": 917}],
                           "solids": [{"id": 10, "feature": 5, )" +
                           solid + "}]}");
    return convert("solid.prt");
  }

  // Compares the found triangles with the true volume in mm^3 and area in mm^2. They differ
  // slightly because triangles only approximate round faces.
  static void expectSolid(double volume, double area) {
    // This share of 1.5 % applies to volume and area alike. It is wide enough for coarse triangles
    // on round faces, but not for a missing face.
    constexpr double kShare = 0.015;
    std::string where;
    // Checked first because the volume means something only if the triangles enclose a space.
    // `where` names the place of an open side in the message.
    EXPECT_EQ(countOpenSides(found.triangles, 1e-9, &where), 0u) << where;
    // The output is in metres and the expected values are in millimetres, hence 1e9 for the volume
    // and 1e6 for the area.
    EXPECT_NEAR(1e9 * volumeOf(found.triangles), volume, kShare * volume);
    EXPECT_NEAR(1e6 * areaOf(found.triangles), area, kShare * area);
  }

  // Checks that each edge lies on both of its faces, and that one face's loop runs along the edge
  // and the other's against it.
  static void expectExactForm() {
    // The chain of 2000 chords in examine() has an error of its own. On a full circle a chord's
    // middle lies about 1.23e-6 radii inside, and divided by the size of 1.73 radii this is about
    // 7e-7, just below the limit.
    constexpr double kChords = 1e-6;  // tolerance for the chords between measured points
    EXPECT_LT(found.worst, kChords);
    EXPECT_LT(found.worstGap, 1e-9);
    // One use means an open body, two equal ones mean that a face is turned the wrong way, and
    // both fail. If no edges were found, there is nothing to compare and the check passes, so it
    // can be called for every setting.
    for (const auto& [edge, uses] : found.uses) {
      EXPECT_THAT(uses, testing::UnorderedElementsAre(true, false));
    }
  }

 private:
  dvfWriterTable writers_;
};

// The hole of radius 5 takes 25 * 10 * pi = 250 pi from the volume. It takes 2 * 25 pi from the
// top and bottom and adds a wall of 100 pi, so the area grows by 50 pi.
constexpr char kPlate[] = R"("extrusion": {"outline": [[0, 0], [40, 0], [40, 30], [0, 30]],
                              "holes": [{"circle": [[20, 15], 5]}], "height": 10})";

// Volumes and areas are exact values from the formulas for each body. The frustum with radii 6 and
// 3 and height 4 has a slant of 5, so its area is 45 pi for the side plus 36 pi and 9 pi for the
// ends.
const struct {
  const char* name;
  const char* solid;
  double volume;
  double area;
} solids[] = {
    {"box", R"("box": [40, 30, 10])", 12000, 3800},
    {"plate with a hole", kPlate, 12000 - 250 * kPi, 3800 + 50 * kPi},
    {"cylinder", R"("cylinder": [5, 20])", 500 * kPi, 250 * kPi},
    {"cone", R"("cone": [6, 0, 8])", 96 * kPi, 96 * kPi},
    {"frustum", R"("cone": [6, 3, 4])", 84 * kPi, 90 * kPi},
    {"sphere", R"("sphere": 9)", 972 * kPi, 324 * kPi},
    {"torus", R"("torus": [10, 3])", 180 * kPi* kPi, 120 * kPi* kPi},
};

// Each solid is converted under each setting, and the expected values don't depend on the setting.
// With useTarnTess=0 the geometry kernel divides the faces, otherwise the host does.
TEST_F(Exact, SolidsAreClosedAndRightWhoeverDividesThem) {
  for (const char* settings :
       {"", "adapter/outputAnalytical=1\n", "adapter/useTarnTess=0\n",
        "adapter/useTarnTess=0\nadapter/outputAnalytical=1\nadapter/outputWireframe=1\n"}) {
    recipe(settings);
    for (const auto& c : solids) {
      SCOPED_TRACE(std::string(c.name) + " " + settings);
      EXPECT_EQ(convertSolid(c.solid), 0) << messages_;
      EXPECT_THAT(messages_, Not(HasSubstr("Error")));
      expectSolid(c.volume, c.area);
      expectExactForm();
    }
  }
}

// The bodies below are described face by face and together have every kind of surface.
constexpr char kMixedBox[] = R"("faces": [
  {"id": 11, "surface": {"plane": true, "type": 46}, "range": [0, 4, 0, 3], "reversed": true},
  {"id": 12, "surface": {"ruled": [{"line": [[0, 0, 0], [4, 0, 0]]}, {"line": [[0, 3, 0], [4, 3, 0]]}]},
   "range": [0, 1, 0, 1], "at": [0, 0, 2]},
  {"id": 13, "surface": {"extruded": {"line": [[0, 0, 0], [4, 0, 0]]}}, "range": [0, 1, 0, 2]},
  {"id": 14, "surface": {"nurbs": {"degrees": [1, 1], "knots": [[0, 0, 1, 1], [0, 0, 1, 1]],
    "points": [[[0, 3, 0], [4, 3, 0]], [[0, 3, 2], [4, 3, 2]]]}}, "range": [0, 1, 0, 1]},
  {"id": 15, "surface": {"plane": true, "type": 46}, "axes": [[0, 0, 1], [0, 1, 0], [-1, 0, 0]],
   "range": [0, 2, 0, 3]},
  {"id": 16, "surface": {"plane": true}, "at": [4, 0, 0], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]],
   "range": [0, 3, 0, 2]}])";

// Two halves of a ball of radius 9. Both faces have the same surface, a half circle turned about
// an axis, and differ only in the range of the angle, 0 to 180 and 180 to 360 degrees.
constexpr char kTurnedBall[] = R"("faces": [
  {"id": 11, "surface": {"revolved": {"arc": [[0, 0], 9, -90, 90], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]}},
   "range": [0, 180, 0, 1]},
  {"id": 12, "surface": {"revolved": {"arc": [[0, 0], 9, -90, 90], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]}},
   "range": [180, 360, 0, 1]}])";

// A quarter of a cylinder, with its round side as a rational NURBS surface.
constexpr char kQuarter[] = R"("edges": [
  {"id": 1, "line": [[0, 0, 0], [5, 0, 0]]}, {"id": 2, "arc": [[0, 0], 5, 0, 90]},
  {"id": 3, "line": [[0, 5, 0], [0, 0, 0]]}, {"id": 4, "line": [[0, 0, 8], [5, 0, 8]]},
  {"id": 5, "arc": [[0, 0], 5, 0, 90], "at": [0, 0, 8]}, {"id": 6, "line": [[0, 5, 8], [0, 0, 8]]}],
  "faces": [
  {"id": 11, "surface": {"plane": true}, "reversed": true, "contours": [[-3, -2, -1]]},
  {"id": 12, "surface": {"plane": true}, "at": [0, 0, 8], "contours": [[4, 5, 6]]},
  {"id": 13, "surface": {"nurbs": {"degrees": [2, 1], "knots": [[0, 0, 0, 1, 1, 1], [0, 0, 1, 1]],
    "points": [[[5, 0, 0], [5, 0, 8]], [[5, 5, 0], [5, 5, 8]], [[0, 5, 0], [0, 5, 8]]],
    "weights": [[1, 1], [0.7071067811865476, 0.7071067811865476], [1, 1]]}}, "range": [0, 1, 0, 1]},
  {"id": 14, "surface": {"plane": true}, "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]], "range": [0, 5, 0, 8]},
  {"id": 15, "surface": {"plane": true}, "axes": [[0, 0, 1], [0, 1, 0], [-1, 0, 0]],
   "range": [0, 8, 0, 5]}])";

// The expected values follow from the shapes. The mixed box measures 4 by 3 by 2. The quarter
// cylinder of radius 5 and height 8 has a round side of 20 pi, two ends of 6.25 pi each and two
// flat sides of 40 each, together 32.5 pi + 80.
TEST_F(Exact, AllKindsOfSurfacesMakeClosedBodies) {
  const struct {
    const char* name;
    std::string faces;
    double volume;
    double area;
  } bodies[] = {
      {"mixed box", kMixedBox, 24, 52},
      {"turned ball", kTurnedBall, 972 * kPi, 324 * kPi},
      {"quarter cylinder", kQuarter, 50 * kPi, 32.5 * kPi + 80},
  };
  for (const char* settings :
       {"", "adapter/outputAnalytical=1\n", "adapter/outputAnalytical=1\nadapter/useTarnEdge=0\n",
        "adapter/useTarnTess=0\n", "adapter/useTarnTess=0\nadapter/useTarnEdge=0\n",
        "adapter/useTarnTess=0\nadapter/outputAnalytical=1\n"}) {
    recipe(settings);
    for (const auto& c : bodies) {
      SCOPED_TRACE(std::string(c.name) + " " + settings);
      model("body.prt", R"({"units": "mm", )" + c.faces + "}");
      EXPECT_EQ(convert("body.prt"), 0) << messages_;
      EXPECT_THAT(messages_, Not(HasSubstr("Error")));
      expectSolid(c.volume, c.area);
      expectExactForm();
    }
  }
}

// On a closed surface the contours go all the way round, so only their direction tells on which
// side the face lies.
TEST_F(Exact, FacesMayCloseOnThemselves) {
  const struct {
    const char* name;
    // Starts with a comma because it is appended to the list that already contains edge 1, the
    // circle at the bottom. The half ball needs no further edge.
    const char* edge;  // further edges, as JSON text
    // Ends inside the last face, after a comma, because the test appends that face's mesh and the
    // closing brackets.
    const char* faces;
    double volume;
    double area;
  } bodies[] = {
      {"tube", R"(, {"id": 2, "circle": [[0, 0], 5], "at": [0, 0, 8]})",
       R"({"id": 12, "surface": {"plane": true}, "at": [0, 0, 8], "contours": [[2]]},
          {"id": 13, "surface": {"cylinder": 5}, "range": [0, 360, 0, 8], "contours": [[1], [-2]],)",
       200 * kPi, 130 * kPi},
      {"tube, cut open",
       R"(, {"id": 2, "circle": [[0, 0], 5], "at": [0, 0, 8]}, {"id": 3, "line": [[5, 0, 0], [5, 0, 8]]})",
       R"({"id": 12, "surface": {"plane": true}, "at": [0, 0, 8], "contours": [[2]]},
          {"id": 13, "surface": {"cylinder": 5}, "range": [0, 360, 0, 8], "contours": [[1, 3, -2, -3]],)",
       200 * kPi, 130 * kPi},
      {"half ball", "",
       R"({"id": 13, "surface": {"sphere": 5}, "range": [0, 360, -90, 90], "contours": [[1]],)",
       250 * kPi / 3, 75 * kPi},
  };
  recipe("adapter/useTarnTess=0\nadapter/outputAnalytical=1\n");
  for (const auto& c : bodies) {
    SCOPED_TRACE(c.name);
    // The mesh added to the last face is a single triangle that doesn't cover it. If the host's
    // triangles were used, the body would have open sides and expectSolid would fail, so a pass
    // shows that the faces were divided from their surfaces.
    model("body.prt", std::string(R"({"units": "mm", "edges": [{"id": 1, "circle": [[0, 0], 5]})") +
                          c.edge +
                          R"(], "faces": [
        {"id": 11, "surface": {"plane": true}, "reversed": true, "contours": [[-1]]},)" +
                          c.faces + R"("mesh": {"points": [[5, 0, 0], [0, 5, 0], [5, 0, 8]],
        "normals": [[1, 0, 0], [0, 1, 0], [1, 0, 0]], "triangles": [[0, 1, 2]]}}]})");
    EXPECT_EQ(convert("body.prt"), 0) << messages_;
    EXPECT_THAT(messages_, Not(HasSubstr("Error")));
    expectSolid(c.volume, c.area);
  }
}

// A ball is cut by a plane through its pole, which lies within one of the two edges.
TEST_F(Exact, EdgesMayPassPoles) {
  // The circle has its centre at (2.5, 0, 2.5) and the radius 5 / sqrt(2). At the angle 0 it
  // reaches (0, 0, 5), the pole of the sphere of radius 5. The first arc runs from -30 to 150
  // degrees, so it passes the pole between its ends and not at one of them.
  const std::string frame = R"("at": [2.5, 0, 2.5],
    "axes": [[-0.70710678118654752, 0, 0.70710678118654752], [0, -1, 0],
             [0.70710678118654752, 0, 0.70710678118654752]]})";
  model("cap.prt", R"({"units": "mm", "edges": [
    {"id": 1, "arc": [[0, 0], 3.5355339059327378, -30, 150], )" +
                       frame + R"(, {"id": 2, "arc": [[0, 0], 3.5355339059327378, 150, 330], )" +
                       frame + R"(], "faces": [
    {"id": 12, "surface": {"sphere": 5}, "range": [0, 360, -90, 90], "contours": [[1, 2]],
     "mesh": {"points": [[5, 0, 0], [0, 0, 5], [3, 0, 4]],
              "normals": [[1, 0, 0], [0, 0, 1], [0.6, 0, 0.8]], "triangles": [[0, 1, 2]]}},
    {"id": 11, "surface": {"plane": true}, "reversed": true, "contours": [[-2, -1]], )" +
                       frame + "]}");
  recipe("adapter/useTarnTess=0\nadapter/outputAnalytical=1\n");
  EXPECT_EQ(convert("cap.prt"), 0) << messages_;
  EXPECT_THAT(messages_, Not(HasSubstr("Error")));
  // Beside a pole, curves in surface parameters may miss their edge by a hundred tolerances.
  EXPECT_LT(found.worst, 0.003);
  // Holds the middles between the points to the same limit, so that the curve can't cut a corner
  // beside the pole unnoticed.
  EXPECT_LT(found.worstBetween, 0.003);
  // The gap stays as strict as in the other tests: the loop must close even though its curves may
  // stray from their edges.
  EXPECT_LT(found.worstGap, 1e-9);
}

// The face's loop encloses no area, so the geometry kernel refuses it.
TEST_F(Exact, FacesThatCantBeDividedTakeTheHostsTriangles) {
  // The only contour runs along edge 1 and straight back. The mesh consists of one triangle, which
  // the last check then finds again.
  model("seam.prt", R"({"units": "mm", "edges": [{"id": 1, "line": [[5, 0, 0], [5, 0, 8]]}],
    "faces": [{"id": 13, "surface": {"cylinder": 5}, "range": [0, 90, 0, 8], "contours": [[1, -1]],
     "mesh": {"points": [[5, 0, 0], [0, 5, 0], [5, 0, 8]], "normals": [[1, 0, 0], [0, 1, 0], [1, 0, 0]],
              "triangles": [[0, 1, 2]]}}]})");
  recipe("adapter/useTarnTess=0\n");
  // The fallback isn't an error: the job succeeds and only a message tells of it.
  EXPECT_EQ(convert("seam.prt"), 0) << messages_;
  EXPECT_THAT(messages_, HasSubstr("Face 13 of SEAM.PRT takes the host's triangles"));
  EXPECT_EQ(found.triangles.size(), 1u);
}

// If a host function fails, the part must still be complete, or else the job must fail.
TEST_F(Exact, NoFaceIsLostInSilence) {
  // Collects the host functions whose names contain one of the topics. The `break` below adds a
  // function only once, even if several topics match.
  std::vector<host::Function*> functions;
  for (const HostFunctionEntry& entry : host::functionTable()) {
    const std::string name = entry.name;
    for (const char* topic : {"Surf", "Edge", "Tessellation", "Geomitem"}) {
      if (name.find(topic) == std::string::npos) continue;
      // Names in the table are two characters longer than those that findFunction takes.
      functions.push_back(host::findFunction(name.substr(0, name.size() - 2)));
      break;
    }
  }
  for (const char* settings : {"adapter/outputAnalytical=1\nadapter/outputWireframe=1\n",
                               "adapter/outputAnalytical=1\nadapter/useTarnTess=0\n"}) {
    recipe(settings);
    // The counters are reset so that the undisturbed conversion shows which functions this setting
    // calls. Making a function fail that is never called would prove nothing.
    for (host::Function* function : functions) function->calls = 0;
    EXPECT_EQ(convertSolid(kPlate), 0);
    int tried = 0;
    for (host::Function* function : functions) {
      if (function->calls == 0) continue;
      SCOPED_TRACE(function->name);
      fail(function->name.c_str(), ZEM_TK_GENERAL_ERROR);
      // Both outcomes are allowed: a failed job, or a successful one whose body is closed and has
      // the right volume and area. A successful job with a missing face is the case that this
      // catches.
      if (convertSolid(kPlate) == 0) expectSolid(12000 - 250 * kPi, 3800 + 50 * kPi);
      // Ends the failure before the next function is tried, so that one function at a time fails.
      repair();
      tried++;
    }
    // Guards against an empty test. If names changed and the topics matched hardly any function,
    // the loop would pass without having tried much.
    EXPECT_GT(tried, 10);
  }
}

TEST_F(Exact, FacesAndEdgesOfAPlateAreAllThere) {
  recipe("adapter/outputAnalytical=1\nadapter/outputWireframe=1\n");
  EXPECT_EQ(convertSolid(kPlate), 0) << messages_;
  // The two faces with two loops are the top and bottom, each with the hole in it. Four plain
  // faces form the sides, and the last two, of another kind of surface, are the halves of the
  // hole's wall.
  EXPECT_THAT(found.faces,
              ElementsAre("A10 5, 2 loops", "A11 5, 2 loops", "A12 5, 1 loop", "A13 5, 1 loop",
                          "A14 5, 1 loop", "A15 5, 1 loop", "A16 2, 1 loop", "A17 2, 1 loop"));
  // The outline has 4 edges at the top, 4 at the bottom and 4 upright ones. The hole, divided into
  // two halves, adds 4 half circles and 2 lines, which makes 18.
  EXPECT_EQ(found.uses.size(), 18u);
  EXPECT_EQ(std::set<std::string>(found.lines.begin(), found.lines.end()).size(), 18u);
  // Together with the number of different ids, this shows that each edge is listed exactly once,
  // although two faces share it.
  EXPECT_EQ(found.lines.size(), 18u);
}

// The triangles are coarse, so the edges reach beyond their corners.
TEST_F(Exact, PlanesReachAsFarAsTheirEdges) {
  for (const char* settings : {"", "adapter/useTarnTess=0\n"}) {
    SCOPED_TRACE(settings);
    recipe("adapter/outputAnalytical=1\nadapter/chordHeight=5\n" + std::string(settings));
    EXPECT_EQ(convertSolid(R"("extrusion": {"outline": [{"arc": [[0, 0], 10, -61, 203]}, [-20, -13],
                                                        [3, -20]], "height": 6})"),
              0)
        << messages_;
    // found.beyond stays 0 if no edge is examined, so without this check the next one could pass
    // for nothing.
    EXPECT_FALSE(found.uses.empty());
    EXPECT_LT(found.beyond, 1e-9);
  }
}

TEST_F(Exact, UnitsAndAxesAreThoseOfTheFile) {
  for (const char* settings : {"", "adapter/useTarnTess=0\n"}) {
    SCOPED_TRACE(settings);
    recipe("adapter/outputAnalytical=1\nadapter/rot=2\n" + std::string(settings));
    model("plug.prt", R"({"units": "inch", "solids": [{"id": 10, "cylinder": [5, 20]}]})");
    EXPECT_EQ(convert("plug.prt"), 0) << messages_;
    constexpr double kInch = 25.4;
    // expectSolid takes millimetres, so the volume in cubic inches is multiplied by 25.4 three
    // times and the area twice.
    expectSolid(500 * kPi * kInch * kInch * kInch, 250 * kPi * kInch * kInch);
    expectExactForm();
    double height = 0;
    // Looking at the first corner of each triangle is enough, because the triangles of the end
    // face have all their corners at the full height.
    for (const Corners& corners : found.triangles) height = std::max(height, corners[0].y);
    // The height is 20 inches, or 0.508 m. It appears along y and not along z, the cylinder's own
    // axis, because of the setting "rot".
    EXPECT_NEAR(height, 0.508, 1e-6);
  }
}

// The model is placed with a mirroring transform, as inherited models may be.
TEST_F(Exact, PlacedModelsMoveWithTheirEdges) {
  for (const int useTarnTess : {1, 0}) {
    SCOPED_TRACE(useTarnTess);
    recipe("adapter/outputAnalytical=1\nadapter/outputWireframe=1\n");
    const PartJob part(R"({"solids": [{"id": 10, "cylinder": [5, 20]}]})");
    part->useTarnTess = useTarnTess;
    part->model->placed = true;
    // Swaps x and y, which mirrors the model, and then shifts it by 100 along x: the point (5, 0,
    // 0) moves to (100, 5, 0).
    constexpr double kMirror[16] = {0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 100, 0, 0, 1};
    std::copy_n(kMirror, 16, part->model->placement);
    // This test calls the conversion of the part directly and not through convert(), so it has to
    // reset the results itself.
    found = {};
    EXPECT_EQ(dtarnFileConvertPart(part.job), 0);
    // The part names no units and its lengths count as metres here. A volume of 500 pi cubic
    // metres is 500e9 pi cubic millimetres.
    expectSolid(500e9 * kPi, 250e6 * kPi);
    // Fails if only the faces or only the edges were moved, because the edges would then no longer
    // lie on their faces.
    expectExactForm();
    // The cylinder of radius 5 now stands around x = 100, so its corners lie at 95 or more.
    // Without the placement they would lie between -5 and 5.
    for (const Corners& corners : found.triangles) EXPECT_GT(corners[0].x, 94);
  }
}

}  // namespace
