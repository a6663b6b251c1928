/*
 * Fills small meshes with repeated triangles and lines, runs the duplicate removal on them and
 * compares the remaining counts with expected ones. The tests also check which copy survives, that
 * groups outside the given distance keep theirs, and that no records or neighbour links to deleted
 * primitives remain. Each test ends by having meshFault check the mesh.
 */
#include "mesh/dot/stages/duplicate.h"

#include <gtest/gtest.h>

#include "mesh/dot/test_mesh.h"
#include "mesh/dot/walk.h"

TEST(dotDuplicate, OneTriangleStaysOnEachThreePositionsOfAGroup) {
  TestMesh mesh;
  dotGroup* other = mesh.groupAt(0, DOT_VERTEX_NORMAL);
  dotGroup* far = mesh.groupAt(5);
  std::mt19937 random(1);
  // The inner sets ignore corner order and normals, so a group must keep as many triangles as it
  // has sets. Five positions allow only 10 different triples.
  std::map<dotGroup*, std::set<std::set<const dotCoord*>>> expected;
  for (int i = 0; i < 400; i++) {
    dotGroup* group = i % 3 == 0 ? mesh.group : i % 3 == 1 ? other : far;
    dotVertex* corners[3];
    std::set<const dotCoord*> positions;
    for (dotVertex*& corner : corners) {  // with differing normals
      corner = mesh.normal(random() % 5, 0, 0, random() % 2 ? 1 : -1);
      positions.insert(corner->coord);
    }
    if (!dotGroupAddTriangle(mesh.octree, group, corners[0], corners[1], corners[2])) continue;
    expected[group].insert(positions);
  }
  const uint32_t before = far->triangleCount;

  // The removal starts at the head of the list and deletes the other copies, so the head itself
  // stays.
  const dotTriangle* survivor = mesh.group->triangles;
  dotOctreeRemoveDuplicateTriangles(mesh.octree, 0);
  EXPECT_EQ(mesh.group->triangleCount, expected[mesh.group].size());
  EXPECT_EQ(other->triangleCount, expected[other].size());
  EXPECT_EQ(far->triangleCount, before);
  EXPECT_EQ(mesh.group->triangles, survivor);
  EXPECT_EQ(mesh.group->singleTriangles, nullptr) << "records name deleted triangles";
  // Records are cleared only in groups that lose a triangle.
  EXPECT_NE(far->singleTriangles, nullptr);
  EXPECT_EQ(dotTriangleFindDuplicate(0, survivor, false), nullptr);
  EXPECT_NE(dotTriangleFindDuplicate(0, survivor, true), nullptr);

  dotOctreeRemoveDuplicateTriangles(mesh.octree, kLodEvery);
  EXPECT_EQ(far->triangleCount, expected[far].size());
  EXPECT_EQ(meshFault(mesh.octree, true), "");
}

// All these triangles share the same edges. The number of neighbour links must not grow
// quadratically.
TEST(dotDuplicate, ManyRepeatedTrianglesAreNoBurden) {
  TestMesh mesh;
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(1, 0, 0), *c = mesh.plain(0, 1, 0);
  dotTriangle* beside = dotGroupAddTriangle(mesh.octree, mesh.group, b, a, mesh.plain(0, -1, 0));
  for (int i = 0; i < 20000; i++) dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
  dotOctreeRemoveDuplicateTriangles(mesh.octree, 0);
  EXPECT_EQ(mesh.group->triangleCount, 2);
  // The link must lead to the remaining copy, not to one of the 19999 deleted ones.
  EXPECT_EQ(beside->neighbours->neighbour, mesh.group->triangles);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotDuplicate, LinesRepeatOnlyOnTheSameVertices) {
  TestMesh mesh;
  dotVertex *x = mesh.plain(0, 0, 0), *y = mesh.plain(1, 0, 0);
  dotLine* last = dotGroupAddLine(mesh.octree, mesh.group, x, y);  // at the end of the list
  dotGroupAddLine(mesh.octree, mesh.group, y, x);
  dotGroupAddLine(mesh.octree, mesh.group, x, y);
  dotLine* seam = dotGroupAddLine(mesh.octree, mesh.group, mesh.normal(0, 0, 0, 1), y);
  dotLine* elsewhere = dotGroupAddLine(mesh.octree, mesh.groupAt(0, DOT_VERTEX_NORMAL), x, y);
  // This gives x 13 lines and y 5, so the parallel search ends with the list of y.
  for (int i = 0; i < 9; i++) {  // so that x has many lines
    dotGroupAddLine(mesh.octree, mesh.group, x, mesh.plain(0, 1, i));
  }

  dotGroupRemoveDuplicateLines(mesh.octree, 7);
  EXPECT_EQ(dotOctreeCountLines(mesh.octree, 0), 14);
  dotGroupRemoveDuplicateLines(mesh.octree, 0);
  // Two of the three lines between x and y go, whatever their direction: 14 - 2 = 12.
  EXPECT_EQ(dotOctreeCountLines(mesh.octree, 0), 12);
  EXPECT_EQ(last->prev, seam);
  EXPECT_EQ(last->next, nullptr);
  EXPECT_EQ(elsewhere->group->lines, elsewhere);
  EXPECT_EQ(mesh.group->singleLines, nullptr);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
