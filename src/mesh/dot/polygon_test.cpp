/*
 * Checks the cutting of polygons on random outlines, on random tangles and on small loops with
 * known results. For an outline, a region of cells is grown and its holes are filled, its border
 * is walked to get the loop, and the loop becomes vertices of a new mesh, which is triangulated.
 * The result is judged without knowing which diagonals were chosen: by edges that stay open, by
 * the number of triangles or by their total area. Each random case has its own generator, seeded
 * with the number in the trace, so a failing case can be repeated alone.
 */
#include "mesh/dot/polygon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <limits>

#include "mesh/dot/test_solid.h"

namespace {

using Point = std::array<double, 2>;
using Cell = std::pair<int, int>;

// A random connected region of unit cells without holes. With `byCorners`, some of its cells, or
// some of the cells outside, are connected only by corners.
std::set<Cell> randomRegion(std::mt19937* random, size_t size, bool byCorners) {
  // The first four steps lead to cells that share an edge, the last four to cells that share only
  // a corner. A limit of 4 or 8 thus selects the kind of neighbour.
  constexpr int kSteps[8][2] = {{1, 0}, {0, 1},  {-1, 0},  {0, -1},
                                {1, 1}, {-1, 1}, {-1, -1}, {1, -1}};
  // `order` lists the same cells as `cells`, because a random element can be picked by index from
  // a vector but not from a set. A cell is appended only if it was new to the set, so none is
  // listed twice.
  std::vector<Cell> order = {{0, 0}};
  std::set<Cell> cells = {{0, 0}};
  while (cells.size() < size) {
    const Cell from = order[(*random)() % order.size()];
    const int* step = kSteps[(*random)() % (byCorners ? 8 : 4)];
    const Cell cell = {from.first + step[0], from.second + step[1]};
    if (cells.insert(cell).second) order.push_back(cell);
  }

  // One range serves both axes and leaves a rim of empty cells around the region: for the cells
  // (0, 0) and (1, 0) it runs from -1 to 2. Without the rim, the region could cut the outside into
  // pieces, and the flood below would take some of them for holes.
  int low = 0, high = 0;
  for (const auto& [x, y] : cells) {
    low = std::min({low, x - 1, y - 1});
    high = std::max({high, x + 1, y + 1});
  }
  std::set<Cell> outside = {{low, low}};
  order = {{low, low}};
  // `order` is now the queue of the flood and grows inside the loop, so it is read by index;
  // iterators would become invalid.
  for (size_t i = 0; i < order.size(); i++) {
    // The outside spreads by the other kind of neighbour than the region. If cells are joined by
    // edges only, the outside may slip through a corner, so a hollow that touches it there stays
    // open. If cells may be joined by corners, such a hollow counts as a hole.
    for (int k = 0; k < (byCorners ? 4 : 8); k++) {
      const Cell cell = {order[i].first + kSteps[k][0], order[i].second + kSteps[k][1]};
      const auto [least, most] = std::minmax(cell.first, cell.second);
      if (least < low || most > high || cells.count(cell)) continue;
      if (outside.insert(cell).second) order.push_back(cell);
    }
  }
  for (int x = low; x <= high; x++) {
    for (int y = low; y <= high; y++) {
      // A cell that the flood didn't reach is either in the region already, and the insertion does
      // nothing, or belongs to a hole, which is filled. This leaves a single closed border.
      if (!outside.count({x, y})) cells.insert({x, y});
    }
  }
  return cells;
}

// The border of a region, counter-clockwise, with one point at each corner of a cell. Where two
// cells touch only at a corner, the border passes to the other cell if `crossesCorners`, otherwise
// it stays at the same cell.
std::vector<Point> borderOf(const std::set<Cell>& cells, bool crossesCorners) {
  // The directions are right, up, left and down, so adding 1 modulo 4 turns left. Cell (x, y) has
  // its lower left corner at the point (x, y); a step up from there has cell (x - 1, y) on its
  // left and cell (x, y) on its right.
  constexpr int kStep[4][2] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
  constexpr int kLeftCell[4][2] = {{0, 0}, {-1, 0}, {-1, -1}, {0, -1}};
  const auto isBorder = [&](Cell at, int side) {
    const int* left = kLeftCell[side];
    const int* right = kLeftCell[(side + 3) % 4];
    return cells.count({at.first + left[0], at.second + left[1]}) &&
           !cells.count({at.first + right[0], at.second + right[1]});
  };
  std::vector<Point> border;
  // The set is sorted by x, then y, so there is no cell below or to the left of the first one. Its
  // lower edge is therefore a border edge that runs to the right, and the walk passes its lower
  // left corner only once, which makes the end condition reliable.
  const Cell start = *cells.begin();
  Cell at = start;
  int side = 0;
  do {
    border.push_back({double(at.first), double(at.second)});
    at = {at.first + kStep[side][0], at.second + kStep[side][1]};
    // Left, straight, right, or the reverse order. At least one of them always continues the
    // border; both left and right do where two cells touch at a corner. With the cells (0, 0) and
    // (1, -1), a walk that reaches (1, 0) from the left goes up along the first cell or down along
    // the second.
    const int turns[2][3] = {{1, 0, 3}, {3, 0, 1}};
    for (int turn : turns[crossesCorners]) {
      if (!isBorder(at, (side + turn) % 4)) continue;
      side = (side + turn) % 4;
      break;
    }
  } while (at != start || side != 0);
  return border;
}

std::vector<dotVertex*> vertices(TestMesh* mesh, const std::vector<Point>& points) {
  std::vector<dotVertex*> vertices;
  for (const Point& p : points) vertices.push_back(mesh->plain(p[0], p[1], 0));
  return vertices;
}

int triangulate(TestMesh* mesh, uint32_t flags, const std::vector<dotVertex*>& vertices,
                dotTriangle** chain = nullptr, dotPolygonMarks* marks = nullptr) {
  const double normal[3] = {0, 0, 1};
  return dotPolygonTriangulate(mesh->octree, flags, mesh->group, vertices.size(), vertices.data(),
                               nullptr, normal, chain, marks);
}

// Checks that the triangles cover the inside of the loop exactly once: all must face up, and their
// open edges must be those of the loop.
std::string coverFault(const dotGroup* group, const std::vector<dotVertex*>& loop) {
  // An edge counts +1 in its own direction and -1 in the opposite one, so two triangles that share
  // an edge cancel out. The keys are positions, not vertices, so different vertices at one
  // position match.
  std::map<std::pair<const dotCoord*, const dotCoord*>, int> open;
  const auto add = [&](const dotVertex* a, const dotVertex* b) {
    open[{a->coord, b->coord}]++;
    open[{b->coord, a->coord}]--;
  };
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    if (dotTriangleNormal(t)[2] <= 0.99f) return "a triangle doesn't face up";
    for (int i = 0; i < 3; i++) add(t->corners[i], t->corners[(i + 1) % 3]);
  }
  // The loop is added backwards to cancel the outer edges of the triangles. In a square cut into
  // 0-1-2 and 0-2-3, the diagonal cancels between the triangles and the four sides cancel here.
  for (size_t i = 0; i < loop.size(); i++) add(loop[(i + 1) % loop.size()], loop[i]);
  for (const auto& [edge, count] : open) {
    if (count) return "an edge is open";
  }
  return "";
}

