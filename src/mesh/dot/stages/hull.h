// Replaces groups of triangles by their convex hulls, as a coarse substitute.
#pragma once

#include <cstdint>
#include <vector>

struct dotGroup;
struct dotOctree;

// Replaces the triangles of each group, in LODs with this near distance, by the convex hull of
// their corners. The new vertices have no normals, colours or texture coordinates, so the group's
// vertex format becomes 0. Flat groups stay unchanged.
void dotOctreeBoundingVolume(dotOctree* octree, float distance);

// Replaces the triangles of one group by their convex hull. `points` is a buffer with room for all
// positions of the octree, three floats each. The field `mark` of all positions must be 0.
void dotGroupReplaceByHull(dotOctree* octree, dotGroup* group, float* points);

// Adds triangles for the facets of a hull. Each facet is a list of indices into `points`, clockwise
// as seen from outside.
void dotGroupAddHullFacets(dotOctree* octree, dotGroup* group, const float* points,
                           const std::vector<std::vector<int32_t>>& facets);

// Adds the convex hull of `count` points to a group. Returns 0, or -1 if the points have no hull,
// for example because they lie in a plane.
int dotGroupBuildHull(dotOctree* octree, dotGroup* group, const float* points, int32_t count);
