/*
 * Welds small generated meshes and compares what is left with counts known in advance, then checks
 * the near search against a plain loop over the positions. A weld test builds sheets, tiles or
 * solids whose faces don't share matching boundaries, calls dotGroupWeldTriangles and counts the
 * open edges: those of the outline must remain, those along the seams must vanish. Where positions
 * are compared, they are recorded before the weld, since it changes the mesh in place. The weld
 * parameters stay set for the whole thread, so a test must set its own before it welds. Random
 * input comes from fixed seeds and is the same in every run.
 */
#include "mesh/dot/stages/weld.h"

#include <gtest/gtest.h>

#include <functional>

#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/near_search.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/test_solid.h"

namespace {

const float kCos15 = 0.9659f, kCos45 = 0.7071f;

using Row = std::vector<std::array<float, 2>>;

// Returns a line from x = 0 to 10 with positions at random places.
Row randomRow(float y, float noise, std::mt19937* random) {
  // Positions are one unit apart before scaling, so shifts of up to 0.3 leave at least 0.4 between
  // neighbours. x therefore always rises, which addStrip relies on.
  std::uniform_real_distribution<float> shift(-0.3f, 0.3f), rise(-noise, noise);
  const int count = 1 + (*random)() % 12;
  Row row;
  for (int i = 0; i <= count; i++) {
    // The ends aren't shifted in x, so that rows with different counts still cover the same
    // stretch and the sheets have straight sides.
    const float x = i == 0 || i == count ? i : i + shift(*random);
    row.push_back({x * 10 / count, y + rise(*random)});
  }
  return row;
}

// Adds triangles between two lines, facing up.
void addStrip(TestMesh* mesh, const Row& low, const Row& high) {
  const auto vertex = [&](const std::array<float, 2>& p) { return mesh->plain(p[0], p[1], 0); };
  size_t i = 0, j = 0;
  while (i + 1 < low.size() || j + 1 < high.size()) {
    // Goes on along the row whose next position comes first in x, or along the other one when a
    // row is used up. Rows with x = 0, 10 and 0, 5, 10 give two triangles on the high row, then
    // one on the low row.
    const bool takeLow =
        j + 1 == high.size() || (i + 1 < low.size() && low[i + 1][0] < high[j + 1][0]);
    dotVertex* next = vertex(takeLow ? low[i + 1] : high[j + 1]);
    // This order runs counterclockwise whether `next` is on the low or the high row, provided that
    // `low` lies below `high`.
    dotGroupAddTriangle(mesh->octree, mesh->group, vertex(low[i]), next, vertex(high[j]));
    ++(takeLow ? i : j);
  }
}

int countTurned(const dotOctree* octree, const std::function<dmdVector(const dmdVector&)>& out) {
  int count = 0;
  for (const auto& [a, b, c] : patchOf(octree)) {
    // The direction is asked for at the centre of the triangle. A triangle without area has a zero
    // cross product and isn't counted.
    count += dot(cross(b - a, c - a), out((1.0 / 3) * (a + b + c))) < 0;
  }
  return count;
}

dmdVector up(const dmdVector&) { return {0, 0, 1}; }

std::vector<dmdVector> usedPositions(const dotOctree* octree) {
  std::vector<dmdVector> result;
  forEachCoord(octree->root, [&](const dotOctreeNode*, const dotCoord* coord) {
    if (coord->corners) result.push_back(dotCoordPosition(coord));
  });
  return result;
}

// Returns the greatest distance of a position from the nearest one before the welding.
double greatestMove(const dotOctree* octree, const std::vector<dmdVector>& before) {
  double greatest = 0;
  for (const dmdVector& p : usedPositions(octree)) {
    double nearest = INFINITY;
    // Compares with all old positions, as nothing records which one a position came from. One that
    // moved onto the old place of another counts as unmoved.
    for (const dmdVector& q : before) nearest = std::min(nearest, length(q - p));
    greatest = std::max(greatest, nearest);
  }
  return greatest;
}

}  // namespace

