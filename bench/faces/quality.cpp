/*
 * Measures how well triangles represent exact faces. The error is the larger of two distances:
 * from sample points on the triangles to the surface, and from sample points on the edges of the
 * face to the outline of its triangles. The outline comes from welding close corners to common
 * numbers and keeping the sides without a counterpart. The same search, applied to all faces
 * together, counts the gaps between them. Lists of triangles are matched to faces by position
 * alone, so they must be in the order of the face explorer.
 */
#include "quality.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRepGProp.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GProp_GProps.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <unordered_map>

namespace {

constexpr double kEqual = 1e-9;      // smaller than the rounding error of single precision
constexpr double kSamePlace = 1e-5;  // larger than the rounding error of single precision

dmdVector vectorOf(const gp_XYZ& p) { return {p.X(), p.Y(), p.Z()}; }

// Computes the distance of points from a surface for which there is no closed formula. An iteration
// starts at the nearest of many sample points, or at the result for the previous point.
class Projection {
 public:
  // Samples the whole parameter range of the surface, even where the face covers only a part of
  // it, at 41 * 41 = 1681 points.
  explicit Projection(const Handle(Geom_Surface) & surface) : surface_(surface) {
    surface->Bounds(low_[0], high_[0], low_[1], high_[1]);
    for (int i = 0; i <= kSamples; i++) {
      for (int j = 0; j <= kSamples; j++) {
        const double uv[2] = {low_[0] + i * (high_[0] - low_[0]) / kSamples,
                              low_[1] + j * (high_[1] - low_[1]) / kSamples};
        samples_.push_back({uv[0], uv[1], vectorOf(surface->Value(uv[0], uv[1]).XYZ())});
      }
    }
  }

  // Must be called before the first `distance`, because `place_` has no value until then.
  void start(const dmdVector& point) {
    const auto nearest =
        std::min_element(samples_.begin(), samples_.end(), [&](const Sample& a, const Sample& b) {
          return squaredLength(a.point - point) < squaredLength(b.point - point);
        });
    place_[0] = nearest->u;
    place_[1] = nearest->v;
  }

  // Each step replaces the surface by its tangent plane and solves two linear equations for the
  // change of u and v. With du = (2, 0, 0), dv = (0, 1, 0) and rest = (1, 1, 5), u grows by 2 * 1
  // / 4 = 0.5 and v by 1 * 4 / 4 = 1. The final place remains as the start for the next point,
  // which should therefore be close.
  double distance(const dmdVector& point) {
    dmdVector rest;
    for (int step = 0; step < 12; step++) {
      gp_Pnt foot;
      gp_Vec du, dv;
      surface_->D1(place_[0], place_[1], foot, du, dv);
      rest = point - vectorOf(foot.XYZ());
      const dmdVector a = vectorOf(du.XYZ()), b = vectorOf(dv.XYZ());
      const double aa = dot(a, a), ab = dot(a, b), bb = dot(b, b), area = aa * bb - ab * ab;
      // The derivatives are parallel or zero, as at a pole, so the equations have no unique
      // solution. The distance from the current place is returned.
      if (area <= 0) break;
      const double ra = dot(rest, a), rb = dot(rest, b);
      // Multiplied by the lengths of the derivatives, the changes of the parameters become
      // approximate distances in space, which the limit below refers to.
      const double moved = move(0, (ra * bb - rb * ab) / area) * std::sqrt(aa) +
                           move(1, (rb * aa - ra * ab) / area) * std::sqrt(bb);
      if (moved < 1e-9) break;
    }
    return length(rest);
  }

 private:
  static constexpr int kSamples = 40;
  struct Sample {
    double u, v;
    dmdVector point;
  };

  // Changes one parameter within its range and returns the actual change. At the border that can
  // be 0, so an iteration that pushes outwards ends.
  double move(int i, double by) {
    const double before = place_[i];
    place_[i] = std::clamp(before + by, low_[i], high_[i]);
    return std::fabs(place_[i] - before);
  }

