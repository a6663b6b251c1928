// Removes slivers: triangles that are almost flat, and needles, which have one very short edge.
//
//   dotGroupSetThinTriangleTolerance(tolerance, 10);
//   dotGroupRemoveThinTriangles(octree, distance);   // needles: collapses the short edge
//   dotGroupRemoveSmallTriangles(octree, distance);  // flat ones: moves the tip into the long edge
//
// A triangle isn't removed if another one would turn over or become even flatter.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
class dotQueue;
struct dotTriangle;

// Sets the parameters for later calls in this thread. A triangle is small if its height is below
// `tolerance`, initially 0.0001. The removal of small triangles stops when `maxPercent` of all
// triangles are removed, initially 10.
void dotGroupSetThinTriangleTolerance(float tolerance, float maxPercent);

// Removes triangles that are almost flat from LODs with this near distance, by moving the tip into
// the long edge. Does nothing if the tolerance is negative.
void dotGroupRemoveSmallTriangles(dotOctree* octree, float distance);
// Removes needles, which have one very short edge, from LODs with this near distance, by collapsing
// this edge. Does nothing unless the tolerance is positive.
void dotGroupRemoveThinTriangles(dotOctree* octree, float distance);

enum dotThinFlag : uint32_t {
  // Callers may store numbers of their own in the field `mark` of positions, such as 1 for a
  // position that must stay. With this flag, a position that results from merging two others gets
  // the mark 1 if either of them had it, otherwise the greater of their marks.
  DOT_THIN_KEEP_MARKS = 0x10,
};

// Removes needles (triangles with one very short edge) from LODs with this near distance, without
// reporting progress. Returns the number of removed triangles.
int dotOctreeRemoveThinTriangles(dotOctree* octree, float distance, uint32_t flags);
bool dotTriangleIsThin(const dotTriangle* triangle);

// Removes a triangle if it is a needle, by collapsing its short edge. With DOT_THIN_KEEP_MARKS in
// `flags`, the merged position keeps the field `mark` of the old ones. Returns 1 if the triangle
// was removed, else 0. `next` is the next triangle of the caller's loop; if that one is deleted
// too, `next` moves on.
int dotTriangleCollapseThin(dotOctree* octree, dotTriangle* triangle, uint32_t flags,
                            dotTriangle** next);

// Returns the squared height of the triangle a-b-c above its longest edge. `edges` are b - a, c - b
// and a - c, `lengths` their squared lengths, `order` their indices from the longest to the
// shortest.
float dotTriangleThinMeasure(const float a[3], const float b[3], const float c[3],
                             float edges[3][3], float lengths[3], int32_t order[3]);

// The functions below are the steps of dotGroupRemoveSmallTriangles. `distance` is the near
// distance of the LODs that they treat.
//
// Each small triangle has an entry in the queue: its squared height, and that one of its corners
// with the fewest triangles, where it is searched again later. So a position with very many
// triangles doesn't slow the search down. dotOctreeQueueSmallTriangles returns the number of small
// triangles.
int dotOctreeQueueSmallTriangles(dotOctree* octree, float distance, dotQueue* queue);
void dotCoordQueueSmallTriangles(float distance, const dotCoord* coord, dotQueue* queue);

// Returns the number of small triangles at a position, in LODs with this near distance. If there
// are any, stores the flattest one in `triangle` and its squared height in `cost`.
int dotCoordSmallestTriangle(float distance, const dotCoord* coord, float* cost,
                             dotTriangle** triangle);

// Removes the flattest triangle at a position, in LODs with this near distance. If the queue
// contains a flatter one elsewhere, only puts this position back into the queue. Returns 1 if the
// triangle was removed, -1 if it can't be removed, or 0 if nothing was removed.
int dotCoordRemoveSmallTriangle(dotOctree* octree, float distance, dotCoord* coord,
                                dotQueue* queue);

// Removes a triangle if it is small. Returns 1 if it was removed, 0 if it isn't small, or -1 if it
// can't be removed; such a triangle isn't tried again. Triangles that changed are added to the
// queue, which may be null. `distance` is the near distance of the LODs that may be changed.
int dotTriangleCollapseSmall(dotOctree* octree, float distance, dotTriangle* triangle,
                             dotQueue* queue);

// These functions check an edit before it is made: splitting the edge a-b at `point`, or moving a
// position to `point`. They return whether all changed triangles, in LODs with this near distance,
// would still face the same way and have a squared height above `bound`. `removed` is a triangle
// that the edit deletes, so it isn't checked; it may be null.
bool dotEdgeSplitIsThick(float distance, const dotCoord* a, const dotCoord* b, const float point[3],
                         float bound, const dotTriangle* removed);
bool dotCoordMoveIsThick(float distance, const dotCoord* coord, const float point[3], float bound,
                         const dotTriangle* removed);
