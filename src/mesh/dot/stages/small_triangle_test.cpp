/*
 * Checks the removal of needles and flat triangles, first on tiny meshes with known results and
 * then on random sheets and spheres full of slivers. Meshes are written as lists of corner points,
 * which `fill` turns into linked triangles; `countAll` reads the linked mesh back into totals for
 * comparison. The tolerance outlives a test, so each test that removes triangles sets it before
 * the first removal. Where both removals run, needles go first, and the second count builds on
 * what the first step left.
 */
#include "mesh/dot/stages/small_triangle.h"

#include <gtest/gtest.h>

#include <array>

#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/test_mesh.h"
#include "mesh/dot/walk.h"

namespace {

using Point = std::array<float, 3>;
using Corners = std::array<Point, 3>;

constexpr float kTolerance = 1e-4f;

// Nothing but the coordinates tells which triangles touch, so neighbours must repeat a common
// corner with exactly the same numbers.
void fill(TestMesh* mesh, const std::vector<Corners>& triangles) {
  for (const Corners& t : triangles) {
    dotVertex* v[3];
    for (int i = 0; i < 3; i++) v[i] = mesh->plain(t[i][0], t[i][1], t[i][2]);
    dotGroupAddTriangle(mesh->octree, mesh->group, v[0], v[1], v[2]);
  }
}

float measureOf(const Corners& t) {
  float edges[3][3], lengths[3];
  int32_t order[3];
  return dotTriangleThinMeasure(t[0].data(), t[1].data(), t[2].data(), edges, lengths, order);
}

struct Count {
  int small = 0;
  int open = 0;    // edges with one triangle
  int shared = 0;  // edges with more than two
  int turned = 0;  // triangles that don't face up
  double area = 0;
  double volume = 0;
};

Count countAll(const dotGroup* group) {
  Count count;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    Corners c;
    for (int i = 0; i < 3; i++) std::copy_n(t->corners[i]->coord->pos, 3, c[i].begin());
    // The measure is a squared height, so the tolerance is squared too: a height of 5e-5 gives
    // 2.5e-9, which is below 1e-8.
    count.small += measureOf(c) < kTolerance * kTolerance;
    count.turned += dotTriangleNormal(t)[2] <= 0;
    // Edges are counted once from each of their triangles. A border edge therefore adds 1 to
    // `open`, while an edge with three triangles adds 3 to `shared`.
    int neighbours[3] = {};
    for (const dotNeighbour* n = t->neighbours; n; n = n->next) neighbours[n->edge]++;
    for (int n : neighbours) {
      count.open += n == 0;
      count.shared += n > 1;
    }
    const dmdVector a{c[0][0], c[0][1], c[0][2]}, b{c[1][0], c[1][1], c[1][2]},
        d{c[2][0], c[2][1], c[2][2]};
    count.area += length(cross(b - a, d - a)) / 2;
    // Adds the signed volume of the tetrahedron between the triangle and the origin. For a closed
    // surface the sum is the enclosed volume wherever the origin lies; triangles in the plane z =
    // 0 add nothing.
    count.volume += dot(a, cross(b, d)) / 6;
  }
  return count;
}

// Splits triangles at points close to an edge or a corner, which creates slivers.
void addSlivers(std::vector<Corners>* triangles, std::mt19937* random, bool facingUp) {
  std::uniform_real_distribution<float> part(0, 1);
  // The number of attempts is fixed before the list grows. Later attempts may pick parts of
  // earlier splits, which nests slivers in slivers.
  for (size_t i = triangles->size() / 2; i > 0; i--) {
    Corners& t = (*triangles)[(*random)() % triangles->size()];
    std::rotate(t.begin(), t.begin() + (*random)() % 3, t.end());
    // `near` lies between about 3e-6 and 3e-4 and scales the height of `p` above the edge
    // t[0]-t[1]. If t[2] is 0.25 above that edge, the part there is at most about 8e-5 high, which
    // is below kTolerance. If `along` equals `near`, `p` is also close to t[0], which makes
    // needles.
    const float near = std::pow(10.0f, -3.5f - 2 * part(*random));
    const float along = (*random)() % 2 ? near : 0.1f + 0.8f * part(*random);
    Point p;
    for (int k = 0; k < 3; k++)
      p[k] = t[0][k] + along * (t[1][k] - t[0][k]) + near * (t[2][k] - t[0][k]);
    const Corners parts[3] = {{t[0], t[1], p}, {t[1], t[2], p}, {t[2], t[0], p}};
    // Rounding to single precision can flatten or turn over a part this thin. Such a split is
    // dropped whole, so that the input has no faults of its own.
    const bool isSound = std::all_of(parts, parts + 3, [&](const Corners& c) {
      float normal[3];
      return dotCalcNormal(normal, c[0].data(), c[1].data(), c[2].data()) &&
             (!facingUp || normal[2] > 0);
    });
    if (!isSound) continue;
    // Must come before the insertion, which may move the vector's storage and leave `t` dangling.
    t = parts[0];
    triangles->insert(triangles->end(), parts + 1, parts + 3);
  }
}

}  // namespace

