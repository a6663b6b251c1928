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

// Returns the near distance with which a loop over all levels begins: the smallest one or, if
// octree->farFirst is set, the greatest one. Returns kLodNone if there is none.
float dotOctreeGetFirstLodDistance(const dotOctree* octree);
float dotOctreeGetNextLodDistance(const dotOctree* octree, float distance);
float dotOctreeGetLodDistanceAbove(const dotOctree* octree, float distance);
float dotOctreeGetLodDistanceBelow(const dotOctree* octree, float distance);

uint32_t dotOctreeCountTriangles(const dotOctree* octree, float distance);
uint32_t dotOctreeCountLines(const dotOctree* octree, float distance);
// Returns the first LOD with this near distance, or null.
dotLod* dotOctreeFindLod(const dotOctree* octree, float distance);

// These functions loop over all triangles of the LODs with this near distance and return null at
// the end.
dotTriangle* dotOctreeGetFirstTriangle(const dotOctree* octree, float distance);
dotTriangle* dotOctreeGetNextTriangle(float distance, const dotTriangle* triangle);

void dotOctreeDeleteLods(dotOctree* octree, float distance);

// Deletes all primitives, vertices and positions of a mesh, much faster than one by one. Groups
// stay, but empty. Every group must belong to a LOD set of the octree.
void dotOctreeEmpty(dotOctree* octree);
// Deletes the strips, fans and polylines (DOT_RECORDS_...) of all groups in LODs with this near
// distance, but not the primitives that they arrange.
void dotOctreeDiscardStrips(dotOctree* octree, float distance, uint32_t kinds);
void dotOctreeClearLineMarks(dotOctree* octree, float distance);
void dotOctreeClearTriangleMarks(dotOctree* octree, float distance);
void dotOctreeSetTriangleMarks(dotOctree* octree, float distance, uint32_t value);
void dotOctreeSetLodDistance(dotOctree* octree, float distance, float value);
void dotOctreeSetLodSecondDistance(dotOctree* octree, float distance, float value);
