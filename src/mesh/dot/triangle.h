// Triangles and their neighbours.
//
// Triangles have no neighbours until dotOctreeLinkNeighbours was called. Call it before you read
// them. A mesh that is only built and written never needs them.
//
// These are low-level operations. They keep a triangle, its corners and its neighbours consistent,
// but don't update the strip records of its group. To build meshes, use group.h.
#pragma once

#include <cstdint>

#include "geometry/dm/attribute.h"

struct dotCoord;
struct dotGroup;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

enum dotNeighbourFlag : uint8_t {
  // Says that both triangles run along the shared edge in the same direction, so they face opposite
  // ways.
  DOT_NEIGHBOUR_REVERSED = 0x1,
  DOT_NEIGHBOUR_SEAM = 0x2,   // the triangles share the two positions, but not both vertices
  DOT_NEIGHBOUR_GROUP = 0x4,  // the neighbour belongs to another group
};

// One entry in a triangle's list of neighbours. They are linked in pairs: the list of `neighbour`
// has an entry that points back.
struct dotNeighbour {
  dotNeighbour* next;
  dotTriangle* neighbour;
  // The edge, 0 to 2, that the triangle with this list shares with `neighbour`. Edge e runs from
  // corner e to corner (e + 1) % 3.
  uint8_t edge;
  uint8_t flags;  // DOT_NEIGHBOUR_...
  bool isPooled;  // allocated from the pool; otherwise part of octree->rooms
};

struct dotTriangle {
  dotTriangle* prev;  // in the group's list
  dotTriangle* next;
  dotTriangle* stripNext;  // next triangle in its strip or fan, or in the group's singleTriangles
  dotGroup* group;
  dotVertex* corners[3];     // at three different positions
  dotNeighbour* neighbours;  // only triangles in LODs with the same near distance
  float knownNormal[3];      // valid once computed; see dotTriangleNormal
  uint32_t mark;             // for temporary use by any algorithm
  // The entries of the triangle in the reference lists of its corners. refs[0].mark is set when the
  // triangle is linked with its neighbours, refs[1].mark when its normal is known.
  dmAttribute refs[3];
};

// Returns the unit normal, or zero for a triangle without area. The normal is computed and stored
// at the first call, so not even threads that only read may share a mesh.
const float* dotTriangleNormal(const dotTriangle* triangle);

// Finds the neighbours of all triangles in the octree's LODs. From then on, every change of the
// mesh keeps them up to date; further calls do nothing.
void dotOctreeLinkNeighbours(dotOctree* octree);

// Deletes the neighbours of all triangles in LODs with this near distance; with kLodNone none are
// deleted. New triangles get no neighbours until dotOctreeLinkNeighbours is called again. This
// speeds up work that changes many triangles and reads no neighbours.
void dotOctreeForgetNeighbours(dotOctree* octree, float distance);

// Inside the library: frees the memory for lists of neighbours when no triangle has neighbours any
// more.
void dotOctreeFreeNeighbourRooms(dotOctree* octree);

// Creates a triangle in the group. Returns null, and counts the triangle in
// octree->droppedTriangles, if two corners are at one position.
dotTriangle* dotTriangleCreate(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b,
                               dotVertex* c);
void dotTriangleDelete(dotTriangle* triangle);

// Has to be called after the corners of a triangle were changed. Enters the triangle in the
// reference lists of its corners, updates its neighbours if neighbours are in use, and lets the
// normal be computed again.
void dotTriangleCalcNormal(dotTriangle* triangle);

// Removes the triangle from its neighbours and from the reference lists of its corners. It stays in
// its group.
void dotTriangleUnlink(dotTriangle* triangle);

void dotTriangleRemoveFromGroup(dotTriangle* triangle);
void dotTriangleBuildNeighbours(dotTriangle* triangle);
void dotTriangleFreeNeighbours(dotTriangle* triangle);
// Deletes the triangle's own list of neighbours. The entries in the neighbours' lists that point
// back to it stay.
void dotTriangleDropNeighbours(dotTriangle* triangle);
dotNeighbour* dotTriangleAddNeighbour(dotTriangle* triangle, dotTriangle* neighbour, uint8_t edge,
                                      uint8_t flags);

// Replaces the corner `old` by `replacement`. Returns 1, or 0 if two corners were then at one
// position and the triangle was deleted. A caller who loops over a group passes the address of its
// current triangle as `cursor`: if that triangle is deleted, the cursor moves to the next one.
// `cursor` may be null.
int dotTriangleReplaceCoord(dotTriangle* triangle, dotVertex* old, dotVertex* replacement,
                            dotTriangle** cursor);

// Returns the number of the corner (0 to 2) at a position, or -1.
int dotTriangleCornerAt(const dotTriangle* triangle, const dotCoord* coord);
dotVertex* dotTriangleOtherVertex(const dotTriangle* triangle, const dotVertex* a,
                                  const dotVertex* b);

// Computes the unit normal of the triangle a, b, c. Returns 1, or 0 and a zero vector for a
// triangle without area.
int dotCalcNormal(float out[3], const float a[3], const float b[3], const float c[3]);
