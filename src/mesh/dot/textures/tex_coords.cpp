/*
 * Replaces and measures texture coordinates, and fits them into the range of a texture.
 * Normalising first computes one box for all triangles concerned, derives a shift and a scale per
 * direction from it, and then applies them to every triangle, so that neighbours still match.
 * Changes to a triangle go through dotTriangleSetTexCoords, which gives it other vertices instead
 * of editing those it has.
 */
#include "mesh/dot/textures/tex_coords.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "mesh/dot/octree.h"
#include "mesh/dot/stages/stage.h"

void dotTriangleSetTexCoords(dotOctree* octree, dotTriangle* triangle, const float uv[3][2]) {
  dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
  // Done while the triangle still has its old corners, which are replaced below.
  dotTriangleUnlink(triangle);
  for (int i = 0; i < 3; i++) {
    const dotVertex* old = triangle->corners[i];
    triangle->corners[i] = dotCoordAddVertex(octree, old->coord, old->format | DOT_VERTEX_UV,
                                             old->normal, old->colour, uv[i], old->extra);
  }
  dotTriangleCalcNormal(triangle);
  triangle->group->kind |= DOT_VERTEX_UV;
}

void dotTexUvBoxExtend(const float uv[2], float box[4]) {
  for (int i = 0; i < 2; i++) {
    box[i] = std::min(box[i], uv[i]);
    box[2 + i] = std::max(box[2 + i], uv[i]);
  }
}

void dotOctreeTexCoordBox(const dotOctree* octree, float distance, float box[4]) {
  // An inverted box, which the first point replaces. If there are no triangles it stays inverted,
  // and dotTexRangeFit then reports that nothing has to be changed.
  std::fill_n(box, 2, std::numeric_limits<float>::max());
  std::fill_n(box + 2, 2, -std::numeric_limits<float>::max());
  // `box` is a pointer here, so the copy in the lambda still writes to the caller's array.
  dotForEachGroup(octree, distance, [=](const dotGroup* group) {
    for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      for (const dotVertex* corner : triangle->corners) dotTexUvBoxExtend(corner->uv, box);
    }
  });
}

void dotTexUvOffsetScale(float uv[2], float offsetU, float offsetV, float scaleU, float scaleV) {
  // The limit absorbs rounding errors just below 0. It also turns NaN into 0, because std::max
  // returns its first argument if the comparison fails.
  uv[0] = std::max(0.0f, (uv[0] + offsetU) * scaleU);
  uv[1] = std::max(0.0f, (uv[1] + offsetV) * scaleV);
}

void dotTriangleOffsetTexCoords(dotOctree* octree, dotTriangle* triangle, float offsetU,
                                float offsetV, float scaleU, float scaleV) {
  float uv[3][2];
  for (int i = 0; i < 3; i++) {
    std::copy_n(triangle->corners[i]->uv, 2, uv[i]);
    dotTexUvOffsetScale(uv[i], offsetU, offsetV, scaleU, scaleV);
  }
  dotTriangleSetTexCoords(octree, triangle, uv);
}

void dotOctreeNormaliseTexCoords(dotOctree* octree, float distance) {
  constexpr float kWhole[2] = {1, 1};
  float box[4], scale[2], offset[2];
  int32_t adjusted = 0;
  dotOctreeTexCoordBox(octree, distance, box);
  if (!dotTexRangeFit2(kWhole, box, scale, offset, &adjusted)) return;
  dotForEachGroup(octree, distance, [&](dotGroup* group) {
    for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      dotTriangleOffsetTexCoords(octree, triangle, offset[0], offset[1], scale[0], scale[1]);
    }
  });
}

int dotTexRangeFit(float size, float low, float high, float* scale, float* offset,
                   int32_t* adjusted) {
  constexpr float kFar = 1000000;  // floats are 1/16 apart there, too coarse to place a texture
  const double whole = std::fabs(size);
  *scale = 1;
  *offset = 0;
  if (low >= 0 && high <= whole) return 0;
  // Written as a negation so that NaN ends up here too. A scale of 0 moves all coordinates to 0.
  if (!(low >= -kFar && high <= kFar && whole > 0)) {
    *scale = 0;
    ++*adjusted;
    return 1;
  }

  double from = low, to = high;
  const auto shift = [&](double by) {
    from += by;
    to += by;
  };
  // Brings the lower end to 0 or above: with size 1, -0.8 to -0.1 becomes 0.2 to 0.9.
  if (from < 0) shift(std::ceil(-from / whole) * whole);
  if (from > whole) shift(-std::ceil(from / whole - 1) * whole);
  // The picture repeats at every whole number, even if the size is larger. With size 4, 3.5 to 5
  // moves by min(3, 1) to 2.5 to 4. If the upper end is still too high afterwards, `from` is at
  // most 1.
  if (from > 1 && to > whole) shift(-std::min(std::ceil(from - 1), std::ceil(to - whole)));
  if (to > whole) {
    ++*adjusted;
    // With size 1, -0.25 to 3.5 has become 0.75 to 4.5 here. The scale 1/5 then gives 0.15 to 0.9.
    if (to - from > whole) {
      *scale = static_cast<float>(whole / std::ceil(to));
    } else {
      // Takes the smaller displacement of the picture: down until the upper end fits, or up to the
      // next repeat, which is the same as moving the lower end to 0. 0.5 to 1.25 becomes 0.25 to
      // 1, but 0.75 to 1.5 becomes 0 to 0.75.
      shift(to - whole < 1 - from ? whole - to : -from);
    }
  }
  *offset = static_cast<float>(from - low);
  return 1;
}

int dotTexRangeFit2(const float size[2], const float box[4], float scale[2], float offset[2],
                    int32_t* adjusted) {
  // Both calls are made before the results are combined; with a direct `||`, v's scale and offset
  // could remain unset.
  const int u = dotTexRangeFit(size[0], box[0], box[2], &scale[0], &offset[0], adjusted);
  const int v = dotTexRangeFit(size[1], box[1], box[3], &scale[1], &offset[1], adjusted);
  return u || v;
}
