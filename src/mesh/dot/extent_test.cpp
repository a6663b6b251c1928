/*
 * Tests the octree walks and the box functions on small meshes whose extents are known in advance.
 * addPoints puts points at (i, i % 3, 0), so the expected counts and bounds follow from i. Errors
 * are read from the last error code, which is state outside the mesh, so the tests that read it
 * clear it first.
 */
#include "mesh/dot/extent.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/test_surface.h"
#include "mesh/dot/visit.h"

namespace {

// One position more than a leaf holds, so that the octree has to split.
constexpr int kSplitSize = kOctreeLeafSize + 1;

void addPoints(TestMesh* mesh, int count) {
  for (int i = 0; i < count; i++) mesh->plain(i, i % 3, 0);
}

}  // namespace

TEST(dotVisit, AnswersEndTheWalk) {
  const struct {
    const char* name;
    int answer;  // returned by the third visit
    int coords, points, result;
    int coordError, pointError;
  } cases[] = {
      {"to the end", 1, kSplitSize, kSplitSize + 1, 1, 0, 0},  // one split point
      {"ended", 0, 3, 3, 0, 0, 0},
      {"failed", -1, 3, 3, -1, 0, 0},
      {"nonsense", 2, 3, 3, -1, 7009, 7007},
  };
  struct State {
    int answer, count;
    // The third call gives the answer under test and the others give 1, so the count shows whether
    // the walk went on after it.
    int next() { return ++count == 3 ? answer : 1; }
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    addPoints(&mesh, kSplitSize);
    dpgErrorClearLast();
    State state = {c.answer, 0};
    const auto onCoord = [](dotCoord*, void* s) { return static_cast<State*>(s)->next(); };
    EXPECT_EQ(dotVoxelVisitPoints(mesh.octree, onCoord, &state), c.result);
    EXPECT_EQ(state.count, c.coords);
    EXPECT_EQ(dpgErrorGetLastCode(), c.coordError);
    dpgErrorClearLast();
    state.count = 0;
    const auto onPoint = [](const float*, void* s) { return static_cast<State*>(s)->next(); };
    EXPECT_EQ(dotVoxelVisitFPoint3s(mesh.octree, onPoint, &state), c.result);
    EXPECT_EQ(state.count, c.points);
    EXPECT_EQ(dpgErrorGetLastCode(), c.pointError);
  }
}

TEST(dotVisit, Extremes) {
  TestMesh mesh;
  addPoints(&mesh, 30);
  const float direction[3] = {-1, 0, 0}, origin[3] = {0, 0, 0};
  float least, greatest, point[3];
  EXPECT_EQ(dotOctreeExtentAlong(mesh.octree, direction, &least, &greatest), 1);
  // The projections on (-1, 0, 0) are -x, and x runs from 0 to 29.
  EXPECT_EQ(least, -29);
  EXPECT_EQ(greatest, 0);
  dotOctreeExtremePoint(mesh.octree, direction, point);
  EXPECT_EQ(point[0], 0);
  // The farthest point is i = 29 at (29, 2, 0), since 29 % 3 is 2.
  EXPECT_FLOAT_EQ(dotOctreeMaxDistance(mesh.octree, origin), std::sqrt(29 * 29 + 4.0f));
}

TEST(dotExtent, CheckBoxReportsAStoredBoxThatIsTooLarge) {
  TestMesh mesh;
  addPoints(&mesh, 5);
  float box[6];
  dpgErrorClearLast();
  dotOctreeCheckBox(mesh.octree, box);
  EXPECT_EQ(dpgErrorGetLastCode(), 0);
  EXPECT_EQ(box[3], 4);
  // Only the stored box is changed here. The computed maximum stays 4, because it comes from the
  // positions.
  mesh.octree->bbox[3] = 9;
  dotOctreeCheckBox(mesh.octree, box);
  EXPECT_EQ(dpgErrorGetLastCode(), 7000);
  EXPECT_EQ(box[3], 4);
}

// A brick of 1 x 2 x 5 that was turned and moved: the box must find these sizes again.
TEST(dotExtent, PrincipalBoxFitsATurnedBrick) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> angle(-3, 3), place(-20, 20);
  for (int run = 0; run < 50; run++) {
    SCOPED_TRACE(run);
    float placement[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    dmMatrixRotateX(placement, angle(random));
    dmMatrixRotateY(placement, angle(random));
    const float move[3] = {place(random), place(random), place(random)};
    dmMatrixTranslate(placement, move);
    TestMesh mesh;
    for (int i = 0; i < 8; i++) {
      // The three low bits of i choose the corner: i = 6 gives (0, 2, 5).
      float p[3] = {float(i & 1), float(i & 2), i & 4 ? 5.0f : 0.0f};
      dmMatrixTransformPoint(p, p, placement);
      mesh.plain(p[0], p[1], p[2]);
    }

    float matrix[16], box[6];
    dotOctreePrincipalBox(mesh.octree, matrix, box);
    float sizes[3] = {box[3] - box[0], box[4] - box[1], box[5] - box[2]};
    // The principal directions come in no fixed order, so neither do the sizes along them.
    std::sort(sizes, sizes + 3);
    EXPECT_NEAR(sizes[0], 1, 1e-4);
    EXPECT_NEAR(sizes[1], 2, 1e-4);
    EXPECT_NEAR(sizes[2], 5, 1e-4);
    forEachCoord(mesh.octree->root, [&](const dotOctreeNode*, const dotCoord* coord) {
      float p[3];
      // The box was measured with a rotation taken out of `matrix`. Multiplying the points by the
      // matrix itself checks that both turn the same way.
      dmMatrixTransformPoint(p, coord->pos, matrix);
      for (int i = 0; i < 3; i++) {
        EXPECT_GT(p[i], box[i] - 1e-4);
        EXPECT_LT(p[i], box[3 + i] + 1e-4);
      }
    });
  }
}

TEST(dotExtent, JacobiGivesTheAxesOfTheInput) {
  const struct {
    const char* name;
    float matrix[9];
    float first[3];  // the first eigenvector, up to its sign
  } cases[] = {
      {"diagonal", {3, 0, 0, 0, 2, 0, 0, 0, 9}, {1, 0, 0}},
      {"along (1, 1, 0)", {2, 2, 0, 2, 2, 0, 0, 0, 0}, {std::sqrt(0.5f), -std::sqrt(0.5f), 0}},
      {"zero", {}, {1, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    float out[16];
    dotJacobiEigen(out, c.matrix);
    // An eigenvector may come out negated. The sign is judged by the first element, so `first`
    // must not start with 0 in a new case.
    const float sign = out[0] * c.first[0] < 0 ? -1 : 1;
    for (int i = 0; i < 3; i++) EXPECT_NEAR(sign * out[i], c.first[i], 1e-6);
  }
}
