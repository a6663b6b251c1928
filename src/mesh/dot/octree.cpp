/*
 * Adds positions to an octree and vertices to positions, and looks for an equal one first in both
 * cases. An insertion tries the table of recent positions, then walks down to a leaf, and only
 * creates a position if neither has it. Vertices hang in a list at their position, and a long list
 * is searched through a hash index instead. Both tables contain plain pointers to positions or
 * vertices, so they must be told before one of these is freed. The rest creates and deletes the
 * octree, links LOD sets to it, compacts it and passes appearances on to the sets.
 */
#include "mesh/dot/octree.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "geometry/dm/init.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/vertex_index.h"
#include "mesh/dot/visit.h"

// The module number doubles as the flag for later calls, so dmInit and the registration are
// skipped once it is set.
void dotInit() {
  static int32_t module;
  if (module) return;
  dmInit();
  module = dpgMonitorModuleRegister("dot");
  dpgMonitorModuleSetInfo(
      module, "Kivor Octree Library", DPG_VERSION,
      "4 stages of clean-up and reduction, 8 ask before a section is flipped, 10 texts");
}

dotOctree* dotOctreeCreate() {
  dotOctree* octree = dpgPoolNew<dotOctree>();
  octree->root = dotOctreeNodeCreate();
  dotBoxClear(octree->bbox);
  return octree;
}

// The first loop ends only because dotLodSetDelete takes the set out of octree->lodSets. Loose
// positions need their own loop, since freeing the tree from its root doesn't reach them.
void dotOctreeDelete(dotOctree* octree) {
  while (octree->lodSets) dotLodSetDelete(octree->lodSets);
  dotOctreeNodeFree(octree, octree->root);
  while (dotCoord* coord = octree->looseCoords) {
    octree->looseCoords = coord->next;
    dotCoordFree(octree, coord);
  }
  dotOctreeFreeNeighbourRooms(octree);
  delete octree->crowded;
  free(octree->nodeStack);
  free(octree->childStack);
  dpgPoolDelete(octree);
}

void dotOctreeAddLodSet(dotOctree* octree, dotLodSet* set) {
  // Must come first, because the lines below overwrite the links by which the set is still
  // attached to its old list.
  dotLodSetUnlink(set);
  set->octree = octree;
  set->next = octree->lodSets;
  if (octree->lodSets) octree->lodSets->prev = set;
  octree->lodSets = set;
}

// An empty box has its minimum above its maximum, so the first position replaces both. After x = 2
// is added, minimum and maximum are both 2.
void dotBoxClear(float box[6]) {
  for (int i = 0; i < 3; i++) {
    box[i] = FLT_MAX;
    box[3 + i] = -FLT_MAX;
  }
}

void dotBoxExtend(float box[6], const float pos[3]) {
  for (int i = 0; i < 3; i++) {
    if (pos[i] < box[i]) box[i] = pos[i];
    // Not an else branch: the first position in an empty box has to set both sides.
    if (pos[i] > box[3 + i]) box[3 + i] = pos[i];
  }
}

namespace {

// Nearness isn't transitive. With a tolerance of 0.0001, 0 equals 0.00008 and that equals 0.00016,
// but 0 doesn't equal 0.00016. Which vertex is found can therefore depend on the order of the
// list.
bool same(const float* a, const float* b, int count) {
  for (int i = 0; i < count; i++) {
    if (std::fabs(a[i] - b[i]) > kSameVertexValue) return false;
  }
  return true;
}

}  // namespace

bool dotVertexMatches(const dotVertex* vertex, uint8_t format, const float normal[3],
                      const float colour[4], const float uv[2], const float extra[3]) {
  // Formats must be identical, not just compatible. Below, data passed as null aren't compared and
  // so match any value.
  if (vertex->format != format) return false;
  // Normal and colour share their storage. A vertex whose format has both contains only the colour.
  if ((format & DOT_VERTEX_COLOUR) && colour) {
    if (!same(vertex->colour, colour, 4)) return false;
  } else if ((format & DOT_VERTEX_NORMAL) && normal && !same(vertex->normal, normal, 3)) {
    return false;
  }
  if ((format & DOT_VERTEX_UV) && uv && !same(vertex->uv, uv, 2)) return false;
  return !(format & DOT_VERTEX_EXTRA) || !extra || same(vertex->extra, extra, 3);
}

