// Checks that the surfaces, edges and triangles which the host gives for a face agree with each
// other. Points on them are computed by separate formulas in this file.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>
#include <string>

#include "host/standin/geometry/vector.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/test_folder.h"

using host::Point;
using testing::HasSubstr;
using namespace host;  // NOLINT: sums of points

namespace {

// ---- Formulas

Point pointOf(const double* p) { return {p[0], p[1], p[2]}; }

// Computes a B-spline function by its recursive definition.
double basis(const double* knots, int count, int i, int degree, double t) {
  // The recursion ends at degree 0, where the function is 1 on one knot interval and 0 elsewhere.
  // Intervals are half open, so that a knot between two of them counts once. The last knot would
  // then belong to none, so `isLast` gives it to the last interval that isn't empty. With the
  // knots 0, 0, 1, 1 and t = 1 that is interval 1, from 0 to 1, and not the empty interval 2.
  // Without this, all functions would be 0 at the end of a curve, and `at` would divide by a
  // weight of 0.
  if (degree == 0) {
    const bool isLast = t == knots[count - 1] && knots[i + 1] == t && knots[i] < t;
    return (knots[i] <= t && t < knots[i + 1]) || isLast;
  }
  double sum = 0;
  // Repeated knots make this span empty. Its term counts as 0 by convention, and skipping it
  // avoids 0 / 0. The same holds for the second term.
  if (knots[i + degree] > knots[i]) {
    sum += (t - knots[i]) / (knots[i + degree] - knots[i]) * basis(knots, count, i, degree - 1, t);
  }
  if (knots[i + degree + 1] > knots[i + 1]) {
    sum += (knots[i + degree + 1] - t) / (knots[i + degree + 1] - knots[i + 1]) *
           basis(knots, count, i + 1, degree - 1, t);
  }
  return sum;
}

// Returns the point at a share, 0 to 1, of the whole curve.
Point at(const ZemCurvedata& c, double share) {
  // Circles and ellipses share this formula: `a` and `b` are the radii along the perpendicular
  // unit vectors `x` and `y`, and the angles are in radians. The share is one of the angle, not of
  // the length, which makes a difference on an ellipse.
  const auto round = [&](const Point& centre, const Point& x, const Point& y, double a, double b,
                         double first, double last) {
    const double angle = std::lerp(first, last, share);
    return centre + a * cos(angle) * x + b * sin(angle) * y;
  };
  switch (c.type) {
    case ZEM_CURVE_LINE:
      return between(pointOf(c.line.end1), pointOf(c.line.end2), share);
    case ZEM_CURVE_ARC:
      return round(pointOf(c.arc.origin), pointOf(c.arc.vector1), pointOf(c.arc.vector2),
                   c.arc.radius, c.arc.radius, c.arc.startAngle, c.arc.endAngle);
    case ZEM_CURVE_ELLIPSE:
      // An ellipse comes with a normal and one axis only. The cross product in this order gives
      // the second axis, so that angles grow counter-clockwise around the normal.
      return round(pointOf(c.ellipse.centre), pointOf(c.ellipse.xAxis),
                   cross(pointOf(c.ellipse.normal), pointOf(c.ellipse.xAxis)), c.ellipse.xRadius,
                   c.ellipse.yRadius, c.ellipse.startAngle, c.ellipse.endAngle);
    case ZEM_CURVE_B_SPLINE: {
      const auto& s = c.bspline;
      // A B-spline is defined only from knot `degree` to knot `pointCount`, where its functions
      // add up to 1. With degree 3, 4 points and the knots 0, 0, 0, 0, 1, 1, 1, 1, these are knots
      // 3 and 4, so t runs from 0 to 1.
      const double t = std::lerp(s.knots[c.degree], s.knots[s.pointCount], share);
      Point sum = {};
      double weight = 0;
      for (int i = 0; i < s.pointCount; i++) {
        // Without weights, each point counts as 1. Then `weight` ends up as 1, but for rounding,
        // and the division below changes nothing. With weights, it makes the curve rational.
        const double w =
            (s.weights ? s.weights[i] : 1) * basis(s.knots, s.knotCount, i, c.degree, t);
        sum = sum + w * pointOf(s.points[i]);
        weight += w;
      }
      return (1 / weight) * sum;
    }
    default:
      // Types without a formula here, such as ZEM_CURVE_CIRCLE, make the test fail but let it go
      // on with the origin as the point. Curves of such types have to be checked by their B-spline
      // form.
      ADD_FAILURE() << "curve of type " << c.type;
      return {};
  }
}

// The counterpart for surfaces takes u and v as they are, not as shares of the range. For surfaces
// of revolution, u is the angle around e3 in radians.
Point at(const ZemSurfacedata& s, double u, double v) {
  const auto& f = s.frame;
  const auto inFrame = [&](const Point& p) {
    return pointOf(f.origin) + p[0] * pointOf(f.e1) + p[1] * pointOf(f.e2) + p[2] * pointOf(f.e3);
  };
  // Turns the point by u around the third axis while it is still in the coordinates of the frame,
  // and only then moves it into the model. The other order would turn it around the axis of the
  // model. Callers give the point at u = 0, for example {radius, 0, v} for a cylinder.
  const auto turned = [&](const Point& p) {
    return inFrame({p[0] * cos(u) - p[1] * sin(u), p[0] * sin(u) + p[1] * cos(u), p[2]});
  };
  switch (s.type) {
    case ZEM_SURFACE_PLANE:
      return inFrame({u, v, 0});
    case ZEM_SURFACE_CYLINDER:
      return turned({f.values[0], 0, v});
    case ZEM_SURFACE_CONE:
      // Here v is the height above the tip, and `values[0]` is the angle between axis and side. At
      // v = 0 the radius is 0, so all u give the same point there.
      return turned({v * tan(f.values[0]), 0, v});
    case ZEM_SURFACE_TORUS:
      // `values[0]` is the radius of the circle on which the centre of the tube runs, `values[1]`
      // is the radius of the tube, and v is the angle around the tube. At v = 0 the point is on
      // the outermost circle.
      return turned({f.values[0] + f.values[1] * cos(v), 0, f.values[1] * sin(v)});
    case ZEM_SURFACE_RULED:
      // Both curves are taken at the same share u, and v goes straight from the first to the
      // second. Since `at` takes shares of the whole curve, u must lie between 0 and 1 here, as
      // must v for a revolved curve.
      return inFrame(between(at(f.curves[0], u), at(f.curves[1], u), v));
    case ZEM_SURFACE_REVOLVED:
      return turned(at(f.curves[0], v));
    case ZEM_SURFACE_TABULATED_CYLINDER:
      return inFrame(at(f.curves[0], u) + Point{0, 0, v});
    case ZEM_SURFACE_NURBS: {
      // The points of a NURBS surface are in the coordinates of the model already, so the frame
      // isn't applied to them.
      const auto& n = s.nurbs;
      // The number of points in each direction follows from the knots: 6 knots of degree 2 belong
      // to 6 - 2 - 1 = 3 points, and 4 knots of degree 1 to 2. The product must be the length of
      // the one list of points.
      const int countU = n.uKnotCount - n.uDegree - 1, countV = n.vKnotCount - n.vDegree - 1;
      EXPECT_EQ(n.pointCount, countU * countV);
      Point sum = {};
      double weight = 0;
      for (int i = 0; i < countU; i++) {
        const double byU = basis(n.uKnots, n.uKnotCount, i, n.uDegree, u);
        // At most `uDegree` + 1 of the functions differ from 0 at a given u. Skipping the other
        // rows leaves the sums as they are and saves the recursion for v.
        if (byU == 0) continue;
        for (int j = 0; j < countV; j++) {
          // Points and weights are stored row by row, with v running fastest. With 3 points along
          // u and 2 along v, the point i = 2, j = 1 is at place 5.
          const int place = i * countV + j;
          const double w = (n.weights ? n.weights[place] : 1) * byU *
                           basis(n.vKnots, n.vKnotCount, j, n.vDegree, v);
          sum = sum + w * pointOf(n.points[place]);
          weight += w;
        }
      }
      return (1 / weight) * sum;
    }
    default:
      ADD_FAILURE() << "surface of type " << s.type;
      return {};
  }
}

// ---- The host's answers

template <class T>
std::vector<T> toVector(T* array) {
  // A null array stands for an empty list, so it mustn't reach `arraySize`. The elements are
  // copied, and the array still belongs to the one who got it.
  return array ? std::vector<T>(array, array + arraySize(array)) : std::vector<T>();
}

// Visitor for faces: `data` must point to a vector of ZemSurface, since nothing checks the cast.
// It returns 0 so that the visit goes on to the next face.
int note(ZemSurface surface, int, void* data) {
  static_cast<std::vector<ZemSurface>*>(data)->push_back(surface);
  return 0;
}

// Gives the faces in the order of the visit. Several tests rely on that order and pick faces by
// their index.
std::vector<ZemSurface> facesOf(ZemMdl model) {
  std::vector<ZemSurface> faces;
  serve::ZemSolidSurfaceVisit(model, note, nullptr, &faces);
  return faces;
}

// A point on a face, in the same u and v that `at` takes for its surface.
struct Parameter {
  double u, v;
};

// Returns the parameters of an edge's points on one of its faces, in the direction of the face's
// contour.
std::vector<Parameter> along(ZemEdge edge, ZemSurface face) {
  // The host gives the points of an edge once for each of its two faces, in the direction of the
  // edge. `lists[i]` holds the parameters on `faces[i]`, and is null where there is no face.
  ZemSurface faces[2];
  ZemPoint2d* lists[2];
  int direction = 0;
  EXPECT_EQ(serve::ZemEdgeTessellationGet(edge, nullptr, &faces[0], &faces[1], &lists[0], &lists[1],
                                          nullptr),
            0);
  EXPECT_EQ(serve::ZemEdgeDirGet(edge, face, &direction), 0);
  std::vector<Parameter> points;
  for (int i = 0; i < 2; i++) {
    const int count = lists[i] ? arraySize(lists[i]) : 0;
    // Only the list of the wanted face is used. The faces have parameters of their own, so the
    // numbers of the other list would mean other points on this surface.
    for (int k = 0; k < count && faces[i] == face; k++) {
      // If the contour runs against the edge, the list is read from its end: with 3 points, k = 0
      // takes point 2. This way the ends of successive edges follow each other in the contour.
      const double* uv = lists[i][direction > 0 ? k : count - 1 - k];
      points.push_back({uv[0], uv[1]});
    }
    // Both lists belong to the caller, so the one that wasn't used goes back as well.
    giveBack(lists[i]);
  }
  // An edge has at least its two ends. `checkEdge` relies on this when it divides by the number of
  // steps.
  EXPECT_GE(points.size(), 2u);
  return points;
}

// Sums over all faces that went through `checkFace`. The edges are kept as a set of ids, because
// an edge between two faces turns up in the contours of both but must count once.
struct Counts {
  int faces = 0, contours = 0;
  std::set<int> edges;
};

// Gives each test a folder of its own from which the host reads models, and holds the checks that
// the tests share. A test writes a model as JSON with `read`, passes its faces to `checkFace`,
// which compares surfaces, contours and edges by the formulas above, and often to `measure`, which
// looks at the triangles. At the end of a test all models are erased, and only then must the
// report on functions be empty. The body of the destructor runs before `folder_` goes away, so the
// files are still there at that time.
class Exact : public testing::Test {
 protected:
  Exact() { session.directory = folder_.path; }
  ~Exact() override {
    eraseAll();
    EXPECT_EQ(reportFunctions(), "");
  }

