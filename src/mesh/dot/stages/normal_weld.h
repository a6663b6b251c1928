// Normal welding: smooths the shading across the seams of faces.
//
// At each position the vertices whose normals differ by less than an angle get their mean normal.
// Greater differences are creases and stay.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotOctreeNode;
class dotStageProgress;

void dotGroupSetNormalWeldAngle(float cosine);  // at first 0.9962, 5 degrees

void dotGroupNormalWeldTriangles(dotOctree* octree, float distance);

// Its steps; they return by how many vertices there are fewer.
int32_t dotOctreeNormalWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node,
                                dotStageProgress* progress);
int32_t dotCoordNormalWeld(dotOctree* octree, float distance, dotCoord* coord);
