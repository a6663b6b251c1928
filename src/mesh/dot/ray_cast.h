// Ray casts: which triangle does a ray hit first?
//
//   dotOctreeBuildTriangleIndex(octree, distance);
//   float t = -1;  // no limit
//   dotTriangle* hit = dotOctreeRayCast(octree, origin, direction, &t, point);
//   dotOctreeDropTriangleIndex(octree);  // octree.h
//
// The index lists the triangles in the cells of the tree of positions. It is valid until positions
// or triangles change: drop it before. It uses the marks of the triangles.
#pragma once

#include <cstdint>

struct dotOctree;
struct dotOctreeNode;
struct dotTriangle;

void dotOctreeBuildTriangleIndex(dotOctree* octree, float distance);

// Adds the triangles of further LODs to an index that was built.
void dotOctreeIndexTriangles(dotOctree* octree, float distance);

// The nearest triangle in front of the origin, whichever way it faces; null when there is none.
// `t` counts in lengths of `direction`: going in a limit, unless negative; coming out the distance
// of the hit. `t` and `point` may be null.
dotTriangle* dotOctreeRayCast(dotOctree* octree, const float origin[3], const float direction[3],
                              float* t, float point[3]);

// The leaf of a place. The way there is kept in the octree's stacks.
dotOctreeNode* dotOctreeLocateLeaf(dotOctree* octree, const float point[3]);

int dotTriangleOverlapsBox(const dotTriangle* triangle, const float box[6]);  // 1 also for touching

// 0: missed, or parallel; 1: hit from the front; 2: from the back. `t` may be negative. `t` and
// `point` may be null.
int dotRayTriangleIntersect(const dotTriangle* triangle, const float origin[3],
                            const float direction[3], float* t, float point[3]);
