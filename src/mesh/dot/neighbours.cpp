// Finds, stores and deletes the neighbours of triangles: the triangles that share an edge.
//
// To find the neighbours at an edge, all triangles at the edge's first position are visited, in the
// order of the vertices there and of their references; later stages depend on this order. At the
// centre of a large fan this would take quadratic time, so there the triangles at the edge's other
// position are visited instead, and the result is sorted into the same order.
//
// Where very many triangles share one edge, a new triangle is linked with only a few of them. So
// when one of these few is deleted, the new triangle may have to be linked again.
#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <map>
#include <utility>
#include <vector>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

// A triangle at a shared edge. `from` and `to` are the numbers (0 to 2) of its corners at the two
// ends of the edge.
struct Shared {
  dotTriangle* triangle;
  int from;
  int to;
};

// Only triangles whose LODs have the same near distance can be neighbours. Triangles of a group
// without a LOD are neighbours only within this group.
bool sameLevel(const dotGroup* group, const dotGroup* other) {
  if (group == other) return true;
  if (!group || !group->lod) return false;
  if (group->lod->nearDist == kLodEvery) return true;
  return other && other->lod && other->lod->nearDist == group->lod->nearDist;
}

bool isLinked(const dotTriangle* triangle) { return triangle->refs[0].mark; }

constexpr size_t kMostShared = 16;  // greatest number of links that a new triangle gets at one edge

// Whether any edge has ever had so many triangles (kMostShared) that not all of them were linked as
// neighbours. While none has, deleting a triangle doesn't mean that others have to be linked again.
std::atomic<bool> hasCrowdedEdges = false;

// Calls `use` for every triangle that has corners at both positions, in the order of the vertices
// at `a`, until `use` returns false.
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

struct Link {
  uint8_t flags;      // DOT_NEIGHBOUR_...
  uint8_t otherEdge;  // number of the same edge in the other triangle
};

Link linkTo(const dotTriangle* triangle, int edge, const Shared& other) {
  const dotTriangle* t = other.triangle;
  uint8_t flags = 0;
  if (t->corners[other.from] != triangle->corners[edge] ||
      t->corners[other.to] != triangle->corners[(edge + 1) % 3]) {
    flags |= DOT_NEIGHBOUR_SEAM;
  }
  if (t->group != triangle->group) flags |= DOT_NEIGHBOUR_GROUP;
  const bool isReversed = (other.to + 1) % 3 != other.from;
  if (isReversed) flags |= DOT_NEIGHBOUR_REVERSED;
  return {flags, static_cast<uint8_t>(isReversed ? other.from : other.to)};
}

void linkShared(dotTriangle* triangle, int edge, const Shared& other) {
  const Link link = linkTo(triangle, edge, other);
  dotTriangleAddNeighbour(triangle, other.triangle, edge, link.flags);
  dotTriangleAddNeighbour(other.triangle, triangle, link.otherEdge, link.flags);
}

// Collects the triangles at the edge between `from` and `to`. Searches at `to`, but returns them in
// the order in which a search at `from` finds them. Returns false if that order can't be
// determined.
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

  // The triangles were found in the lists at `to`, but must be returned in the order of the lists
  // at `from`. So go through the vertices at `from`. Triangles that also share their vertex at `to`
  // are already in the right order, since a triangle is entered in the lists of all its corners at
  // the same time.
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

// If more triangle corners than this are at one end of an edge, searching the triangles there for
// neighbours takes long. The search then starts at the other end, if that has far fewer.
constexpr uint32_t kHub = 32;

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

// Memory for the neighbour lists of triangles that are linked together, with three entries for each
// triangle. Entries that are allocated one by one would be scattered over the memory and slow to
// read.
struct dotNeighbourRoom {
  dotNeighbourRoom* next;
  dotNeighbour records[];
};

namespace {

// Finds the neighbours of all triangles of one level of detail, with the same result as if they
// were linked one by one in the order in which they were added. Most edges have two triangles,
// which find each other in a hash table of edges. This is faster than a search at the positions,
// where the triangles of all levels are listed.
class LevelLinker {
 public:
  explicit LevelLinker(const std::vector<dotGroup*>& groups) {
    for (const dotGroup* group : groups) {
      const auto first = static_cast<std::ptrdiff_t>(triangles_.size());
      for (dotTriangle* t = group->triangles; t; t = t->next) triangles_.push_back(t);
      std::reverse(triangles_.begin() + first, triangles_.end());
    }
  }