// Takes a copy, since it sorts. A point that occurs three times counts twice.
size_t countRepeated(std::vector<Point> points) {
  std::sort(points.begin(), points.end());
  return points.end() - std::unique(points.begin(), points.end());
}

}  // namespace

// The outlines have many points on straight lines or are distorted. Some touch themselves from
// inside, where a hole reaches the border, or from outside, where two parts are joined only at a
// corner.
TEST(dotPolygon, CoversRandomOutlinesExactly) {
  for (uint32_t seed = 1; seed <= 600; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const bool byCorners = seed % 3 == 0, isDistorted = seed % 2, isLarge = seed % 20 == 0;
    const size_t size = 2 + random() % (isLarge ? 1000 : 30);
    std::vector<Point> border = borderOf(randomRegion(&random, size, byCorners), byCorners);
    // Lets the loop start at any of its points, not just at the lowest one of the leftmost column.
    std::rotate(border.begin(), border.begin() + random() % border.size(), border.end());
    const size_t repeated = countRepeated(border);

    std::uniform_real_distribution<double> shift(-0.24, 0.24);
    // Maps each original point to its new place, so that a point the border passes twice moves
    // only once and the loop still touches itself there.
    std::map<Point, Point> shifted;
    for (Point& p : border) {
      if (!isDistorted) continue;
      if (!shifted.count(p)) shifted[p] = {p[0] + shift(random), p[1] + shift(random)};
      // Squeezes the outline to a tenth of its area and slants it, which gives thin triangles. The
      // determinant is 0.1, above zero, so the loop stays counter-clockwise.
      p = {0.1 * shifted[p][0] + 0.7 * shifted[p][1], shifted[p][1]};
    }

    TestMesh mesh;
    const std::vector<dotVertex*> loop = vertices(&mesh, border);
    ASSERT_EQ(triangulate(&mesh, DOT_POLYGON_TOLERANT, loop), 0);
    // A loop of n corners gives n - 2 triangles, even where a hollow touches the border. Where
    // parts are joined only at a corner, each joint splits the loop and costs two more: two cells
    // that touch at a corner have 8 border points, one of them repeated, and give 8 - 2 - 2 = 4
    // triangles.
    EXPECT_EQ(mesh.group->triangleCount, loop.size() - 2 - (byCorners ? 2 * repeated : 0));
    ASSERT_EQ(coverFault(mesh.group, loop), "");

    dotGroupEmpty(mesh.group);
    ASSERT_EQ(triangulate(&mesh, 0, loop), repeated ? -1 : 0) << "strict";
    if (!repeated) { ASSERT_EQ(coverFault(mesh.group, loop), ""); }
  }
}