TEST(dotWeld, ClosesTheGapBetweenTwoSheets) {
  const struct {
    const char* name;
    // The facing rows lie at -gap/2 and gap/2, and each position is off by up to `noise`. In the
    // narrow case the rows are thus 0 to 0.0004 apart, well within the weld distance of 0.001.
    float gap, noise;
    bool closes;
  } cases[] = {
      {"touching", 0, 0, true},
      {"narrow", 0.0002f, 0.0001f, true},
      {"as wide as allowed", 0.0009f, 0, true},
      {"too wide", 0.002f, 0, false},
      {"overlapping", -0.0005f, 0.0001f, true},
  };
  dotGroupSetWeldParameters(0.001f, -1, kCos15, kCos45);
  for (const auto& c : cases) {
    for (uint32_t seed = 1; seed <= 20; seed++) {
      SCOPED_TRACE(c.name);
      SCOPED_TRACE(seed);
      std::mt19937 random(seed);
      TestMesh mesh;
      const Row bottom = randomRow(-1, 0, &random), top = randomRow(1, 0, &random);
      addStrip(&mesh, bottom, randomRow(-c.gap / 2, c.noise, &random));
      addStrip(&mesh, randomRow(c.gap / 2, c.noise, &random), top);
      const std::vector<dmdVector> before = usedPositions(mesh.octree);
      const int open = countOpenEdges(mesh.octree);

      dotGroupWeldTriangles(mesh.octree, 0);
      // A row of n positions has n - 1 edges, and the two sheets have four side edges: (bottom -
      // 1) + (top - 1) + 4. Rows of 3 and 5 positions give 10.
      const int outline = static_cast<int>(bottom.size() + top.size()) + 2;
      EXPECT_EQ(countOpenEdges(mesh.octree), c.closes ? outline : open);
      EXPECT_EQ(countTurned(mesh.octree, up), 0);
      EXPECT_LE(greatestMove(mesh.octree, before), 0.001);
      EXPECT_EQ(meshFault(mesh.octree), "");
    }
  }
}

