/*
 * Replaces small meshes by their convex hulls and checks what is left. The first test wants a
 * closed surface of plain vertices, with the earlier points on or behind the plane of each facet.
 * The second wants groups without volume to keep their triangles and vertex format. Each case
 * builds its own mesh, so no state carries over.
 */
#include "mesh/dot/stages/hull.h"

#include <gtest/gtest.h>

#include "mesh/dot/test_surface.h"
#include "mesh/dot/walk.h"

TEST(dotHull, IsClosedAndHoldsAllPoints) {
  const struct {
    const char* name;
    void (*build)(TestMesh* mesh);
    uint32_t triangles;
    double volume;
  } cases[] = {
      {"cube", [](TestMesh* m) { addCube(m, 6, true); }, 12, 1},
      {"far from the origin",
       [](TestMesh* m) {
         // Floats near 5000 are 1/2048 apart, so adding 1 or 0.125 is exact. The last point lies
         // inside the tetrahedron, because 3 * 0.125 < 1, so the hull must drop it.
         const float x = 5000;
         dotVertex* v[] = {m->plain(x, x, x), m->plain(x + 1, x, x), m->plain(x, x + 1, x),
                           m->plain(x, x, x + 1), m->plain(x + 0.125f, x + 0.125f, x + 0.125f)};
         for (int i = 0; i < 3; i++) dotGroupAddTriangle(m->octree, m->group, v[i], v[i + 1], v[4]);
       },
       4, 1 / 6.0},
      {"torus", [](TestMesh* m) { addSurface(m, torus, 24, 24, false); }, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    c.build(&mesh);
    const Patch before = patchOf(mesh.octree);
    dotOctreeBoundingVolume(mesh.octree, kLodEvery);
    // The torus has 0 here, which skips the exact count and volume.
    if (c.triangles) {
      EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, 0), c.triangles);
      EXPECT_NEAR(volumeOf(mesh.octree), c.volume, 1e-6);
    }
    EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    EXPECT_EQ(meshFault(mesh.octree), "");
    forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
      EXPECT_EQ(t->group->kind, DOT_VERTEX_PLAIN);
      EXPECT_EQ(t->corners[0]->format, DOT_VERTEX_PLAIN);
      const float* n = dotTriangleNormal(t);
      const dmdVector normal = {n[0], n[1], n[2]};
      for (const auto& corners : before) {
        EXPECT_LT(dot(corners[0] - cornersOf(t)[0], normal), 1e-5);
      }
    });
  }
}

TEST(dotHull, FlatGroupStaysAsItIs) {
  // Three corners stop at the minimum of four positions; 4 and 20 get as far as the hull
  // computation, which fails because z is 0 throughout.
  for (const int corners : {3, 4, 20}) {
    SCOPED_TRACE(corners);
    TestMesh mesh;
    dotGroup* group = mesh.groupAt(0, DOT_VERTEX_NORMAL);
    for (int i = 2; i < corners; i++) {
      dotGroupAddTriangle(mesh.octree, group, mesh.normal(0, 0, 0, 1),
                          mesh.normal(i - 1, (i - 1) * (i - 1), 0, 1), mesh.normal(i, i * i, 0, 1));
    }
    dotOctreeBoundingVolume(mesh.octree, 0);
    EXPECT_EQ(group->triangleCount, corners - 2u);
    EXPECT_EQ(group->kind, DOT_VERTEX_NORMAL);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}
