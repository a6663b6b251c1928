/*
 * Checks triangles, other primitives and whole meshes after low-level edits. The hub test predicts
 * the neighbour lists with a plain search of its own before each triangle is created, and at the
 * end compares them entry by entry with the linked lists. Other tests use small fixed meshes, and
 * the last one applies random edits from fixed seeds. Where a mesh is edited, meshFault examines
 * it afterwards.
 */
#include "mesh/dot/triangle.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

#include "mesh/dot/test_mesh.h"

namespace {

using Entry = std::tuple<const dotTriangle*, int, int>;  // neighbour, edge, flags
using Lists = std::map<const dotTriangle*, std::vector<Entry>>;

// Adds the neighbour records that a new triangle must create: for each edge, all triangles at the
// edge's first position are visited, in the order of the vertices there and of their references.
void expectNeighbours(const dotTriangle* t, dotVertex* const corners[3], Lists* lists) {
  // New entries go to the front, since the real lists have the newest neighbour first.
  const auto add = [&](const dotTriangle* owner, Entry entry) {
    (*lists)[owner].insert((*lists)[owner].begin(), entry);
  };
  for (int k = 0; k < 3; k++) {
    // Edge p runs from corner p to corner k: for k = 0 it is edge 2, from corner 2 to corner 0.
    const int p = (k + 2) % 3;
    for (const dotVertex* w = corners[p]->coord->vertices; w; w = w->next) {
      // The tag isn't looked at, so the mesh may contain no lines, points or texts.
      for (const dmAttribute* ref = w->refs; ref; ref = ref->next) {
        const auto* o = static_cast<const dotTriangle*>(ref->value);
        if (o == t) continue;
        // i becomes the corner of `o` that uses w, which exists because w lists `o`. j becomes its
        // corner at the other end of the edge, or 3 if `o` doesn't touch that end.
        int i = 0, j = 0;
        while (i < 3 && o->corners[i] != w) i++;
        while (j < 3 && o->corners[j]->coord != corners[k]->coord) j++;
        if (j == 3) continue;
        // Triangles that face the same way run along a shared edge in opposite directions. If `o`
        // runs from j to i, its edge has the number j, otherwise i. With j = 2 and i = 0, (2 + 1)
        // % 3 is 0, so it is edge 2.
        const bool opposite = (j + 1) % 3 == i;
        const bool seam = o->corners[j] != corners[k] || w != corners[p];
        const int flags = (opposite ? 0 : 1) + (seam ? 2 : 0);
        add(t, {o, p, flags});
        add(o, {t, opposite ? j : i, flags});
      }
    }
  }
}

}  // namespace

// Three fans share one centre, with two kinds of vertices, in random order and orientation. Many
// triangles share each edge at the centre, and the centre is searched from the other end of the
// edge. The neighbours must be the same whether they are linked one by one or all at the end.
void expectNeighboursAtHub(bool fromTheStart) {
  SCOPED_TRACE(fromTheStart);
  TestMesh mesh(fromTheStart);
  constexpr int kSegments = 60;
  std::vector<std::array<int, 2>> order;
  for (int i = 0; i < 3 * kSegments; i++) order.push_back({i % kSegments, i / kSegments});
  std::mt19937 random(7);
  std::shuffle(order.begin(), order.end(), random);

  Lists expected;
  for (auto [segment, fan] : order) {
    const auto rim = [&](int i) {
      // The modulo brings rim point 60 back to angle 0. The computed sine of 2 pi isn't exactly 0,
      // so the fan would otherwise not close at one position.
      const double angle = 2 * std::numbers::pi * (i % kSegments) / kSegments;
      return mesh.normal(std::cos(angle), std::sin(angle), 0, random() % 2 ? 1 : -1);
    };
    dotVertex* corners[3] = {mesh.normal(0, 0, 0, fan == 1 ? -1 : 1), rim(segment),
                             rim(segment + 1)};
    if (random() % 2) std::swap(corners[1], corners[2]);
    std::rotate(corners, corners + random() % 3, corners + 3);

    Lists added;
    // The new triangle doesn't exist yet, so null stands for it until its address is known. The
    // search finds just the older triangles, as linking one by one does.
    expectNeighbours(nullptr, corners, &added);
    const dotTriangle* t =
        dotTriangleCreate(mesh.octree, mesh.group, corners[0], corners[1], corners[2]);
    for (auto& [owner, entries] : added) {
      for (Entry& entry : entries) {
        if (!std::get<0>(entry)) std::get<0>(entry) = t;
      }
      std::vector<Entry>& list = expected[owner ? owner : t];
      list.insert(list.begin(), entries.begin(), entries.end());
    }
  }

  dotOctreeLinkNeighbours(mesh.octree);
  for (const dotTriangle* t = mesh.group->triangles; t; t = t->next) {
    std::vector<Entry> linked;
    for (const dotNeighbour* n = t->neighbours; n; n = n->next) {
      linked.push_back({n->neighbour, n->edge, n->flags});
    }
    ASSERT_EQ(linked, expected[t]);
  }
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotTriangle, NeighboursComeInTheOrderOfTheReferencesAtHubs) {
  expectNeighboursAtHub(true);
  expectNeighboursAtHub(false);
}