// Turned in space, points on a straight line miss it by the rounding of their positions.
TEST(dotPolygon, CoversOutlinesInAnyPlane) {
  for (uint32_t seed = 1; seed <= 600; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const std::set<Cell> cells = randomRegion(&random, 2 + random() % 30, false);
    const std::vector<Point> border = borderOf(cells, false);
    // Without DOT_POLYGON_TOLERANT, a loop that touches itself is refused, so such outlines are
    // skipped.
    if (countRepeated(border) > 0) continue;
    std::uniform_real_distribution<double> angle(0, 6.28);
    const double turn = angle(random), tilt = angle(random);
    TestMesh mesh;
    std::vector<dotVertex*> loop;
    for (const auto& [x, y] : border) {
      const double ahead = x * std::cos(turn) - y * std::sin(turn);
      const double aside = x * std::sin(turn) + y * std::cos(turn);
      loop.push_back(mesh.plain(ahead, aside * std::cos(tilt), aside * std::sin(tilt)));
    }
    EXPECT_EQ(dotPolygonTriangulate(mesh.octree, 0, mesh.group, loop.size(), loop.data(), nullptr,
                                    nullptr, nullptr),
              0);
    // Turning keeps the area, so the sum must equal the number of unit cells. The areas are added
    // without sign; a triangle that is turned over or overlaps another would make the sum too
    // large.
    double area = 0;
    for (const dotTriangle* t = mesh.group->triangles; t; t = t->next) {
      const auto [a, b, c] = cornersOf(t);
      area += length(cross(b - a, c - a)) / 2;
    }
    EXPECT_NEAR(area, cells.size(), 1e-4);
  }
}

