#include "host/standin/mesh.h"

#include <algorithm>
#include <functional>

#include "host/standin/edges.h"
#include "host/standin/geometry/polygon.h"

namespace host {

namespace {

// Makes the triangles of a face that covers a rectangle of its surface's parameters. The points
// stand in rows along u.
class Grid {
 public:
  Grid(const ExactFace& face, int countU, int countV)
      : face_(face), countU_(countU), countV_(countV) {
    for (int j = 0; j <= countV; j++) {
      for (int i = 0; i <= countU; i++) {
        places_.push_back(placeIn(face, double(i) / countU, double(j) / countV));
        points_.push_back(pointAt(face.surface, places_.back()));
      }
    }
    for (const Side& side : face.contours[0]) takeSide(side);
    for (bool isAlongU : {true, false}) {
      for (bool isFirst : {true, false}) findPole(isAlongU, isFirst);
    }
  }

  Face::Mesh mesh() {
    for (int j = 0; j < countV_; j++) {
      for (int i = 0; i < countU_; i++) addCell(i, j);
    }
    return std::move(mesh_);
  }

 private:
  int at(int i, int j) const { return j * (countU_ + 1) + i; }
  // Returns the index of point `i`, counted from 0, on one of the four sides of the grid. With
  // `isAlongU`, u changes along the side and v is constant, otherwise the reverse. With `isFirst`,
  // the constant parameter has its lowest value, otherwise its highest.
  int onSide(bool isAlongU, bool isFirst, int i) const {
    return isAlongU ? at(i, isFirst ? 0 : countV_) : at(isFirst ? 0 : countU_, i);
  }

  void takeSide(const Side& side) {
    if (!side.edge) return;
    const bool isAlongU = runsAlongU(side);
    const int direction = isAlongU ? 0 : 1, steps = isAlongU ? countU_ : countV_;
    const bool isFirst = side.from[1 - direction] == face_.low[1 - direction];
    std::vector<Point> points = pointsOn(*side.edge, steps);
    std::vector<Parameters> places = parametersAlong(face_, side, points);
    if (places.front()[direction] > places.back()[direction]) {
      std::reverse(points.begin(), points.end());
      std::reverse(places.begin(), places.end());
    }
    for (int i = 0; i <= steps; i++) {
      const int to = onSide(isAlongU, isFirst, i);
      points_[to] = points[i];
      places_[to] = places[i];
    }
  }

  // Handles a side of the grid that is a single point, as at the tip of a cone. All its points get
  // the position where the neighbouring sides end, but each triangle there gets the normal at its
  // own middle. The arguments say which side it is, as for onSide.
  void findPole(bool isAlongU, bool isFirst) {
    const auto isHere = [&](const Side& side) {
      const int direction = isAlongU ? 0 : 1;
      const double limit = (isFirst ? face_.low : face_.high)[1 - direction];
      return runsAlongU(side) == isAlongU && side.from[1 - direction] == limit;
    };
    const Contour& contour = face_.contours[0];
    if (std::any_of(contour.begin(), contour.end(), isHere)) return;
    const int steps = isAlongU ? countU_ : countV_;
    const Point pole = points_[onSide(isAlongU, isFirst, 0)];
    for (int i = 0; i <= steps; i++) {
      const int to = onSide(isAlongU, isFirst, i);
      points_[to] = pole;
      if (i == steps) break;
      const Parameters &a = places_[to], &b = places_[onSide(isAlongU, isFirst, i + 1)];
      places_[to] = {(a[0] + b[0]) / 2, (a[1] + b[1]) / 2};
    }
  }

  void addCell(int i, int j) {
    const int a = at(i, j), b = at(i + 1, j), c = at(i + 1, j + 1), d = at(i, j + 1);
    // Where a side of the grid is a single point (a pole, such as the tip of a cone), two corners
    // of the cell are the same point, and the cell is a single triangle. The two corners differ
    // only in their normals. The triangle uses the first one, whose normal is that of the surface
    // in the middle of this cell.
    if (points_[c] == points_[d] || points_[b] == points_[c]) {
      addTriangle(a, b, d);
    } else {
      if (points_[a] != points_[b]) addTriangle(a, b, c);
      if (points_[a] != points_[d]) addTriangle(a, c, d);
    }
  }

