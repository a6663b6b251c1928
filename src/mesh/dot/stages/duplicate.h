// Removes duplicate triangles and lines: those that repeat another one of the same group.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotOctree;
struct dotTriangle;

// Deletes duplicate triangles in LODs with this near distance. Triangles are duplicates if they
// have the same three positions, whatever their orientation and vertices. The first one in the
// group's list is kept. Returns true if triangles of different groups are duplicates, too; those
// aren't deleted.
bool dotOctreeRemoveDuplicateTriangles(dotOctree* octree, float distance);

// Deletes duplicate lines in LODs with this near distance. Lines are duplicates if they have the
// same two vertices. Only the last one in the group's list is kept.
void dotGroupRemoveDuplicateLines(dotOctree* octree, float distance);

// These functions delete the duplicates of all lines in one group, or of a single triangle. Both
// return the number of deleted primitives.
int32_t dotGroupDeleteDuplicateLines(dotGroup* group);
int32_t dotTriangleDeleteDuplicates(float distance, dotTriangle* triangle);

// Returns another triangle with the same positions, in LODs with this near distance, or null if
// there is none. It must belong to the same group unless `anyGroup` is set.
dotTriangle* dotTriangleFindDuplicate(float distance, const dotTriangle* triangle, bool anyGroup);