  void run(dotOctree* octree) {
    if (std::all_of(triangles_.begin(), triangles_.end(), isLinked)) return;
    const auto count = static_cast<uint32_t>(triangles_.size());
    auto* room = static_cast<dotNeighbourRoom*>(
        dpgMalloc(sizeof(dotNeighbourRoom) + kRecords * count * sizeof(dotNeighbour)));
    room->next = octree->rooms;
    octree->rooms = room;
    records_ = room->records;
    used_.resize(count);
    edges_.resize(4 * size_t{count} + 1);
    earlier_.resize(3 * size_t{count});
    for (uint32_t i = 0; i < count; i++) {
      for (int edge = 0; edge < 3 && isLinked(triangles_[i]); edge++) {
        Edge* entry = find(i, edge);
        if (take(entry, i, edge)) continue;
        entry->isShared = 1;
        putFirst(entry, i, edge);
      }
    }
    for (uint32_t i = 0; i < count; i++) {
      if (isLinked(triangles_[i])) continue;
      triangles_[i]->refs[0].mark = 1;
      for (int edge : {2, 0, 1}) link(i, edge);
    }
  }

 private:
  static constexpr size_t kRecords = 3;  // for each triangle; further records come from the pool

  // An entry of the hash table: an edge, given by the triangle that was linked there last.
  struct Edge {
    uint32_t triangle;  // index + 1 of the triangle; 0 if the entry is free
    uint32_t edge : 2;  // number of the edge in this triangle
    uint32_t isShared : 1;
    uint32_t tag : 29;  // further bits of the hash, which exclude most other edges
  };

  // Returns the hash table's entry for edge `edge` (0 to 2) of the triangle with the index `number`
  // or, if there is none yet, the free entry where it belongs.
  Edge* find(uint32_t number, int edge) {
    const dotTriangle* triangle = triangles_[number];
    const dotCoord* from = triangle->corners[edge]->coord;
    const dotCoord* to = triangle->corners[(edge + 1) % 3]->coord;
    const uint64_t hash = hashOf(from, to);
    const uint32_t tag = hash & ((1 << 29) - 1);
    size_t i = (hash >> 32) * edges_.size() >> 32;
    while (edges_[i].triangle && (edges_[i].tag != tag || !isAt(edges_[i], from, to))) {
      if (++i == edges_.size()) i = 0;
    }
    edges_[i].tag = tag;
    return &edges_[i];
  }
  static uint64_t hashOf(const dotCoord* a, const dotCoord* b) {
    constexpr uint64_t kOdd = 0x9E3779B97F4A7C15;
    const auto x = reinterpret_cast<uint64_t>(a), y = reinterpret_cast<uint64_t>(b);
    const uint64_t hash = (std::min(x, y) * kOdd ^ std::max(x, y)) * kOdd;
    return hash ^ hash >> 32;
  }
  bool isAt(const Edge& entry, const dotCoord* from, const dotCoord* to) const {
    dotVertex* const* corners = triangles_[entry.triangle - 1]->corners;
    const dotCoord* a = corners[entry.edge]->coord;
    const dotCoord* b = corners[(entry.edge + 1) % 3]->coord;
    return (a == from && b == to) || (a == to && b == from);
  }

  // Stores an edge in an entry of the hash table if the entry is free: edge `edge` (0 to 2) of the
  // triangle with the index `number`. Returns false if the entry isn't free, because another
  // triangle has the same edge.
  static bool take(Edge* entry, uint32_t number, int edge) {
    if (entry->triangle) return false;
    entry->triangle = number + 1;
    entry->edge = edge;
    return true;
  }

  void link(uint32_t number, int edge) {
    dotTriangle* triangle = triangles_[number];
    Edge* entry = find(number, edge);
    if (take(entry, number, edge)) return;
    if (entry->isShared) {
      if (isCrowded(triangle, edge)) {
        linkToLatest(*entry, triangle, edge);
      } else {
        linkEdge(triangle, edge);
      }
      putFirst(entry, number, edge);
      return;
    }

    entry->isShared = 1;
    const uint32_t other = entry->triangle - 1;
    const Link link = linkTo(triangle, edge, sharedAt(other, entry->edge, triangle, edge));
    add(number, other, edge, link.flags);
    add(other, number, link.otherEdge, link.flags);
    putFirst(entry, number, edge);
  }

  // Returns edge `otherEdge` of the triangle with the index `other`, which is the same as edge
  // `edge` of `triangle`.
  Shared sharedAt(uint32_t other, int otherEdge, const dotTriangle* triangle, int edge) const {
    int from = otherEdge, to = (from + 1) % 3;
    if (triangles_[other]->corners[from]->coord != triangle->corners[edge]->coord) {
      std::swap(from, to);
    }
    return {triangles_[other], from, to};
  }