  Handle(Geom_Surface) surface_;
  double low_[2], high_[2], place_[2];
  std::vector<Sample> samples_;
};

class SurfaceDistance {
 public:
  explicit SurfaceDistance(Handle(Geom_Surface) surface) {
    while (const auto part = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface)) {
      surface = part->BasisSurface();
    }
    elementary_ = Handle(Geom_ElementarySurface)::DownCast(surface);
    if (elementary_.IsNull()) projection_.emplace_back(surface);
  }

  void start(const dmdVector& point) {
    for (Projection& projection : projection_) projection.start(point);
  }

  double operator()(const dmdVector& point) {
    if (elementary_.IsNull()) return projection_.front().distance(point);
    const gp_Ax3& axes = elementary_->Position();
    const dmdVector from = point - vectorOf(axes.Location().XYZ());
    // Height along the axis and distance from it describe the point completely, as the surfaces
    // below are symmetric about the axis or flat. For (3, 4, 5) relative to the origin and the z
    // axis, the height is 5 and the radius sqrt(50 - 25) = 5.
    const double height = dot(from, vectorOf(axes.Direction().XYZ()));
    // For a point on the axis, rounding can make the difference slightly negative.
    const double radius = std::sqrt(std::max(0.0, dot(from, from) - height * height));
    if (const auto sphere = Handle(Geom_SphericalSurface)::DownCast(elementary_)) {
      return std::fabs(length(from) - sphere->Radius());
    }
    if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(elementary_)) {
      return std::fabs(radius - cylinder->Radius());
    }
    if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(elementary_)) {
      const double angle = cone->SemiAngle();
      // Distance from the slanted line in the plane through the axis. With 30 degrees and
      // reference radius 2, a point at radius 2.5 and height 0.866 gives 0.5 * 0.866 - 0.866 * 0.5
      // = 0.
      return std::fabs((radius - cone->RefRadius()) * std::cos(angle) - height * std::sin(angle));
    }
    if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(elementary_)) {
      // Distance from the circle of the tube in the plane through the axis. With radii 5 and 1, a
      // point at radius 5 and height 3 is 3 - 1 = 2 away.
      return std::fabs(std::hypot(radius - torus->MajorRadius(), height) - torus->MinorRadius());
    }
    return std::fabs(height);
  }

 private:
  Handle(Geom_ElementarySurface) elementary_;
  std::vector<Projection> projection_;  // has one element if there is no closed formula
};

double surfaceError(const TopoDS_Face& face, const std::vector<Corners>& triangles) {
  constexpr int kSteps = 6;  // 28 points on each triangle
  SurfaceDistance distance(BRep_Tool::Surface(face));
  double largest = 0;
  for (const auto& [a, b, c] : triangles) {
    // One search through the samples per triangle is enough, because the points on it are close
    // together and each projection continues from the previous one.
    distance.start(a);
    for (int i = 0; i <= kSteps; i++) {
      for (int j = 0; i + j <= kSteps; j++) {
        const double s = double(i) / kSteps, t = double(j) / kSteps;
        largest = std::max(largest, distance(a + s * (b - a) + t * (c - a)));
      }
    }
  }
  return largest;
}

// Finds numbered objects near a point. Space is divided into cells of equal size.
class Cells {
 public:
  explicit Cells(double size) : size_(size) {}

  // Looking into one cell suffices, because `add` has also stored the objects of the neighbours.
  // Points whose coordinates differ by less than the cell size are at most one cell apart in each
  // direction. An unknown cell is created empty.
  const std::vector<int>& at(const dmdVector& p) { return cells_[key(p, 0, 0, 0)]; }

  // Stores the number `thing` of an object that lies at the point `p`: in the cell of the point and
  // in all neighbouring cells.
  void add(const dmdVector& p, int thing) {
    // The three digits of `k` in base 3 are the offsets plus 1. So k = 5 means (1, 0, -1), and k =
    // 13 the cell itself.
    for (int k = 0; k < 27; k++) {
      std::vector<int>& cell = cells_[key(p, k % 3 - 1, k / 3 % 3 - 1, k / 9 - 1)];
      // Compares only with the last entry. This avoids duplicates as long as all points of one
      // object are added in succession.
      if (cell.empty() || cell.back() != thing) cell.push_back(thing);
    }
  }

