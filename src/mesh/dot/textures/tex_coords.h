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

// Both functions search for a triangle near a point. To be fast, they only look for the nearest
// corner of a triangle, so the point may lie nearer to the middle of another triangle.
// dotGroupFindNearTriangle searches only the octree leaf that contains the point. It returns 1 and
// stores the triangle in `triangle`, or returns 0 if it finds none. dotGroupNearestTriangle
// searches the whole group and returns null only if that has no triangles.
int dotGroupFindNearTriangle(const dotOctree* octree, const float pos[3], const dotGroup* group,
                             dotTriangle** triangle);
dotTriangle* dotGroupNearestTriangle(const dotGroup* group, const float pos[3]);

// Computes the minimum u, v and the maximum u, v of all triangles in LODs with this near distance.
void dotOctreeTexCoordBox(const dotOctree* octree, float distance, float box[4]);

// Moves and scales the texture coordinates of all triangles in LODs with this near distance into
// the range 0 to 1.
void dotOctreeNormaliseTexCoords(dotOctree* octree, float distance);

// Replace texture coordinates, of a whole triangle or of one vertex, by (uv + offset) * scale, but
// at least 0.
void dotTriangleOffsetTexCoords(dotOctree* octree, dotTriangle* triangle, float offsetU,
                                float offsetV, float scaleU, float scaleV);
void dotTexUvOffsetScale(float uv[2], float offsetU, float offsetV, float scaleU, float scaleV);
void dotTexUvBoxExtend(const float uv[2], float box[4]);

// Computes how to bring texture coordinates from the range `low` to `high` into the range 0 to
// `size`: add `offset`, then multiply by `scale`. If possible, the texture is only shifted by a
// whole number of repeats, so the picture doesn't change; otherwise `adjusted` is increased by 1.
// Returns 0 if nothing has to be changed, else 1.
int dotTexRangeFit(float size, float low, float high, float* scale, float* offset,
                   int32_t* adjusted);
int dotTexRangeFit2(const float size[2], const float box[4], float scale[2], float offset[2],
                    int32_t* adjusted);
