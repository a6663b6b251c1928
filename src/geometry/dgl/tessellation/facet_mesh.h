// Inside the library: the triangles of one face while they are still in its parameter plane.
//
// Each place has only one vertex.
#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "geometry/dgl/tessellation/exact.h"
#include "geometry/dmd/vector.h"

struct dglGridPoint;
struct dglTrimContext;

// Why a vertex of the face's mesh exists. When there are several reasons, the first in this list
// counts.
enum class dglFacetRole : uint8_t {
  CORNER,    // corner of a trim polygon
  CROSSING,  // a trim polygon crosses the lattice; the face can do without this vertex
  LATTICE,
};

struct dglFacetVertex {
  dglPlace place;
  dglFacetRole role;
  int32_t firstUse = -1;  // a corner that uses the vertex: 3 * triangle + corner, or -1
  int32_t twin = -1;      // a corner next to it, whose position in space it takes; or -1
  int32_t busy = -1;      // last round of dglRemoveInRounds that changed something beside it
  bool isPlaced = false;
  bool isShared = false;    // other faces have the same position, so it must not change
  double position[3] = {};  // valid when `isPlaced`
};

struct dglFacet {
  std::array<int32_t, 3> corners;  // counter-clockwise; the first is -1 when the triangle is gone
  std::array<int32_t, 3> nextUse;  // for each corner: the next use of its vertex, like firstUse
};

// A triangle with its corners in space and in the surface's parameters.
struct dglPlacedFacet {
  dmdVector points[3];
  double uv[3][2];

  dmdVector normal() const { return cross(points[1] - points[0], points[2] - points[0]); }
  double longestSquared() const {
    const dmdVector a = points[1] - points[0], b = points[2] - points[0];
    return std::max({squaredLength(a), squaredLength(b), squaredLength(b - a)});
  }
  // Sets `place` to the parameters of a point of the triangle. `shares` are the weights of the
  // three corners, which add up to 1.
  void mix(const double shares[3], double place[2]) const {
    for (int k = 0; k < 2; k++) {
      place[k] = shares[0] * uv[0][k] + shares[1] * uv[1][k] + shares[2] * uv[2][k];
    }
  }
};

// Calls `remove(vertex, round)` for all vertices, which returns true when it has removed the
// vertex. Those that are left get another call in the next round, until a round removes none.
// `round` counts from 0. With it, `remove` can take only about every second vertex along an edge in
// one round, so that no hole with many corners arises.
template <class Remove>
void dglRemoveInRounds(std::vector<int32_t> vertices, const Remove& remove) {
  size_t before = 0;
  for (int32_t round = 0; vertices.size() != before; round++) {
    before = vertices.size();
    std::erase_if(vertices, [&](int32_t vertex) { return remove(vertex, round); });
  }
}

class dglFacetMesh {
 public:
  explicit dglFacetMesh(const dglTrimContext* context) : context_(context) {}

  int32_t vertexAt(const dglPlace& place, dglFacetRole role);
  int32_t vertexAt(dglGridPoint* point);
  void setTwin(int32_t vertex, int32_t corner) {
    assert(vertices_[corner].role == dglFacetRole::CORNER);
    vertices_[vertex].twin = corner;
  }

  // Sets the position in space of a vertex on an edge of the face, so that it is the same as in the
  // neighbouring faces.
  void share(int32_t vertex, const std::array<double, 3>& position);

  // Fills the area to the left of these polygons, which may touch each other and themselves, with
  // triangles. On the surface, one unit of the coordinate v is `stretch` times as long as one unit
  // of u. False when a part of the area stayed empty.
  bool addPolygons(const std::vector<std::vector<int32_t>>& polygons, double stretch);
  void addTriangle(const std::array<int32_t, 3>& corners);

  // The face was cut by lines of constant u and v. Where an edge of the face crosses such a line,
  // it has got a vertex that the neighbouring face doesn't have. Removes these vertices, except on
  // edges that are a single point in space (facet_clean.cpp). On the surface, one unit of the
  // coordinate v is `stretch` times as long as one unit of u.
  void removeCrossings(double stretch);

