// Loops over all positions of a mesh, whatever groups use them.
//
//   dotForEachCoord(octree->root, [&](dotCoord* coord) { ... });
//
// During the loop, primitives and vertices may be changed, but no positions.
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

// A callback for dotVoxelVisitPoints, which calls it for every position. It returns 1 to continue,
// 0 to stop or -1 to stop with a failure, and the loop returns the last of these values. Any other
// value is reported as an error and stops the loop with -1.
using dotCoordVisit = int (*)(dotCoord* coord, void* data);
int dotVoxelVisitPoints(const dotOctree* octree, dotCoordVisit visit, void* data);

// A callback like dotCoordVisit, but for plain points. dotVoxelVisitFPoint3s also visits the split
// points of the tree. So it is good for bounding boxes, but not for counting.
using dotPointVisit = int (*)(const float point[3], void* data);
int dotVoxelVisitFPoint3s(const dotOctree* octree, dotPointVisit visit, void* data);

// Returns the position nearest to a point among those in the leaf that contains the point;
// elsewhere in the mesh there may be a nearer one. Returns null if the leaf is empty.
dotCoord* dotOctreeNearestCoordInLeaf(const dotOctree* octree, const float point[3]);

// These functions measure all positions of the mesh: their extent along a direction, the farthest
// position in a direction, and the greatest distance from a point. If there are none, the range is
// empty (minimum above maximum), the extreme point isn't written and the greatest distance is NaN.
// dotOctreeExtentAlong and dotOctreeExtremePoint always return 1.
int dotOctreeExtentAlong(const dotOctree* octree, const float direction[3], float* min, float* max);
int dotOctreeExtremePoint(const dotOctree* octree, const float direction[3], float point[3]);
float dotOctreeMaxDistance(const dotOctree* octree, const float point[3]);
