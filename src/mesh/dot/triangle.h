// Triangles and their neighbours.
//
// Neighbours are there from dotOctreeLinkNeighbours on: whoever needs them calls it first, so that
// a mesh that is only entered and written goes without.
//
// The low level: these operations keep a triangle, its corners and its neighbours consistent, but
// leave the strip records of its group alone. Build meshes with group.h.
#pragma once

#include <cstdint>

#include "geometry/dm/attribute.h"

struct dotCoord;
struct dotGroup;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

enum dotNeighbourFlag : uint8_t {
  DOT_NEIGHBOUR_REVERSED = 0x1,  // runs the shared edge the same way: the windings disagree
  DOT_NEIGHBOUR_SEAM = 0x2,      // shares the positions only, not both vertices
  DOT_NEIGHBOUR_GROUP = 0x4,     // belongs to another group
};

// One of a pair: the neighbour's list has a record that points back.
struct dotNeighbour {
  dotNeighbour* next;
  dotTriangle* neighbour;
  uint8_t edge;   // of the owning triangle; edge e runs from corner e to corner (e + 1) % 3
  uint8_t flags;  // DOT_NEIGHBOUR_...
  bool isPooled;  // otherwise the octree has the memory
};

struct dotTriangle {
  dotTriangle* prev;  // in the group's list
  dotTriangle* next;
  dotTriangle* stripNext;  // in the strip, fan or single chain that records it
  dotGroup* group;
  dotVertex* corners[3];     // on three different positions
  dotNeighbour* neighbours;  // in LODs of the same near distance
  float knownNormal[3];      // see dotTriangleNormal
  uint32_t mark;             // scratch
  dmAttribute refs[3];       // its nodes in the corners' reference lists; the first one is marked
                             // when the triangle has its neighbours, the second one when its
                             // normal is known
};

// A unit vector; zero for a triangle without area. It is calculated when somebody asks first, as a
// mesh that is only entered and written needs none. So threads mustn't share a mesh, not even to
// look at it.
const float* dotTriangleNormal(const dotTriangle* triangle);

// Finds the neighbours of all triangles in the octree's LODs, unless they are known. From then on
// they are kept up to date.
void dotOctreeLinkNeighbours(dotOctree* octree);

// Before work that changes many triangles and asks for no neighbours: those in the LODs of one near
// distance lose theirs, and new ones get none until somebody asks again. kLodNone: only new ones.
void dotOctreeForgetNeighbours(dotOctree* octree, float distance);

// Inside the library: once no triangle has neighbours any more.
void dotOctreeFreeNeighbourRooms(dotOctree* octree);

// Null, counted in the octree, when two corners lie on one position.
dotTriangle* dotTriangleCreate(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b,
                               dotVertex* c);
void dotTriangleDelete(dotTriangle* triangle);

// After a change of the corners: a new normal. Enters the triangle at its corners and, when these
// are known, among its neighbours, afresh when it was there.
void dotTriangleCalcNormal(dotTriangle* triangle);

// The reverse: off its neighbours and corners. It stays in its group.
void dotTriangleUnlink(dotTriangle* triangle);

void dotTriangleRemoveFromGroup(dotTriangle* triangle);
void dotTriangleBuildNeighbours(dotTriangle* triangle);
void dotTriangleFreeNeighbours(dotTriangle* triangle);
void dotTriangleDropNeighbours(dotTriangle* triangle);  // their records of it stay
dotNeighbour* dotTriangleAddNeighbour(dotTriangle* triangle, dotTriangle* neighbour, uint8_t edge,
                                      uint8_t flags);

// Puts `replacement` in the place of `old`. 0 when the triangle collapsed and was deleted, else 1.
// A caller who walks a group passes its cursor, which then steps off the deleted triangle.
int dotTriangleReplaceCoord(dotTriangle* triangle, dotVertex* old, dotVertex* replacement,
                            dotTriangle** cursor);

// The number of the corner at a position, or -1.
int dotTriangleCornerAt(const dotTriangle* triangle, const dotCoord* coord);
dotVertex* dotTriangleOtherVertex(const dotTriangle* triangle, const dotVertex* a,
                                  const dotVertex* b);

// Unit normal of (b - a) x (c - a): 1, or 0 with a zero vector for a triangle without area.
int dotCalcNormal(float out[3], const float a[3], const float b[3], const float c[3]);