  // Removes slivers (very thin triangles) that face the wrong way, as may occur next to the edges
  // of a curved face. Either one of their sides is replaced by the other diagonal, or a corner that
  // lies inside the face is removed. On the surface, one unit of the coordinate v is `stretch`
  // times as long as one unit of u.
  void removeSlivers(double stretch);

  // Changes triangles until they are close enough to the surface: within the chord height, the
  // largest distance that the job allows. Tests the triangles from index `first` on, and all that
  // have a corner on an edge of the face.
  void refine(size_t first);

  // Removes the corners that edges have only because they bend in the parameter plane, not in space
  // (facet_bends.cpp).
  void removeBends();

  // Halves all triangle sides inside the face that are longer than the job's length limit. To be
  // called last.
  void shortenSides();
  size_t countTriangles() const { return triangles_.size(); }

  // Adds all triangles to context->group, the part of the shape's mesh that belongs to the face.
  // False after a reported error; the group is unchanged then.
  bool emit();

 private:
  using Polygon = std::vector<int32_t>;
  using Triangles = std::vector<std::array<int32_t, 3>>;

  std::vector<Polygon> separate(const std::vector<Polygon>& polygons) const;
  bool cut(const Polygon& polygon, double stretch, Triangles* triangles) const;
  bool fillUntangled(const Polygon& polygon, double stretch);

  // All triangles that meet at a vertex. The outline around them runs counter-clockwise, without
  // the vertex.
  struct Fan {
    std::vector<int32_t> triangles;
    Polygon outline;  // empty when the triangles don't form a single fan
    bool isClosed;
  };
  Fan findFan(int32_t vertex) const;
  void replace(const std::vector<int32_t>& old, const Triangles& triangles);
  bool cutInSpace(const Polygon& outline, Triangles* triangles);
  bool removeBend(int32_t vertex, int32_t round);
  bool removeCrossing(int32_t vertex, double stretch, int32_t round);
  void moveInside(int32_t vertex, const Polygon& outline, const double up[3], double height,
                  Triangles* triangles);
  bool isOnEdge(int32_t vertex, const Polygon& outline);
  void improve(int32_t triangle, double stretch);
  double rateShape(const Triangles& triangles, const dmdVector& up);
  int32_t findTriangle(int32_t a, int32_t b) const;  // the triangle to the left of side a-b, or -1
  bool isFolded(const std::array<int32_t, 3>& corners, const dglPlacedFacet& facet);
  const double* normal(int32_t vertex);  // null where the surface has none
  bool turnSide(int32_t triangle, int side, const double up[3]);
  void insertVertex(int32_t triangle, int side);
  void bringCloser(int32_t triangle);

  // Returns the largest distance between the triangles and the surface, measured at the middles of
  // the triangles and of their sides. Infinite when a triangle faces away from `up`, the direction
  // of the surface's normal, or when the distance exceeds `most`.
  double measureHeight(const Triangles& triangles, const double up[3], double most);
  bool followsSurface(const Triangles& triangles, const double up[3], double tolerance) {
    return measureHeight(triangles, up, tolerance) <= tolerance;
  }

  // Returns the vertex that gives the position in space: mostly the vertex itself, but for one
  // right next to a corner of the face, that corner.
  int32_t inSpace(int32_t vertex) const {
    const dglFacetVertex& at = vertices_[vertex];
    return at.twin >= 0 && at.role != dglFacetRole::CORNER ? at.twin : vertex;
  }
  bool listPositions(std::vector<std::array<float, 3>>* positions);
  const double* position(int32_t vertex);  // null where the surface has none
  // Sets `facet` to the triangle with these corners. False when a corner has no position.
  bool locate(const std::array<int32_t, 3>& corners, dglPlacedFacet* facet);

  const dglTrimContext* context_;
  std::vector<dglFacetVertex> vertices_;
  std::vector<dglFacet> triangles_;
  struct Normal {
    double up[3];
    int8_t status = 1;  // 0: known, -1: there is none, 1: not computed yet
  };
  std::vector<Normal> normals_;  // by vertex; computed by `normal` on demand
  std::unordered_map<dglPlace, int32_t, dglPlaceHash> byPlace_;
};
