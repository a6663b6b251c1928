// Edge welding: closes small gaps between the ends of boundary edges.
//
// Where two boundary edges start at the same position, or run side by side, and their ends are a
// tiny distance apart, the ends are merged halfway between. No edge is split, and corners keep
// their normals, colours and texture coordinates. This must run before point welding (weld.h),
// which needs shared corners between neighbouring faces.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotOctreeNode;

// Sets the greatest width of a gap that is closed; initially 0.0005.
void dotGroupSetEdgeWeldTolerance(float tolerance);

void dotGroupEdgeWeldTriangles(dotOctree* octree, float distance);

// These functions close narrow gaps between boundary edges, below one octree node or at one
// position, by merging the ends of the edges. Only LODs with this near distance are changed. Both
// functions return the number of merges.
int32_t dotOctreeEdgeWeldNode(dotOctree* octree, float distance, dotOctreeNode* node);
int32_t dotCoordEdgeWeld(dotOctree* octree, float distance, dotCoord* coord);
