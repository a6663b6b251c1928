// Texture coordinates that a mesh has: setting them, their range, and their transfer to a new
// tessellation.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotOctree;
struct dotTriangle;

void dotTriangleSetTexCoords(dotOctree* octree, dotTriangle* triangle, const float uv[3][2]);

// Gives the vertices of `target` that have no texture coordinates those of the nearest triangle of
// `source`. `octree` holds both groups; either may be null.
void dotGroupTransferTexCoords(dotOctree* octree, const dotGroup* source, dotGroup* target);

// Quick looks for a triangle near a place, by its corners: among those in the leaf that holds the
// place (0 when there is none), and in the whole group.
int dotGroupFindNearTriangle(const dotOctree* octree, const float pos[3], const dotGroup* group,
                             dotTriangle** triangle);
dotTriangle* dotGroupNearestTriangle(const dotGroup* group, const float pos[3]);

// Minimum u, v and maximum u, v of the selected triangles.
void dotOctreeTexCoordBox(const dotOctree* octree, float distance, float box[4]);

// Brings the texture coordinates of the selected triangles into 0 to 1.
void dotOctreeNormaliseTexCoords(dotOctree* octree, float distance);

// (uv + offset) * scale, but not below 0.
void dotTriangleOffsetTexCoords(dotOctree* octree, dotTriangle* triangle, float offsetU,
                                float offsetV, float scaleU, float scaleV);
void dotTexUvOffsetScale(float uv[2], float offsetU, float offsetV, float scaleU, float scaleV);
void dotTexUvBoxExtend(const float uv[2], float box[4]);

// How to bring a range into 0 to `size`: add `offset`, then multiply by `scale`. Whole repeats are
// preferred. 0 when it lies there already, else 1. `adjusted` counts ranges that don't fit without
// a loss.
int dotTexRangeFit(float size, float low, float high, float* scale, float* offset,
                   int32_t* adjusted);
int dotTexRangeFit2(const float size[2], const float box[4], float scale[2], float offset[2],
                    int32_t* adjusted);