 private:
  // Different cells may get the same key. This only yields additional candidates, so callers must
  // check the real distance.
  uint64_t key(const dmdVector& p, int x, int y, int z) const {
    return uint64_t(std::llround(p.x / size_) + x) * 0x9e3779b97f4a7c15u ^
           uint64_t(std::llround(p.y / size_) + y) * 0xc2b2ae3d27d4eb4fu ^
           uint64_t(std::llround(p.z / size_) + z) * 0x165667b19e3779f9u;
  }

  double size_;
  std::unordered_map<uint64_t, std::vector<int>> cells_;
};

// Gives a number to each position. Positions that differ by less than the tolerance get the same
// number.
class Welder {
 public:
  explicit Welder(double tolerance) : tolerance_(tolerance), cells_(tolerance) {}

  // Compares with the first point that got each number, so the result depends on the order. With
  // tolerance 1 and points at 0, 0.8 and 1.6 on a line, the second gets the number of the first,
  // but the third a new one.
  int operator()(const dmdVector& point) {
    for (const int known : cells_.at(point)) {
      if (length(places_[known] - point) <= tolerance_) return known;
    }
    const int place = static_cast<int>(places_.size());
    cells_.add(point, place);
    places_.push_back(point);
    return place;
  }
  const dmdVector& at(int place) const { return places_[place]; }

 private:
  double tolerance_;
  Cells cells_;
  std::vector<dmdVector> places_;
};

// Returns the sides of triangles that no other triangle shares, as along the border of a hole.
// Where two triangles meet, they have the same side in opposite directions.
std::vector<std::pair<int, int>> findOpenSides(const std::vector<Corners>& triangles,
                                               Welder* weld) {
  // Counts each side by its direction. Triangles 1-2-3 and 2-1-4 contain 1-2 and 2-1, which
  // cancel, and the other four sides remain open.
  std::map<std::pair<int, int>, int> sides;
  for (const Corners& corners : triangles) {
    int at[3];
    for (int i = 0; i < 3; i++) at[i] = (*weld)(corners[i]);
    // Welding has collapsed this triangle to a line or a point, so it can't close a gap.
    if (at[0] == at[1] || at[1] == at[2] || at[2] == at[0]) continue;
    for (int i = 0; i < 3; i++) sides[{at[i], at[(i + 1) % 3]}]++;
  }
  std::vector<std::pair<int, int>> open;
  for (const auto& [side, count] : sides) {
    const auto back = sides.find({side.second, side.first});
    // If both directions occur, but not equally often, both are reported, each once.
    if (back == sides.end() || back->second != count) open.push_back(side);
  }
  return open;
}

// The ends must differ because of the division. Sides from `findOpenSides` fulfil this, as
// different numbers stand for positions further apart than the tolerance.
double distanceFromSegment(const dmdVector& p, const dmdVector& a, const dmdVector& b) {
  const dmdVector along = b - a;
  const double t = std::clamp(dot(p - a, along) / dot(along, along), 0.0, 1.0);
  return length(p - a - t * along);
}