TEST(dotTriangle, ACrowdedEdgeIsLinkedAtOnce) {
  TestMesh mesh(false);
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(1, 0, 0);
  // All 100 triangles share the edge from a to b, so each has 99 neighbours there, 9,900 entries
  // in all.
  for (int i = 0; i < 100; i++)
    dotTriangleCreate(mesh.octree, mesh.group, a, b, mesh.plain(0, 1, i));
  dotOctreeLinkNeighbours(mesh.octree);
  EXPECT_EQ(meshFault(mesh.octree, true), "");
}

TEST(dotTriangle, ReplacingACornerMovesOrDeletes) {
  TestMesh mesh;
  dotVertex* v[4] = {mesh.plain(0, 0, 0), mesh.plain(1, 0, 0), mesh.plain(0, 1, 0),
                     mesh.plain(0, 0, 2)};
  dotTriangle* older = dotTriangleCreate(mesh.octree, mesh.group, v[0], v[1], v[2]);
  dotTriangle* newer = dotTriangleCreate(mesh.octree, mesh.group, v[2], v[1], v[3]);

  EXPECT_EQ(dotTriangleReplaceCoord(newer, v[2], v[0], nullptr), 1);
  EXPECT_EQ(newer->corners[0], v[0]);
  // The edges (1, 0, 0) and (0, 0, 2) give the cross product (0, -2, 0).
  EXPECT_FLOAT_EQ(dotTriangleNormal(newer)[1], -1);  // lies in the plane y = 0 now
  EXPECT_EQ(meshFault(mesh.octree), "");

  // The newer triangle is at the head of the group's list, so the cursor has to move on to the
  // older one.
  dotTriangle* cursor = newer;
  EXPECT_EQ(dotTriangleReplaceCoord(newer, v[3], v[1], &cursor), 0);
  EXPECT_EQ(cursor, older);
  EXPECT_EQ(mesh.group->triangleCount, 1u);
  EXPECT_EQ(older->neighbours, nullptr);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotTriangle, NormalOfATriangleWithoutAreaIsZero) {
  const float a[3] = {0, 0, 0}, b[3] = {1e-30f, 0, 0}, c[3] = {0, 1e-30f, 0}, d[3] = {2e-30f, 0, 0};
  float n[3];
  EXPECT_EQ(dotCalcNormal(n, a, b, c),
            1);  // a tiny area, but the computation uses double precision
  EXPECT_EQ(n[2], 1);
  // b and d are on one line through a, so the cross product is exactly zero.
  EXPECT_EQ(dotCalcNormal(n, a, b, d), 0);
  EXPECT_EQ(n[2], 0);
}

