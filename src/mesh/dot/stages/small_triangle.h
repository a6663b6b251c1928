// Removal of slivers: triangles that are almost flat, and needles with one very short edge.
//
//   dotGroupSetThinTriangleTolerance(tolerance, 10);
//   dotGroupRemoveThinTriangles(octree, distance);   // needles: their short edge is collapsed
//   dotGroupRemoveSmallTriangles(octree, distance);  // flat ones: the tip goes into the long edge
//
// A removal that would turn a triangle over or leave a flatter one is refused.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
class dotQueue;
struct dotTriangle;

// `tolerance` is the height below which a triangle is small. The removal of small ones stops at
// `maxPercent` of all triangles. At first 0.0001 and 10.
void dotGroupSetThinTriangleTolerance(float tolerance, float maxPercent);

void dotGroupRemoveSmallTriangles(dotOctree* octree, float distance);  // nothing below tolerance 0
void dotGroupRemoveThinTriangles(dotOctree* octree, float distance);   // only above tolerance 0

enum dotThinFlag : uint32_t {
  DOT_THIN_KEEP_MARKS = 0x10,  // two positions that become one keep the mark 1, else the greater
};

// The removal of needles without the stage around it: how many went.
int dotOctreeRemoveThinTriangles(dotOctree* octree, float distance, uint32_t flags);
bool dotTriangleIsThin(const dotTriangle* triangle);

// 1 when the triangle was thin and could be collapsed, else 0. `next`, the caller's next triangle,
// steps off those that go with it.
int dotTriangleCollapseThin(dotOctree* octree, dotTriangle* triangle, uint32_t flags,
                            dotTriangle** next);

// The squared height of the triangle a-b-c over its longest edge. `edges` are b - a, c - b and
// a - c, `lengths` their squared lengths, `order` their numbers from the longest to the shortest.
float dotTriangleThinMeasure(const float a[3], const float b[3], const float c[3],
                             float edges[3][3], float lengths[3], int32_t order[3]);

// The steps of the removal of small triangles.
//
// Each small triangle has an entry in the queue: its measure and the corner with the fewest
// triangles, where it is looked for again. So a hub costs no more than other positions.
int dotOctreeQueueSmallTriangles(dotOctree* octree, float distance, dotQueue* queue);  // how many
void dotCoordQueueSmallTriangles(float distance, const dotCoord* coord, dotQueue* queue);

// The number of small triangles at a position, and the flattest one.
int dotCoordSmallestTriangle(float distance, const dotCoord* coord, float* cost,
                             dotTriangle** triangle);

// Removes the flattest triangle of a position, unless the queue holds a flatter one: then it is
// queued again. The result is that of dotTriangleCollapseSmall; 0 when nothing was done.
int dotCoordRemoveSmallTriangle(dotOctree* octree, float distance, dotCoord* coord,
                                dotQueue* queue);

// 1: the triangle is gone; 0: it isn't small; -1: it can't be removed and isn't looked at any more.
// The triangles that changed go into the queue, which may be null.
int dotTriangleCollapseSmall(dotOctree* octree, float distance, dotTriangle* triangle,
                             dotQueue* queue);

// Whether all triangles that a split of the edge a-b at `point`, or a move of a position to
// `point`, changes keep their side and have a measure above `bound` afterwards. `removed` (may be
// null) goes away before: on the edge, its tip is what the edge is split at.
bool dotEdgeSplitIsThick(float distance, const dotCoord* a, const dotCoord* b, const float point[3],
                         float bound, const dotTriangle* removed);
bool dotCoordMoveIsThick(float distance, const dotCoord* coord, const float point[3], float bound,
                         const dotTriangle* removed);