TEST(dotWeld, ClosesSolidsTessellatedFaceByFace) {
  constexpr double kChord = 0.01, kHeight = 2;
  dotGroupSetWeldParameters(kChord, -1, kCos15, kCos45);
  for (uint32_t seed = 1; seed <= 12; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    TestMesh mesh;
    // Odd seeds build a cylinder and even ones a rounded box, six of each. Both are closed, so no
    // open edge may be left.
    const bool isCylinder = seed % 2;
    const double volume = isCylinder ? addCylinder(&mesh, kHeight, kChord, &random)
                                     : addRoundedBox(&mesh, kChord, &random);
    const std::vector<dmdVector> before = usedPositions(mesh.octree);

    dotGroupWeldTriangles(mesh.octree, 0);
    EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    EXPECT_NEAR(volumeOf(mesh.octree), volume, 10 * kChord);
    EXPECT_LE(greatestMove(mesh.octree, before), kChord);
    EXPECT_EQ(countTurned(mesh.octree,
                          [&](const dmdVector& p) {
                            return isCylinder ? outOfCylinder(p, kHeight, kChord)
                                              : outOfRoundedBox(p);
                          }),
              0);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// Four tiles of a sheet, each with a grid of its own, meet in a corner. They are shifted so that
// the position nearest to a slit between two of them belongs to a third one.
TEST(dotWeld, ClosesTheSlitsWhereFourTilesMeet) {
  // The first tile ends at x = 33.0035 and the second begins at 32.9977, so they overlap by 0.0058
  // and are 0.0033 apart in z. Both are far less than the weld distance of 0.07.
  const struct {
    float x, y, z;
    int columns, rows;
  } tiles[] = {
      {0.0035f, 0.0026f, -0.0024f, 5, 12},
      {32.9977f, 0.003f, 0.0009f, 3, 10},
      {-0.0003f, 32.9988f, -0.0029f, 10, 10},
      {32.9953f, 32.9953f, 0.0004f, 4, 8},
  };
  dotGroupSetWeldParameters(0.07f, -1, kCos15, kCos45);
  TestMesh mesh;
  int outline = 0;
  for (const auto& tile : tiles) {
    const auto vertex = [&](int i, int j) {
      return mesh.plain(tile.x + 33.0f * i / tile.columns, tile.y + 33.0f * j / tile.rows, tile.z);
    };
    for (int i = 0; i < tile.columns; i++) {
      for (int j = 0; j < tile.rows; j++) {
        dotVertex *a = vertex(i, j), *c = vertex(i + 1, j + 1);
        dotGroupAddTriangle(mesh.octree, mesh.group, a, vertex(i + 1, j), c);
        dotGroupAddTriangle(mesh.octree, mesh.group, a, c, vertex(i, j + 1));
      }
    }
    // Two sides of a tile are on the outside, one with an edge per column and one with an edge per
    // row. This adds up to 62.
    outline += tile.columns + tile.rows;
  }
  dotGroupWeldTriangles(mesh.octree, 0);
  EXPECT_EQ(countOpenEdges(mesh.octree), outline);
  EXPECT_EQ(countTurned(mesh.octree, up), 0);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotWeld, KeepsANotchThatIsWiderThanAllowed) {
  dotGroupSetWeldParameters(0.07f, -1, kCos15, kCos45);
  TestMesh mesh;
  addStrip(&mesh, {{0, -1}, {10, -1}}, {{0, 0}, {10, 0}});
  addStrip(&mesh, {{0, 0}, {10, 0.1f}}, {{0, 1}, {10, 1}});
  dotGroupWeldTriangles(mesh.octree, 0);
  // The sheets share only the position at the origin: 4 + 4 edges stay open, and 4 + 4 - 1
  // positions remain. findSlit compares angles but not widths, and these edges are only 0.6
  // degrees apart, so the notch must also survive that search.
  EXPECT_EQ(countOpenEdges(mesh.octree), 8);
  EXPECT_EQ(usedPositions(mesh.octree).size(), 7u);
}

// Tiles of a sheet that were moved within its plane, so that they overlap or leave gaps. Some cells
// are only half as large as the weld distance.
TEST(dotWeld, TurnsNoTriangleOver) {
  constexpr int kCells = 12, kTile = 4;
  dotGroupSetWeldParameters(1, -1, kCos15, kCos45);
  for (uint32_t seed = 1; seed <= 30; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Jitter is a fraction of a cell, too small to turn a triangle over before the weld. Slides
    // are absolute: neighbouring tiles differ by at most 0.9 along an axis, less than the weld
    // distance of 1.
    std::uniform_real_distribution<float> jitter(-0.2f, 0.2f), slide(-0.45f, 0.45f);
    const float size = std::array{20.0f, 2.0f, 0.5f}[seed % 3];
    float grid[kCells + 1][kCells + 1][2], slid[kCells][kCells][2];
    for (auto& row : grid) {
      for (auto& p : row) p[0] = jitter(random), p[1] = jitter(random);
    }
    for (int i = 0; i < kCells; i++) {
      for (int j = 0; j < kCells; j++) {
        const bool isFirst = i % kTile == 0 && j % kTile == 0;
        for (int k = 0; k < 2; k++) {
          // The first cell of a tile draws the slide and the others copy it, which works because
          // the loops reach that cell first. Cell (6, 9) copies from (4, 8).
          slid[i][j][k] = isFirst ? slide(random) : slid[i / kTile * kTile][j / kTile * kTile][k];
        }
      }
    }
    TestMesh mesh;
    for (int i = 0; i < kCells; i++) {
      for (int j = 0; j < kCells; j++) {
        const auto vertex = [&](int a, int b) {
          // Cells of a tile take the same jitter and slide at a common corner, so gaps and
          // overlaps arise only between tiles.
          return mesh.plain((a + grid[a][b][0]) * size + slid[i][j][0],
                            (b + grid[a][b][1]) * size + slid[i][j][1], 0);
        };
        dotVertex *a = vertex(i, j), *c = vertex(i + 1, j + 1);
        dotGroupAddTriangle(mesh.octree, mesh.group, a, vertex(i + 1, j), c);
        dotGroupAddTriangle(mesh.octree, mesh.group, a, c, vertex(i, j + 1));
      }
    }
    const std::vector<dmdVector> before = usedPositions(mesh.octree);
    const int open = countOpenEdges(mesh.octree);
    dotGroupWeldTriangles(mesh.octree, 0);
    // No exact number is expected, since the weld leaves a crack open where closing it would turn
    // a triangle over.
    EXPECT_LT(countOpenEdges(mesh.octree), open);
    EXPECT_EQ(countTurned(mesh.octree, up), 0);
    EXPECT_LE(greatestMove(mesh.octree, before), 1);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// A position beside an edge of another sheet is merged with an end of this edge if that is near
// enough, otherwise it is inserted into the edge.
TEST(dotWeld, JoinDistanceDecidesBetweenJoiningAndInserting) {
  for (const float joinDist : {0.05f, 0.2f}) {
    SCOPED_TRACE(joinDist);
    TestMesh mesh;
    addStrip(&mesh, {{0, -1}, {10, -1}}, {{0, 0}, {5, 0}, {10, 0}});
    addStrip(&mesh, {{0, 0.01f}, {5.1f, 0.01f}, {10, 0.01f}}, {{0, 1}, {10, 1}});
    dotGroupSetWeldParameters(0.15f, joinDist, kCos15, kCos45);
    dotGroupWeldTriangles(mesh.octree, 0);
    EXPECT_EQ(countOpenEdges(mesh.octree), 6);
    // The positions at x = 5 and 5.1 are about 0.1005 apart. With 0.2 they merge and the 3 + 3
    // triangles remain; with 0.05 each is inserted into the edge opposite, which splits one more
    // triangle per sheet.
    EXPECT_EQ(mesh.group->triangleCount, joinDist < 0.1f ? 8 : 6);
  }
}

TEST(dotWeld, EachLevelOfDetailIsWeldedByItself) {
  TestMesh mesh;
  dotGroup* groups[] = {mesh.group, mesh.groupAt(10)};
  for (dotGroup* group : groups) {
    // addStrip adds to mesh.group, so this switches the level that gets the next two sheets.
    mesh.group = group;
    addStrip(&mesh, {{0, -1}, {10, -1}}, {{0, 0}, {4, 0}, {10, 0}});
    addStrip(&mesh, {{0, 0.0005f}, {6, 0.0005f}, {10, 0.0005f}}, {{0, 1}, {10, 1}});
  }
  const int open = countOpenEdges(mesh.octree);
  dotGroupSetWeldParameters(0.001f, -1, kCos15, kCos45);
  dotGroupWeldTriangles(mesh.octree, 10);
  // Each level starts with 5 + 5 open edges and keeps an outline of 6, so welding one of them
  // gives 10 + 6. The next call also visits the level that is already closed, which must stay at
  // 6.
  EXPECT_EQ(countOpenEdges(mesh.octree), open / 2 + 6);
  dotGroupWeldTriangles(mesh.octree, kLodEvery);
  EXPECT_EQ(countOpenEdges(mesh.octree), 12);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotNearSearch, FindsWhatASlowSearchFinds) {
  std::mt19937 random(5);
  std::uniform_real_distribution<float> place(-1, 1);
  TestMesh mesh;
  std::vector<dotCoord*> coords;
  for (int i = 0; i < 600; i++) {
    dotVertex* v[3];
    for (dotVertex*& vertex : v) vertex = mesh.plain(place(random), place(random), place(random));
    // Every fourth round leaves its positions without a triangle. The search must pass over them,
    // as the loop below does.
    if (i % 4) dotGroupAddTriangle(mesh.octree, mesh.group, v[0], v[1], v[2]);
    for (dotVertex* vertex : v) coords.push_back(vertex->coord);
  }
  for (int i = 0; i < 300; i++) {
    const dotCoord *a = coords[random() % coords.size()], *b = coords[random() % coords.size()];
    if (a == b) continue;
    const dmdVector start = dotCoordPosition(a), ab = dotCoordPosition(b) - start;
    const double reach = i % 2 ? 0.05 : 1, from = 0.2, to = 0.7;
    const dotCoord* beside = nullptr;
    double gap = reach;
    std::vector<std::pair<double, const dotCoord*>> near;
    for (const dotCoord* coord : coords) {
      if (!coord->corners) continue;
      const dmdVector v = dotCoordPosition(coord) - start;
      if (coord != a && length(v) < reach) near.push_back({length(v), coord});
      const double t = dot(v, ab) / squaredLength(ab);
      // t is the place along a-b, from 0 at a to 1 at b. As `gap` starts at `reach`, only
      // positions strictly nearer than that count.
      if (coord == a || coord == b || t < from || t > to || length(v - t * ab) >= gap) continue;
      gap = length(v - t * ab);
      beside = coord;
    }
    double found = 0;
    EXPECT_EQ(dotOctreeFindNearSegment(mesh.octree, 0, a, b, from, to, reach, &found), beside);
    EXPECT_NEAR(found, beside ? gap : 0, 1e-9);

    std::sort(near.begin(), near.end());
    // Pads the list with null pointers if fewer than two positions are within reach, so the search
    // must return null for those too.
    near.resize(2);
    dotCoord* pair[2];
    double distances[2];
    dotOctreeFindNearestCoords(mesh.octree, 0, a, reach, pair, distances);
    EXPECT_EQ(pair[0], near[0].second);
    EXPECT_EQ(pair[1], near[1].second);
  }
}
