// Meshes for tests, and a function that checks the consistency of a mesh.
#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

// Owns the octree: the destructor deletes it, so pointers into the mesh must not be used once the
// TestMesh is gone. Copy construction is deleted because both objects would delete the same
// octree.
struct TestMesh {
  dotOctree* octree = dotOctreeCreate();
  dotLodSet* set = dotLodSetCreate();
  dotGroup* group;

  explicit TestMesh(bool knowsNeighbours = true) {
    // The links are requested while the octree is still empty, before any set or triangle is
    // added. meshFault later chooses its neighbour check by octree->neighboursLinked.
    if (knowsNeighbours) dotOctreeLinkNeighbours(octree);
    dotOctreeAddLodSet(octree, set);
    group = groupAt(0);
  }
  ~TestMesh() { dotOctreeDelete(octree); }
  TestMesh(const TestMesh&) = delete;

  dotGroup* groupAt(float distance, uint8_t kind = DOT_VERTEX_PLAIN) {
    return dotLodGetGroup(dotLodSetFindOrAddLod(set, distance, -1, nullptr), nullptr, kind);
  }
  dotVertex* plain(float x, float y, float z) {
    const float pos[3] = {x, y, z};
    return dotOctreeAddVertex(octree, DOT_VERTEX_PLAIN, pos, nullptr, nullptr, nullptr);
  }
  dotVertex* normal(float x, float y, float z, float nz) {
    const float pos[3] = {x, y, z}, normal[3] = {0, 0, nz};
    return dotOctreeAddVertex(octree, DOT_VERTEX_NORMAL, pos, normal, nullptr, nullptr);
  }
};

// A negative count marks an inner node with eight children; other nodes are leaves with a list of
// positions. The visitor is copied at each level of the recursion, so it must collect results
// through references, not in members of its own. It must not free the position it gets, since
// coord->next is read afterwards.
template <class Visit>
void forEachCoord(const dotOctreeNode* node, Visit visit) {
  for (int i = 0; node->count < 0 && i < 8; i++) forEachCoord(&node->children[i], visit);
  if (node->count < 0) return;
  for (dotCoord* coord = node->coords; coord; coord = coord->next) visit(node, coord);
}

// The next pointer is read after the visit, so the visitor must not free the group it gets.
template <class Visit>
void forEachGroup(const dotOctree* octree, Visit visit) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (const dotLod* lod = set->lods; lod; lod = lod->next) {
      for (const dotGroup* group = lod->groups; group; group = group->next) visit(group);
    }
  }
}

// The neighbours of a triangle, each as (neighbour, edge, flags). neighboursBySearch finds them by
// comparing the triangle with all others.
using NeighbourSet = std::multiset<std::tuple<const dotTriangle*, int, int>>;

// Compares edges by position, not by vertex, so triangles on the two sides of a seam are
// neighbours too.
inline NeighbourSet neighboursBySearch(const dotTriangle* t,
                                       const std::vector<const dotTriangle*>& all) {
  NeighbourSet result;
  for (const dotTriangle* o : all) {
    // LODs are matched by near distance alone, so the two triangles may belong to different groups
    // or LOD sets.
    if (o == t || o->group->lod->nearDist != t->group->lod->nearDist) continue;
    for (int e = 0; e < 3; e++) {
      const dotVertex *a = t->corners[e], *b = t->corners[(e + 1) % 3];
      for (int f = 0; f < 3; f++) {
        const dotVertex *c = o->corners[f], *d = o->corners[(f + 1) % 3];
        // Two triangles that face the same way run along their common edge in opposite directions,
        // so `same` means that one of them is turned over.
        const bool same = a->coord == c->coord && b->coord == d->coord;
        const bool opposite = a->coord == d->coord && b->coord == c->coord;
        if (!same && !opposite) continue;
        const bool seam = same ? a != c || b != d : a != d || b != c;
        // The bits must agree with dotNeighbour::flags, because meshFault compares the two. An
        // edge in opposite directions, with a seam and another group, gives 0 | 2 | 4 = 6.
        result.insert({o, e, same | seam << 1 | (o->group != t->group) << 2});
      }
    }
  }
  return result;
}

