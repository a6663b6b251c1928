// Visits every position of a mesh, whatever its groups.
//
//   dotForEachCoord(octree->root, [&](dotCoord* coord) { ... });
//
// Primitives and vertices may change meanwhile, positions may not.
#pragma once

#include <cstdint>

#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

template <class Visit>
void dotForEachCoord(const dotOctreeNode* node, const Visit& visit) {
  if (node->count < 0) {
    for (int i = 0; i < 8; i++) dotForEachCoord(&node->children[i], visit);
    return;
  }
  for (dotCoord* coord = node->coords; coord; coord = coord->next) visit(coord);
}

// The forms with a visit function that can end the walk: it answers 1 to go on, 0 to end it, -1 to
// fail it, and the walk returns the last answer. Any other one is reported and fails the walk.
using dotCoordVisit = int (*)(dotCoord* coord, void* data);
int dotVoxelVisitPoints(const dotOctree* octree, dotCoordVisit visit, void* data);

// These points include the split points of the tree: fit for extents, not for counting.
using dotPointVisit = int (*)(const float point[3], void* data);
int dotVoxelVisitFPoint3s(const dotOctree* octree, dotPointVisit visit, void* data);

// The nearest position in the leaf that holds a place, not of the whole mesh. Null in an empty
// leaf.
dotCoord* dotOctreeNearestCoordInLeaf(const dotOctree* octree, const float point[3]);

// Over all positions. Without any, the range stays empty (minimum above maximum), the extreme point
// isn't written and the distance is NaN. Returns 1.
int dotOctreeExtentAlong(const dotOctree* octree, const float direction[3], float* min, float* max);
int dotOctreeExtremePoint(const dotOctree* octree, const float direction[3], float point[3]);
float dotOctreeMaxDistance(const dotOctree* octree, const float point[3]);
