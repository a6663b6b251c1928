// Inside the library: fans, the triangles around a position, and how a hole is closed when the
// position goes.
//
// A fan is a chain of neighbours that share their vertices and run round the position one way. In
// the middle of a smooth face there is one closed fan. At a boundary it is open; a crease or a
// change of appearance makes two open ones, which must meet along the same line, from the one
// neighbour on it to the other. Every fan is replaced by triangles over its outer vertices.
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

// Vertices are numbers in the mesh.
struct dotFan {
  int32_t centre;  // that all triangles share
  int32_t group;
  uint8_t format;  // DOT_VERTEX_... of the centre
  bool closed;
  float cost;                      // of the removal, in tolerances; above 1 it isn't allowed
  std::vector<int32_t> polygon;    // the outer vertices, counter-clockwise
  std::vector<dmdVector> corners;  // of the polygon, from the centre
  dmdVector facing;                // of the triangles: the sum of their areas
  dmdVector normal;                // of the plane through the polygon
  size_t cutBegin, cutEnd;         // the triangles over the polygon, in dotFanList::cut
};

// The fans of one position after the other, in the same memory.
class dotFanList {
 public:
  dotFan* begin() { return fans_.data(); }
  dotFan* end() { return fans_.data() + count_; }
  const dotFan* begin() const { return fans_.data(); }
  const dotFan* end() const { return fans_.data() + count_; }

  void clear() { count_ = 0; }
  dotFan* add() {  // its vectors may hold anything; the other fans may move
    if (count_ == fans_.size()) fans_.emplace_back();
    return &fans_[count_++];
  }

  // For filling the holes: a polygon from the centre in its plane, with the heights over it; and
  // what was cut from all of them, as places in the polygons.
  std::vector<dmdVector> flat;
  std::vector<dotPolygonCorner> loop;
  std::vector<std::array<int32_t, 3>> cut;

 private:
  std::vector<dotFan> fans_;
  size_t count_ = 0;
};

// Finds the fans of a position and the greatest of their costs. False when it can't be removed.
// `flags` are DOT_DECIMATE_... At a cost above `limit` the fans may be unfinished.
bool dotCoordDecimateCost(const dotLevelMesh& mesh, int32_t coord, uint32_t flags,
                          const dotDecimateParameters& parameters, float limit, dotFanList* fans,
                          float* cost);

// Removes the position and fills the holes. False, with the mesh as it was, when that can't be done
// without a fold, within the tolerance, without a third triangle on any edge, and without taking a
// solid its inside.
bool dotFanListTriangulate(dotLevelMesh* mesh, int32_t coord, dotFanList* fans, uint32_t flags,
                           const dotDecimateParameters& parameters, dotSolidVolumes* solids);

double dotTriangleArea(const dotTriangle* triangle);