  // The file has the same name for all models. Tests that read several in a loop therefore call
  // eraseAll() before they read the next one.
  ZemMdl read(const std::string& text) {
    folder_.write("part.prt", text);
    Model* model = nullptr;
    EXPECT_EQ(retrieveModel("part", ZEM_MDL_PART, &model), 0);
    return host::handleOf(model);
  }

  // Checks that contours are closed and have the right direction, and that their edges lie on both
  // faces.
  void checkFace(ZemMdl model, ZemSurface face, Counts* counts) {
    // An ASSERT that fails leaves only this function, and the test goes on. The face then isn't
    // counted at the end, which shows where a test compares the number of faces.
    ZemGeomitemdata* data = nullptr;
    ASSERT_EQ(serve::ZemSurfaceDataGet(face, &data), 0);
    ASSERT_EQ(data->type, ZEM_ITEM_SURFACE);
    const ZemSurfacedata& surface = *data->surface;
    checkNurbs(face, surface);
    double area = 0;  // measured in the parameters u and v
    for (const ZemContour& contour : toVector(data->contours)) {
      // The points of the whole contour, edge after edge. Where two edges meet, the common point
      // is in it twice.
      std::vector<Parameter> round;
      for (int id : toVector(contour.edgeIds)) {
        ZemEdge edge = nullptr;
        ASSERT_EQ(serve::ZemEdgeInit(model, id, &edge), 0) << id;
        const std::vector<Parameter> points = along(edge, face);
        if (!round.empty()) {
          // The ends are compared in space and not by their parameters. At the tip of a cone, one
          // edge can end and the next begin at different u, though it is the same point.
          EXPECT_LT(distance(at(surface, round.back().u, round.back().v),
                             at(surface, points[0].u, points[0].v)),
                    kSame)
              << "before edge " << id;
        }
        // Repeated points do no harm to the area below, as two equal neighbours add 0. At the tip
        // of a cone, the two ends with different u supply the side of the contour along v = 0.
        round.insert(round.end(), points.begin(), points.end());
        checkEdge(edge, face, surface, points);
        counts->edges.insert(id);
      }
      // The last edge must lead back to the start of the first.
      EXPECT_LT(distance(at(surface, round.back().u, round.back().v),
                         at(surface, round[0].u, round[0].v)),
                kSame);
      double own = 0;
      for (size_t i = 0; i < round.size(); i++) {
        const Parameter &a = round[i], &b = round[(i + 1) % round.size()];
        // The area of a polygon is the sum of the signed triangles between the origin and its
        // sides, positive if it runs counter-clockwise. The square (0, 0), (1, 0), (1, 1), (0, 1)
        // gives 0 + 0.5 + 0.5 + 0 = 1. The modulo above adds the side from the last point to the
        // first.
        own += (a.u * b.v - b.u * a.v) / 2;
        // The range that the host names for the surface must hold the whole contour. Rounding may
        // carry points over its border by `kSame`.
        EXPECT_GE(a.u, surface.uvMin[0] - kSame);
        EXPECT_LE(a.u, surface.uvMax[0] + kSame);
        EXPECT_GE(a.v, surface.uvMin[1] - kSame);
        EXPECT_LE(a.v, surface.uvMax[1] + kSame);
      }
      // With orientation -1 the normal points the other way, so a contour that is clockwise in u
      // and v is counter-clockwise when seen from outside. After this change of sign, contours
      // with traversal 1 must have a positive area, and the others, around holes, a negative one.
      EXPECT_EQ(own * surface.orientation > 0, contour.traversal == 1);
      area += own * surface.orientation;
      counts->contours++;
    }
    // Holes have taken away from the sum by now. Something must be left of the face.
    EXPECT_GT(area, 0);
    counts->faces++;
    serve::ZemGeomitemdataFree(&data);
  }