TEST(dotPolygon, FlagsOfASquare) {
  const std::vector<Point> square = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  const std::vector<Point> closed = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  const std::vector<Point> clockwise = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  const std::vector<Point> edge = {{0, 0}, {1, 0}, {0, 0}};
  // With DOT_POLYGON_REVERSE alone, the call fails at the first triangle, which stays in the
  // group; hence one triangle facing down despite the result -1.
  const struct {
    const char* name;
    const std::vector<Point>& loop;
    uint32_t flags;
    int result;
    int up, down;  // numbers of triangles that face up and down
  } cases[] = {
      {"plain", square, 0, 0, 2, 0},
      {"reversed triangles fail the test of the normal", square, DOT_POLYGON_REVERSE, -1, 0, 1},
      {"not when tolerant", square, DOT_POLYGON_REVERSE | DOT_POLYGON_TOLERANT, 0, 0, 2},
      {"unless they are to be dropped", square,
       DOT_POLYGON_REVERSE | DOT_POLYGON_TOLERANT | DOT_POLYGON_WIDE, 0, 0, 0},
      {"first vertex repeated", closed, 0, -1, 0, 0},
      {"first vertex repeated, tolerant", closed, DOT_POLYGON_TOLERANT, 0, 2, 0},
      {"check", square, DOT_POLYGON_CHECK, 0, 0, 0},
      {"check of a loop that runs against the normal", clockwise, DOT_POLYGON_CHECK, -1, 0, 0},
      {"the same, tolerant", clockwise, DOT_POLYGON_CHECK | DOT_POLYGON_TOLERANT, -1, 0, 0},
      {"two positions", edge, DOT_POLYGON_TOLERANT, -1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    dotTriangle* chain = nullptr;
    EXPECT_EQ(triangulate(&mesh, c.flags, vertices(&mesh, c.loop), &chain), c.result);
    int up = 0, down = 0, chained = 0;
    for (const dotTriangle* t = mesh.group->triangles; t; t = t->next)
      ++(dotTriangleNormal(t)[2] > 0 ? up : down);
    for (const dotTriangle* t = chain; t; t = t->stripNext) chained++;
    EXPECT_EQ(up, c.up);
    EXPECT_EQ(down, c.down);
    // The chain must hold every triangle that was created, even when the call failed.
    EXPECT_EQ(chained, c.up + c.down);
  }
}

TEST(dotPolygon, FigureOfEightGivesBothLobes) {
  TestMesh mesh;
  // The right lobe is a counter-clockwise square of area 2, the left one a clockwise triangle of
  // area 2.
  const std::vector<Point> eight = {{0, 0}, {1, -1}, {2, 0}, {1, 1}, {0, 0}, {-2, -1}, {-2, 1}};
  const std::vector<dotVertex*> loop = vertices(&mesh, eight);
  EXPECT_EQ(triangulate(&mesh, 0, loop), -1);
  EXPECT_EQ(mesh.group->triangles, nullptr);
  EXPECT_EQ(triangulate(&mesh, DOT_POLYGON_TOLERANT, loop), 0);
  double area = 0;
  for (const dotTriangle* t = mesh.group->triangles; t; t = t->next) {
    const float *a = t->corners[0]->coord->pos, *b = t->corners[1]->coord->pos,
                *c = t->corners[2]->coord->pos;
    // The absolute value lets both lobes count whichever way their triangles face. The coordinates
    // are small integers, so the sum is exactly 4.
    area += std::fabs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
  }
  EXPECT_EQ(mesh.group->triangleCount, 3u);
  EXPECT_DOUBLE_EQ(area, 4);
}

// Part of a sphere in its parameter plane: one whole side of the rectangle is the position of the
// pole.
TEST(dotPolygon, GivenPointsMayShareAPosition) {
  TestMesh mesh;
  dotVertex* pole = mesh.plain(0, 0, 1);
  dotVertex* const loop[] = {mesh.plain(1, 0, 0),
                             mesh.plain(0, 1, 0),
                             mesh.plain(-1, 0, 0),
                             mesh.normal(0, 0, 1, 1),
                             pole,
                             mesh.normal(0, 0, 1, -1)};
  const double points[][2] = {{0, 0}, {1, 0}, {2, 0}, {2, 1}, {1, 1}, {0, 1}};
  EXPECT_EQ(dotPolygonTriangulate(mesh.octree, DOT_POLYGON_POINTS | DOT_POLYGON_TOLERANT,
                                  mesh.group, 6, loop, points, nullptr, nullptr),
            0);
  // In the plane, six corners give four triangles. The two at the upper side have two corners at
  // the pole and so no area in space, which leaves two.
  EXPECT_EQ(mesh.group->triangleCount, 2u);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotPolygon, MarksCandidatesBesideTheClosingEdge) {
  const struct {
    const char* name;
    uint32_t flags, firstMark, lastMark;
    std::array<uint32_t, 3> marks;
  } cases[] = {
      {"both ends are kept", 0, 1, 1, {2, 7, 7}},
      {"one end is kept", 0, 1, 2, {2, 2, 2}},
      {"wide", DOT_POLYGON_WIDE, 0, 1, {7, 7, 7}},
      {"no end is kept", DOT_POLYGON_WIDE, 0, 2, {2, 2, 2}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    // The line from the last to the first vertex runs from (10, 0) to (0, 0); the corner at x = 12
    // lies beyond its end.
    std::vector<dotVertex*> loop = vertices(&mesh, {{0, 0}, {12, 1}, {5, 1}, {5, 3}, {10, 0}});
    // Now loop[1] is (5, 3), loop[2] is (5, 1) and loop[3] is (12, 1). The expected marks are
    // listed in the opposite order, starting with (12, 1).
    std::reverse(loop.begin() + 1, loop.end() - 1);
    for (dotVertex* vertex : loop) vertex->coord->mark = 2;
    loop.front()->coord->mark = c.firstMark;
    loop.back()->coord->mark = c.lastMark;
    dotPolygonMarks marks = {7, 0};
    // The loop runs clockwise, against the normal, and the result of the call isn't looked at;
    // only the marks and their count matter here.
    triangulate(&mesh, DOT_POLYGON_MARK | DOT_POLYGON_CHECK | c.flags, loop, nullptr, &marks);
    EXPECT_EQ(loop[3]->coord->mark, c.marks[0]);
    EXPECT_EQ(loop[2]->coord->mark, c.marks[1]);
    EXPECT_EQ(loop[1]->coord->mark, c.marks[2]);
    EXPECT_EQ(marks.count, std::count(c.marks.begin(), c.marks.end(), 7u));
  }
}

// With DOT_POLYGON_TOLERANT even a random tangle is triangulated without a crash or an inconsistent
// mesh.
TEST(dotPolygon, SurvivesTangles) {
  for (uint32_t seed = 1; seed <= 200; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Up to 152 points fall on a grid of 2 to 31 positions a side, so repeated points, crossings
    // and overlapping edges are common.
    const uint32_t size = 3 + random() % 150, range = 2 + random() % 30;
    TestMesh mesh;
    std::vector<Point> points;
    for (uint32_t i = 0; i < size; i++) {
      points.push_back({double(random() % range), double(random() % range)});
    }
    const std::vector<dotVertex*> loop = vertices(&mesh, points);
    EXPECT_EQ(triangulate(&mesh, DOT_POLYGON_TOLERANT, loop), 0);
    // Adds to the group that the first call has filled, now with a computed normal, so the mesh is
    // checked with the triangles of both calls.
    dotPolygonTriangulate(mesh.octree, DOT_POLYGON_TOLERANT, mesh.group, loop.size(), loop.data(),
                          nullptr, nullptr, nullptr);  // fails where the area is zero
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotPolygon, LeavesOutWhatIsNotFinite) {
  TestMesh mesh;
  const float nowhere[3] = {0, std::numeric_limits<float>::quiet_NaN(), 0};
  std::vector<dotVertex*> loop = vertices(&mesh, {{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  loop.push_back(dotOctreeAddLooseVertex(mesh.octree, 0, nowhere, nullptr, nullptr, nullptr));
  EXPECT_EQ(triangulate(&mesh, 0, loop), -1);
  EXPECT_EQ(triangulate(&mesh, DOT_POLYGON_TOLERANT, loop), 0);
  // The group isn't emptied between the calls, so the count also shows that the strict call left
  // no triangle behind.
  EXPECT_EQ(mesh.group->triangleCount, 2u);
}

// The parallel segment lies entirely on a-b and still doesn't count as meeting it. Swapping c and
// d changes the result from 3 to 4.
TEST(dotPolygon, HowSegmentsMeet) {
  const double a[2] = {0, 0}, b[2] = {10, 0};
  const struct {
    const char* name;
    double c[2], d[2];
    int result;
  } cases[] = {
      {"apart", {11, -1}, {11, 1}, 0},     {"parallel", {2, 0}, {4, 0}, 0},
      {"stops before", {5, 3}, {5, 1}, 0}, {"at a", {0, -1}, {0, 1}, 1},
      {"at b", {9, -1}, {11, 1}, 2},       {"c lies on it", {5, 0}, {6, 1}, 3},
      {"d lies on it", {6, 1}, {5, 0}, 4}, {"crossing", {9.5, 1}, {9.5, -0.01}, 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(dotSegmentsIntersect2d(a, b, c.c, c.d), c.result);
  }
  // Uses the point (5, 3) of the third case, which lies to the left of a-b and to the right of
  // b-a, so the order of the table matters.
  EXPECT_EQ(dotOrient2d(a, b, cases[2].c), -1);
  EXPECT_EQ(dotOrient2d(b, a, cases[2].c), 1);
}