TEST(dotPrimitive, ReplacingAVertexMovesPointsAndTextsButCollapsesLines) {
  TestMesh mesh;
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(1, 0, 0), *c = mesh.plain(2, 0, 0);
  const float axis[3] = {1, 0, 0};
  dotPoint* point = dotGroupAddPoint(mesh.octree, mesh.group, a);
  dotText* text = dotGroupAddText(mesh.octree, mesh.group, a, axis, axis, "A");
  dotLine* line = dotLineCreate(mesh.octree, mesh.group, a, b);

  EXPECT_EQ(dotPointReplaceCoord(point, a, c), 1);
  EXPECT_EQ(dotTextReplaceCoord(text, a, c), 1);
  EXPECT_EQ(dotLineReplaceCoord(line, a, c), 1);
  EXPECT_EQ(a->refs, nullptr);
  EXPECT_EQ(meshFault(mesh.octree), "");
  // The line joins c and b by now, so this would put both ends at c.
  EXPECT_EQ(dotLineReplaceCoord(line, b, c), 0);
  EXPECT_EQ(mesh.group->lines, nullptr);

  dotVertexDelete(mesh.octree, c);
  EXPECT_EQ(mesh.group->points, nullptr);
  EXPECT_EQ(mesh.group->texts, nullptr);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

// All low-level operations in random order on a few positions, so that they often affect each
// other.
TEST(dotMesh, StaysConsistentUnderRandomEdits) {
  for (uint32_t seed = 1; seed <= 8; seed++) {
    SCOPED_TRACE(seed);
    TestMesh mesh(seed % 2 == 0);
    std::mt19937 random(seed);
    const auto pick = [&](uint32_t count) { return static_cast<int>(random() % count); };
    const auto vertex = [&] { return mesh.normal(pick(3), pick(3), pick(3), pick(2)); };
    dotGroup* groups[] = {mesh.groupAt(0), mesh.groupAt(0, 1), mesh.groupAt(10)};
    for (int step = 0; step < 1200; step++) {
      if (step % 400 == 200) dotOctreeLinkNeighbours(mesh.octree);
      // Steps 0 and 800 forget the neighbours at distance 0. Step 400 passes kLodNone, so old
      // triangles keep theirs while new ones get none. Steps 200, 600 and 1000 link again.
      if (step % 400 == 0) dotOctreeForgetNeighbours(mesh.octree, step == 400 ? kLodNone : 0);
      dotGroup* group = groups[pick(3)];
      dotTriangle* triangle = group->triangles;
      for (int i = pick(4); triangle && triangle->next && i; i--) triangle = triangle->next;
      // Numbers 8 to 15 reach the default, so about half of the steps try to create a triangle,
      // which makes up for the deletions.
      switch (pick(16)) {
        case 0:
          if (triangle) dotTriangleDelete(triangle);
          break;
        case 1:
          if (triangle) {
            dotTriangleReplaceCoord(triangle, triangle->corners[pick(3)], vertex(), nullptr);
          }
          break;
        case 2:
          if (group->lines) dotLineReplaceCoord(group->lines, group->lines->ends[0], vertex());
          break;
        case 3:
          if (pick(8) == 0) dotVertexDelete(mesh.octree, vertex());
          break;
        case 4:
          dotCoordMergeVertices(mesh.octree, vertex()->coord);
          break;
        case 5:
          dotLineCreate(mesh.octree, group, vertex(), vertex());
          break;
        case 6:
          dotGroupAddPoint(mesh.octree, group, vertex());
          break;
        case 7:
          if (pick(20) == 0) dotOctreeRebuild(mesh.octree, mesh.octree->root);
          break;
        default:
          // With 27 positions and at most 40 triangles created per group, edits keep meeting the
          // same vertices.
          if (group->triangleCount < 40) {
            dotTriangleCreate(mesh.octree, group, vertex(), vertex(), vertex());
          }
      }
      if (step % 50 == 0) { ASSERT_EQ(meshFault(mesh.octree), "") << step; }
    }
  }
}