// Returns the greatest distance from the edges of the face to the outline of its triangles. `size`
// is the size of the face; distances above 0.5 % of it aren't measured exactly.
double outlineError(const TopoDS_Face& face, const std::vector<Corners>& triangles, double size) {
  constexpr int kSamples = 500;   // points on each edge that isn't straight
  constexpr double kFar = 0.005;  // relative to the size; greater distances aren't distinguished
  Welder weld(kSamePlace);
  const std::vector<std::pair<int, int>> sides = findOpenSides(triangles, &weld);
  const double far = kFar * size;
  Cells near(far);
  for (size_t i = 0; i < sides.size(); i++) {
    const dmdVector from = weld.at(sides[i].first), along = weld.at(sides[i].second) - from;
    // Puts the points less than half a cell apart, so that a curve point close to the middle of a
    // long side finds it too. With length 1 and `far` 0.5, there are 5 steps of 0.2.
    const int steps = 1 + static_cast<int>(2 * length(along) / far);
    for (int k = 0; k <= steps; k++)
      near.add(from + double(k) / steps * along, static_cast<int>(i));
  }
  double largest = 0;
  for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges.Current());
    // A pole has no length. A seam lies inside the surface, where the triangles of both sides
    // meet, so it isn't part of the outline.
    if (BRep_Tool::Degenerated(edge) || BRep_Tool::IsClosed(edge, face)) continue;
    const BRepAdaptor_Curve curve(edge);
    const int samples = curve.GetType() == GeomAbs_Line ? 4 : kSamples;
    const double first = curve.FirstParameter(), last = curve.LastParameter();
    for (int k = 0; k <= samples; k++) {
      const dmdVector point = vectorOf(curve.Value(first + k * (last - first) / samples).XYZ());
      // Starting at `far` limits the result and covers points with no side nearby. A face without
      // triangles thus gets the error `far`, although `surfaceError` returns 0 for it.
      double nearest = far;
      for (const int i : near.at(point)) {
        nearest = std::min(
            nearest, distanceFromSegment(point, weld.at(sides[i].first), weld.at(sides[i].second)));
      }
      largest = std::max(largest, nearest);
    }
  }
  return largest;
}

}  // namespace

double measureError(const TopoDS_Shape& shape, const BenchMesh& mesh) {
  double largest = 0;
  size_t i = 0;
  for (TopExp_Explorer faces(shape, TopAbs_FACE); faces.More(); faces.Next(), i++) {
    const TopoDS_Face& face = TopoDS::Face(faces.Current());
    Bnd_Box box;
    // The last argument excludes stored triangles. Otherwise the size could depend on what the
    // comparator last left in the shape.
    BRepBndLib::Add(face, box, false);
    largest = std::max({largest, surfaceError(face, mesh.faces[i]),
                        outlineError(face, mesh.faces[i], std::sqrt(box.SquareExtent()))});
  }
  return largest;
}

Quality measure(const TopoDS_Shape& shape, const BenchMesh& mesh, double tolerance) {
  Quality quality = {};
  quality.error = measureError(shape, mesh);
  quality.smallestAngle = 180;
  std::vector<Corners> all;
  for (const auto& face : mesh.faces) all.insert(all.end(), face.begin(), face.end());
  double area = 0;
  for (const Corners& corners : all) {
    for (int i = 0; i < 3; i++) {
      const dmdVector a = corners[(i + 1) % 3] - corners[i], b = corners[(i + 2) % 3] - corners[i];
      // Unlike the arc cosine, this is accurate for very small angles too. If two corners
      // coincide, it gives 0 instead of failing.
      const double angle = std::atan2(length(cross(a, b)), dot(a, b));
      quality.smallestAngle = std::min(quality.smallestAngle, angle * 180 / std::numbers::pi);
      quality.longestEdge = std::max(quality.longestEdge, length(a));
      if (i == 0) area += 0.5 * length(cross(a, b));
    }
  }
  GProp_GProps exact;
  BRepGProp::SurfaceProperties(shape, exact, 1e-6);
  quality.triangles = all.size();
  // Negative if the triangles cover too little: 99 instead of 100 gives -0.01.
  quality.area = area / exact.Mass() - 1;
  // Rounds only now, so that error, angles and area refer to the full precision. The sides are
  // compared in single precision: corners that round to the same numbers count as equal.
  for (Corners& corners : all) {
    for (dmdVector& p : corners) p = {float(p.x), float(p.y), float(p.z)};
  }
  Welder equal(kEqual), near(tolerance);
  quality.unequalSides = findOpenSides(all, &equal).size();
  quality.openSides = findOpenSides(all, &near).size();
  return quality;
}