TEST(dotSmallTriangle, MeasureIsTheSquaredHeight) {
  const struct {
    const char* name;
    Corners corners;
    float measure;
    int32_t longest;
  } cases[] = {
      {"flat", {{{0, 0, 0}, {1, 0, 0}, {0.5f, 0.001f, 0}}}, 1e-6f, 0},
      {"too flat for single precision", {{{0, 0, 0}, {0.3f, 1e-6f, 0}, {1, 0, 0}}}, 1e-12f, 2},
      {"point", {{{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}}, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    float edges[3][3], lengths[3];
    int32_t order[3];
    // The allowed error is relative, so the case whose corners coincide must give exactly 0.
    EXPECT_NEAR(dotTriangleThinMeasure(c.corners[0].data(), c.corners[1].data(),
                                       c.corners[2].data(), edges, lengths, order),
                c.measure, 1e-4f * c.measure);
    EXPECT_EQ(order[0], c.longest);
  }
}

TEST(dotSmallTriangle, RemovesOneByOne) {
  const Point a = {0, 0, 0}, b = {1, 0, 0}, up = {0.5f, 1, 0}, down = {0.5f, -1, 0};
  const Point above = {0.5f, 5e-5f, 0}, on = {0.5f, 0, 0};
  const Point tip = {0, 1e-5f, 0};
  // `afterSmall` is the count after both steps. In the first case the sliver goes but its
  // neighbour a-b-down becomes two triangles, so 4 stay 4. At the border there is no neighbour to
  // split: 3 become 2, and the border edge a-b is replaced by two edges, which makes 4 open ones.
  const struct {
    const char* name;
    std::vector<Corners> triangles;
    uint32_t afterThin, afterSmall;
    int openEdges;
  } cases[] = {
      {"sliver whose long edge is shared splits its neighbour",
       {{a, b, above}, {b, a, down}, {a, above, up}, {above, b, up}},
       4,
       4,
       4},
      {"sliver at the border: its tip moves onto it",
       {{a, b, above}, {a, above, up}, {above, b, up}},
       3,
       2,
       4},
      {"isolated sliver stays", {{a, b, above}}, 1, 1, 3},
      {"isolated triangle without area goes", {{a, b, on}}, 1, 0, 0},
      {"needle between two neighbours", {{a, b, tip}, {tip, b, up}, {b, a, down}}, 2, 2, 4},
      {"needle with one neighbour", {{a, b, tip}, {tip, b, up}}, 1, 1, 3},
      {"needle beside a needle", {{a, b, tip}, {b, a, {0, -1e-5f, 0}}}, 2, 1, 3},
      {"short, but not against the others", {{a, {5e-5f, 0, 0}, {0, 5e-5f, 0}}}, 1, 1, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    fill(&mesh, c.triangles);
    // With 100 percent the limit can't end the removal early, so the counts depend on the shapes
    // alone.
    dotGroupSetThinTriangleTolerance(kTolerance, 100);
    dotGroupRemoveThinTriangles(mesh.octree, 0);
    EXPECT_EQ(mesh.group->triangleCount, c.afterThin);
    dotGroupRemoveSmallTriangles(mesh.octree, 0);
    EXPECT_EQ(mesh.group->triangleCount, c.afterSmall);
    EXPECT_EQ(countAll(mesh.group).open, c.openEdges);
    EXPECT_EQ(countAll(mesh.group).turned, 0);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotSmallTriangle, StopsAtThePercentage) {
  const struct {
    const char* name;
    float tolerance, percent;
    uint32_t removed;
    int warnings;
  } cases[] = {
      {"all", kTolerance, 100, 10, 0},  {"some", kTolerance, 20, 6, 1},
      {"none", kTolerance, 3, 0, 1},    {"finer tolerance", 1e-5f, 100, 0, 0},
      {"tolerance zero", 0, 100, 0, 0}, {"off", -1, 100, 0, 0},
  };
  dpgMessage.warningLevel = 2;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    // Builds ten separate patches of three triangles, with gaps of 1 between them. Each has one
    // sliver of height 5e-5 at its border, whose removal deletes exactly one triangle. Of 30
    // triangles, 20 percent allows 6 removals, and 3 percent is 0.9, so not even one.
    for (int i = 0; i < 10; i++) {
      const float x = 2 * i;
      fill(&mesh, {{{{x, 0, 0}, {x + 1, 0, 0}, {x + 0.5f, 5e-5f, 0}}},
                   {{{x, 0, 0}, {x + 0.5f, 5e-5f, 0}, {x, 1, 0}}},
                   {{{x + 0.5f, 5e-5f, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}}}});
    }
    // The count runs on from case to case, so only the difference is compared.
    const int warnings = dpgWarningGetCount();
    dotGroupSetThinTriangleTolerance(c.tolerance, c.percent);
    dotGroupRemoveSmallTriangles(mesh.octree, kLodEvery);
    EXPECT_EQ(mesh.group->triangleCount, 30 - c.removed);
    EXPECT_EQ(dpgWarningGetCount() - warnings, c.warnings);
  }
  // The level is global and would carry over into later tests. Failed EXPECT checks don't leave
  // the function, so this line is still reached.
  dpgMessage.warningLevel = 1;
}

// Open sheets must keep their area and face up; closed surfaces must stay closed and keep their
// volume.
TEST(dotSmallTriangle, LeavesFewSliversAndTurnsNothingOver) {
  for (uint32_t seed = 1; seed <= 60; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Odd seeds give flat sheets facing up, even ones closed spheres.
    const bool isSheet = seed % 2;
    const int n = 4 + random() % 6;
    const auto at = [&](int i, int j) {
      if (isSheet) return Point{0.25f * i, 0.25f * j, 0};
      // Wrapping `j` makes the last column repeat the first one bit for bit; otherwise the sphere
      // would have a seam of open edges.
      const double u = M_PI * i / n, v = 2 * M_PI * (j % n) / n, r = std::sin(u);
      // The computed sine of pi isn't exactly 0, so each pole is given as one fixed point for all
      // `j`.
      if (i % n == 0) return Point{0, 0, i ? -1.0f : 1.0f};
      return Point{static_cast<float>(r * std::cos(v)), static_cast<float>(r * std::sin(v)),
                   static_cast<float>(std::cos(u))};
    };
    std::vector<Corners> triangles;
    for (int i = 0; i < n; i++) {
      for (int j = 0; j < n; j++) {
        // On a sphere, the first triangle in row 0 and the second in the last row would have two
        // corners at a pole, so they are left out.
        if (isSheet || i > 0) triangles.push_back({at(i, j), at(i + 1, j), at(i, j + 1)});
        if (isSheet || i < n - 1)
          triangles.push_back({at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)});
      }
    }
    addSlivers(&triangles, &random, isSheet);
    std::shuffle(triangles.begin(), triangles.end(), random);
    TestMesh mesh;
    fill(&mesh, triangles);

    const Count before = countAll(mesh.group);
    dotGroupSetThinTriangleTolerance(kTolerance, 100);
    dotGroupRemoveThinTriangles(mesh.octree, 0);
    dotGroupRemoveSmallTriangles(mesh.octree, 0);
    const Count after = countAll(mesh.group);
    EXPECT_LT(after.small, before.small / 2);
    EXPECT_EQ(after.shared, 0);
    EXPECT_NEAR(after.area, before.area, 1e-3);
    EXPECT_NEAR(after.volume, before.volume, 1e-4);
    // Open edges aren't compared for sheets, because removing a border sliver replaces one border
    // edge by two. On a sphere, facing down is normal for half of the surface.
    if (isSheet) {
      EXPECT_EQ(after.turned, 0);
    } else {
      EXPECT_EQ(after.open, 0);
    }
    ASSERT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotSmallTriangle, CollapseCarriesLevelMarks) {
  const struct { uint64_t a, b, kept; } cases[] = {{3, 2, 3}, {1, 2, 1}, {4, 1, 1}};
  for (const auto& c : cases) {
    TestMesh mesh;
    fill(&mesh, {{{{0, 0, 0}, {1, 0, 0}, {0, 1e-5f, 0}}},
                 {{{0, 1e-5f, 0}, {1, 0, 0}, {0.5f, 1, 0}}},
                 {{{1, 0, 0}, {0, 0, 0}, {0.5f, -1, 0}}}});
    mesh.plain(0, 0, 0)->coord->mark = c.a;
    mesh.plain(0, 1e-5f, 0)->coord->mark = c.b;
    dotGroupSetThinTriangleTolerance(kTolerance, 100);
    EXPECT_EQ(dotOctreeRemoveThinTriangles(mesh.octree, 0, DOT_THIN_KEEP_MARKS), 1);
    // The short edge collapses to its middle, so the merged position is looked up at half of 1e-5.
    EXPECT_EQ(mesh.plain(0, 5e-6f, 0)->coord->mark, c.kept);
  }
}
