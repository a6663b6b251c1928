// Meshes from outside can contain anything. So each stage gets random triangles on a few positions:
// repeated, without area, many at one edge, huge and tiny, in several groups and levels.
#include "mesh/dot/stages/stage.h"

#include <gtest/gtest.h>

#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/duplicate.h"
#include "mesh/dot/stages/edge_reduce.h"
#include "mesh/dot/stages/edge_weld.h"
#include "mesh/dot/stages/hull.h"
#include "mesh/dot/stages/normal_weld.h"
#include "mesh/dot/stages/normals.h"
#include "mesh/dot/stages/orient.h"
#include "mesh/dot/stages/small_triangle.h"
#include "mesh/dot/stages/weld.h"
#include "mesh/dot/test_mesh.h"

namespace {

// Corners are drawn from a short table of coordinates, so they often coincide by chance. Repeated
// and degenerate primitives arise this way without special cases.
void fillWithAnything(TestMesh* mesh, std::mt19937* random) {
  const auto pick = [&](int count) { return static_cast<int>((*random)() % count); };
  // 0 and -0 are equal but differ in their bits, and 1 and 1.00001 are closer than the smaller
  // tolerance used below, 1e-4. In a float, the square of 1e-30 underflows to 0 and that of -3e38
  // overflows to infinity.
  const float coordinates[] = {0, -0.0f, 1, 1.00001f, 2, 1e-5f, 1e-30f, 1e18f, -3e38f};
  const uint8_t kinds[] = {DOT_VERTEX_PLAIN, DOT_VERTEX_NORMAL, DOT_VERTEX_COLOUR,
                           DOT_VERTEX_NORMAL | DOT_VERTEX_UV};
  const int range = pick(4) ? 6 : 9;  // usually without the extreme coordinates
  for (int i = 5 + pick(120); i > 0; i--) {
    dotGroup* group = mesh->groupAt(pick(5) ? 0 : 10, kinds[pick(3) ? 0 : pick(4)]);
    dotVertex* v[3];
    for (dotVertex*& vertex : v) {
      const float pos[3] = {coordinates[pick(range)], coordinates[pick(range)],
                            coordinates[pick(range)]};
      // The third number is 1 or -1 at random, so vertices at the same position can still differ
      // in their attributes.
      const float data[4] = {0, 0, pick(2) ? 1.0f : -1.0f, 1};
      vertex = dotOctreeAddVertex(mesh->octree, group->kind, pos, data, data, data);
    }
    // Seven of eight primitives are triangles on average. For a line, the third vertex has been
    // added to the octree too, but the line doesn't use it.
    if (pick(8)) {
      dotGroupAddTriangle(mesh->octree, group, v[0], v[1], v[2]);
    } else {
      dotGroupAddLine(mesh->octree, group, v[0], v[1]);
    }
  }
}

}  // namespace

// The settings depend on the seed modulo 2, 3, 4 and 5, so their combinations repeat after 60
// seeds, and 150 seeds cover each one at least twice.
TEST(dotStage, SurvivesAnything) {
  const struct {
    const char* name;
    void (*run)(dotOctree* octree, float distance);
  } stages[] = {
      {"duplicate triangles",
       [](dotOctree* octree, float d) { dotOctreeRemoveDuplicateTriangles(octree, d); }},
      {"duplicate lines", dotGroupRemoveDuplicateLines},
      {"edge welding", dotGroupEdgeWeldTriangles},
      {"point welding", dotGroupWeldTriangles},
      {"normal welding", dotGroupNormalWeldTriangles},
      {"needles", dotGroupRemoveThinTriangles},
      {"small triangles", dotGroupRemoveSmallTriangles},
      {"winding", dotGroupLogicFlipTriangles},
      {"normals", dotGroupNormalise},
      {"no normals", doGroupRemoveTriangleNormals},
      {"decimation", dotGroupDecimateTriangles},
      {"decimation of lines", dotGroupDecimateLines},
      {"edge reduction", dotGroupEdgeReduceTriangles},
      {"edge reduction of lines", dotGroupEdgeReduceLines},
      {"hulls", dotOctreeBoundingVolume},
  };
  for (const auto& stage : stages) {
    SCOPED_TRACE(stage.name);
    for (uint32_t seed = 1; seed <= 150; seed++) {
      SCOPED_TRACE(seed);
      std::mt19937 random(seed);
      TestMesh mesh;
      fillWithAnything(&mesh, &random);
      // Parameters stay set for the thread, so all are set again before each run, whichever stage
      // reads them.
      dotGroupSetThinTriangleTolerance(seed % 2 ? 1e-4f : 0.3f, 100);
      dotGroupSetLogicFlipMode(seed % 2);
      dotGroupSetEdgeWeldTolerance(seed % 2 ? 1e-4f : 0.3f);
      dotGroupSetWeldParameters(seed % 2 ? 1e-4f : 0.3f, -1, 0.9659f, 0.7071f);
      dotGroupSetEdgeReduceTolerance(seed % 2 ? 1e-4f : 1.2f);
      // The subtraction is done in float, so the fourth argument runs from -1 to 3 and doesn't
      // wrap, although the seed is unsigned.
      dotGroupSetDecimateParameters(seed % 4, 80, 0.3f, seed % 5 - 1.0f, 0.9962f);
      stage.run(mesh.octree, seed % 3 ? 0 : kLodEvery);
      dotOctreeLinkNeighbours(mesh.octree);
      // A fault ends the whole test here, and the two traces name the stage and the seed that
      // rebuilds the mesh.
      ASSERT_EQ(meshFault(mesh.octree), "");
      EXPECT_EQ(dotOptimiseStage, DOT_STAGE_NONE);
    }
  }
}

// Entry 5 would be first and entry 0 is among the dearer ones, so dropping them tests both places.
// Of the two entries with cost 1, number 4 is newer and precedes number 1. Then comes the
// remaining 2, and NaN is expected after all numbers.
TEST(dotQueue, CheapestFirstThenNewest) {
  dotCoord coords[6];
  const float costs[] = {2, 1, 2, std::nanf(""), 1, 0.5f};
  dotQueue queue;
  dotCandidate* candidates[6];
  for (int i = 0; i < 6; i++) candidates[i] = queue.add(&coords[i], costs[i]);
  queue.drop(candidates[5]);
  queue.drop(candidates[0]);
  EXPECT_EQ(queue.first()->cost, 1);
  for (const int expected : {4, 1, 2, 3}) EXPECT_EQ(queue.pop(), &coords[expected]);
  EXPECT_EQ(queue.pop(), nullptr);
}
