// Removes triangles and lines that repeat another one of their group.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotOctree;
struct dotTriangle;

// Triangles repeat one another on the same three positions, whatever their winding and vertices.
// The first one in the order of the walk (walk.h) stays. True when triangles of different groups
// repeat one another: those stay, too.
bool dotOctreeRemoveDuplicateTriangles(dotOctree* octree, float distance);

// Lines repeat one another on the same two vertices. The last one in the group's list stays.
void dotGroupRemoveDuplicateLines(dotOctree* octree, float distance);

// For a single group or triangle. They return how many were deleted.
int32_t dotGroupDeleteDuplicateLines(dotGroup* group);
int32_t dotTriangleDeleteDuplicates(float distance, dotTriangle* triangle);

// Another triangle on the same positions, of the same group or of any; null when there is none.
dotTriangle* dotTriangleFindDuplicate(float distance, const dotTriangle* triangle, bool anyGroup);
