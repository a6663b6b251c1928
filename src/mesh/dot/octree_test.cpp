/*
 * Tests the tree of positions and the vertices attached to them, through insertion, splitting,
 * rebuilding, compacting and freeing. The tests work on a fresh TestMesh and compare it with
 * values worked out by hand, with a plain container or with a simple walk over a list. Most of
 * them also have meshFault check the whole structure. Random input comes from generators with
 * fixed seeds, so that a failure can be repeated.
 */
#include "mesh/dot/octree.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>
#include <map>

#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "mesh/dot/test_mesh.h"
#include "mesh/dot/walk.h"

TEST(dotOctree, SharesVerticesThatAreAlike) {
  // The cases give the fields in this order: {3, 1, 0.1f, 0.5f} is format 3 at x = 1 with normal
  // 0.1 and colour 0.5. The format bits 1, 2, 4 and 8 stand for normal, colour, texture and extra.
  // A value whose bit is missing must not count, nor may a normal beside a colour.
  struct Data {
    uint8_t format;
    float x = 0, normal = 0, colour = 0, u = 0, extra = 0;
  };
  const struct {
    const char* name;
    Data a, b;
    bool sameCoord, sameVertex;
  } cases[] = {
      {"equal", {1, 1, 0.5f}, {1, 1, 0.5f}, true, true},
      {"other position", {0, 1}, {0, 1.0000001f}, false, false},
      {"the two zeros", {0, 0.0f}, {0, -0.0f}, false, false},
      {"normal just within", {1, 1, 0}, {1, 1, 0.0001f}, true, true},
      {"normal just outside", {1, 1, 0}, {1, 1, 0.00011f}, true, false},
      {"normal that doesn't count", {0, 1, 0}, {0, 1, 1}, true, true},
      {"format", {0, 1}, {1, 1}, true, false},
      {"colour", {2, 1, 0, 0.5f}, {2, 1, 0, 0.6f}, true, false},
      {"normal under a colour", {3, 1, 0.1f, 0.5f}, {3, 1, 0.9f, 0.5f}, true, true},
      {"texture", {4, 1, 0, 0, 0.5f}, {4, 1, 0, 0, 0.6f}, true, false},
      {"extra", {8, 1, 0, 0, 0, 0.5f}, {8, 1, 0, 0, 0, 0.6f}, true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    const auto add = [&](const Data& d) {
      const float pos[3] = {d.x, 2, 3}, normal[3] = {d.normal, 0, 1}, uv[2] = {0, d.u};
      const float colour[4] = {0, 0, 0, d.colour}, extra[3] = {0, 0, d.extra};
      return dotOctreeInsertVertex(mesh.octree, d.format, pos, normal, colour, uv, extra);
    };
    const dotVertex *a = add(c.a), *b = add(c.b);
    EXPECT_EQ(a->coord == b->coord, c.sameCoord);
    EXPECT_EQ(a == b, c.sameVertex);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// There are 40 * 40 * 20 = 32000 places for 60000 draws, so at least 28000 draws must find a
// position that is already there.
TEST(dotOctree, FindsEveryPositionAgain) {
  TestMesh mesh;
  std::mt19937 random(5);
  std::map<std::array<int, 3>, const dotCoord*> known;
  for (int i = 0; i < 60000; i++) {
    const std::array<int, 3> place = {int(random() % 40), int(random() % 40), int(random() % 20)};
    const float pos[3] = {float(place[0]), float(place[1]), float(place[2])};
    const dotCoord* coord = dotOctreeAddCoord(mesh.octree, pos);
    // emplace keeps the first entry for a place. So this compares the result with the pointer from
    // the first insertion, which has to survive all splits and rebuilds since then.
    ASSERT_EQ(known.emplace(place, coord).first->second, coord);
  }
  EXPECT_EQ(mesh.octree->coordCount, known.size());
  EXPECT_EQ(meshFault(mesh.octree), "");
}

// At the tip of a cone many vertices share one position. The search must return the newest match,
// as a walk over all vertices does.
TEST(dotOctree, ManyVerticesAtOnePositionAreFoundAgain) {
  TestMesh mesh;
  std::mt19937 random(3);
  const float tip[3] = {1, 2, 3};
  dotCoord* coord = dotOctreeAddCoord(mesh.octree, tip);
  int found = 0;
  for (int i = 0; i < 3000; i++) {
    // Steps of 0.009 lead once around the circle and give normals that don't match. The extra
    // offset of at most 8e-5 stays within the tolerance of 0.0001, so it gives normals that are
    // unequal but still match.
    const double angle = random() % 700 * 0.009 + random() % 3 * 4e-5;
    const float normal[3] = {float(std::cos(angle)), float(std::sin(angle)), 0.5f};
    const float uv[2] = {0, float(random() % 2)};
    const uint8_t format = random() % 2 ? DOT_VERTEX_NORMAL : DOT_VERTEX_NORMAL | DOT_VERTEX_UV;
    dotVertex* expected = coord->vertices;
    while (expected && !dotVertexMatches(expected, format, normal, nullptr, uv, nullptr)) {
      expected = expected->next;
    }
    dotVertex* vertex = dotCoordAddVertex(mesh.octree, coord, format, normal, nullptr, uv, nullptr);
    // Without a match, a new vertex must have been put at the front of the list.
    ASSERT_EQ(vertex, expected ? expected : coord->vertices);
    found += expected != nullptr;
    if (i % 500 == 499) dotVertexDelete(mesh.octree, vertex);
  }
  EXPECT_GT(found, 500);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotOctree, RefusesPositionsThatAreNotFinite) {
  TestMesh mesh;
  const float bad[3] = {0, std::numeric_limits<float>::quiet_NaN(), 0};
  const float infinite[3] = {0, 0, -std::numeric_limits<float>::infinity()};
  uint32_t isBad = 0;
  EXPECT_EQ(dotOctreeAddVertexEx(mesh.octree, 0, bad, nullptr, nullptr, nullptr, &isBad), nullptr);
  EXPECT_EQ(isBad, 1u);
  EXPECT_EQ(dotOctreeInsertVertex(mesh.octree, 0, infinite, nullptr, nullptr, nullptr, nullptr),
            nullptr);
  EXPECT_EQ(mesh.octree->coordCount, 0u);
  // The death test runs the call in a child process, so this mesh stays as it is.
  EXPECT_DEATH(dotOctreeAddVertex(mesh.octree, 0, bad, nullptr, nullptr, nullptr),
               "Bad vertex point found!");

  // Loose vertices lie outside the tree, each at a position of its own, and can be copied.
  const dotVertex* a = dotOctreeAddLooseVertex(mesh.octree, 0, bad, nullptr, nullptr, nullptr);
  const dotVertex* b = dotVertexCopy(mesh.octree, a, nullptr);
  EXPECT_NE(a->coord, b->coord);
  EXPECT_TRUE(std::isnan(b->coord->pos[1]));
  EXPECT_EQ(mesh.octree->coordCount, 0u);
  // A lower bound above the upper one means that the box is still empty: loose vertices don't
  // extend it.
  EXPECT_GT(mesh.octree->bbox[0], mesh.octree->bbox[3]);
}

TEST(dotOctree, SplitsALeafAtTheMeanOfElevenPositions) {
  TestMesh mesh;
  for (int i = 0; i < 10; i++) mesh.plain(i * i, -i, 0.5f);
  const dotOctreeNode* root = mesh.octree->root;
  EXPECT_EQ(root->count, 10);

  mesh.plain(100, -10, 0.5f);
  ASSERT_EQ(root->count, -1);
  EXPECT_FLOAT_EQ(root->split[0], 35);  // (0 + 1 + 4 + ... + 100) / 11
  EXPECT_FLOAT_EQ(root->split[1], -5);
  EXPECT_EQ(root->children[0b010].count, 5);  // 0 to 4: x not above, y above
  EXPECT_EQ(root->children[0b000].count, 1);  // 5, at the mean itself
  // 6 to 10: x from 36 to 100 is above 35, y from -6 to -10 isn't above -5. All z are equal, so
  // bit 2 is never set.
  EXPECT_EQ(root->children[0b001].count, 5);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

// Meshes often arrive row by row, where all later positions lie on one side of each split.
TEST(dotOctree, StaysShallowHoweverPositionsArrive) {
  // For 20000 positions in leaves of ten, allowedHeight gives 8 + 2 * 11 = 30 before any
  // extraHeight, so 40 leaves some room. The shrinking steps get more: they combine 125 exponents,
  // from 0 to -124, with 80 fractions, which makes 10000 different positions, each added twice.
  const struct {
    const char* name;
    float (*x)(int i);
    int height;
  } cases[] = {
      {"a row", [](int i) { return float(i); }, 40},
      {"two rows in turn", [](int i) { return i % 2 ? 1e6f + i : -float(i); }, 40},
      {"steps that shrink", [](int i) { return std::ldexp(1 + i / 250 / 128.0f, -(i % 250) / 2); },
       80},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    for (int i = 0; i < 20000; i++) mesh.plain(c.x(i), 0, 0);
    EXPECT_LE(dotOctreeNodeHeight(mesh.octree->root), c.height);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// The mean of neighbouring floats is rounded to one of them, so no split separates them.
TEST(dotOctree, HoldsPositionsThatNoSplitSeparates) {
  TestMesh mesh;
  const float x[3] = {1, std::nextafter(1.0f, 2.0f), std::nextafter(x[1], 2.0f)};
  for (int i = 26; i >= 0; i--) mesh.plain(x[i % 3], x[i / 3 % 3], x[i / 9]);
  EXPECT_EQ(mesh.octree->coordCount, 27u);
  EXPECT_EQ(meshFault(mesh.octree), "");
  // Insertion averages offsets in float, but a rebuild averages the positions in double and splits
  // recursively. That recursion has to end here as well.
  dotOctreeRebuild(mesh.octree, mesh.octree->root);
  EXPECT_EQ(mesh.octree->coordCount, 27u);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotOctree, CompactDropsWhatNothingUses) {
  TestMesh mesh;
  dotVertex* a = mesh.plain(0, 0, 0);
  dotVertex* b = mesh.plain(1, 0, 0);
  dotVertex* c = mesh.plain(0, 1, 0);
  mesh.plain(50, 0, 0);
  // This vertex lies at the position of b, so dropping it must leave the position.
  mesh.normal(1, 0, 0, 1);
  dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);

  dotOctreeCompact(mesh.octree);
  EXPECT_EQ(mesh.octree->coordCount, 3u);
  EXPECT_EQ(mesh.octree->vertexCount, 3u);
  // The box had reached 50, so it has to be computed anew, not just extended.
  EXPECT_EQ(mesh.octree->bbox[3], 1);
  EXPECT_EQ(meshFault(mesh.octree), "");
  EXPECT_EQ(mesh.plain(0, 0, 0), a);
}

TEST(dotOctree, GivesAllItsMemoryBack) {
  dpgStringShare("stress");  // stays in the pool until the purge
  uint32_t before[kPoolClasses];
  for (uint32_t i = 0; i < kPoolClasses; i++) before[i] = dpgPoolLiveCount(i);
  // The first mesh is destroyed while full, the second after it was emptied and used again.
  for (const bool isEmptied : {false, true}) {
    TestMesh mesh;
    std::mt19937 random(1);
    std::vector<dotVertex*> v;
    for (int i = 0; i < 2000; i++) v.push_back(mesh.normal(random() % 30, random() % 30, i % 3, 1));
    for (int i = 2; i < 2000; i++) {
      dotGroupAddTriangle(mesh.octree, mesh.group, v[i - 2], v[i - 1], v[i]);
      dotGroupAddLine(mesh.octree, mesh.group, v[i - 2], v[i]);
    }
    const float one = 1, axis[3] = {1, 0, 0};
    dotVertexSetAttribute(v[0], "stress", 1, 1, 0, &one);
    dotGroupAddText(mesh.octree, mesh.group, v[0], axis, axis, "text");
    dotGroupAddPoint(mesh.octree, mesh.group, v[0]);
    if (!isEmptied) continue;
    dotOctreeEmpty(mesh.octree);
    EXPECT_EQ(meshFault(mesh.octree), "");
    EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, kLodEvery), 0u);
    EXPECT_EQ(mesh.octree->coordCount + mesh.octree->vertexCount, 0u);
    // The group has to survive the emptying and accept new triangles.
    EXPECT_TRUE(dotGroupAddTriangle(mesh.octree, mesh.group, mesh.plain(0, 0, 0),
                                    mesh.plain(1, 0, 0), mesh.plain(0, 1, 0)));
  }
  // Both meshes are destroyed by now. Comparing class by class keeps a surplus in one from hiding
  // behind another.
  for (uint32_t i = 0; i < kPoolClasses; i++) EXPECT_EQ(dpgPoolLiveCount(i), before[i]) << i;
}
