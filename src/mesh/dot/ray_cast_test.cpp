/*
 * Checks the ray casts against a plain search of all triangles, and the two geometric tests
 * beneath them against known cases. The main test builds meshes of different shapes, indexes each
 * one and sends the same 2000 rays through it. Both searches must agree on whether there is a hit
 * and how far away it is. The helpers before the tests supply the slow search and some of the
 * meshes.
 */
#include "mesh/dot/ray_cast.h"

#include <gtest/gtest.h>

#include "mesh/dot/test_surface.h"

namespace {

double nearestHit(const dotOctree* octree, const float origin[3], const float direction[3]) {
  double nearest = std::numeric_limits<double>::infinity();
  forEachTriangle(octree, [&](const dotTriangle* triangle) {
    float t;
    const int side = dotRayTriangleIntersect(triangle, origin, direction, &t, nullptr);
    // Hits behind the origin come back with a negative t and must not count, as the ray cast
    // ignores them too.
    if (side != 0 && t >= 0) nearest = std::min<double>(nearest, t);
  });
  return nearest;
}

void addSoup(TestMesh* mesh) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> place(-1, 1), size(-0.3f, 0.3f);
  for (int i = 0; i < 300; i++) {
    const float x = place(random), y = place(random), z = place(random);
    // Every tenth triangle reaches up to 2.4 instead of 0.3 from its centre in x, so that the soup
    // mixes small triangles with some that span much of the mesh.
    const float stretch = i % 10 ? 1 : 8;
    dotVertex* v[3];
    for (dotVertex*& vertex : v) {
      vertex = mesh->plain(x + stretch * size(random), y + size(random), z + size(random));
    }
    dotGroupAddTriangle(mesh->octree, mesh->group, v[0], v[1], v[2]);
  }
}

// Adds long strips side by side, each of which crosses many of the leaves.
void addRibs(TestMesh* mesh) {
  const auto rib = [](double u, double v) { return dmdVector(u, v, 0.3 * u * std::sin(20 * v)); };
  addSurface(mesh, rib, 1, 600, false);
}

void addPlate(TestMesh* mesh) {
  addSurface(
      mesh, [](double u, double v) { return dmdVector(u, v, 0); }, 12, 12, false);
}

}  // namespace

