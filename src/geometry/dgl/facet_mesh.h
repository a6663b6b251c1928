// Inside the library: the triangles of one face while they are still places in its parameter plane.
//
// A place is one vertex, whoever asks for it.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "geometry/dgl/exact.h"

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
  int32_t firstUse;        // 3 * triangle + corner, or -1
  const double* position;  // of a point of the lattice, else null
  int32_t twin;            // a corner next to it, whose place in space it takes; or -1
};

struct dglFacet {
  std::array<int32_t, 3> corners;  // counter-clockwise; the first is -1 when the triangle is gone
  std::array<int32_t, 3> nextUse;  // of each corner, as in dglFacetVertex
};

class dglFacetMesh {
 public:
  explicit dglFacetMesh(const dglTrimContext* context) : context_(context) {}

  int32_t vertexAt(const dglPlace& place, dglFacetRole role);
  int32_t vertexAt(dglGridPoint* point);
  void setTwin(int32_t vertex, int32_t corner) { vertices_[vertex].twin = corner; }

  void addTriangle(const std::array<int32_t, 3>& corners);

  // Fills what lies to the left of these polygons, which may touch each other and themselves.
  // `stretch`: how long a quantum of v is on the surface, by that of u. False when a part of it
  // stayed empty.
  bool addPolygons(const std::vector<std::vector<int32_t>>& polygons, double stretch);

  // Where an edge of the face passes the lattice, the neighbouring face has no vertex. So those go,
  // except for places where an edge of the parameter plane is a single point.
  void removeCrossings(double stretch);

  // Adds everything to the context's group. False after a report; the group is as before then.
  bool emit() const;

 private:
  std::vector<std::vector<int32_t>> separate(
      const std::vector<std::vector<int32_t>>& polygons) const;
  bool cut(const std::vector<int32_t>& polygon, double stretch,
           std::vector<std::array<int32_t, 3>>* triangles) const;
  bool fillUntangled(const std::vector<int32_t>& polygon, double stretch);
  bool removeCrossing(int32_t vertex, double stretch);
  bool isOnEdge(int32_t vertex, int32_t a, int32_t b) const;
  int32_t inSpace(int32_t vertex) const {
    const dglFacetVertex& at = vertices_[vertex];
    return at.twin >= 0 && at.role != dglFacetRole::CORNER ? at.twin : vertex;
  }
  bool findPosition(int32_t vertex, float position[3]) const;

  const dglTrimContext* context_;
  std::vector<dglFacetVertex> vertices_;
  std::vector<dglFacet> triangles_;
  std::unordered_map<dglPlace, int32_t, dglPlaceHash> byPlace_;
};