  // Compares three descriptions of an edge at the same places: the surface at the parameters in
  // `points`, the curve of the edge, and the edge as a B-spline. `points` must come from `along`
  // for this edge and face, because the order has to fit `direction`.
  static void checkEdge(ZemEdge edge, ZemSurface face, const ZemSurfacedata& surface,
                        const std::vector<Parameter>& points) {
    ZemGeomitemdata* data = nullptr;
    ZemCurvedata* spline = nullptr;
    int direction = 0;
    ASSERT_EQ(serve::ZemEdgeDataGet(edge, &data), 0);
    ASSERT_EQ(serve::ZemEdgeToNURBS(edge, &spline), 0);
    ASSERT_EQ(serve::ZemEdgeDirGet(edge, face, &direction), 0);
    ASSERT_EQ(data->type, ZEM_ITEM_EDGE);
    for (size_t i = 0; i < points.size(); i++) {
      // `points` runs with the contour, but shares count along the curve. With 5 points and a
      // contour against the edge, point 1 is at share 0.75. The points must therefore lie at equal
      // steps of the curve's parameter, and the B-spline must run at the same pace as the curve.
      // The same shape alone isn't enough.
      const double way = double(i) / (points.size() - 1), share = direction > 0 ? way : 1 - way;
      const Point point = at(surface, points[i].u, points[i].v);
      EXPECT_LT(distance(point, at(*data->curve, share)), kSame) << share;
      EXPECT_LT(distance(point, at(*spline, share)), kSame) << share;
    }
    serve::ZemGeomitemdataFree(&data);
    serve::ZemCurvedataFree(spline);
  }

  // Compares the surface with its NURBS form and with the host's own evaluation. All three must
  // give the same point for the same u and v, so the NURBS form has to keep the parameters, too.
  static void checkNurbs(ZemSurface face, const ZemSurfacedata& surface) {
    ZemSurfacedata* nurbs = nullptr;
    ASSERT_EQ(serve::ZemSurfaceToNURBS(face, &nurbs), 0);
    for (double share : {0.0, 0.13, 0.5, 0.77, 1.0}) {
      const double u = std::lerp(surface.uvMin[0], surface.uvMax[0], share);
      // The square keeps the samples off a straight line through the range: a share of 0.5 for u
      // goes with 0.75 for v. The shares 0 and 1 give two opposite corners of the range, where the
      // last knots matter.
      const double v = std::lerp(surface.uvMin[1], surface.uvMax[1], 1 - share * share);
      EXPECT_LT(distance(at(surface, u, v), at(*nurbs, u, v)), kSame) << share;
      const double uv[] = {u, v};
      Point point;
      ASSERT_EQ(serve::ZemSurfaceXyzdataEval(face, uv, point.data()), 0);
      // The host's evaluation must match the formula almost to the last digit, while the NURBS
      // form above has the wider limit `kSame`.
      EXPECT_LT(distance(at(surface, u, v), point), 1e-11);
    }
    serve::ZemSurfacedataFree(nurbs);
  }

  // What `measure` finds out about the triangles of some faces together. `corners` has them
  // counter-clockwise as seen from outside, unlike the host's lists.
  struct Mesh {
    double volume = 0, area = 0;
    int triangles = 0, open = 0;  // `open`: directed edges without an opposite one
    double steepest = 1;          // cosine between a triangle and the normals at its corners
    std::vector<std::array<Point, 3>> corners;
  };
  static Mesh measure(const std::vector<ZemSurface>& faces, double angle, double chordHeight) {
    Mesh mesh;
    // Counts the sides of triangles by their exact end points, without tolerance. Two faces fit
    // together only if their points on the common edge are equal to the last bit. A tiny gap
    // leaves sides without a partner.
    std::map<std::pair<Point, Point>, int> edges;
    for (ZemSurface face : faces) {
      ZemTessellationInput input;
      ZemTessellation tessellation;
      ZemPoint3d *points, *normals;
      ZemTriangle* triangles;
      serve::ZemSurfacetessellationinputAlloc(&input);
      // A limit of 0 doesn't bind, so tests can try either limit alone.
      serve::ZemSurfacetessellationinputAnglecontrolSet(input, angle);
      serve::ZemSurfacetessellationinputChordheightSet(input, chordHeight);
      serve::ZemSurfaceTessellationGet(face, input, &tessellation);
      serve::ZemTessellationVerticesGet(tessellation, &points);
      serve::ZemTessellationNormalsGet(tessellation, &normals);
      serve::ZemTessellationFacetsGet(tessellation, &triangles);
      for (int i = 0; i < arraySize(triangles); i++) {
        const int* t = triangles[i];  // clockwise
        // The second and third corners are swapped, so that the cross product below points out of
        // the body.
        const Point a = pointOf(points[t[0]]), b = pointOf(points[t[2]]), c = pointOf(points[t[1]]);
        const Point side = cross(b - a, c - a);
        // This is the signed volume of the tetrahedron between the origin and the triangle. For a
        // closed surface the parts outside the body cancel out, wherever the origin is. If a face
        // were turned inside out, its part would have the wrong sign and the sum would be off.
        mesh.volume += dot(a, cross(b, c)) / 6;
        mesh.area += length(side) / 2;
        mesh.triangles++;
        mesh.corners.push_back({a, b, c});
        for (int k = 0; k < 3; k++) {
          // Keeps the worst corner of all triangles: 1 means that the normal there is
          // perpendicular to the triangle, and a negative value that it points to the other side.
          mesh.steepest = std::min(mesh.steepest, dot(unit(side), pointOf(normals[t[k]])));
        }
        for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
          // The neighbour of a triangle runs along their common side the other way, so its two
          // entries cancel these two. A side without a neighbour leaves 1 and -1 and adds 2 to
          // `open`. Two neighbours that are turned differently leave 2 and -2, so this finds wrong
          // directions as well as gaps.
          edges[{from, to}]++;
          edges[{to, from}]--;
        }
      }
      // The three arrays belong to the caller and are given back apart from the tessellation that
      // they came from.
      giveBack(points);
      giveBack(normals);
      giveBack(triangles);
      serve::ZemTessellationFree(tessellation);
      serve::ZemSurfacetessellationinputFree(input);
    }
    for (const auto& [edge, count] : edges) mesh.open += count != 0;
    return mesh;
  }

  // The distance up to which two points count as the same, in the unit of the model. It is also
  // the slack for u and v at the border of their range.
  static constexpr double kSame = 1e-6;
  TestFolder folder_;
};

