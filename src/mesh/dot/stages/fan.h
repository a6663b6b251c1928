// Inside the library: fans, the triangles around a position, and how a hole is closed when the
// position goes.
//
// A fan is a chain of neighbours that share their vertices and run round the position one way. In
// the middle of a smooth face there is one closed fan. At a boundary it is open; a crease or a
// change of appearance makes two open ones, which must meet along the same line, from the one
// neighbour on it to the other. Every fan is replaced by triangles over its outer vertices.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotDecimateParameters;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

enum dotFanMark : uint32_t { DOT_FAN_FREE = 0, DOT_FAN_TAKEN = 1 };  // of triangles

struct dotFan {
  dotFan* next;        // of the same position
  dotVertex* centre;   // that all triangles share
  dotTriangle* first;  // chained by stripNext, counter-clockwise
  dotTriangle* last;
  dotVertex* boundaryStart;  // outer vertices where it begins and ends
  dotVertex* boundaryEnd;
  dotVertex** polygon;   // owned: the outer vertices in order; null until evaluated
  double normal[3];      // of the plane through the polygon
  float cost;            // of the removal, in tolerances; above 1 it isn't allowed
  int32_t count;         // triangles
  int32_t polyCount;     // outer vertices
  uint32_t polygonRoom;  // in `polygon`
  bool closed;
};

// The fans of a position with the greatest of their costs; null when it can't be removed. `flags`
// are DOT_DECIMATE_... Afterwards either delete the fans or reset them.
dotFan* dotCoordDecimateCost(float distance, dotCoord* coord, uint32_t flags,
                             const dotDecimateParameters& parameters, float* cost);

// Makes the new triangles beside the old ones. -1, with the mesh as it was, when a hole can't be
// filled: without a fold, within the tolerance, and without a third triangle on any edge.
int dotFanListTriangulate(dotOctree* octree, const dotFan* fans, uint32_t flags,
                          const dotDecimateParameters& parameters);

void dotFanListDelete(dotFan** fans);  // with the triangles
void dotFanListReset(dotFan** fans);   // the triangles stay and are free again

// Puts the fan of a triangle at the head of the list. 0 when the position must stay.
int dotTriangleBuildFan(dotTriangle* triangle, dotCoord* coord, uint32_t flags,
                        const dotDecimateParameters& parameters, dotFan** fans);

// Sets polygon, normal and cost. A closed fan with a crease through the position is split; its
// other half then follows it in the list, not evaluated. 0 when the position must stay.
int dotFanEvaluate(dotFan* fan, uint32_t flags, const dotDecimateParameters& parameters);

double dotTriangleArea(const dotTriangle* triangle);
