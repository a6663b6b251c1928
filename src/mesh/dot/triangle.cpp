#include "mesh/dot/triangle.h"

#include <atomic>
#include <cassert>
#include <cmath>
#include <vector>

#include "foundation/dpg/pool.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/vertex.h"

// Neighbours of a new triangle
//
// For each edge the triangles at its first position are looked through, in the order of the
// vertices there and of their references; stages depend on that order. At the hub of a fan this
// would cost the square of its size, so there the edge's other position is searched instead, and
// what it gives is put into the same order.
//
// Where many triangles stand on one edge, a new one is linked with a few of them only. So when one
// of them goes, another may have to be linked afresh.

int dotTriangleCornerAt(const dotTriangle* triangle, const dotCoord* coord) {
  for (int i = 0; i < 3; i++) {
    if (triangle->corners[i]->coord == coord) return i;
  }
  return -1;
}

namespace {

// A triangle that shares an edge, and its corners at the edge's ends.
struct Shared {
  dotTriangle* triangle;
  int from;
  int to;
};

// Neighbours belong to LODs of one distance. A group without a LOD has them in itself only.
bool sameLevel(const dotGroup* group, const dotGroup* other) {
  if (group == other) return true;
  if (!group || !group->lod) return false;
  if (group->lod->nearDist == kLodEvery) return true;
  return other && other->lod && other->lod->nearDist == group->lod->nearDist;
}

bool isLinked(const dotTriangle* triangle) { return triangle->refs[0].mark; }

constexpr size_t kMostShared = 16;  // links of a new triangle at one edge

// Whether some edge had as many since the process began. Spares the others a search.
std::atomic<bool> hasCrowdedEdges = false;

// Calls `use` for every triangle with a corner at both positions, in the order of `a`, until it
// returns false.
template <class Use>
void forEachShared(const dotCoord* a, const dotCoord* b, const dotGroup* group, Use use) {
  for (const dotVertex* vertex = a->vertices; vertex; vertex = vertex->next) {
    for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
      if (ref->tag != DOT_REF_TRIANGLE) continue;
      dotTriangle* triangle = static_cast<dotTriangle*>(ref->value);
      const int cornerB = dotTriangleCornerAt(triangle, b);
      if (cornerB < 0 || !isLinked(triangle) || !sameLevel(group, triangle->group)) continue;
      if (!use(triangle, static_cast<int>(ref - triangle->refs), cornerB)) return;
    }
  }
}

void linkShared(dotTriangle* triangle, int edge, const Shared& other) {
  const dotTriangle* t = other.triangle;
  uint8_t flags = 0;
  if (t->corners[other.from] != triangle->corners[edge] ||
      t->corners[other.to] != triangle->corners[(edge + 1) % 3]) {
    flags |= DOT_NEIGHBOUR_SEAM;
  }
  if (t->group != triangle->group) flags |= DOT_NEIGHBOUR_GROUP;

  int otherEdge = other.to;
  if ((other.to + 1) % 3 != other.from) {
    flags |= DOT_NEIGHBOUR_REVERSED;
    otherEdge = other.from;
  }
  dotTriangleAddNeighbour(triangle, other.triangle, edge, flags);
  dotTriangleAddNeighbour(other.triangle, triangle, otherEdge, flags);
}

// The triangles on the edge from `from` to `to`, found at `to` but in the order of `from`. False
// when that order can't be told.
bool collectFromEnd(const dotCoord* from, const dotCoord* to, const dotGroup* group,
                    std::vector<Shared>* result) {
  std::vector<Shared> found;
  forEachShared(to, from, group, [&](dotTriangle* triangle, int cornerTo, int cornerFrom) {
    found.push_back({triangle, cornerFrom, cornerTo});
    return found.size() < kMostShared;
  });
  if (found.size() < 2) {
    *result = std::move(found);
    return true;
  }

  // A triangle enters the lists of its corners at one time. So two that share both vertices stand
  // in the same order in both lists.
  for (const dotVertex* vertex = from->vertices; vertex && result->size() < found.size();
       vertex = vertex->next) {
    const dotVertex* end = nullptr;
    for (const Shared& shared : found) {
      if (shared.triangle->corners[shared.from] != vertex) continue;
      const dotVertex* sharedEnd = shared.triangle->corners[shared.to];
      if (end && end != sharedEnd) return false;
      end = sharedEnd;
      result->push_back(shared);
    }
  }
  return true;
}

bool hasNeighbour(const dotTriangle* triangle, int edge) {
  const dotNeighbour* n = triangle->neighbours;
  while (n && n->edge != edge) n = n->next;
  return n != nullptr;
}

constexpr uint32_t kHub = 32;  // corners at a position from which on the other end is considered