TEST_F(Exact, SolidsFitTogether) {
  // The outline of the slot is made of two half circles of radius 10 whose centres are 50 apart:
  // the area is 100 pi + 50 * 20, and the circumference 20 pi + 2 * 50. The holes are a circle of
  // radius 4 and a rectangle of 10 by 6, which take 16 pi + 60 from the area and add 8 pi + 32 to
  // the edges.
  const double slot = kPi * 100 + 1000 - 16 * kPi - 60, slotEdge = 20 * kPi + 100 + 8 * kPi + 32;
  // Length of the side of a cone whose radius changes from 10 to 4 over a height of 12.
  const double slant = std::hypot(6, 12);
  const struct {
    const char* name;
    const char* form;
    // Full circles come in two halves, since no face may close on itself. An extrusion with n
    // sides, holes included, has n + 2 faces and 3 n edges. The slot has 4 sides outside and 2 + 4
    // in its holes, which makes 12 faces and 30 edges. Its two caps have 3 contours each, the
    // other 10 faces one, together 16.
    int faces, contours;
    size_t edges;
    // An area of 0 isn't checked. The volume of the spline is a whole number because its points
    // are symmetric about (20, 20): what the curve adds above the line y = 20 it takes away below,
    // which leaves 40 * 20 * 10.
    double volume, area;
  } cases[] = {
      {"box", R"("box": [40, 30, 10])", 6, 6, 12, 12000, 3800},
      {"cylinder", R"("cylinder": [5, 20])", 4, 4, 6, 500 * kPi, 250 * kPi},
      {"cone", R"("cone": [10, 4, 12])", 4, 4, 6, 624 * kPi, (116 + 14 * slant) * kPi},
      {"upturned cone", R"("cone": [4, 10, 12])", 4, 4, 6, 624 * kPi, (116 + 14 * slant) * kPi},
      {"cone with a tip", R"("cone": [5, 0, 12])", 3, 3, 4, 100 * kPi, 90 * kPi},
      {"sphere", R"("sphere": 6)", 2, 2, 2, 288 * kPi, 144 * kPi},
      {"torus", R"("torus": [10, 3])", 4, 4, 8, 180 * kPi * kPi, 120 * kPi * kPi},
      {"box with a hole",
       R"("extrusion": {"outline": [[0, 0], [40, 0], [40, 30], [0, 30]],
                        "holes": [{"circle": [[20, 15], 5]}], "height": 10})",
       8, 10, 18, 12000 - 250 * kPi, 3800 + 50 * kPi},
      {"slot, its outline clockwise",
       R"("extrusion": {"outline": [{"arc": [[50, 0], 10, 90, -90]}, {"arc": [[0, 0], 10, 270, 90]}],
                        "holes": [{"circle": [[0, 0], 4]}, [[20, -3], [30, -3], [30, 3], [20, 3]]],
                        "height": 6})",
       12, 16, 30, 6 * slot, 2 * slot + 6 * slotEdge},
      {"ellipse", R"("extrusion": {"height": 10, "outline": [{"ellipse": [[0, 0], 20, 10, 0, 180]},
                                                             {"ellipse": [[0, 0], 20, 10, 180, 360]}]})",
       4, 4, 6, 2000 * kPi, 0},
      {"spline",
       R"("extrusion": {"height": 10, "outline": [[0, 0], [40, 0], {"spline": {"degree": 3,
                    "knots": [0, 0, 0, 0, 1, 1, 1, 1], "points": [[40, 20], [30, 30], [10, 10], [0, 20]]}}]})",
       6, 6, 12, 8000, 0},
  };
  // Each solid is also read turned and mirrored. The third axis of the mirrored one has the
  // opposite sign, which makes the axes left-handed. Directions of contours, normals and triangles
  // must still come out as seen from outside, or the volume would be negative.
  const struct {
    const char* name;
    const char* keys;
  } places[] = {
      {"", ""},
      {", turned", R"(, "at": [5, 6, 7], "axes": [[0.6, 0.8, 0], [0, 0, 1], [0.8, -0.6, 0]])"},
      {", mirrored", R"(, "at": [5, 6, 7], "axes": [[0.6, 0.8, 0], [0, 0, 1], [-0.8, 0.6, 0]])"},
  };
  for (const auto& c : cases) {
    for (const auto& place : places) {
      SCOPED_TRACE(std::string(c.name) + place.name);
      const ZemMdl model =
          read(std::string(R"({"solids": [{"id": 10, )") + c.form + place.keys + "}]}");
      const std::vector<ZemSurface> faces = facesOf(model);
      Counts counts;
      for (ZemSurface face : faces) checkFace(model, face, &counts);
      EXPECT_EQ(counts.faces, c.faces);
      EXPECT_EQ(counts.contours, c.contours);
      EXPECT_EQ(counts.edges.size(), c.edges);

      double mass[46];
      serve::ZemSolidMassPropertyGet_int(model, nullptr, 0x8000, mass);
      // The limit is far too narrow for a volume that is summed up from the triangles of
      // `measure`, so the host has to compute it from the exact shapes.
      EXPECT_NEAR(mass[0], c.volume, 1e-9 * c.volume);
      if (c.area > 0) { EXPECT_NEAR(mass[1], c.area, 1e-9 * c.area); }
      for (const double angle : {0.5, 0.05}) {
        const Mesh mesh = measure(faces, angle, 0);
        EXPECT_EQ(mesh.open, 0);
        // No corner's normal may lean away from its triangle by as much as the angle that was
        // asked for.
        EXPECT_GT(mesh.steepest, std::cos(angle));
        // The error of triangles on a curved face falls with the square of the angle. This allows
        // 12.5 % at 0.5, and 0.125 % at 0.05.
        EXPECT_NEAR(mesh.volume, c.volume, angle * angle / 2 * c.volume);
      }
      eraseAll();
    }
  }
}

