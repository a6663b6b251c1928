/*
 * Applies operations to the LODs of an octree that have a given near distance, going from LOD sets
 * to LODs, groups and primitives. Most functions pass a small callback to forEachLod or
 * forEachGroup, which do the selecting. The loops over distances and triangles store no state:
 * they find the next item from the previous one, so that must still be valid. dotOctreeEmpty
 * instead takes the whole mesh apart, in an order that keeps the lists at the vertices usable as
 * long as they are needed.
 */
#include "mesh/dot/walk.h"

#include <limits>
#include <utility>

#include "foundation/dpg/pool.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/vertex_index.h"

namespace {

bool selected(const dotLod* lod, float distance) {
  // The comparison is exact, so callers should pass a distance read from a LOD: 10.001 doesn't
  // select a LOD at 10.
  return distance == kLodEvery || lod->nearDist == distance;
}

// Calls `visit` for every LOD with this near distance; `visit` may delete the LOD.
template <class Visit>
void forEachLod(const dotOctree* octree, float distance, Visit visit) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (dotLod *lod = set->lods, *next; lod; lod = next) {
      next = lod->next;
      if (selected(lod, distance)) visit(lod);
    }
  }
}

template <class Visit>
void forEachGroup(const dotOctree* octree, float distance, Visit visit) {
  forEachLod(octree, distance, [&](dotLod* lod) {
    // The next group is read after the visit, so a visitor may empty a group but not delete it.
    for (dotGroup* group = lod->groups; group; group = group->next) visit(group);
  });
}

}  // namespace

float dotOctreeGetLodDistanceAbove(const dotOctree* octree, float distance) {
  float result = kLodNone;
  forEachLod(octree, kLodEvery, [&](const dotLod* lod) {
    // Until something is found, result holds the marker kLodNone, which mustn't take part in the
    // comparison. With LODs at 0, 50, 50 and 200, the distance above 0 is 50 and the one above 50
    // is 200, so equal distances come up once.
    if (lod->nearDist > distance && (result == kLodNone || lod->nearDist < result)) {
      result = lod->nearDist;
    }
  });
  return result;
}

float dotOctreeGetLodDistanceBelow(const dotOctree* octree, float distance) {
  float result = kLodNone;
  forEachLod(octree, kLodEvery, [&](const dotLod* lod) {
    if (lod->nearDist < distance && (result == kLodNone || lod->nearDist > result)) {
      result = lod->nearDist;
    }
  });
  return result;
}

float dotOctreeGetFirstLodDistance(const dotOctree* octree) {
  return dotOctreeGetNextLodDistance(octree, kLodNone);
}

float dotOctreeGetNextLodDistance(const dotOctree* octree, float distance) {
  if (!octree->farFirst) return dotOctreeGetLodDistanceAbove(octree, distance);
  // Going down has to start above all distances, so the marker becomes infinity: 200, 50 and 0
  // follow, then kLodNone. Going up uses the marker itself as the start, which relies on it being
  // below the near distances.
  if (distance == kLodNone) distance = std::numeric_limits<float>::infinity();
  return dotOctreeGetLodDistanceBelow(octree, distance);
}

uint32_t dotOctreeCountTriangles(const dotOctree* octree, float distance) {
  uint32_t count = 0;
  forEachGroup(octree, distance, [&](const dotGroup* group) { count += group->triangleCount; });
  return count;
}

uint32_t dotOctreeCountLines(const dotOctree* octree, float distance) {
  uint32_t count = 0;
  forEachGroup(octree, distance,
               [&](const dotGroup* group) { count += dotGroupCountLines(group); });
  return count;
}

dotLod* dotOctreeFindLod(const dotOctree* octree, float distance) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (dotLod* lod = set->lods; lod; lod = lod->next) {
      if (selected(lod, distance)) return lod;
    }
  }
  return nullptr;
}

namespace {

// Returns the first triangle at or after a place in the mesh: it searches `group` and the groups
// after it, then the LODs after `lod`, then `set` and the sets after it.
dotTriangle* firstFrom(float distance, const dotLodSet* set, const dotLod* lod,
                       const dotGroup* group) {
  // Here `set` is the next set to enter, not the one that contains `lod`. The inner loop passes
  // over sets without LODs. A LOD that isn't selected leaves `group` null, so the next round moves
  // on to the LOD after it.
  for (;;) {
    for (; group; group = group->next) {
      if (group->triangles) return group->triangles;
    }
    lod = lod ? lod->next : nullptr;
    while (!lod) {
      if (!set) return nullptr;
      lod = set->lods;
      set = set->next;
    }
    if (selected(lod, distance)) group = lod->groups;
  }
}

}  // namespace

