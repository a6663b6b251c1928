// Inside the library: fans of triangles around a position, and how the hole is filled when this
// position is removed.
//
// A fan is a chain of neighbouring triangles with a common vertex, all with the same orientation.
// In the middle of a smooth face a position has one closed fan. At a boundary it has an open fan.
// At a crease or a change of appearance it has two open fans, which must meet along one line
// through the position: their ends are the same two neighbours. Each fan is replaced by triangles
// between its outer vertices.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "geometry/dmd/vector.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/stages/level_mesh.h"

class dotSolidVolumes;
struct dotDecimateParameters;
struct dotTriangle;

// A chain of neighbouring triangles with a common vertex, the centre. Vertices are given by their
// indices in the dotLevelMesh.
struct dotFan {
  int32_t centre;  // the common vertex of all triangles
  int32_t group;
  uint8_t format;  // DOT_VERTEX_... of the centre
  bool closed;
  float cost;  // of removing the position, relative to the tolerance: not allowed above 1
  std::vector<int32_t> polygon;    // the outer vertices, counter-clockwise
  std::vector<dmdVector> corners;  // positions of the polygon relative to the centre
  dmdVector facing;                // sum of the triangles' normals, weighted by area
  dmdVector normal;                // of the plane through the polygon
  size_t cutBegin, cutEnd;         // range of the new triangles in dotFanList::cut
};

// The fans of triangles around one position. The list is reused for the next position, which saves
// allocations.
class dotFanList {
 public:
  dotFan* begin() { return fans_.data(); }
  dotFan* end() { return fans_.data() + count_; }
  const dotFan* begin() const { return fans_.data(); }
  const dotFan* end() const { return fans_.data() + count_; }

  void clear() { count_ = 0; }
  dotFan* add() {  // its vectors still have old content; pointers to other fans become invalid
    if (count_ == fans_.size()) fans_.emplace_back();
    return &fans_[count_++];
  }

  // Buffers for filling the holes that the position leaves. `flat` is the outline of one hole
  // relative to the removed position, with x and y in its plane and z above it; `loop` is the same
  // outline as input of dotPolygonCut; `cut` are the new triangles of all holes, as indices into
  // the outlines.
  std::vector<dmdVector> flat;
  std::vector<dotPolygonCorner> loop;
  std::vector<std::array<int32_t, 3>> cut;

 private:
  std::vector<dotFan> fans_;
  size_t count_ = 0;
};

// Computes how much the surface would change if a position were removed, relative to the tolerance,
// and stores that in `cost`. `fans` receives the groups of neighbouring triangles around the
// position, which have to be replaced. Returns false if the position can't be removed. `flags` are
// DOT_DECIMATE_... If the cost is above `limit`, the fans may be incomplete.
bool dotCoordDecimateCost(const dotLevelMesh& mesh, int32_t coord, uint32_t flags,
                          const dotDecimateParameters& parameters, float limit, dotFanList* fans,
                          float* cost);

// Removes the position and fills the holes. Returns false and leaves the mesh unchanged if the new
// triangles would fold, leave the tolerance, put a third triangle on an edge or flatten a solid.
bool dotFanListTriangulate(dotLevelMesh* mesh, int32_t coord, dotFanList* fans, uint32_t flags,
                           const dotDecimateParameters& parameters, dotSolidVolumes* solids);

double dotTriangleArea(const dotTriangle* triangle);