TEST(dotRayCast, FindsWhatASearchOfAllTrianglesFinds) {
  const struct {
    const char* name;
    void (*build)(TestMesh* mesh);
  } cases[] = {
      {"torus", [](TestMesh* m) { addSurface(m, torus, 30, 20, false); }},
      {"flat plate", addPlate},  // its leaves have no height
      {"cube", [](TestMesh* m) { addCube(m, 5, false); }},
      {"soup", addSoup},
      {"ribs", addRibs},
      {"one triangle",
       [](TestMesh* m) {
         dotGroupAddTriangle(m->octree, m->group, m->plain(0, 0, 0), m->plain(1, 0, 0),
                             m->plain(0, 1, 1));
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    c.build(&mesh);
    dotOctreeBuildTriangleIndex(mesh.octree, kLodEvery);
    // Seeded anew for each mesh, so run n is the same ray in all cases.
    std::mt19937 random(2);
    std::uniform_real_distribution<float> place(-3, 3);
    int hits = 0;
    for (int run = 0; run < 2000; run++) {
      // Random rays; some run along an axis, some start in a plane of the mesh.
      float origin[3], direction[3];
      for (int i = 0; i < 3; i++) {
        // Every fifth origin is rounded to a multiple of 0.25, for example 1.3 to 1.25, which puts
        // some origins exactly in the plane z = 0 of the plate.
        origin[i] = run % 5 ? place(random) : std::round(place(random) * 4) / 4;
        direction[i] = place(random) / 2 - origin[i];
        if (run % 7 == i) direction[i] = 0;
        // Keeps only the component run % 3. Run 11 goes along z; run 22 would go along y, but 22 %
        // 7 = 1 has already cleared y, so its direction is zero and both searches must find
        // nothing.
        if (run % 11 == 0 && i != run % 3) direction[i] = 0;
      }
      const double expected = nearestHit(mesh.octree, origin, direction);
      float t = -1, point[3];
      dotTriangle* hit = dotOctreeRayCast(mesh.octree, origin, direction, &t, point);
      ASSERT_EQ(hit != nullptr, std::isfinite(expected)) << run;
      if (!hit) continue;
      hits++;
      EXPECT_FLOAT_EQ(t, expected);
      for (int i = 0; i < 3; i++) EXPECT_NEAR(point[i], origin[i] + t * direction[i], 1e-5);

      // A limit just short of the nearest hit must leave nothing to find.
      float limit = t * 0.999f;
      EXPECT_FALSE(dotOctreeRayCast(mesh.octree, origin, direction, &limit, nullptr));
    }
    // Without enough hits, the comparison would pass on misses alone.
    EXPECT_GT(hits, 50);
  }
}

TEST(dotRayCast, SidesOfATriangle) {
  TestMesh mesh;
  // With legs of 1e-6 the determinant is only about 1e-12. The triangle is still hit because the
  // threshold for parallel rays shrinks with the lengths of the edges.
  const dotTriangle* triangle =
      dotGroupAddTriangle(mesh.octree, mesh.group, mesh.plain(0, 0, 0), mesh.plain(1e-6f, 0, 0),
                          mesh.plain(0, 1e-6f, 0));
  const float above[3] = {1e-7f, 1e-7f, 1}, down[3] = {0, 0, -1}, up[3] = {0, 0, 1};
  const float along[3] = {1, 0, 0};
  float t;
  EXPECT_EQ(dotRayTriangleIntersect(triangle, above, down, &t, nullptr), 1);
  EXPECT_FLOAT_EQ(t, 1);
  EXPECT_EQ(dotRayTriangleIntersect(triangle, above, up, &t, nullptr), 2);
  EXPECT_FLOAT_EQ(t, -1);
  EXPECT_EQ(dotRayTriangleIntersect(triangle, above, along, &t, nullptr), 0);
}

TEST(dotRayCast, TriangleAndBox) {
  const float box[6] = {0, 0, 0, 1, 1, 1};
  // The two cases named after a corner and an edge need the cross products of edges with box axes.
  // In each, the nearest triangle edge lies on a line where two coordinates add up to 2.1, while
  // the box reaches only 1 + 1 = 2; neither the box axes nor the triangle's normal separate them.
  const struct {
    const char* name;
    float a[3], b[3], c[3];
    int overlaps;
  } cases[] = {
      {"inside", {0.2f, 0.2f, 0.2f}, {0.4f, 0.2f, 0.2f}, {0.2f, 0.4f, 0.2f}, 1},
      {"cuts through, no corner or edge inside", {-9, -9, 0.5f}, {9, -9, 0.5f}, {0, 18, 0.5f}, 1},
      {"touches a side", {1, 0.2f, 0.2f}, {2, 0.2f, 0.2f}, {2, 0.4f, 0.2f}, 1},
      {"past a corner, boxes overlap", {2.2f, -0.1f, 0}, {-0.1f, 2.2f, 0}, {2, 2, 0}, 0},
      {"beside an edge", {1.2f, 0.5f, 1.2f}, {1.6f, 0.5f, 0.5f}, {0.5f, 0.5f, 1.6f}, 0},
      {"far away", {5, 5, 5}, {6, 5, 5}, {5, 6, 5}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    const dotTriangle* triangle =
        dotGroupAddTriangle(mesh.octree, mesh.group, mesh.plain(c.a[0], c.a[1], c.a[2]),
                            mesh.plain(c.b[0], c.b[1], c.b[2]), mesh.plain(c.c[0], c.c[1], c.c[2]));
    EXPECT_EQ(dotTriangleOverlapsBox(triangle, box), c.overlaps);
  }
}
