// Operations on all LODs with a given near distance, or on all LODs for kLodEvery (lod.h).
//
// To loop over the distances in order:
//
//   for (float d = dotOctreeGetFirstLodDistance(octree); d != kLodNone;
//        d = dotOctreeGetNextLodDistance(octree, d)) { ... }
#pragma once

#include <cstdint>

struct dotLod;
struct dotOctree;
struct dotTriangle;

// Returns the smallest distance or, if octree->farFirst is set, the greatest one; kLodNone if there
// is none.
float dotOctreeGetFirstLodDistance(const dotOctree* octree);
float dotOctreeGetNextLodDistance(const dotOctree* octree, float distance);
float dotOctreeGetLodDistanceAbove(const dotOctree* octree, float distance);
float dotOctreeGetLodDistanceBelow(const dotOctree* octree, float distance);

uint32_t dotOctreeCountTriangles(const dotOctree* octree, float distance);
uint32_t dotOctreeCountLines(const dotOctree* octree, float distance);
// Returns the first LOD with this near distance, or null.
dotLod* dotOctreeFindLod(const dotOctree* octree, float distance);

// These functions loop over all triangles and return null at the end.
dotTriangle* dotOctreeGetFirstTriangle(const dotOctree* octree, float distance);
dotTriangle* dotOctreeGetNextTriangle(float distance, const dotTriangle* triangle);

void dotOctreeDeleteLods(dotOctree* octree, float distance);

// Deletes all primitives, vertices and positions of a mesh, much faster than one by one. Groups
// stay, but empty. Every group must belong to a LOD set of the octree.
void dotOctreeEmpty(dotOctree* octree);
// Deletes the records (DOT_RECORDS_...) of all groups, not their primitives.
void dotOctreeDiscardStrips(dotOctree* octree, float distance, uint32_t kinds);
void dotOctreeClearLineMarks(dotOctree* octree, float distance);
void dotOctreeClearTriangleMarks(dotOctree* octree, float distance);
void dotOctreeSetTriangleMarks(dotOctree* octree, float distance, uint32_t value);
void dotOctreeSetLodDistance(dotOctree* octree, float distance, float value);
void dotOctreeSetLodSecondDistance(dotOctree* octree, float distance, float value);