// Checks faces that enclose a body. The finer the triangles, the nearer their volume must be to
// that of the exact faces.
TEST_F(Exact, FacesFitTogether) {
  // Two discs of radius 5 at the heights 0 and 10, each bordered by two half circles. A negative
  // number in a contour means that the edge is run backwards: the lower disc faces down, so its
  // contour is clockwise from above. The list of faces is left open, and each case adds the faces
  // between the discs and closes it.
  const std::string caps = R"(
      "edges": [{"id": 1, "arc": [[0, 0], 5, 0, 180]}, {"id": 2, "arc": [[0, 0], 5, 180, 360]},
                {"id": 3, "arc": [[0, 0], 5, 0, 180], "at": [0, 0, 10]},
                {"id": 4, "arc": [[0, 0], 5, 180, 360], "at": [0, 0, 10]}],
      "faces": [{"id": 11, "surface": {"plane": true, "reversed": true}, "contours": [[-2, -1]]},
                {"id": 12, "surface": {"plane": true, "at": [0, 0, 10]}, "contours": [[3, 4]]}, )";
  // Two half circles, one above the other. The case that rules a face between them uses them
  // twice, the second time turned by half a turn.
  const std::string arcs =
      R"([{"arc": [[0, 0], 5, 0, 180]}, {"arc": [[0, 0], 5, 0, 180], "at": [0, 0, 10]}])";
  // The floor of the twisted body. Its corners go 0, 3, 2, 1, so that it faces down. The roof
  // rises from 5 to 8 and falls again from corner to corner, which is 6.5 on average over 9 * 9.
  const std::string square = R"("points": [[0, 0, 0], [9, 0, 0], [9, 9, 0], [0, 9, 0]],
      "faces": [{"id": 11, "corners": [0, 3, 2, 1]}, )";
  const struct {
    const char* name;
    std::string text;
    double volume;  // 0: not known
  } cases[] = {
      {"revolved curve through points", caps + R"(
          {"id": 13, "surface": {"revolved": {"through": [[5, 0, 0], [7, 0, 4], [5, 0, 10]]}, "range": [0, 180, 0, 1]}},
          {"id": 14, "surface": {"revolved": {"through": [[5, 0, 0], [7, 0, 4], [5, 0, 10]]}, "range": [180, 360, 0, 1]}}])",
       0},
      {"revolved arc", caps + R"(
          {"id": 13, "surface": {"revolved": {"arc": [[5, 5], 5, -90, 90], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]}},
           "range": [0, 180, 0, 1]},
          {"id": 14, "surface": {"revolved": {"arc": [[5, 5], 5, -90, 90], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]}},
           "range": [180, 360, 0, 1]}])",
       250 * kPi + 125 * kPi * kPi + 500 * kPi / 3},
      {"ruled between arcs",
       caps + R"(
          {"id": 13, "surface": {"ruled": )" +
           arcs + R"(, "range": [0, 1, 0, 1]}},
          {"id": 14, "surface": {"ruled": )" +
           arcs + R"(, "range": [0, 1, 0, 1]}, "axes": [[-1, 0, 0], [0, -1, 0], [0, 0, 1]]}])",
       250 * kPi},
      {"rational quarters",
       R"("faces": [)" +
           [] {
             // Four quarters of a cylinder of radius 5 and height 10, and their caps.
             std::string faces;
             // Each set of axes turns the same quarter on by 90 degrees. The middle weight is the
             // cosine of 45 degrees, with which a spline of degree 2 is exactly a quarter of a
             // circle. The sides of these faces must then be recognized as the arcs in the list of
             // edges.
             for (const char* axes :
                  {"[[1, 0, 0], [0, 1, 0], [0, 0, 1]]", "[[0, 1, 0], [-1, 0, 0], [0, 0, 1]]",
                   "[[-1, 0, 0], [0, -1, 0], [0, 0, 1]]", "[[0, -1, 0], [1, 0, 0], [0, 0, 1]]"}) {
               // The length of the text so far serves to make up the id. It grows with each
               // quarter, so no two ids are equal, and none is below 20, which keeps them apart
               // from 11 and 12.
               faces += R"({"id": )" + std::to_string(20 + faces.size()) +
                        R"(, "surface": {"range": [0, 1, 0, 1], "axes": )" + axes + R"(,
             "nurbs": {"degrees": [2, 1], "knots": [[0, 0, 0, 1, 1, 1], [0, 0, 1, 1]],
                       "points": [[[5, 0, 0], [5, 0, 10]], [[5, 5, 0], [5, 5, 10]], [[0, 5, 0], [0, 5, 10]]],
                       "weights": [[1, 1], [0.70710678118654752, 0.70710678118654752], [1, 1]]}}}, )";
             }
             // The text ends with a comma, as the two caps follow in the same list.
             return faces;
           }() +
           R"({"id": 11, "surface": {"plane": true, "reversed": true}, "contours": [[-4, -3, -2, -1]]},
                {"id": 12, "surface": {"plane": true, "at": [0, 0, 10]}, "contours": [[5, 6, 7, 8]]}],
        "edges": [{"id": 1, "arc": [[0, 0], 5, 0, 90]}, {"id": 2, "arc": [[0, 0], 5, 90, 180]},
                  {"id": 3, "arc": [[0, 0], 5, 180, 270]}, {"id": 4, "arc": [[0, 0], 5, 270, 360]},
                  {"id": 5, "arc": [[0, 0], 5, 0, 90], "at": [0, 0, 10]}, {"id": 6, "arc": [[0, 0], 5, 90, 180], "at": [0, 0, 10]},
                  {"id": 7, "arc": [[0, 0], 5, 180, 270], "at": [0, 0, 10]}, {"id": 8, "arc": [[0, 0], 5, 270, 360], "at": [0, 0, 10]}])",
       250 * kPi},
      {"twisted roof", square + R"(
          {"id": 12, "surface": {"ruled": [{"line": [[0, 0, 5], [9, 0, 8]]}, {"line": [[0, 9, 8], [9, 9, 5]]}], "range": [0, 1, 0, 1]}},
          {"id": 13, "surface": {"ruled": [{"line": [[0, 0, 0], [9, 0, 0]]}, {"line": [[0, 0, 5], [9, 0, 8]]}], "range": [0, 1, 0, 1]}},
          {"id": 14, "surface": {"ruled": [{"line": [[9, 0, 0], [9, 9, 0]]}, {"line": [[9, 0, 8], [9, 9, 5]]}], "range": [0, 1, 0, 1]}},
          {"id": 15, "surface": {"ruled": [{"line": [[9, 9, 0], [0, 9, 0]]}, {"line": [[9, 9, 5], [0, 9, 8]]}], "range": [0, 1, 0, 1]}},
          {"id": 16, "surface": {"ruled": [{"line": [[0, 9, 0], [0, 0, 0]]}, {"line": [[0, 9, 8], [0, 0, 5]]}], "range": [0, 1, 0, 1]}}])",
       81 * 6.5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ZemMdl model = read("{" + c.text + "}");
    const std::vector<ZemSurface> faces = facesOf(model);
    Counts counts;
    for (ZemSurface face : faces) checkFace(model, face, &counts);
    // No face here has a hole, so there must be one contour for each.
    EXPECT_EQ(counts.faces, counts.contours);
    const Mesh mesh = measure(faces, 0.05, 0);
    EXPECT_EQ(mesh.open, 0);
    double mass[46];
    serve::ZemSolidMassPropertyGet_int(model, nullptr, 0x8000, mass);
    // The triangles are a second way to the volume, for cases in which no formula gives it. They
    // are only near the exact faces, hence the wide limit.
    EXPECT_NEAR(mass[0], mesh.volume, 0.002 * mesh.volume);
    if (c.volume > 0) { EXPECT_NEAR(mass[0], c.volume, 1e-6 * c.volume); }
    eraseAll();
  }
}

// The solids are in millimetres, the volumes in cubic centimetres.
TEST_F(Exact, InheritedFacesHaveTheUnitOfTheModel) {
  const struct {
    const char* form;
    // 1 cubic centimetre is 1000 cubic millimetres: the cylinder has 500 pi of the latter and so
    // 0.5 pi here. A length left in millimetres would put this off by a factor of 10 at least.
    double volume;
  } cases[] = {
      {R"("cylinder": [5, 20])", 0.5 * kPi},
      {R"("cone": [10, 4, 12])", 0.624 * kPi},
      {R"("sphere": 6)", 0.288 * kPi},
      {R"("extrusion": {"height": 10, "outline": [{"ellipse": [[0, 0], 20, 10, 0, 180]},
                                                  {"ellipse": [[0, 0], 20, 10, 180, 360]}]})",
       2 * kPi},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.form);
    // The inner model has to be in the folder before the outer one is read, which names it. The
    // shift by 9 gives it a place that must be converted along with its sizes.
    folder_.write("inner.prt",
                  std::string(R"({"solids": [{"id": 10, "at": [9, 0, 0], )") + c.form + "}]}");
    const ZemMdl model = read(R"({"units": "cm", "features": [
        {"id": 20, "type": 1238, "inherits": "inner.prt", "offset": 1000, "at": [1, 2, 3]}]})");
    const std::vector<ZemSurface> faces = facesOf(model);
    Counts counts;
    for (ZemSurface face : faces) checkFace(model, face, &counts);
    const Mesh mesh = measure(faces, 0.05, 0);
    EXPECT_EQ(mesh.open, 0);
    EXPECT_NEAR(mesh.volume, c.volume, 0.002 * c.volume);
    eraseAll();
  }
}