  // Whether so many triangles meet at both ends of an edge that a search there takes long, as where
  // a thousand copies of a part lie in one place.
  static bool isCrowded(const dotTriangle* triangle, int edge) {
    return std::min(triangle->corners[edge]->coord->corners,
                    triangle->corners[(edge + 1) % 3]->coord->corners) > kHub;
  }

  // Links a triangle with those that were linked last at the same edge.
  void linkToLatest(const Edge& entry, dotTriangle* triangle, int edge) {
    size_t count = 0;
    for (uint32_t side = sideOf(entry); side && count < kMostShared; side = earlier_[side - 1]) {
      linkShared(triangle, edge, sharedAt((side - 1) / 3, (side - 1) % 3, triangle, edge));
      count++;
    }
    if (count == kMostShared) hasCrowdedEdges = true;
  }

  static uint32_t sideOf(const Edge& entry) { return 3 * (entry.triangle - 1) + entry.edge + 1; }

  // Makes a triangle the latest one in an entry of the hash table.
  void putFirst(Edge* entry, uint32_t number, int edge) {
    earlier_[3 * size_t{number} + edge] = sideOf(*entry);
    entry->triangle = number + 1;
    entry->edge = edge;
  }

  void add(uint32_t number, uint32_t neighbour, uint8_t edge, uint8_t flags) {
    dotTriangle* triangle = triangles_[number];
    if (used_[number] == kRecords) {
      dotTriangleAddNeighbour(triangle, triangles_[neighbour], edge, flags);
      return;
    }
    dotNeighbour* record = &records_[kRecords * number + used_[number]++];
    *record = {triangle->neighbours, triangles_[neighbour], edge, flags, false};
    triangle->neighbours = record;
  }

  std::vector<dotTriangle*> triangles_;  // oldest first
  std::vector<Edge> edges_;
  // For each side of each triangle, the side that was linked before it at the same edge, or 0. The
  // sides are numbered from 1: 3 * triangle + edge + 1.
  std::vector<uint32_t> earlier_;
  dotNeighbour* records_;
  std::vector<uint8_t> used_;  // number of records in use for each triangle
};

void deleteRecord(dotNeighbour* record) {
  if (record->isPooled) dpgPoolDelete(record);
}

}  // namespace

void dotOctreeLinkNeighbours(dotOctree* octree) {
  if (octree->neighboursLinked) return;
  octree->neighboursLinked = 1;
  std::map<float, std::vector<dotGroup*>> levels;
  dotForEachGroup(octree, kLodEvery,
                  [&](dotGroup* group) { levels[group->lod->nearDist].push_back(group); });
  for (auto& [distance, groups] : levels) {
    std::reverse(groups.begin(), groups.end());
    LevelLinker(groups).run(octree);
  }
}

void dotOctreeForgetNeighbours(dotOctree* octree, float distance) {
  if (!octree->neighboursLinked && !octree->neighboursLeft) return;
  octree->neighboursLinked = octree->neighboursLeft = 0;
  dotForEachGroup(octree, distance, [](dotGroup* group) {
    for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      triangle->refs[0].mark = 0;
      dotTriangleDropNeighbours(triangle);
    }
  });
  dotForEachGroup(octree, kLodEvery, [&](const dotGroup* group) {
    for (const dotTriangle* t = group->triangles; t && !octree->neighboursLeft; t = t->next) {
      octree->neighboursLeft = isLinked(t);
    }
  });
  if (!octree->neighboursLeft) dotOctreeFreeNeighbourRooms(octree);
}

void dotOctreeFreeNeighbourRooms(dotOctree* octree) {
  while (dotNeighbourRoom* room = octree->rooms) {
    octree->rooms = room->next;
    free(room);
  }
}

dotNeighbour* dotTriangleAddNeighbour(dotTriangle* triangle, dotTriangle* neighbour, uint8_t edge,
                                      uint8_t flags) {
  dotNeighbour* entry =
      static_cast<dotNeighbour*>(dpgPoolAlloc(dpgPoolWords<dotNeighbour>(), false));
  *entry = {triangle->neighbours, neighbour, edge, flags, true};
  triangle->neighbours = entry;
  return entry;
}

void dotTriangleDropNeighbours(dotTriangle* triangle) {
  while (dotNeighbour* entry = triangle->neighbours) {
    triangle->neighbours = entry->next;
    deleteRecord(entry);
  }
}

void dotTriangleFreeNeighbours(dotTriangle* triangle) {
  for (const dotNeighbour* entry = triangle->neighbours; entry; entry = entry->next) {
    for (dotNeighbour** link = &entry->neighbour->neighbours; *link;) {
      dotNeighbour* back = *link;
      if (back->neighbour == triangle) {
        *link = back->next;
        deleteRecord(back);
      } else {
        link = &back->next;
      }
    }
  }
  dotTriangleDropNeighbours(triangle);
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
