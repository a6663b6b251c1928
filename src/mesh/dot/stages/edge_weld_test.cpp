/*
 * Checks which gaps between boundary edges are welded, using flat meshes whose gaps lie just
 * within or just beyond one limit. Each case welds from the root of the octree and compares the
 * number of merges. The tolerance outlasts a single mesh, so both tests set it first.
 */
#include "mesh/dot/stages/edge_weld.h"

#include <gtest/gtest.h>

#include "mesh/dot/stages/stage.h"
#include "mesh/dot/test_surface.h"

namespace {

// The sheet below y = 0 has the edge (0, 0)-(1, 0); the one above has an edge from `a` to `b`.
struct Gap : TestMesh {
  dotTriangle* above;
  Gap(std::array<float, 2> a, std::array<float, 2> b) {
    // Texture coordinates repeat the original position, so a test can see that they stay when a
    // weld moves the corner.
    const auto vertex = [&](float x, float y) {
      const float pos[3] = {x, y, 0}, uv[2] = {x, y};
      return dotOctreeAddVertex(octree, DOT_VERTEX_UV, pos, nullptr, nullptr, uv);
    };
    group = groupAt(0, DOT_VERTEX_UV);
    // The two sheets run along the gap in opposite directions, so both face the same way, like
    // neighbours in one surface.
    dotGroupAddTriangle(octree, group, vertex(1, 0), vertex(0, 0), vertex(0.5f, -1));
    above =
        dotGroupAddTriangle(octree, group, vertex(a[0], a[1]), vertex(b[0], b[1]), vertex(0.5f, 1));
  }
};

}  // namespace

TEST(dotEdgeWeld, MergesEndsThatNearlyMeet) {
  dotGroupSetEdgeWeldTolerance(0.0005f);
  const struct {
    const char* name;
    std::array<float, 2> a, b;
    int welds;
  } cases[] = {
      {"one corner in common", {0, 0}, {1, 0.0002f}, 1},
      {"side by side", {0, 0.0002f}, {1, 0.0002f}, 2},
      {"too far apart", {0, 0}, {1, 0.0006f}, 0},
      {"one end too far apart", {0, 0.0002f}, {1, 0.0006f}, 0},
      {"overlapping", {0, -0.0002f}, {1, -0.0002f}, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Gap mesh(c.a, c.b);
    EXPECT_EQ(dotOctreeEdgeWeldNode(mesh.octree, 0, mesh.octree->root), c.welds);
    // Two separate triangles have 6 open edges. A weld turns two of them into one shared edge,
    // which leaves 4.
    EXPECT_EQ(countOpenEdges(mesh.octree), c.welds ? 4 : 6);
    if (c.welds) {
      // Corner 1 is `b`. It meets (1, 0) halfway, so 0.0002 becomes 0.0001.
      EXPECT_FLOAT_EQ(mesh.above->corners[1]->coord->pos[1], c.b[1] / 2);
      EXPECT_EQ(mesh.above->corners[1]->uv[1], c.b[1]) << "texture coordinates are carried over";
    }
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotEdgeWeld, LeavesWhatIsNotClear) {
  dotGroupSetEdgeWeldTolerance(0.0005f);
  {
    SCOPED_TRACE("a second candidate close by");
    Gap mesh({0, 0.0002f}, {1, 0.0002f});
    // From (1, 0), the nearest position is 0.0002 away and the next one 0.0007. That is less than
    // 5 * 0.0002 = 0.001, so the choice isn't clear.
    dotGroupAddTriangle(mesh.octree, mesh.group, mesh.plain(1, 0.0007f, 0), mesh.plain(3, 0, 0),
                        mesh.plain(3, 1, 0));
    EXPECT_EQ(dotOctreeEdgeWeldNode(mesh.octree, 0, mesh.octree->root), 0);
  }
  {
    SCOPED_TRACE("edges shorter than 50 gaps");
    TestMesh mesh;
    dotVertex* corner = mesh.plain(0, 0, 0);
    // The edges are 0.009 long, but a gap of 0.0002 needs at least 50 * 0.0002 = 0.01.
    dotGroupAddTriangle(mesh.octree, mesh.group, mesh.plain(0.009f, 0, 0), corner,
                        mesh.plain(0, -1, 0));
    dotGroupAddTriangle(mesh.octree, mesh.group, corner, mesh.plain(0.009f, 0.0002f, 0),
                        mesh.plain(0, 1, 0));
    EXPECT_EQ(dotOctreeEdgeWeldNode(mesh.octree, 0, mesh.octree->root), 0);
  }
  {
    SCOPED_TRACE("the two sides of one thin ribbon");
    TestMesh mesh;
    dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(1, 0, 0), *c = mesh.plain(1, 0.0002f, 0),
              *d = mesh.plain(0, 0.0002f, 0);
    // The ribbon's own triangles fill the space between its long sides. Merging across it would
    // leave them without area.
    dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
    dotGroupAddTriangle(mesh.octree, mesh.group, a, c, d);
    EXPECT_EQ(dotOctreeEdgeWeldNode(mesh.octree, 0, mesh.octree->root), 0);
    EXPECT_EQ(mesh.group->triangleCount, 2);
  }
}