// A slanted plane cuts a cylinder, so their common edge is an ellipse.
TEST_F(Exact, FacesMayHaveAnyContour) {
  // The plane has the height 10 + 4 / 3 x and meets the cylinder of radius 3 between the heights 6
  // and 14. Along its slope, the ellipse has the radius 3 / 0.6 = 5, and across it 3. Face 11 also
  // brings a mesh of its own.
  const ZemMdl model = read(R"({
      "features": [{"id": 5, "type": 917}, {"id": 6, "type": 911}],
      "edges": [{"id": 1, "arc": [[0, 0], 3, 0, 180]},
                {"id": 2, "line": [[-3, 0, 0], [-3, 0, 6]], "feature": 6},
                {"id": 3, "ellipse": [[0, 0], 5, 3, 0, 180], "at": [0, 0, 10],
                 "axes": [[0.6, 0, 0.8], [0, 1, 0], [-0.8, 0, 0.6]]},
                {"id": 4, "line": [[3, 0, 0], [3, 0, 14]]}, {"id": 5, "line": [[-3, 0, 0], [3, 0, 0]]},
                {"id": 6, "line": [[-3, 0, 6], [3, 0, 14]]}],
      "faces": [{"id": 11, "feature": 5, "surface": {"cylinder": 3, "range": [0, 180, 0, 14]}, "contours": [[1, 2, -3, -4]],
                 "mesh": {"points": [[3, 0, 0], [0, 3, 0], [-3, 0, 0]], "triangles": [[0, 1, 2]],
                          "normals": [[1, 0, 0], [0, 1, 0], [-1, 0, 0]]}},
                {"id": 12, "surface": {"plane": true, "reversed": true}, "contours": [[-5, -1]]},
                {"id": 13, "surface": {"plane": true, "at": [0, 0, 10], "axes": [[0.6, 0, 0.8], [0, 1, 0], [-0.8, 0, 0.6]]},
                 "contours": [[3, 6]]},
                {"id": 14, "surface": {"plane": true, "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]}, "contours": [[5, 4, -6, -2]]}]})");
  Counts counts;
  const std::vector<ZemSurface> faces = facesOf(model);
  for (ZemSurface face : faces) checkFace(model, face, &counts);
  // Only the ids from the file may turn up. A side that wasn't recognized as one of these edges
  // would have got an edge with another number.
  EXPECT_EQ(counts.edges, (std::set<int>{1, 2, 3, 4, 5, 6}));
  // At this angle half a cylinder would need more than one triangle. The single one shows that the
  // mesh from the file is used instead.
  EXPECT_EQ(measure({faces[0]}, 0.5, 0).triangles, 1);
  ZemEdge edge;
  ZemModelitem item;
  ZemFeature feature;
  ASSERT_EQ(serve::ZemEdgeInit(model, 2, &edge), 0);
  ASSERT_EQ(serve::ZemEdgeToGeomitem(model, edge, &item), 0);
  ASSERT_EQ(serve::ZemGeomitemFeatureGet(&item, &feature), 0);
  // The edge names a feature of its own, 6, which must win over feature 5 of its face 11.
  EXPECT_EQ(feature.id, 6);
}

TEST_F(Exact, EdgesAreNumberedByTheirFirstFace) {
  const ZemMdl model = read(R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  const std::vector<ZemSurface> faces = facesOf(model);
  const struct {
    // The number of an edge is 1000 times the id of the first face that has it, plus the place of
    // the side in that face, counted from 1. The faces of this box have the ids 10 to 15, so edge
    // 10004 is the fourth side of `faces[0]`. `faces[2]` has it as well, but under the same number
    // and in the opposite direction.
    int face, edge;
    Point start, end;  // of the edge
    int direction;
  } cases[] = {{0, 10001, {0, 0, 0}, {0, 30, 0}, 1},   {0, 10004, {40, 0, 0}, {0, 0, 0}, 1},
               {1, 11001, {0, 0, 10}, {40, 0, 10}, 1}, {2, 10004, {40, 0, 0}, {0, 0, 0}, -1},
               {2, 12002, {40, 0, 0}, {40, 0, 10}, 1}, {5, 12004, {0, 0, 10}, {0, 0, 0}, -1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.edge);
    ZemEdge edge = nullptr;
    ZemGeomitemdata* data;
    int direction = 0;
    ASSERT_EQ(serve::ZemEdgeInit(model, c.edge, &edge), 0);
    ASSERT_EQ(serve::ZemEdgeDirGet(edge, faces[c.face], &direction), 0);
    // Only the sign of the direction matters.
    EXPECT_EQ(direction > 0, c.direction > 0);
    serve::ZemEdgeDataGet(edge, &data);
    // The ends must be exactly equal, as the size of the box is in whole numbers.
    EXPECT_EQ(pointOf(data->curve->line.end1), c.start);
    EXPECT_EQ(pointOf(data->curve->line.end2), c.end);
    serve::ZemGeomitemdataFree(&data);
  }
}

// An arc must have ceil(angle / min(angle control, 2 acos(1 - chord height / radius))) steps.
TEST_F(Exact, ArcsTakeTheStepsThatTheLimitsAskFor) {
  const ZemMdl model =
      read(R"({"solids": [{"id": 10, "cylinder": [5, 20]}, {"id": 20, "cone": [5, 10, 4]}]})");
  const std::vector<ZemSurface> faces = facesOf(model);
  const struct {
    double angle, chordHeight;
    // Without a limit that binds, half a turn still has 2 steps. A chord height of 100 is beyond
    // both radii and asks for nothing more. The cone goes by its larger radius, 10, and so needs
    // more steps than the cylinder for the same height: pi / 0.2831 = 11.1 gives 12, pi / 0.4003 =
    // 7.8 gives 8.
    int cylinder, cone;  // steps of half a turn
  } cases[] = {
      {kPi / 8, 0, 8, 8}, {0, 0.1, 8, 12},  // 2 acos(0.98) = 0.4003, 2 acos(0.99) = 0.2831
      {0.3, 0.1, 11, 12}, {0, 0, 2, 2},    {0, 100, 2, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.angle) + " " + std::to_string(c.chordHeight));
    // Each solid has two caps and then two halves of its side, so `faces[2]` is half of the
    // cylinder, and `faces[6]` half of the cone. Each step there is a strip with four corners,
    // which takes 2 triangles.
    EXPECT_EQ(measure({faces[2]}, c.angle, c.chordHeight).triangles, 2 * c.cylinder);
    EXPECT_EQ(measure({faces[6]}, c.angle, c.chordHeight).triangles, 2 * c.cone);
    // The small rim of the cone has as many points as the large one.
    EXPECT_EQ(measure({faces[4]}, c.angle, c.chordHeight).triangles, 2 * c.cone - 2);
  }
}

// Triangles on a face that is bent in two directions are deepest in their middle.
TEST_F(Exact, TrianglesKeepToTheChordHeight) {
  // The signed distance of a point from the sphere, negative inside. The next one does the same
  // for the torus. Neither captures anything, so that both fit the plain function pointer in
  // `cases`.
  const auto fromBall = [](const Point& p) { return length(p) - 15; };
  const auto fromRing = [](const Point& p) {
    return std::hypot(std::hypot(p[0], p[1]) - 20, p[2]) - 5;
  };
  const struct {
    const char* name;
    const char* form;
    double (*distance)(const Point&);
  } cases[] = {{"sphere", R"("sphere": 15)", fromBall}, {"torus", R"("torus": [20, 5])", fromRing}};
  for (const auto& c : cases) {
    const ZemMdl model = read(std::string(R"({"solids": [{"id": 10, )") + c.form + "}]}");
    for (const double chordHeight : {3.0, 1.0, 0.1}) {
      SCOPED_TRACE(std::string(c.name) + " " + std::to_string(chordHeight));
      double deepest = 0;
      // The angle is 0, so the chord height alone decides. The loop may go over a member of the
      // returned Mesh, because binding to the member keeps the whole Mesh until the loop ends.
      for (const auto& [x, y, z] : measure(facesOf(model), 0, chordHeight).corners) {
        constexpr int kPieces = 10;
        for (int i = 0; i <= kPieces; i++) {
          for (int k = 0; k <= kPieces - i; k++) {
            // Goes over a grid on the triangle: the corners have the weights 1 - (i + k) / 10, i /
            // 10 and k / 10, and k stops at 10 - i so that none is negative. For example, i = k =
            // 3 gives 0.4, 0.3 and 0.3, near the middle.
            const Point point = between(x, y, double(i) / kPieces) + double(k) / kPieces * (z - x);
            // Distances count on both sides. Triangles in a sphere lie inside it, but near the
            // hole of a torus they can lie outside the tube.
            deepest = std::max(deepest, std::fabs(c.distance(point)));
          }
        }
      }
      EXPECT_LE(deepest, chordHeight);
      EXPECT_GT(deepest, chordHeight / 3);  // there aren't far more triangles than needed
    }
    eraseAll();
  }
}

// The same as `note` for things of any type. T follows from the type of visitor that the host's
// function takes, but `data` is untyped, so the caller must pass a vector of just that type.
template <class T>
int collect(T thing, int, void* data) {
  static_cast<std::vector<T>*>(data)->push_back(thing);
  return 0;
}

TEST_F(Exact, QuiltsAndFacetsStandBesideTheSolid) {
  const ZemMdl model = read(R"({
      "points": [[0, 0, 0], [4, 0, 0], [0, 3, 0]],
      "features": [{"id": 5, "type": 917}],
      "solids": [{"id": 10, "box": [1, 1, 1], "inactive": true}], "hidden": true,
      "quilts": [{"id": 30, "feature": 5, "faces": [{"id": 20, "corners": [0, 1, 2]}], "zone": true},
                 {"id": 31, "solids": [{"id": 40, "sphere": 2}], "backup": true}],
      "facets": [{"id": 50, "feature": 5, "points": [[0, 0, 0], [0, 2, 0], [0, 0, 2]],
                  "triangles": [[0, 1, 2], [0, 2, 1]], "colour": [1, 0, 0]}]})");
  // The visit of the solid gives the 6 faces of the box, and neither the triangle nor the sphere
  // of the quilts.
  EXPECT_EQ(facesOf(model).size(), 6u);
  for (const ZemModelitem& item :
       {ZemModelitem{ZEM_ITEM_SOLID_GEOMETRY, -1, model}, ZemModelitem{ZEM_ITEM_SURFACE, 15, model},
        ZemModelitem{ZEM_ITEM_SURFACE, 20, model}}) {
    int isHidden, isInactive;
    serve::ZemModelitemIsHidden(&item, &isHidden);
    serve::ZemGeomitemIsInactive(&item, &isInactive);
    // "hidden" applies to the solid as a whole, but not to a face when asked about it. "inactive"
    // applies to the faces of the solid, such as 15, its last, and not to face 20 of a quilt.
    EXPECT_EQ(isHidden, item.id == -1);
    EXPECT_EQ(isInactive, item.id == 15);
  }
  std::vector<ZemQuilt> quilts;
  ASSERT_EQ(serve::ZemSolidQuiltVisit(model, collect, nullptr, &quilts), 0);
  ASSERT_EQ(quilts.size(), 2u);
  const struct {
    int id, isBackup, isZone;
    size_t faces;
    // The feature of the quilt's faces, or 0 if the file names none.
    int feature;
  } cases[] = {{30, 0, 1, 1, 5}, {31, 1, 0, 2, 0}};
  for (int i = 0; i < 2; i++) {
    SCOPED_TRACE(i);
    ZemModelitem item;
    int isBackup, isZone;
    std::vector<ZemSurface> faces;
    serve::ZemQuiltToGeomitem(model, quilts[i], &item);
    serve::ZemQuiltIsBackupgeometry(quilts[i], &isBackup);
    serve::ZemQuiltIsZone(model, quilts[i], &isZone);
    serve::ZemQuiltSurfaceVisit(quilts[i], note, nullptr, &faces);
    EXPECT_EQ(item.type, ZEM_ITEM_QUILT);
    EXPECT_EQ(item.id, cases[i].id);
    EXPECT_EQ(isBackup, cases[i].isBackup);
    EXPECT_EQ(isZone, cases[i].isZone);
    ASSERT_EQ(faces.size(), cases[i].faces);
    // Starts as zero, so that a face without a feature leaves the id 0 that `cases` expects.
    ZemFeature feature = {};
    serve::ZemSurfaceToGeomitem(model, faces[0], &item);
    serve::ZemGeomitemFeatureGet(&item, &feature);
    EXPECT_EQ(feature.id, cases[i].feature);
    Counts counts;
    checkFace(model, faces[0], &counts);  // the border has no face on its other side
  }

  std::vector<const ZemModelitem*> sets;
  std::vector<ZemFacet> facets;
  // Facets are reached in two steps: this visits a set, and for each set `collect` visits its
  // facets. `data` is passed through, so the facets of all sets end up in one vector.
  const auto visit = [](const ZemModelitem* set, int, void* data) {
    return serve::ZemFacetsetFacetVisit(set, collect, nullptr, data);
  };
  ASSERT_EQ(serve::ZemSolidFacetsetVisit(model, visit, nullptr, &facets), 0);
  ASSERT_EQ(facets.size(), 2u);
  ZemFacetVertex* vertices;
  Point normal, point;
  ASSERT_EQ(serve::ZemFacetVerticesGet(facets[1], &vertices), 0);
  ASSERT_EQ(serve::ZemFacetNormalGet(facets[1], normal.data()), 0);
  ASSERT_EQ(serve::ZemFacetvertexPointGet(vertices[1], point.data()), 0);
  // The second triangle is [0, 2, 1]. Its sides from point 0 are (0, 0, 2) and (0, 2, 0), and
  // their cross product points along -x. Its second corner is point 2, at (0, 0, 2).
  EXPECT_EQ(normal, (Point{-1, 0, 0}));
  EXPECT_EQ(point, (Point{0, 0, 2}));
  serve::ZemFacetverticesFree(&vertices);
}

TEST_F(Exact, CurvesOfTheirOwn) {
  const ZemMdl model = read(R"({"curves": [
      {"id": 1, "composite": [2, 3]}, {"id": 2, "line": [[0, 0, 0], [1, 2, 3]]},
      {"id": 3, "through": [[0, 0, 0], [2, 1, 0], [3, 3, 0], [5, 3, 1]], "colour": [0, 0, 1]},
      {"id": 4, "circle": [[1, 1], 4]}]})");
  const struct {
    int id, type;
    // Where the curve is at half its length. The circle begins at angle 0, to the right of its
    // centre (1, 1), so half a turn later it is at x = 1 - 4.
    Point middle;
  } cases[] = {{2, ZEM_CURVE_LINE, {0.5, 1, 1.5}}, {4, ZEM_CURVE_CIRCLE, {-3, 1, 0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.id);
    ZemCurve curve;
    ZemCurvedata* spline;
    int type;
    ASSERT_EQ(serve::ZemCurveInit(model, c.id, &curve), 0);
    ASSERT_EQ(serve::ZemCurveTypeGet(curve, &type), 0);
    ASSERT_EQ(serve::ZemCurveToNURBS(curve, &spline), 0);
    EXPECT_EQ(type, c.type);
    EXPECT_LT(distance(at(*spline, 0.5), c.middle), kSame);
    serve::ZemCurvedataFree(spline);
  }

  ZemCurve composite, through;
  ZemGeomitemdata* data;
  ZemCurvedata* spline;
  ZemColor color;
  std::vector<ZemCurve> members;
  ASSERT_EQ(serve::ZemCurveInit(model, 1, &composite), 0);
  ASSERT_EQ(serve::ZemCurveCompVisit(composite, collect, nullptr, &members), 0);
  ASSERT_EQ(serve::ZemCurveInit(model, 3, &through), 0);
  ASSERT_EQ(members.size(), 2u);
  // The members come in the order of the file, and as the same handles that their ids lead to.
  EXPECT_EQ(members[1], through);
  // A curve without a colour must say so, even if one of its members has a colour.
  EXPECT_EQ(serve::ZemCurveColorGet(composite, &color), ZEM_TK_E_NOT_FOUND);
  ASSERT_EQ(serve::ZemCurveColorGet(through, &color), 0);
  EXPECT_EQ(color.rgb[2], 1);
  // The host knows this curve as a B-spline only. It must pass through the given points.
  ASSERT_EQ(serve::ZemCurveDataGet(through, &data), 0);
  EXPECT_EQ(data->curve->type, ZEM_CURVE_SPLINE);
  serve::ZemGeomitemdataFree(&data);
  ASSERT_EQ(serve::ZemCurveToNURBS(through, &spline), 0);
  for (const Point& point : {Point{0, 0, 0}, Point{2, 1, 0}, Point{3, 3, 0}, Point{5, 3, 1}}) {
    double least = 1;
    // It isn't known at which share the curve passes a point, so this takes the nearest of 10001
    // samples. The points are about 6.7 apart along the curve in all, so samples are some 0.0007
    // apart, and the limit of 0.001 is just above that.
    for (int i = 0; i <= 10000; i++) least = std::min(least, distance(at(*spline, i / 1e4), point));
    EXPECT_LT(least, 1e-3);
  }
  serve::ZemCurvedataFree(spline);
}

TEST_F(Exact, FaultsAreNamed) {
  // The object around the whole text is a level as well, so 100 lists in it make 101. The string
  // must outlive `cases`, which keeps a pointer to its text.
  const std::string deep = "\"solids\": " + std::string(100, '[') + std::string(100, ']');
  const struct {
    const char* name;
    // The inside of the model's outermost object. Ids matter in some cases: a solid takes one id
    // after the other for its faces, starting with its own. A box with id 1 has the faces 1 to 6
    // and collides with a sphere that has id 5, whichever comes first.
    const char* text;
    // The beginning of the message, after the name of the file. Most name the place by its keys
    // and by indices that count from 0.
    const char* message;
  } cases[] = {
      {"no form", R"("solids": [{"id": 1, "bax": 2}])",
       "solids[0].id belongs to a solid without a form, which is one of box, cylinder, cone, "
       "sphere, torus, extrusion: its keys are bax, id"},
      {"two forms", R"("solids": [{"id": 1, "box": [1, 1, 1], "sphere": 2}])",
       "solids[0].sphere belongs to a solid that has a form: box"},
      {"size", R"("solids": [{"id": 1, "cylinder": [5, 0]}])", "solids[0].cylinder has a size"},
      {"tube", R"("solids": [{"id": 1, "torus": [5, 5]}])", "solids[0].torus has a tube"},
      {"faces taken", R"("solids": [{"id": 1, "box": [1, 1, 1]}, {"id": 5, "sphere": 1}])",
       "solids[1].id is used twice: the faces of a solid"},
      {"faces run into others",
       R"("solids": [{"id": 5, "sphere": 1}, {"id": 1, "box": [1, 1, 1]}])",
       "solids[1].id leads to face 5"},
      {"axes", R"("solids": [{"id": 1, "sphere": 1, "axes": [[2, 0, 0], [0, 1, 0], [0, 0, 1]]}])",
       "solids[0].axes must have length 1"},
      {"outline",
       R"("solids": [{"id": 1, "extrusion": {"outline": [[0, 0], [1, 0]], "height": 2}}])",
       "solids[0].extrusion.outline encloses nothing"},
      {"hole",
       R"("solids": [{"id": 1, "extrusion": {"outline": {"circle": [[0, 0], 4]}, "holes": [7], "height": 2}}])",
       "solids[0].extrusion.holes[0] is neither"},
      {"hole beside the outline",
       R"("solids": [{"id": 1, "extrusion": {"outline": {"circle": [[0, 0], 4]}, "holes": [{"circle": [[9, 0], 1]}], "height": 2}}])",
       "solids[0].extrusion.holes[0] lies outside the outline"},
      {"hole across the outline",
       R"("solids": [{"id": 1, "extrusion": {"outline": {"circle": [[0, 0], 4]}, "holes": [{"circle": [[4, 0], 1]}], "height": 2}}])",
       "solids[0].extrusion.holes[0] crosses the outline"},
      {"hole in a hole",
       R"("solids": [{"id": 1, "extrusion": {"outline": {"circle": [[0, 0], 4]}, "holes": [{"circle": [[0, 0], 1]}, {"circle": [[0, 0], 2]}], "height": 2}}])",
       "solids[0].extrusion.holes[0] lies within another"},
      {"hole as large as the outline",
       R"("solids": [{"id": 1, "extrusion": {"outline": [[0, 0], [9, 0], [9, 9], [0, 9]], "holes": [[[9, 0], [9, 9], [0, 9], [0, 0]]], "height": 2}}])",
       "solids[0].extrusion.holes[0] has a side on the outline"},
      {"hole that leaves the outline through a corner",
       R"("solids": [{"id": 1, "extrusion": {"outline": [[0, 0], [9, 0], [9, 9], [0, 9]], "holes": [[[5, 0], [14, 0], [14, 9], [5, 9]]], "height": 2}}])",
       "solids[0].extrusion.holes[0] has a side on the outline"},
      {"hole twice",
       R"("solids": [{"id": 1, "extrusion": {"outline": {"circle": [[0, 0], 4]}, "holes": [{"circle": [[0, 0], 1]}, {"circle": [[0, 0], 1]}], "height": 2}}])",
       "solids[0].extrusion.holes[1] has a side on another"},
      {"outline that crosses itself",
       R"("solids": [{"id": 1, "extrusion": {"outline": [[0, 0], [9, 9], [9, 0], [0, 5]], "height": 2}}])",
       "solids[0].extrusion.outline crosses itself"},
      {"key twice", "\"solids\": [{\"id\": 1,\n\"sphere\": 5, \"id\"\n: 2}]",
       "an object has the key \"id\" twice, again in line 2"},
      {"too many levels", deep.c_str(),
       "there are more than 100 levels of lists and objects in line 1"},
      {"surface", R"("faces": [{"id": 1, "surface": {"plain": true}}])",
       "faces[0].surface is of no known form"},
      {"no range", R"("faces": [{"id": 1, "surface": {"plane": true}}])",
       "faces[0].range is missing"},
      {"empty range", R"("faces": [{"id": 1, "surface": {"plane": true, "range": [0, 1, 2, 2]}}])",
       "faces[0].surface.range is empty"},
      {"beyond the curve",
       R"("faces": [{"id": 1, "surface": {"extruded": {"line": [[0, 0], [1, 0]]}, "range": [0, 2, 0, 1]}}])",
       "faces[0].surface.range leaves the surface"},
      {"closed", R"("faces": [{"id": 1, "surface": {"cylinder": 2, "range": [0, 360, 0, 1]}}])",
       "faces[0].surface closes on itself"},
      {"knots",
       R"("curves": [{"id": 1, "spline": {"degree": 2, "knots": [0, 0, 1, 1], "points": [[0, 0], [1, 1], [2, 0]]}}])",
       "curves[0].spline.knots aren't as many"},
      {"composite", R"("curves": [{"id": 1, "composite": [2]}])",
       "curves have a composite, 1, with the member 2, which isn't there"},
      {"composite of itself",
       R"("curves": [{"id": 1, "composite": [2]}, {"id": 2, "composite": [1]}])",
       "curves have a composite, 1, with the member 1, which is itself"},
      {"edge that isn't there",
       R"("faces": [{"id": 1, "surface": {"plane": true}, "contours": [[7]]}])",
       "faces[0].contours name edge 7"},
      {"gap",
       R"("edges": [{"id": 7, "line": [[0, 0], [1, 0]]}], "faces": [{"id": 1, "surface": {"plane": true}, "contours": [[7]]}])",
       "faces[0].contours have a gap after edge 7"},
      {"clockwise",
       R"("edges": [{"id": 7, "arc": [[0, 0], 1, 0, 180]}, {"id": 8, "arc": [[0, 0], 1, 180, 360]}],
                        "faces": [{"id": 1, "surface": {"plane": true}, "contours": [[-8, -7]]}])",
       "faces[0].contours don't run counter-clockwise"},
      {"edge without a partner",
       R"("edges": [{"id": 7, "arc": [[0, 0], 1, 0, 180]}, {"id": 8, "arc": [[0, 0], 1, 180, 360]}],
                        "faces": [{"id": 1, "surface": {"plane": true}, "contours": [[7, 8]]}])",
       "edges[0] doesn't lie between two faces"},
      {"quilt", R"("quilts": [{"id": 7}])", "quilts[0].faces are missing"},
      {"facets", R"("facets": [{"id": 7, "points": [], "triangles": [[0, 1, 2]]}])",
       "facets[0].triangles name a point"},
      {"facets and a face",
       R"("facets": [{"id": 7, "points": [], "triangles": []}], "solids": [{"id": 6, "sphere": 1}])",
       "facets[0].id is used twice"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    folder_.write("bad.prt", std::string("{") + c.text + "}");
    Model* model = nullptr;
    // The message goes to stderr, so the capture must begin before the model is read. Taking the
    // text ends the capture.
    testing::internal::CaptureStderr();
    EXPECT_NE(retrieveModel("bad", ZEM_MDL_PART, &model), 0);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr(std::string("bad.prt: ") + c.message));
    // Cleans up after the failed model, so that the next bad.prt starts afresh.
    eraseAll();
  }
}

}  // namespace
