// Edge welding: closes small gaps at the ends of boundary edges.
//
// Where two boundary edges start at one position, or run side by side, and end a tiny distance
// apart, the ends become one halfway between. Nothing is put into an edge, and corners keep their
// normals, colours and texture coordinates. Runs before point welding (weld.h), which needs the
// corners of neighbouring faces to be one.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotOctreeNode;

void dotGroupSetEdgeWeldTolerance(float tolerance);  // the widest gap; at first 0.0005

void dotGroupEdgeWeldTriangles(dotOctree* octree, float distance);

// Its steps; they return the number of ends that became one.
int32_t dotOctreeEdgeWeldNode(dotOctree* octree, float distance, dotOctreeNode* node);
int32_t dotCoordEdgeWeld(dotOctree* octree, float distance, dotCoord* coord);
