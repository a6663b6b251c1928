// Normal welding: smooths the shading across the seams between faces.
//
// At each position, vertices whose normals differ by less than a given angle get their common mean
// normal. Greater differences are creases and stay unchanged.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotOctreeNode;
class dotStageProgress;

// Sets the angle up to which normals are merged, by its cosine; initially 0.9962, for 5 degrees.
void dotGroupSetNormalWeldAngle(float cosine);

void dotGroupNormalWeldTriangles(dotOctree* octree, float distance);

// These functions weld the normals of LODs with this near distance, below one octree node or at one
// position. Both return by how many the number of vertices decreased.
int32_t dotOctreeNormalWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node,
                                dotStageProgress* progress);
int32_t dotCoordNormalWeld(dotOctree* octree, float distance, dotCoord* coord);