namespace {

// Adds a new vertex at the front of the position's list.
dotVertex* addVertex(dotOctree* octree, dotCoord* coord, uint8_t format, const float normal[3],
                     const float colour[4], const float uv[2], const float extra[3]) {
  dotVertex* vertex = dotVertexCreate();
  vertex->format = format;
  if ((format & DOT_VERTEX_NORMAL) && normal) std::copy_n(normal, 3, vertex->normal);
  // Has to follow the normal: both use the same storage, and the colour must win if the format has
  // both.
  if ((format & DOT_VERTEX_COLOUR) && colour) std::copy_n(colour, 4, vertex->colour);
  if ((format & DOT_VERTEX_UV) && uv) std::copy_n(uv, 2, vertex->uv);
  if ((format & DOT_VERTEX_EXTRA) && extra) std::copy_n(extra, 3, vertex->extra);
  vertex->coord = coord;
  vertex->next = coord->vertices;
  coord->vertices = vertex;
  octree->vertexCount++;
  return vertex;
}

// Works on the bits of the coordinates, in line with the memcmp in find. So 0.0 and -0.0 count as
// different here.
uint64_t hashOf(const float pos[3]) {
  uint64_t hash = 0;
  for (int i = 0; i < 3; i++) {
    hash = (hash ^ std::bit_cast<uint32_t>(pos[i])) * 0x9E3779B97F4A7C15;
    // A multiplication carries only upwards. This step brings the high bits down, because the
    // table takes its slot from the top bits but its `seen` bit from the lowest ones.
    hash ^= hash >> 32;
  }
  return hash;
}

}  // namespace

// A hash table of recently added or found positions, with one position in each slot. Most corners
// of a mesh are at one of them, so the search in the tree is saved. The table exists from the time
// when the octree has 512 positions until the first position is freed.
struct dotRecentCoords {
  static constexpr uint32_t kFrom =
      512;  // smallest number of positions for which the table is used
  static constexpr int kBits = 13, kSeenBits = 17;

  // A newer position simply replaces the one in its slot. The older one is still found through the
  // tree.
  dotCoord* coords[1 << kBits];
  uint16_t tags[1 << kBits];  // further bits of the hashes, which exclude most other positions
  uint64_t seen[1 << kSeenBits >> 6];  // one bit for each hash value of a position in the tree

  // The tag is compared first, so that most misses never touch the position's memory. An empty
  // slot has the tag 0, which a real hash can also have, hence the null check.
  dotCoord* find(uint64_t hash, const float pos[3]) const {
    const size_t slot = hash >> (64 - kBits);
    dotCoord* coord = tags[slot] == tagOf(hash) ? coords[slot] : nullptr;
    return coord && memcmp(coord->pos, pos, sizeof coord->pos) == 0 ? coord : nullptr;
  }
  // Whether the tree may contain a position whose coordinates have this hash value. False means
  // that it certainly doesn't.
  bool hasSeen(uint64_t hash) const { return seen[wordOf(hash)] >> (hash & 63) & 1; }

  void add(uint64_t hash, dotCoord* coord) {
    const size_t slot = hash >> (64 - kBits);
    coords[slot] = coord;
    tags[slot] = tagOf(hash);
    seen[wordOf(hash)] |= uint64_t{1} << (hash & 63);
  }

 private:
  static uint16_t tagOf(uint64_t hash) { return static_cast<uint16_t>(hash >> 32); }
  // The low 17 bits of the hash select a bit: the upper 11 of them the word, the lowest 6 the
  // place in it. If they are 200, that is bit 8 of word 3.
  static size_t wordOf(uint64_t hash) { return (hash & ((1 << kSeenBits) - 1)) >> 6; }
};