  void addTriangle(int a, int b, int c) {
    Triangle triangle = {vertex(a), vertex(b), vertex(c)};
    if (face_.isReversed) std::swap(triangle[1], triangle[2]);
    mesh_.triangles.push_back(triangle);
  }

  // Returns the index of a grid point in the mesh. The point is added at the first call, so the
  // mesh has only points that a triangle uses.
  int vertex(int at) {
    vertices_.resize(points_.size(), -1);
    if (vertices_[at] < 0) {
      vertices_[at] = static_cast<int>(mesh_.points.size());
      mesh_.points.push_back(points_[at]);
      mesh_.normals.push_back(outsideAt(face_, places_[at]));
    }
    return vertices_[at];
  }

  const ExactFace& face_;
  const int countU_, countV_;
  std::vector<Parameters> places_;
  std::vector<Point> points_;
  std::vector<int> vertices_;
  Face::Mesh mesh_;
};

// Divides a side into steps and returns their points, without the last one, which is the first
// point of the next side.
std::vector<Point> pointsOn(const Side& side, int steps) {
  std::vector<Point> points;
  if (side.edge) {
    points = pointsOn(*side.edge, steps);
    if (!side.runsAlong) std::reverse(points.begin(), points.end());
    points.pop_back();
  } else {
    for (int i = 0; i < steps; i++) points.push_back(pointAlong(side.curve, double(i) / steps));
  }
  return points;
}

using StepsOnSide = std::function<int(const Side&)>;

bool hasSplitLine(const ExactFace& face, const StepsOnSide& stepsOn) {
  if (face.surface.form != ZEM_SURFACE_PLANE) return false;
  for (const Contour& contour : face.contours) {
    for (const Side& side : contour) {
      if (side.curve.type == ZEM_CURVE_LINE && stepsOn(side) > 1) return true;
    }
  }
  return false;
}

// Fills the contours of a plane with triangles.
Face::Mesh fillPlane(const ExactFace& face, const StepsOnSide& stepsOn) {
  Face::Mesh mesh;
  std::vector<FlatPoint> flat;
  std::vector<std::vector<int>> contours;
  for (const Contour& contour : face.contours) {
    std::vector<int>& places = contours.emplace_back();
    for (const Side& side : contour) {
      for (const Point& point : pointsOn(side, stepsOn(side))) {
        places.push_back(static_cast<int>(mesh.points.size()));
        mesh.points.push_back(point);
        flat.push_back(parametersOf(face.surface, point, face.low));
      }
    }
    if (face.isReversed) std::reverse(places.begin(), places.end());
  }
  mesh.normals.assign(mesh.points.size(), outsideAt(face, face.low));
  mesh.triangles = fillPolygon(flat, contours);
  if (face.isReversed) {
    for (Triangle& triangle : mesh.triangles) std::swap(triangle[1], triangle[2]);
  }
  return mesh;
}

}  // namespace

std::shared_ptr<const Face::Mesh> meshOf(const Face& face, const Fineness& fineness) {
  if (!face.exact) return face.mesh;
  const auto stepsOnSide = [&](const Side& side) { return stepsOn(face.model, side, fineness); };
  // In the triangles from the model file, a straight edge has no points between its ends. So they
  // can't be used when the neighbouring face has such points.
  if (face.mesh && !hasSplitLine(*face.exact, stepsOnSide)) return face.mesh;
  if (!isGrid(*face.exact)) {
    return std::make_shared<Face::Mesh>(fillPlane(*face.exact, stepsOnSide));
  }
  const auto [countU, countV] = stepsAcross(face, fineness);
  return std::make_shared<Face::Mesh>(Grid(*face.exact, countU, countV).mesh());
}

}  // namespace host
