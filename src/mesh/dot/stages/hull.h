// Convex hulls as coarse stand-ins for groups of triangles.
#pragma once

#include <cstdint>
#include <vector>

struct dotGroup;
struct dotOctree;

// Replaces the triangles of each group by the hull of their corners. Its vertices have no normals,
// colours or texture coordinates, so the group's kind becomes 0. A group that is flat stays as it
// is.
void dotOctreeBoundingVolume(dotOctree* octree, float distance);

// Its step for one group. `points` has room for every position of the octree, three floats each.
// The marks of the positions must be 0.
void dotGroupReplaceByHull(dotOctree* octree, dotGroup* group, float* points);

// Adds triangles for the facets of a hull, each given by its corners' places in `points`, clockwise from
// outside.
void dotGroupAddHullFacets(dotOctree* octree, dotGroup* group, const float* points,
                           const std::vector<std::vector<int32_t>>& facets);

// Adds the hull of `count` points to a group. -1 when there is none, else 0.
int dotGroupBuildHull(dotOctree* octree, dotGroup* group, const float* points, int32_t count);
