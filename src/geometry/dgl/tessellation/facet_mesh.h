// Inside the library: the triangles of one face while they are still places in its parameter plane.
//
// A place is one vertex, whoever asks for it.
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

// The strongest reason why a vertex is there.
enum class dglFacetRole : uint8_t {
  CORNER,    // of a trim polygon
  CROSSING,  // of a trim polygon with the lattice: the face can do without it
  LATTICE,
};

struct dglFacetVertex {
  dglPlace place;
  dglFacetRole role;
  int32_t firstUse = -1;  // 3 * triangle + corner, or -1
  int32_t twin = -1;      // a corner next to it, whose place in space it takes; or -1
  int32_t busy = -1;      // number of the clean-up's last round that changed something beside it
  bool isPlaced = false;
  bool isShared = false;    // other faces have the position too, so it stays as it is
  double position[3] = {};  // when `isPlaced`
};

struct dglFacet {
  std::array<int32_t, 3> corners;  // counter-clockwise; the first is -1 when the triangle is gone
  std::array<int32_t, 3> nextUse;  // of each corner, as in dglFacetVertex
};

// A triangle where it lies in space and in the parameters.
struct dglPlacedFacet {
  dmdVector points[3];
  double uv[3][2];

  dmdVector normal() const { return cross(points[1] - points[0], points[2] - points[0]); }
  double longestSquared() const {
    const dmdVector a = points[1] - points[0], b = points[2] - points[0];
    return std::max({squaredLength(a), squaredLength(b), squaredLength(b - a)});
  }
  // The parameters of a place in the triangle.
  void mix(const double shares[3], double place[2]) const {
    for (int k = 0; k < 2; k++) {
      place[k] = shares[0] * uv[0][k] + shares[1] * uv[1][k] + shares[2] * uv[2][k];
    }
  }
};

// Removes vertices by `remove(vertex, round)`, until it answers false for all that are left. In
// each round about every second one along an edge goes, so that no fan grows large.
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

  // Puts a vertex where the faces beside this one have it.
  void share(int32_t vertex, const std::array<double, 3>& position);

  // Fills what lies to the left of these polygons, which may touch each other and themselves.
  // `stretch`: how long a quantum of v is on the surface, by that of u. False when a part of it
  // stayed empty.
  bool addPolygons(const std::vector<std::vector<int32_t>>& polygons, double stretch);
  void addTriangle(const std::array<int32_t, 3>& corners);

  // Where an edge of the face passes the lattice, the neighbouring face has no vertex. So those go,
  // except for places where an edge of the parameter plane is a single point (facet_clean.cpp).
  void removeCrossings(double stretch);

  // Next to the edges of a curved face slivers may face the wrong way. They get another shape, by
  // the turn of a side or the loss of a point of the lattice.
  void removeSlivers(double stretch);

  // Brings triangles from number `first` on within a chord height of the surface.
  void refine(size_t first);

  // The corners that only the parameter plane needed go (facet_bends.cpp).
  void removeBends();

  // Last of all: no side within the face stays longer than the limit.
  void shortenSides();
  size_t countTriangles() const { return triangles_.size(); }

  // Adds everything to the context's group. False after a report; the group is as before then.
  bool emit();

 private:
  using Polygon = std::vector<int32_t>;
  using Triangles = std::vector<std::array<int32_t, 3>>;

  std::vector<Polygon> separate(const std::vector<Polygon>& polygons) const;
  bool cut(const Polygon& polygon, double stretch, Triangles* triangles) const;
  bool fillUntangled(const Polygon& polygon, double stretch);

  // The triangles round a vertex. The outline leads round them counter-clockwise, without the
  // vertex.
  struct Fan {
    std::vector<int32_t> triangles;
    Polygon outline;  // empty when they aren't a single fan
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
  int32_t findTriangle(int32_t a, int32_t b) const;  // the one to the left of a side, or -1
  bool isFolded(const std::array<int32_t, 3>& corners, const dglPlacedFacet& facet);
  const double* normal(int32_t vertex);  // null where the surface has none
  bool turnSide(int32_t triangle, int side, const double up[3]);
  void insertVertex(int32_t triangle, int side);
  void bringCloser(int32_t triangle);

  // How far triangles leave the surface, by their middles and those of their sides. Infinite when
  // one is turned over, or when it is more than `most`.
  double measureHeight(const Triangles& triangles, const double up[3], double most);
  bool followsSurface(const Triangles& triangles, const double up[3], double tolerance) {
    return measureHeight(triangles, up, tolerance) <= tolerance;
  }

  // The vertex that stands for this one in space.
  int32_t inSpace(int32_t vertex) const {
    const dglFacetVertex& at = vertices_[vertex];
    return at.twin >= 0 && at.role != dglFacetRole::CORNER ? at.twin : vertex;
  }
  bool listPositions(std::vector<std::array<float, 3>>* positions);
  const double* position(int32_t vertex);  // null where the surface has none
  bool locate(const std::array<int32_t, 3>& corners, dglPlacedFacet* facet);  // false for the same

  const dglTrimContext* context_;
  std::vector<dglFacetVertex> vertices_;
  std::vector<dglFacet> triangles_;
  struct Normal {
    double up[3];
    int8_t status = 1;  // 0: known, -1: there is none, 1: nobody has asked
  };
  std::vector<Normal> normals_;  // of the vertices, as far as `normal` was asked for them
  std::unordered_map<dglPlace, int32_t, dglPlaceHash> byPlace_;
};
