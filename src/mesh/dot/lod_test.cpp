/*
 * Tests how groups and LODs are looked up, how appearances are replaced, how sets are copied and
 * merged, and how the octree's LOD distances and triangles are walked through. TestMesh supplies
 * an octree with a set, a LOD and a group at distance 0, to which the tests add further ones.
 */
#include "mesh/dot/lod.h"

#include <gtest/gtest.h>

#include "mesh/dot/test_mesh.h"
#include "mesh/dot/walk.h"

namespace {

// Makes a pointer that is only compared, never followed, so no real appearance is needed.
dappAppearance* appearance(uintptr_t number) { return reinterpret_cast<dappAppearance*>(number); }

// Makes three new vertices in the plane at `x`, so a bounding box shows which triangles it covers.
dotTriangle* addTriangle(TestMesh* mesh, dotGroup* group, float x) {
  return dotGroupAddTriangle(mesh->octree, group, mesh->plain(x, 0, 0), mesh->plain(x, 1, 0),
                             mesh->plain(x, 0, 1));
}

}  // namespace

TEST(dotLod, GroupsAreToldApartByAppearanceAndKind) {
  TestMesh mesh;
  dotLod* lod = mesh.set->lods;
  dotGroup* group = dotLodGetGroup(lod, appearance(8), 1);
  EXPECT_EQ(dotLodGetGroup(lod, appearance(8), 1), group);
  EXPECT_NE(dotLodGetGroup(lod, appearance(8), 0), group);
  EXPECT_NE(dotLodGetGroup(lod, appearance(16), 1), group);
}

TEST(dotLod, TheDefaultAppearanceIsSpared) {
  TestMesh mesh;
  dotGroup* a = dotLodGetGroup(mesh.set->lods, appearance(8), 0);
  dotGroup* b = dotLodGetGroup(mesh.set->lods, appearance(16), 0);
  // The variable is global, so it is set back to null right after the call, before other tests can
  // see it.
  dotDefaultAppearance = appearance(16);
  dotOctreeSetAppearance(mesh.octree, appearance(24));
  dotDefaultAppearance = nullptr;
  EXPECT_EQ(a->appearance, appearance(24));
  EXPECT_EQ(b->appearance, appearance(16));
  // Replacing names the old appearance explicitly and doesn't look at the default one.
  dotOctreeReplaceAppearance(mesh.octree, appearance(16), appearance(32));
  EXPECT_EQ(b->appearance, appearance(32));
}

TEST(dotLodSet, LodsAreFoundByDistancesAndCentre) {
  dotLodSet* set = dotLodSetCreate();
  const float centre[3] = {1, 2, 3}, other[3] = {1, 2, 4};
  dotLod* without = dotLodSetFindOrAddLod(set, 0, -1, nullptr);
  dotLod* with = dotLodSetFindOrAddLod(set, 0, -1, centre);
  EXPECT_NE(with, without);
  // The second LOD comes after the first, since new LODs are added at the end.
  EXPECT_EQ(without->next, with);
  EXPECT_EQ(dotLodSetFindOrAddLod(set, 0, -1, nullptr), without);
  EXPECT_EQ(dotLodSetFindOrAddLod(set, 0, -1, centre), with);
  EXPECT_NE(dotLodSetFindOrAddLod(set, 0, -1, other), with);
  EXPECT_NE(dotLodSetFindOrAddLod(set, 0, 5, centre), with);
  float box[6];
  // The set has four LODs by now, but none has a group, so there is no box.
  EXPECT_EQ(dotLodSetGetBox(set, box), -1);
  dotLodSetDelete(set);
}

TEST(dotLodSet, MergeAndCopyMeetTheLodsOfTheirDistances) {
  TestMesh mesh;
  addTriangle(&mesh, mesh.group, 0);
  addTriangle(&mesh, mesh.groupAt(5), 1);
  dotLodSet* copy = dotLodSetCopy(mesh.octree, mesh.set, nullptr);
  EXPECT_EQ(copy->octree, mesh.octree);
  EXPECT_EQ(copy->lods->next->nearDist, 5);

  // The copy's LODs meet those they were copied from, so the LOD at distance 5 then has its own
  // triangle and the copied one.
  dotLodSetMerge(mesh.octree, mesh.set, copy);
  EXPECT_EQ(copy->lods, nullptr);
  EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, 5), 2u);
  const float move[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 7, 0, 0, 1};
  // The merge left `copy` without LODs, so they are created again here. The triangles at x = 0 and
  // x = 1 move by 7, which gives the box from 7 to 8.
  dotLodSetCopyInto(mesh.octree, copy, mesh.set, move);
  float box[6];
  EXPECT_EQ(dotLodSetGetBox(copy, box), 0);
  EXPECT_EQ(box[0], 7);
  EXPECT_EQ(box[3], 8);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotWalk, DistancesRunUpwardsOrDownwards) {
  TestMesh mesh;
  // The distances are added unsorted and one of them twice. With the mesh's own LOD at 0, the walk
  // must give three values, each once.
  for (float distance : {50, 10, 10}) mesh.groupAt(distance);
  const auto walk = [&] {
    std::vector<float> result;
    for (float d = dotOctreeGetFirstLodDistance(mesh.octree); d != kLodNone;
         d = dotOctreeGetNextLodDistance(mesh.octree, d)) {
      result.push_back(d);
    }
    return result;
  };
  EXPECT_EQ(walk(), (std::vector<float>{0, 10, 50}));
  mesh.octree->farFirst = 1;
  EXPECT_EQ(walk(), (std::vector<float>{50, 10, 0}));
  dotOctreeDeleteLods(mesh.octree, kLodEvery);
  EXPECT_EQ(dotOctreeGetFirstLodDistance(mesh.octree), kLodNone);
}

TEST(dotWalk, VisitsEveryTriangleOfTheDistanceOnce) {
  TestMesh mesh;
  dotLodSet* second = dotLodSetCreate();
  dotOctreeAddLodSet(mesh.octree, second);
  // This LOD has no group and comes first in its set, so the walk has to pass over it to reach the
  // one at distance 0.
  dotLodSetFindOrAddLod(second, 3, -1, nullptr);
  dotGroup* groups[] = {mesh.group, mesh.groupAt(0, 1), mesh.groupAt(0, 2), mesh.groupAt(5),
                        dotLodGetGroup(dotLodSetFindOrAddLod(second, 0, -1, nullptr), nullptr, 0)};
  for (int i = 0; i < 12; i++) {
    // The groups get 3, 0, 2, 2 and 2 triangles. Distance 0 covers all but the fourth group, which
    // makes 7; the fourth has the 2 at distance 5.
    if (i % 5 != 1) addTriangle(&mesh, groups[i % 5], i);  // one group stays empty
  }
  const auto count = [&](float distance) {
    std::set<const dotTriangle*> seen;
    for (const dotTriangle* t = dotOctreeGetFirstTriangle(mesh.octree, distance); t;
         t = dotOctreeGetNextTriangle(distance, t)) {
      // `insert` reports false for a triangle that was seen before, so a repeated visit fails
      // here. A missed one shows in the comparison with the octree's own count.
      EXPECT_TRUE(seen.insert(t).second);
    }
    EXPECT_EQ(seen.size(), dotOctreeCountTriangles(mesh.octree, distance));
    return seen.size();
  };
  EXPECT_EQ(count(0), 7u);
  EXPECT_EQ(count(5), 2u);
  EXPECT_EQ(count(kLodEvery), 9u);
  EXPECT_EQ(count(3), 0u);
}