void linkEdge(dotTriangle* triangle, int edge) {
  const dotCoord* from = triangle->corners[edge]->coord;
  const dotCoord* to = triangle->corners[(edge + 1) % 3]->coord;
  std::vector<Shared> shared;
  if (from->corners > kHub && from->corners / 2 > to->corners &&
      collectFromEnd(from, to, triangle->group, &shared)) {
    for (const Shared& other : shared) {
      if (other.triangle != triangle) linkShared(triangle, edge, other);
    }
    if (shared.size() >= kMostShared) hasCrowdedEdges = true;
    return;
  }
  size_t count = 0;
  forEachShared(from, to, triangle->group, [&](dotTriangle* other, int cornerFrom, int cornerTo) {
    if (other == triangle) return true;
    linkShared(triangle, edge, {other, cornerFrom, cornerTo});
    return ++count < kMostShared;
  });
  if (count >= kMostShared) hasCrowdedEdges = true;
}

}  // namespace

void dotTriangleBuildNeighbours(dotTriangle* triangle) {
  for (int edge : {2, 0, 1}) linkEdge(triangle, edge);
}

// As if each triangle came now, in the order in which they did.
void dotOctreeLinkNeighbours(dotOctree* octree) {
  if (octree->neighboursLinked) return;
  octree->neighboursLinked = 1;
  std::vector<dotGroup*> groups;
  dotForEachGroup(octree, kLodEvery, [&](dotGroup* group) { groups.push_back(group); });
  for (auto group = groups.rbegin(); group != groups.rend(); group++) {
    dotTriangle* triangle = (*group)->triangles;
    while (triangle && triangle->next) triangle = triangle->next;
    for (; triangle; triangle = triangle->prev) {
      if (isLinked(triangle)) continue;
      triangle->refs[0].mark = 1;
      dotTriangleBuildNeighbours(triangle);
    }
  }
}

void dotOctreeForgetNeighbours(dotOctree* octree, float distance) {
  octree->neighboursLinked = 0;
  dotForEachGroup(octree, distance, [](dotGroup* group) {
    for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      triangle->refs[0].mark = 0;
      dotTriangleFreeNeighbours(triangle);
    }
  });
}

dotNeighbour* dotTriangleAddNeighbour(dotTriangle* triangle, dotTriangle* neighbour, uint8_t edge,
                                      uint8_t flags) {
  dotNeighbour* entry =
      static_cast<dotNeighbour*>(dpgPoolAlloc(dpgPoolWords<dotNeighbour>(), false));
  *entry = {triangle->neighbours, neighbour, edge, flags};
  triangle->neighbours = entry;
  return entry;
}

void dotTriangleFreeNeighbours(dotTriangle* triangle) {
  while (dotNeighbour* entry = triangle->neighbours) {
    triangle->neighbours = entry->next;
    for (dotNeighbour** link = &entry->neighbour->neighbours; *link;) {
      dotNeighbour* back = *link;
      if (back->neighbour == triangle) {
        *link = back->next;
        dpgPoolDelete(back);
      } else {
        link = &back->next;
      }
    }
    dpgPoolDelete(entry);
  }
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
  if (isLinked(triangle)) dotTriangleBuildNeighbours(triangle);
  for (int i = 0; i < 3; i++) {
    dmAttributeLink(&corners[i]->refs, &triangle->refs[i], DOT_REF_TRIANGLE, triangle);
    corners[i]->coord->corners++;
  }
}

void dotTriangleUnlink(dotTriangle* triangle) {
  std::vector<dotTriangle*> left;
  for (const dotNeighbour* n = triangle->neighbours; n && hasCrowdedEdges; n = n->next) {
    left.push_back(n->neighbour);
  }
  dotTriangleFreeNeighbours(triangle);
  for (int i = 0; i < 3; i++) {
    if (triangle->refs[i].link) triangle->corners[i]->coord->corners--;
    dmAttributeUnlink(&triangle->refs[i]);
  }
  for (dotTriangle* neighbour : left) {
    for (int edge = 0; edge < 3; edge++) {
      if (!hasNeighbour(neighbour, edge)) linkEdge(neighbour, edge);
    }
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
  if (cursor && *cursor == triangle) *cursor = triangle->next;
  dotTriangleRemoveFromGroup(triangle);
  dpgPoolDelete(triangle);
  return 0;
}

dotVertex* dotTriangleOtherVertex(const dotTriangle* triangle, const dotVertex* a,
                                  const dotVertex* b) {
  for (int i = 0; i < 2; i++) {
    if (triangle->corners[i] != a && triangle->corners[i] != b) return triangle->corners[i];
  }
  return triangle->corners[2];
}
