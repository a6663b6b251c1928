/*
 * Tests the transfer of texture coordinates between tessellations, the search for near triangles,
 * and the fitting of ranges. The transfer and normalising tests use a plate whose coordinates are
 * linear in x and y, so the expected value at any point can be computed.
 */
#include "mesh/dot/textures/tex_coords.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "mesh/dot/test_surface.h"

namespace {

// Texture coordinates are linear functions of x and y.
void addTexturedPlate(TestMesh* mesh, dotGroup* group, int count) {
  // Creates the vertex anew for each triangle that uses it. Over the unit square, u runs from -1
  // to 3 and v from 0 to 3, so both leave the range 0 to 1.
  const auto at = [&](int i, int j) {
    const float x = float(i) / count, y = float(j) / count;
    const float pos[3] = {x, y, 0}, uv[2] = {3 * x - y, x + 2 * y};
    return dotOctreeAddVertex(mesh->octree, DOT_VERTEX_UV, pos, nullptr, nullptr, uv);
  };
  for (int i = 0; i < count; i++) {
    for (int j = 0; j < count; j++) {
      dotGroupAddTriangle(mesh->octree, group, at(i, j), at(i + 1, j), at(i + 1, j + 1));
      dotGroupAddTriangle(mesh->octree, group, at(i, j), at(i + 1, j + 1), at(i, j + 1));
    }
  }
}

}  // namespace

TEST(dotTexCoords, TransferKeepsALinearField) {
  // One plate consists of just 2 triangles, the other of 98.
  for (const int count : {1, 7}) {
    SCOPED_TRACE(count);
    TestMesh mesh;
    dotGroup* source = mesh.groupAt(10, DOT_VERTEX_UV);
    addTexturedPlate(&mesh, source, count);
    // The new tessellation is finer and slightly larger than the old one.
    addSurface(
        &mesh, [](double u, double v) { return dmdVector(1.1 * u, 1.1 * v, 0); }, 20, 20, true);
    dotGroup* target = mesh.groupAt(0, DOT_VERTEX_NORMAL);
    dotGroupTransferTexCoords(mesh.octree, source, target);
    EXPECT_EQ(target->kind, DOT_VERTEX_NORMAL | DOT_VERTEX_UV);
    for (const dotTriangle* t = target->triangles; t; t = t->next) {
      for (const dotVertex* corner : t->corners) {
        const float* p = corner->coord->pos;
        EXPECT_EQ(corner->format, DOT_VERTEX_NORMAL | DOT_VERTEX_UV);
        // The target reaches to 1.1 but the source only to 1, so this also checks that the field
        // is continued linearly beyond the source's edge.
        EXPECT_NEAR(corner->uv[0], 3 * p[0] - p[1], 1e-5);
        EXPECT_NEAR(corner->uv[1], p[0] + 2 * p[1], 1e-5);
        // Both surfaces are flat, so the normals must still point along z after the vertices have
        // been replaced.
        EXPECT_EQ(corner->normal[2], 1);
      }
    }
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotTexCoords, TransferFromNothingChangesNothing) {
  TestMesh mesh;
  dotGroup* source = mesh.groupAt(10);
  addSurface(&mesh, saddle, 2, 2, false);
  const int warnings = dpgWarningGetCount();
  dotGroupTransferTexCoords(mesh.octree, source, mesh.group);
  // A grid of 2 x 2 cells has 3 x 3 vertices.
  EXPECT_EQ(dpgWarningGetCount() - warnings, 9);  // one for each vertex
  EXPECT_EQ(mesh.group->kind, DOT_VERTEX_PLAIN);
  // A null source only has to be accepted; no result is checked.
  dotGroupTransferTexCoords(mesh.octree, nullptr, mesh.group);
}

TEST(dotTexCoords, NearTriangles) {
  TestMesh mesh;
  addSurface(&mesh, saddle, 8, 8, false);
  const float corner[3] = {1, 1, 0}, outside[3] = {5, 5, 0};
  dotTriangle* found = nullptr;
  // An assertion, because `found` is used below and would still be null after a failure.
  ASSERT_TRUE(dotGroupFindNearTriangle(mesh.octree, corner, mesh.group, &found));
  // Adding the same position again is expected to yield the coordinate that the mesh already has
  // there, so the triangle must have a corner at it.
  EXPECT_GE(dotTriangleCornerAt(found, dotOctreeAddCoord(mesh.octree, corner)), 0);
  EXPECT_GE(dotTriangleCornerAt(dotGroupNearestTriangle(mesh.group, outside),
                                dotOctreeAddCoord(mesh.octree, corner)),
            0);
}

// Each case states whether a change is reported and how often `adjusted` is increased. "far above"
// moves down by 1000 to 0.25 to 0.5, a whole number of repeats, so `adjusted` stays 0.
TEST(dotTexCoords, RangesFit) {
  const struct {
    const char* name;
    float size, low, high;
    int changed, adjusted;
  } cases[] = {
      {"fits", 1, 0.2f, 0.9f, 0, 0},
      {"a whole repeat below", 1, -0.8f, -0.1f, 1, 0},
      {"far above", 1, 1000.25f, 1000.5f, 1, 0},
      {"over the upper end", 1, 0.5f, 1.25f, 1, 1},
      {"too long", 1, -0.25f, 3.5f, 1, 1},
      {"longer repeat", 4, -3, 0.5f, 1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    float scale, offset;
    int32_t adjusted = 0;
    EXPECT_EQ(dotTexRangeFit(c.size, c.low, c.high, &scale, &offset, &adjusted), c.changed);
    EXPECT_EQ(adjusted, c.adjusted);
    // The offset is added before scaling, in the same order as in dotTexUvOffsetScale.
    EXPECT_GE((c.low + offset) * scale, 0);
    EXPECT_LE((c.high + offset) * scale, c.size);
    // Rules out the result for unusable ranges, whose scale of 0 would pass both checks above.
    EXPECT_GT(scale, 0);
  }
}

TEST(dotTexCoords, NormaliseBringsAMeshIntoTheTexture) {
  TestMesh mesh;
  addTexturedPlate(&mesh, mesh.groupAt(0, DOT_VERTEX_UV), 3);
  dotOctreeNormaliseTexCoords(mesh.octree, 0);
  float box[4];
  dotOctreeTexCoordBox(mesh.octree, 0, box);
  for (const float x : box) {
    EXPECT_GE(x, 0);
    EXPECT_LE(x, 1);
  }
  // Coordinates that all collapsed to one point would pass the loop above. Here u is shifted by 1
  // and scaled by 1/4, so it should fill the whole range.
  EXPECT_GT(box[2] - box[0], 0.5f);
}