namespace {

dotRecentCoords* recentOf(dotOctree* octree) {
  // Tests for exactly 512 positions, not for at least 512. A table dropped at a higher count
  // therefore stays away unless the count comes to 512 again.
  if (octree->recent || octree->coordCount != dotRecentCoords::kFrom) return octree->recent;
  octree->recent = static_cast<dotRecentCoords*>(dpgCalloc(1, sizeof(dotRecentCoords)));
  // All existing positions must be entered, or a clear `seen` bit wouldn't prove that a position
  // is absent.
  dotForEachCoord(octree->root,
                  [=](dotCoord* coord) { octree->recent->add(hashOf(coord->pos), coord); });
  return octree->recent;
}

}  // namespace

// Drops the whole table, since a `seen` bit may stand for several positions and can't be cleared
// for one.
void dotOctreeForgetRecent(dotOctree* octree) {
  free(octree->recent);
  octree->recent = nullptr;
}

void dotOctreeForgetVertices(dotOctree* octree, const dotCoord* coord) {
  if (octree->crowded) octree->crowded->forget(coord);
}

dotCoord* dotOctreeAddCoord(dotOctree* octree, const float pos[3]) {
  // Must precede the walk: NaN isn't greater than any split value, so it would end up in a leaf
  // like an ordinary number.
  if (!std::isfinite(pos[0]) || !std::isfinite(pos[1]) || !std::isfinite(pos[2])) return nullptr;
  dotRecentCoords* recent = recentOf(octree);
  const uint64_t hash = recent ? hashOf(pos) : 0;
  dotCoord* coord = recent ? recent->find(hash, pos) : nullptr;
  if (coord) return coord;

  int depth = 0;
  dotOctreeNode* leaf = octree->root;
  for (; leaf->count < 0; depth++) leaf = &leaf->children[dotOctreeChildIndex(leaf, pos)];
  // Without a table the leaf must always be searched. With one, a clear bit saves the search for a
  // position that is certainly new.
  if (!recent || recent->hasSeen(hash)) coord = dotOctreeLeafFindCoord(leaf, pos);
  if (!coord) {
    coord = dotCoordCreate();
    std::copy_n(pos, 3, coord->pos);
    dotOctreeCellAddCoord(octree, leaf, coord);
    // May free nodes on the path, so `leaf` must not be used after this. The position itself
    // remains valid.
    dotOctreeBalance(octree, pos, depth);
  }
  // Also done for a position found in the tree, which brings it back into its slot for the next
  // corners.
  if (recent) recent->add(hash, coord);
  return coord;
}

dotVertex* dotCoordAddVertex(dotOctree* octree, dotCoord* coord, uint8_t format,
                             const float normal[3], const float colour[4], const float uv[2],
                             const float extra[3]) {
  constexpr int kCrowded = 32;  // with more vertices at a position, octree->crowded is searched
  // Missing data match any value, and a hash can't look that up. In that case the whole list is
  // compared, however long it is.
  const bool isWhole = (normal || !(format & DOT_VERTEX_NORMAL)) &&
                       (colour || !(format & DOT_VERTEX_COLOUR)) &&
                       (uv || !(format & DOT_VERTEX_UV)) && (extra || !(format & DOT_VERTEX_EXTRA));
  int compared = 0;
  dotVertex* vertex = coord->vertices;
  for (; vertex && !(isWhole && compared == kCrowded); vertex = vertex->next, compared++) {
    if (dotVertexMatches(vertex, format, normal, colour, uv, extra)) return vertex;
  }
  // Null means that the list was searched to its end. With exactly 32 vertices this still happens,
  // and the new one becomes the 33rd; only the next search that misses the newest 32 goes on to
  // the index.
  if (!vertex) return addVertex(octree, coord, format, normal, colour, uv, extra);

  if (!octree->crowded) octree->crowded = new dotVertexIndex;
  vertex = octree->crowded->find(coord, format, normal, colour, uv, extra);
  if (vertex) return vertex;
  vertex = addVertex(octree, coord, format, normal, colour, uv, extra);
  octree->crowded->add(coord, vertex);
  return vertex;
}

