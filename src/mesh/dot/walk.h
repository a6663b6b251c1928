// Operations on all LODs of one near distance, or on all for kLodEvery (lod.h).
//
// Distances in their order:
//
//   for (float d = dotOctreeGetFirstLodDistance(octree); d != kLodNone;
//        d = dotOctreeGetNextLodDistance(octree, d)) { ... }
#pragma once

#include <cstdint>

struct dotLod;
struct dotOctree;
struct dotTriangle;

// The smallest distance, or the greatest with octree->farFirst; kLodNone when there is none.
float dotOctreeGetFirstLodDistance(const dotOctree* octree);
float dotOctreeGetNextLodDistance(const dotOctree* octree, float distance);
float dotOctreeGetLodDistanceAbove(const dotOctree* octree, float distance);
float dotOctreeGetLodDistanceBelow(const dotOctree* octree, float distance);

uint32_t dotOctreeCountTriangles(const dotOctree* octree, float distance);
uint32_t dotOctreeCountLines(const dotOctree* octree, float distance);
dotLod* dotOctreeFindLod(const dotOctree* octree, float distance);  // the first one, or null

// All triangles, one after the other; null at the end.
dotTriangle* dotOctreeGetFirstTriangle(const dotOctree* octree, float distance);
dotTriangle* dotOctreeGetNextTriangle(float distance, const dotTriangle* triangle);

void dotOctreeDeleteLods(dotOctree* octree, float distance);

// Deletes the primitives, vertices and positions of a whole mesh, much faster than one by one.
// Empty groups stay. Every group must be in a LOD set of the octree.
void dotOctreeEmpty(dotOctree* octree);
void dotOctreeDiscardStrips(dotOctree* octree, float distance, uint32_t kinds);  // DOT_RECORDS_...
void dotOctreeClearLineMarks(dotOctree* octree, float distance);
void dotOctreeClearTriangleMarks(dotOctree* octree, float distance);
void dotOctreeSetTriangleMarks(dotOctree* octree, float distance, uint32_t value);
void dotOctreeSetLodDistance(dotOctree* octree, float distance, float value);
void dotOctreeSetLodSecondDistance(dotOctree* octree, float distance, float value);
