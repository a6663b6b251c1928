/*
 * Builds small flat meshes, arranges them with dotGroupOptimise and checks the strips, fans and
 * polylines that result. A test adds primitives to the one group of its octree, may change the
 * parameters, and then calls optimise(). For triangles, checkRecords() turns the records back into
 * separate triangles, compares them with the group and returns the lengths of the strips and fans.
 * The test for lines looks at the lists of the group directly.
 */
#include "mesh/dot/stages/strip.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <numbers>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

using Corners = std::array<const dotVertex*, 3>;

// Rotates the smallest pointer to the front: (b, c, a) becomes (a, b, c), but (a, c, b) stays
// different because it is turned over.
Corners canonical(Corners c) {  // keeps the orientation
  std::rotate(c.begin(), std::min_element(c.begin(), c.end()), c.end());
  return c;
}

struct StripTest : testing::Test {
  StripTest() {
    // The parameters outlive a test in the same thread, so each test starts from the initial
    // values again.
    dotSetOptimiseParameters(1, 1, 1, 60, 10);
    octree = dotOctreeCreate();
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(octree, set);
    group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, -1, nullptr), nullptr, 0);
  }
  ~StripTest() override { dotOctreeDelete(octree); }

  // The meshes rely on getting the same vertex for the same position, since triangles are joined
  // only if they share vertices, not just positions.
  dotVertex* vertex(float x, float y) {
    const float position[3] = {x, y, 0};
    return dotOctreeInsertVertex(octree, 0, position, nullptr, nullptr, nullptr, nullptr);
  }
  void triangle(dotVertex* a, dotVertex* b, dotVertex* c) {
    dotGroupAddTriangle(octree, group, a, b, c);
  }
  // Both triangles of a cell run anticlockwise and pass the diagonal in opposite directions, so
  // they can be joined.
  void grid(int columns, int rows) {
    for (int i = 0; i < columns; i++) {
      for (int j = 0; j < rows; j++) {
        triangle(vertex(i, j), vertex(i + 1, j), vertex(i + 1, j + 1));
        triangle(vertex(i, j), vertex(i + 1, j + 1), vertex(i, j + 1));
      }
    }
  }
  void disc(int triangles) {
    const auto rim = [&](int i) {
      // The remainder makes the last rim point exactly the first one. The sine of a full turn
      // isn't exactly 0 in floating point, so the disc would stay open without it.
      const double angle = 2 * std::numbers::pi * (i % triangles) / triangles;
      return vertex(std::cos(angle), std::sin(angle));
    };
    for (int i = 0; i < triangles; i++) triangle(vertex(0, 0), rim(i), rim(i + 1));
  }

  // Triangles that were added one by one count as arranged, so their records are deleted first.
  void optimise() {
    dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES | DOT_RECORDS_LINES);
    dotGroupOptimise(octree, kLodEvery);
  }

  // Checks that the records contain every triangle exactly once and with the same orientation.
  std::vector<size_t> checkRecords() {
    // Counts up for each triangle of the group and down for each recorded one. A missing triangle
    // leaves 1, a repeated or foreign one -1.
    std::map<Corners, int> left;
    for (dotTriangle* t = group->triangles; t; t = t->next) {
      left[canonical({t->corners[0], t->corners[1], t->corners[2]})]++;
    }
    for (dotTriangle* t = group->singleTriangles; t; t = t->stripNext) {
      left[canonical({t->corners[0], t->corners[1], t->corners[2]})]--;
    }
    std::vector<size_t> lengths;
    // Strips come before fans in the returned lengths, and single triangles aren't included.
    for (const bool fan : {false, true}) {
      for (dotStrip* strip = fan ? group->fans : group->strips; strip; strip = strip->next) {
        dotVertex** v;
        const int count = dotTriangleChainGetVertices(strip->first, fan, &v);
        EXPECT_GE(count, 3);
        for (int i = 2; i < count; i++) {
          Corners c = {fan ? v[0] : v[i - 2], v[i - 1], v[i]};
          // Every second triangle of a strip is turned over: vertices 0 to 3 give (0, 1, 2) and
          // then (2, 1, 3).
          if (!fan && i % 2 == 1) std::swap(c[0], c[1]);
          left[canonical(c)]--;
        }
        free(v);
        lengths.push_back(count - 2);
      }
    }
    for (const auto& [corners, count] : left) EXPECT_EQ(count, 0);
    return lengths;
  }
  int lines(const dotLine* first) {
    int count = 0;
    for (; first; first = first->chainNext) count++;
    return count;
  }

  dotOctree* octree;
  dotGroup* group;
};

TEST_F(StripTest, EveryTriangleGetsOneRecord) {
  grid(23, 17);
  optimise();
  const std::vector<size_t> lengths = checkRecords();
  EXPECT_GT(lengths.size(), 0u);
  EXPECT_LT(lengths.size(), 60u);  // instead of 782 triangles
}

// The strip has 150 triangles and a full piece 58. After the first piece 92 are left, less than
// two full pieces, so the limit becomes 92 / 2 + 1 = 47. That would cut at the odd index 105, so
// the piece takes one more, 48, and leaves 44.
TEST_F(StripTest, ALongStripIsCutAtEvenPlaces) {
  grid(75, 1);
  dotSetOptimiseParameters(0, 1, 1, 60, 10);
  optimise();
  EXPECT_EQ(checkRecords(), (std::vector<size_t>{58, 48, 44}));
}

TEST_F(StripTest, AnAbsurdStripSizeDoesNoHarm) {
  grid(75, 1);
  // Sizes are clamped to 0 to 2^24. At 0 the limit is negative, so the strip is cut at each even
  // index, into 75 pairs.
  const std::pair<int32_t, std::vector<size_t>> cases[] = {
      {INT32_MAX, {150}}, {INT32_MIN, std::vector<size_t>(75, 2)}, {0, std::vector<size_t>(75, 2)}};
  for (const auto& [size, lengths] : cases) {
    SCOPED_TRACE(size);
    dotSetOptimiseParameters(0, 1, 1, size, 10);
    optimise();
    EXPECT_EQ(checkRecords(), lengths);
  }
}

// The centre has 12 triangles, more than the fan size of 10, so the first pass takes them all
// before strips are tried.
TEST_F(StripTest, AFullDiscIsAFan) {
  disc(12);
  optimise();
  EXPECT_EQ(checkRecords(), std::vector<size_t>{12});
  EXPECT_NE(group->fans, nullptr);
}

TEST_F(StripTest, TrianglesThatDisagreeAreNotJoined) {
  triangle(vertex(0, 0), vertex(1, 0), vertex(1, 1));
  triangle(vertex(0, 0), vertex(0, 1), vertex(1, 1));  // turned over
  optimise();
  EXPECT_TRUE(checkRecords().empty());
}

TEST_F(StripTest, LinesChainOnlyHeadToTail) {
  dotVertex* v[] = {vertex(0, 0), vertex(1, 0), vertex(2, 0), vertex(3, 0)};
  for (int i = 0; i < 3; i++) dotGroupAddLine(octree, group, v[i], v[i + 1]);
  optimise();
  ASSERT_NE(group->polylines, nullptr);
  EXPECT_EQ(lines(group->polylines->first), 3);
  EXPECT_EQ(group->polylines->first->ends[0], v[0]);

  // Turns the middle line round. Now two lines start at v[2] and two end at v[1], so no line ends
  // where another starts.
  std::swap(group->lines->next->ends[0], group->lines->next->ends[1]);
  optimise();
  EXPECT_EQ(group->polylines, nullptr);
  EXPECT_EQ(lines(group->singleLines), 3);
}

}  // namespace