dotTriangle* dotOctreeGetFirstTriangle(const dotOctree* octree, float distance) {
  return firstFrom(distance, octree->lodSets, nullptr, nullptr);
}

// Continues from the triangle's own links, so fetch the next triangle before deleting this one.
// The distance is checked for later LODs, not for the triangle's own. For a group without a LOD,
// the loop ends after the groups that follow it.
dotTriangle* dotOctreeGetNextTriangle(float distance, const dotTriangle* triangle) {
  if (triangle->next) return triangle->next;
  const dotGroup* group = triangle->group;
  const dotLod* lod = group->lod;
  const dotLodSet* set = lod ? lod->set : nullptr;
  return firstFrom(distance, set ? set->next : nullptr, lod, group->next);
}

void dotOctreeDeleteLods(dotOctree* octree, float distance) {
  forEachLod(octree, distance, dotLodDelete);
}

namespace {

// Leaves the triangles in the lists at their vertices, so the vertices must be freed too before
// anything reads those lists.
void freeTriangles(dotGroup* group) {
  while (dotTriangle* triangle = group->triangles) {
    group->triangles = triangle->next;
    dotTriangleDropNeighbours(triangle);
    dpgPoolDelete(triangle);
  }
  group->triangleCount = 0;
}

void freeCoords(dotCoord** list) {
  while (dotCoord* coord = *list) {
    *list = coord->next;
    while (dotVertex* vertex = coord->vertices) {
      coord->vertices = vertex->next;
      dotVertexDataTableFree(vertex->attributes);
      dpgPoolDelete(vertex);
    }
    dpgPoolDelete(coord);
  }
}

void freeCoords(dotOctreeNode* node) {
  if (node->count >= 0) {
    // The node stays a leaf and the tree keeps its shape; zero just marks it as empty.
    node->count = 0;
    return freeCoords(&node->coords);
  }
  for (int i = 0; i < 8; i++) freeCoords(&node->children[i]);
}

}  // namespace

void dotOctreeEmpty(dotOctree* octree) {
  if (octree->triangleIndexBuilt) dotOctreeDropTriangleIndex(octree);
  // Lines, points and texts are deleted one by one first, since they have to remove themselves from
  // the lists at the vertices. These lists also contain triangles, which are then freed all at
  // once.
  forEachGroup(octree, kLodEvery, [](dotGroup* group) {
    dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES | DOT_RECORDS_LINES);
    while (group->lines) dotLineDelete(group->lines);
    while (group->points) dotPointDelete(group->points);
    while (group->texts) dotTextDelete(group->texts);
  });
  // This needs a second pass over the groups. A line of a later group may share a vertex with a
  // triangle of an earlier one, and removing the line from that vertex's list could then run into
  // a freed triangle.
  forEachGroup(octree, kLodEvery, freeTriangles);
  dotOctreeFreeNeighbourRooms(octree);
  dotOctreeForgetRecent(octree);
  // Leaves null behind, so the octree doesn't keep a pointer to the deleted object.
  delete std::exchange(octree->crowded, nullptr);
  freeCoords(octree->root);
  freeCoords(&octree->looseCoords);
  octree->coordCount = octree->vertexCount = 0;
  dotBoxClear(octree->bbox);
}

void dotOctreeDiscardStrips(dotOctree* octree, float distance, uint32_t kinds) {
  forEachGroup(octree, distance, [=](dotGroup* group) { dotGroupClearRecords(group, kinds); });
}

void dotOctreeClearLineMarks(dotOctree* octree, float distance) {
  forEachLod(octree, distance, dotLodClearLineMarks);
}

void dotOctreeClearTriangleMarks(dotOctree* octree, float distance) {
  forEachLod(octree, distance, dotLodClearTriangleMarks);
}

void dotOctreeSetTriangleMarks(dotOctree* octree, float distance, uint32_t value) {
  forEachLod(octree, distance, [=](dotLod* lod) { dotLodSetTriangleMarks(lod, value); });
}

// Afterwards these LODs are found under the new value, together with others that had it already.
// In a loop over rising distances, changing 50 to 200 makes them come up again at 200.
void dotOctreeSetLodDistance(dotOctree* octree, float distance, float value) {
  forEachLod(octree, distance, [=](dotLod* lod) { lod->nearDist = value; });
}

void dotOctreeSetLodSecondDistance(dotOctree* octree, float distance, float value) {
  forEachLod(octree, distance, [=](dotLod* lod) { lod->farDist = value; });
}