// Whether a triangle is linked with at least one neighbour at each edge that has any. An edge with
// very many triangles links only some of them.
inline bool linkedAtEachEdge(const NeighbourSet& linked, const NeighbourSet& all) {
  std::set<int> edges, linkedEdges;
  for (const auto& [triangle, edge, flags] : all) edges.insert(edge);
  for (const auto& [triangle, edge, flags] : linked) linkedEdges.insert(edge);
  // std::includes needs sorted ranges, which multisets provide. It respects duplicates, so a wrong
  // link or one entered twice still fails, while a missing one is accepted.
  return edges == linkedEdges &&
         std::includes(all.begin(), all.end(), linked.begin(), linked.end());
}

// Checks a mesh and describes the first inconsistency; returns an empty text if there is none. Set
// `isCrowded` if sixteen or more triangles share or shared one edge, so that not all of them are
// linked.
inline std::string meshFault(const dotOctree* octree, bool isCrowded = false) {
  std::map<const void*, int> uses;  // references that vertices must have to each primitive
  std::vector<const dotTriangle*> triangles;
  std::string fault;
  // Checking goes on after a failure, but only the first message is kept.
  const auto expect = [&](bool holds, const char* what) {
    if (!holds && fault.empty()) fault = what;
  };

  forEachGroup(octree, [&](const dotGroup* group) {
    uint32_t count = 0;
    const dotTriangle* previous = nullptr;
    for (const dotTriangle* t = group->triangles; t; previous = t, t = t->next) {
      expect(t->prev == previous && t->group == group, "triangle list");
      for (int i = 0; i < 3; i++) {
        expect(t->corners[i]->coord != t->corners[(i + 1) % 3]->coord, "collapsed triangle");
      }
      // This assigns the count, so all groups must be visited before the positions are; otherwise
      // references already subtracted would be lost.
      uses[t] = 3;
      triangles.push_back(t);
      count++;
    }
    expect(count == group->triangleCount, "triangle count");
    const dotLine* before = nullptr;
    for (const dotLine* l = group->lines; l; before = l, l = l->next) {
      expect(l->prev == before && l->group == group, "line list");
      expect(l->ends[0]->coord != l->ends[1]->coord, "collapsed line");
      uses[l] = 2;
    }
    for (const dotPoint* p = group->points; p; p = p->next) uses[p] = 1;
    for (const dotText* t = group->texts; t; t = t->next) uses[t] = 1;
  });

  for (const dotTriangle* t : triangles) {
    // Without linking, a triangle may have neighbours only if the octree says that some were left.
    if (!octree->neighboursLinked) {
      expect(!t->neighbours || octree->neighboursLeft, "neighbours that nobody asked for");
      continue;
    }
    NeighbourSet linked;
    for (const dotNeighbour* n = t->neighbours; n; n = n->next) {
      linked.insert({n->neighbour, n->edge, n->flags});
    }
    const NeighbourSet all = neighboursBySearch(t, triangles);
    expect(isCrowded ? linkedAtEachEdge(linked, all) : linked == all, "neighbours");
  }

  uint32_t coords = 0, vertices = 0;
  std::set<std::string> positions;
  forEachCoord(octree->root, [&](const dotOctreeNode* leaf, const dotCoord* coord) {
    coords++;
    // Positions are compared as raw bytes, so 0 and -0 count as different coordinates.
    expect(positions.emplace(reinterpret_cast<const char*>(coord->pos), sizeof coord->pos).second,
           "position entered twice");
    expect(dotOctreeFindLeaf(octree->root, coord->pos) == leaf, "position in a wrong leaf");
    uint32_t corners = 0;
    for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
      vertices++;
      expect(vertex->coord == coord, "vertex on a wrong position");
      for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
        // A reference to a primitive that is in no group creates an entry here that drops to -1,
        // so the final check finds it as well as a missing reference.
        uses[ref->value]--;
        corners += ref->tag == DOT_REF_TRIANGLE;
      }
    }
    expect(corners == coord->corners, "corner count of a position");
  });
  expect(coords == octree->coordCount, "position count");
  expect(vertices == octree->vertexCount, "vertex count");
  for (const auto& [record, missing] : uses) expect(missing == 0, "reference lists");
  return fault;
}
