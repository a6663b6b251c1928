// Ray casts: find the triangle that a ray hits first. Only programs outside the repository use this
// header.
//
//   dotOctreeBuildTriangleIndex(octree, distance);
//   float t = -1;  // no limit
//   dotTriangle* hit = dotOctreeRayCast(octree, origin, direction, &t, point);
//   dotOctreeDropTriangleIndex(octree);  // octree.h
//
// The triangle index lists in each cell of the octree the triangles that overlap it. Drop it before
// you change positions or triangles. The index and the ray casts overwrite dotTriangle::mark.
#pragma once

#include <cstdint>

struct dotOctree;
struct dotOctreeNode;
struct dotTriangle;

void dotOctreeBuildTriangleIndex(dotOctree* octree, float distance);

// Adds the triangles of LODs with the near distance `distance` to the index in which
// dotOctreeRayCast searches. dotOctreeBuildTriangleIndex must have created the index before.
void dotOctreeIndexTriangles(dotOctree* octree, float distance);

// Returns the nearest triangle in front of the origin, whether the ray hits its front or its back,
// or null if the ray hits none. `t` is measured in lengths of `direction`. The caller sets it to
// the greatest distance to search, or to a negative value for no limit; the function sets it to the
// distance of the hit, and `point` to the point that the ray hits. `t` and `point` may be null.
dotTriangle* dotOctreeRayCast(dotOctree* octree, const float origin[3], const float direction[3],
                              float* t, float point[3]);

// Returns the leaf that contains the point, and stores the path to it in octree->nodeStack and
// childStack.
dotOctreeNode* dotOctreeLocateLeaf(dotOctree* octree, const float point[3]);

// Returns 1 if the triangle and the box overlap or touch, else 0.
int dotTriangleOverlapsBox(const dotTriangle* triangle, const float box[6]);

// Returns 0 if the ray misses the triangle or is parallel to it, 1 if it hits the front and 2 if it
// hits the back. `t` is set to the distance of the hit, in lengths of `direction` (negative behind
// the origin), and `point` to the point. `t` and `point` may be null.
int dotRayTriangleIntersect(const dotTriangle* triangle, const float origin[3],
                            const float direction[3], float* t, float point[3]);
