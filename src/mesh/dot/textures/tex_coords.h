// Texture coordinates in a mesh: sets them, computes their range, and transfers them to a new
// tessellation.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotOctree;
struct dotTriangle;

void dotTriangleSetTexCoords(dotOctree* octree, dotTriangle* triangle, const float uv[3][2]);

// Gives each vertex of `target` without texture coordinates those of the nearest triangle in
// `source`. Both groups must belong to `octree`; either may be null.
void dotGroupTransferTexCoords(dotOctree* octree, const dotGroup* source, dotGroup* target);

// Fast searches for a triangle near a point, which compare only corners. dotGroupFindNearTriangle
// searches the corners in the octree leaf that contains the point and returns 0 if it finds none,
// else 1. dotGroupNearestTriangle searches the whole group.
int dotGroupFindNearTriangle(const dotOctree* octree, const float pos[3], const dotGroup* group,
                             dotTriangle** triangle);
dotTriangle* dotGroupNearestTriangle(const dotGroup* group, const float pos[3]);

// Computes the minimum u, v and the maximum u, v of all triangles in LODs with this near distance.
void dotOctreeTexCoordBox(const dotOctree* octree, float distance, float box[4]);

// Moves and scales the texture coordinates of all triangles in LODs with this near distance into
// the range 0 to 1.
void dotOctreeNormaliseTexCoords(dotOctree* octree, float distance);

// Replaces texture coordinates by (uv + offset) * scale, but at least 0.
void dotTriangleOffsetTexCoords(dotOctree* octree, dotTriangle* triangle, float offsetU,
                                float offsetV, float scaleU, float scaleV);
void dotTexUvOffsetScale(float uv[2], float offsetU, float offsetV, float scaleU, float scaleV);
void dotTexUvBoxExtend(const float uv[2], float box[4]);

// Computes how to map a range of coordinates into 0 to `size`: add `offset`, then multiply by
// `scale`. If possible, the offset is a whole number of repeats. Returns 0 if the range lies there
// already, else 1. `adjusted` is increased if the range doesn't fit without changing the picture.
int dotTexRangeFit(float size, float low, float high, float* scale, float* offset,
                   int32_t* adjusted);
int dotTexRangeFit2(const float size[2], const float box[4], float scale[2], float offset[2],
                    int32_t* adjusted);