dotVertex* dotOctreeInsertVertex(dotOctree* octree, uint8_t format, const float pos[3],
                                 const float normal[3], const float colour[4], const float uv[2],
                                 const float extra[3]) {
  dotCoord* coord = dotOctreeAddCoord(octree, pos);
  return coord ? dotCoordAddVertex(octree, coord, format, normal, colour, uv, extra) : nullptr;
}

dotVertex* dotOctreeAddVertexFull(dotOctree* octree, uint8_t format, const float pos[3],
                                  const float normal[3], const float colour[4], const float uv[2],
                                  const float extra[3]) {
  return dotOctreeInsertVertex(octree, format, pos, normal, colour, uv, extra);
}

dotVertex* dotOctreeAddVertex(dotOctree* octree, uint8_t format, const float pos[3],
                              const float normal[3], const float colour[4], const float uv[2]) {
  // No extra data are passed. If the format has them, they match any value and rule out the index.
  dotVertex* vertex = dotOctreeInsertVertex(octree, format, pos, normal, colour, uv, nullptr);
  if (!vertex) dpgFatal("Bad vertex point found!\n");
  return vertex;
}

dotVertex* dotOctreeAddVertexEx(dotOctree* octree, uint8_t format, const float pos[3],
                                const float normal[3], const float colour[4], const float uv[2],
                                uint32_t* bad) {
  // `bad` is written in either case, so it becomes 0 on success and the caller needn't clear it.
  dotVertex* vertex = dotOctreeInsertVertex(octree, format, pos, normal, colour, uv, nullptr);
  *bad = !vertex;
  return vertex;
}

// Each call makes a new position, so equal loose vertices aren't merged. The list owns the
// position until dotOctreeDelete frees it.
dotVertex* dotOctreeAddLooseVertex(dotOctree* octree, uint8_t format, const float pos[3],
                                   const float normal[3], const float colour[4],
                                   const float uv[2]) {
  dotCoord* coord = dotCoordCreate();
  std::copy_n(pos, 3, coord->pos);
  coord->next = octree->looseCoords;
  octree->looseCoords = coord;
  return addVertex(octree, coord, format, normal, colour, uv, nullptr);
}

namespace {

// Returns whether groups have strips or fans that are only arrays of vertices. These vertices don't
// know that they are in use.
bool hasArrays(const dotOctree* octree) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (const dotLod* lod = set->lods; lod; lod = lod->next) {
      for (const dotGroup* group = lod->groups; group; group = group->next) {
        if (group->flags & DOT_GROUP_ARRAY_MODE && (group->strips || group->fans)) return true;
      }
    }
  }
  return false;
}

}  // namespace

void dotOctreeCompact(dotOctree* octree) {
  // Merging frees vertices, and such arrays would keep pointers to them. One group of this kind is
  // enough to leave the whole octree as it is.
  if (hasArrays(octree)) return;
  const uint32_t before = octree->coordCount;
  dotOctreeForEachCoord(octree, octree->root);
  // If no position has gone, the box needn't shrink and the second pass over the tree is saved.
  if (octree->coordCount == before) return;
  // Extending only ever widens a box, so it has to start empty. It stays empty if no position is
  // left.
  dotBoxClear(octree->bbox);
  dotOctreeNodeExtendBBox(octree->root, octree->bbox);
}

void dotOctreeReplaceAppearance(dotOctree* octree, const dappAppearance* old,
                                dappAppearance* appearance) {
  for (dotLodSet* set = octree->lodSets; set; set = set->next) {
    dotLodSetReplaceAppearance(set, old, appearance);
  }
}

void dotOctreeSetAppearance(dotOctree* octree, dappAppearance* appearance) {
  for (dotLodSet* set = octree->lodSets; set; set = set->next) {
    dotLodSetSetAppearance(set, appearance);
  }
}
