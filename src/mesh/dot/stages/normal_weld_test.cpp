/*
 * Checks welding on small fans of triangles that meet at the origin, where each triangle has its
 * own vertex with a chosen normal. The normals lie in the x-z plane, so one angle describes each,
 * both when the fan is built and when the result is read back.
 */
#include "mesh/dot/stages/normal_weld.h"

#include <gtest/gtest.h>

#include <numbers>

#include "mesh/dot/test_mesh.h"

namespace {

constexpr uint8_t kKind = DOT_VERTEX_NORMAL | DOT_VERTEX_UV;

// Adds triangles around the origin, each with its own vertex there. `angles` are the directions of
// the normals at the origin, in degrees; the vertex with the last angle is the first candidate.
std::vector<dotTriangle*> addFan(TestMesh* mesh, const std::vector<double>& angles) {
  dotGroup* group = mesh->groupAt(0, kKind);
  std::vector<dotTriangle*> triangles;
  for (size_t i = 0; i < angles.size(); i++) {
    const auto vertex = [&](float x, float y, double degrees) {
      const double angle = degrees * std::numbers::pi / 180;
      // The index as texture coordinate keeps the vertices at the origin distinct, and later shows
      // which triangle a vertex came from.
      const float pos[3] = {x, y, 0}, uv[2] = {static_cast<float>(i), 0};
      const float normal[3] = {static_cast<float>(std::sin(angle)), 0,
                               static_cast<float>(std::cos(angle))};
      return dotOctreeAddVertex(mesh->octree, kKind, pos, normal, nullptr, uv);
    };
    triangles.push_back(dotGroupAddTriangle(mesh->octree, group, vertex(0, 0, angles[i]),
                                            vertex(1, i, 0), vertex(1, i + 1, 0)));
  }
  return triangles;
}

// Inverse of the formula in addFan: 0 degrees is +z, and positive angles turn towards +x.
double angle(const dotTriangle* triangle) {
  const float* n = triangle->corners[0]->normal;
  return std::atan2(n[0], n[2]) * 180 / std::numbers::pi;
}

}  // namespace

// Candidates are tried from the last angle to the first. For {8, 4, 0}, 4 joins 0 and then 8 joins
// 4, so the mean of all three is 4. For {4, 8, 0}, 8 is tried while the group holds only 0 and is
// refused; 4 then joins, which gives the mean 2, and 8 isn't tried again.
TEST(dotNormalWeld, MergesWhatFollowsOneAnother) {
  const struct {
    const char* name;
    std::vector<double> before, after;  // angles, the oldest vertex first
    int welds;
  } cases[] = {
      {"close", {3, 0}, {1.5, 1.5}, 1},
      {"a crease", {10, 0}, {10, 0}, 0},
      {"the third joins through the second", {8, 4, 0}, {4, 4, 4}, 2},
      {"tried before the one between", {4, 8, 0}, {2, 8, 2}, 1},
      {"two groups", {91, 90, 1, 0}, {90.5, 90.5, 0.5, 0.5}, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    const std::vector<dotTriangle*> triangles = addFan(&mesh, c.before);
    dotCoord* centre = triangles[0]->corners[0]->coord;
    EXPECT_EQ(dotCoordNormalWeld(mesh.octree, 0, centre), c.welds);
    for (size_t i = 0; i < triangles.size(); i++) {
      EXPECT_NEAR(angle(triangles[i]), c.after[i], 1e-3);
      EXPECT_EQ(triangles[i]->corners[0]->uv[0], i) << "texture coordinates stay";
    }
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotNormalWeld, OppositeNormalsHaveNoMean) {
  TestMesh mesh;
  const std::vector<dotTriangle*> triangles = addFan(&mesh, {180, 0});
  // The limit is below -1, the least cosine there is, so even opposite normals form a group. Their
  // sum is almost zero, and both must keep their directions.
  dotGroupSetNormalWeldAngle(-1.01f);
  EXPECT_EQ(dotCoordNormalWeld(mesh.octree, 0, triangles[0]->corners[0]->coord), 1);
  // The limit outlives this test, so the initial value is put back for the tests that follow.
  dotGroupSetNormalWeldAngle(0.9962f);
  EXPECT_NEAR(std::fabs(angle(triangles[0])), 180, 1e-3);
  EXPECT_NEAR(angle(triangles[1]), 0, 1e-3);
}

TEST(dotNormalWeld, TouchesOnlyTrianglesOfTheDistance) {
  TestMesh mesh;
  const std::vector<dotTriangle*> triangles = addFan(&mesh, {3, 0});
  dotVertex* used = triangles[0]->corners[0];
  // The line shares its first vertex with a triangle, which shows whether welding replaces the
  // triangle's corner or changes the shared vertex itself.
  dotLine* line = dotGroupAddLine(mesh.octree, mesh.group, used, triangles[0]->corners[1]);
  // No triangle here is in a LOD with distance 5, so this call must leave the corner alone.
  dotGroupNormalWeldTriangles(mesh.octree, 5);
  EXPECT_EQ(triangles[0]->corners[0], used);
  dotGroupNormalWeldTriangles(mesh.octree, 0);
  EXPECT_NEAR(angle(triangles[0]), 1.5, 1e-3);
  EXPECT_EQ(line->ends[0], used);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
