/*
 * Creates, changes and deletes triangles while keeping the group's list, the reference lists of
 * the corner vertices and the stored normal in step. Creation puts a triangle at the head of its
 * group and then links it through dotTriangleCalcNormal, which a changed corner goes through as
 * well. Unlinking has to come before corners change or memory is freed, because the reference
 * entries are members of the triangle itself.
 */
#include "mesh/dot/triangle.h"

#include <cassert>
#include <cmath>

#include "foundation/dpg/pool.h"
#include "mesh/dot/group.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

int dotTriangleCornerAt(const dotTriangle* triangle, const dotCoord* coord) {
  for (int i = 0; i < 3; i++) {
    if (triangle->corners[i]->coord == coord) return i;
  }
  return -1;
}

int dotCalcNormal(float out[3], const float a[3], const float b[3], const float c[3]) {
  double u[3], v[3];
  for (int i = 0; i < 3; i++) {
    u[i] = static_cast<double>(b[i]) - a[i];
    v[i] = static_cast<double>(c[i]) - a[i];
  }
  const double n[3] = {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2],
                       u[0] * v[1] - u[1] * v[0]};
  const double square = n[0] * n[0] + n[1] * n[1] + n[2] * n[2];
  // A square of zero, infinity or NaN leads to a scale of 0 and so to the zero vector. Two
  // perpendicular edges of 1e-30 still work: the square is 1e-120 and the scale 1e60.
  const double scale = square > 0 ? 1 / std::sqrt(square) : 0;
  if (!(scale > 0)) {
    out[0] = out[1] = out[2] = 0;
    return 0;
  }
  for (int i = 0; i < 3; i++) out[i] = static_cast<float>(n[i] * scale);
  return 1;
}

const float* dotTriangleNormal(const dotTriangle* triangle) {
  if (!triangle->refs[1].mark) {
    auto* known = const_cast<dotTriangle*>(triangle);
    dotVertex* const* corners = triangle->corners;
    dotCalcNormal(known->knownNormal, corners[0]->coord->pos, corners[1]->coord->pos,
                  corners[2]->coord->pos);
    // Set for a zero normal too, so a triangle without area isn't computed again.
    known->refs[1].mark = 1;
  }
  return triangle->knownNormal;
}

void dotTriangleCalcNormal(dotTriangle* triangle) {
  if (triangle->refs[0].link) dotTriangleUnlink(triangle);
  dotVertex** corners = triangle->corners;
  assert(corners[0]->coord != corners[1]->coord && corners[1]->coord != corners[2]->coord &&
         corners[2]->coord != corners[0]->coord);
  triangle->refs[1].mark = 0;
  // At this point the corners' reference lists hold only the other triangles there.
  if (triangle->refs[0].mark) dotTriangleBuildNeighbours(triangle);
  for (int i = 0; i < 3; i++) {
    dmAttributeLink(&corners[i]->refs, &triangle->refs[i], DOT_REF_TRIANGLE, triangle);
    corners[i]->coord->corners++;
  }
}

dotTriangle* dotTriangleCreate(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b,
                               dotVertex* c) {
  if (a->coord == b->coord || b->coord == c->coord || c->coord == a->coord) {
    octree->droppedTriangles++;
    return nullptr;
  }
  dotTriangle* triangle = dpgPoolNew<dotTriangle>();
  triangle->group = group;
  triangle->corners[0] = a;
  triangle->corners[1] = b;
  triangle->corners[2] = c;
  // Has to be set before dotTriangleCalcNormal, which reads it to decide whether to build
  // neighbours.
  triangle->refs[0].mark = octree->neighboursLinked;

  triangle->next = group->triangles;
  if (group->triangles) group->triangles->prev = triangle;
  group->triangles = triangle;
  group->triangleCount++;

  dotTriangleCalcNormal(triangle);
  return triangle;
}

void dotTriangleRemoveFromGroup(dotTriangle* triangle) {
  dotGroup* group = triangle->group;
  if (!group) return;
  assert(!(group->flags & DOT_GROUP_TRIANGLES_RECORDED));
  (triangle->prev ? triangle->prev->next : group->triangles) = triangle->next;
  if (triangle->next) triangle->next->prev = triangle->prev;
  triangle->prev = triangle->next = nullptr;
  triangle->group = nullptr;
  group->triangleCount--;
}

void dotTriangleDelete(dotTriangle* triangle) {
  dotTriangleRemoveFromGroup(triangle);
  dotTriangleUnlink(triangle);
  dpgPoolDelete(triangle);
}

int dotTriangleReplaceCoord(dotTriangle* triangle, dotVertex* old, dotVertex* replacement,
                            dotTriangle** cursor) {
  dotTriangleUnlink(triangle);
  bool collapsed = false;
  // Only the corners that stay are compared with the new position. With corners v0, v1, v3,
  // replacing v3 by v1 finds v1 still at corner 1, so the triangle has collapsed.
  for (int i = 2; i >= 0; i--) {
    if (triangle->corners[i] == old) {
      triangle->corners[i] = replacement;
    } else if (triangle->corners[i]->coord == replacement->coord) {
      collapsed = true;
    }
  }
  if (!collapsed) {
    dotTriangleCalcNormal(triangle);
    return 1;
  }
  // Must come before the removal from the group, which sets `next` to null.
  if (cursor && *cursor == triangle) *cursor = triangle->next;
  dotTriangleRemoveFromGroup(triangle);
  dpgPoolDelete(triangle);
  return 0;
}

// Compares vertices, not positions, so a different vertex at the position of `a` counts as the
// other one. Corner 2 is returned without a check.
dotVertex* dotTriangleOtherVertex(const dotTriangle* triangle, const dotVertex* a,
                                  const dotVertex* b) {
  for (int i = 0; i < 2; i++) {
    if (triangle->corners[i] != a && triangle->corners[i] != b) return triangle->corners[i];
  }
  return triangle->corners[2];
}
