// Trim polygons with corners on a coarse grid, over lattices with lines on the same grid: so they
// touch, overlap and run along each other in every way.
#include "geometry/dgl/facets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "geometry/dgl/face.h"
#include "geometry/dgl/test_shapes.h"
#include "geometry/dgl/trim.h"
#include "geometry/dgl/trim_repair.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

constexpr double kQuantum = 1e-9;
// At 1e-9 for a quantum this makes one step of the grid 1.0 in the parameters.
constexpr int64_t kStep = 1000000000;  // quanta from one place of the grid to the next

using Corners = std::vector<std::array<int, 2>>;

// The area that an odd number of polygons surrounds, in strips without crossings.
double oddArea(const std::vector<dglTrimPolygon>& polygons) {
  // A side from left to right. Vertical sides are left out, since they bound no strip, so u1 - u0
  // is never zero.
  struct Segment {
    double u0, v0, u1, v1;
    double at(double u) const { return v0 + (u - u0) / (u1 - u0) * (v1 - v0); }
  };
  std::vector<Segment> segments;
  std::set<double> stops;
  for (const dglTrimPolygon& polygon : polygons) {
    for (size_t i = 0; i < polygon.points.size(); i++) {
      const dglPlace a = polygon.points[i], b = polygon.points[(i + 1) % polygon.points.size()];
      const double s = kQuantum;
      // Corners of vertical sides count too: the set of sides above a strip can change there.
      stops.insert(a[0] * s);
      if (a[0] < b[0]) segments.push_back({a[0] * s, a[1] * s, b[0] * s, b[1] * s});
      if (a[0] > b[0]) segments.push_back({b[0] * s, b[1] * s, a[0] * s, a[1] * s});
    }
  }
  for (const Segment& s : segments) {
    for (const Segment& t : segments) {
      const double from = std::max(s.u0, t.u0), to = std::min(s.u1, t.u1);
      const double before = s.at(from) - t.at(from), after = s.at(to) - t.at(to);
      // Only a real change of sign is a crossing inside the common span; sides that meet at its
      // ends do so at a stop.
      if (from < to && before * after < 0) {
        // With distances 1 before and -3 after, the crossing lies at 1 / (1 + 3), a quarter of the
        // way.
        stops.insert(from + (to - from) * before / (before - after));
      }
    }
  }
  double area = 0;
  // Needs at least one stop, so the caller skips faces without polygons first.
  for (auto stop = stops.begin(), next = std::next(stop); next != stops.end(); stop = next++) {
    // No sides cross within a strip, so the height in the middle times the width is the exact area
    // of each trapezoid.
    const double middle = 0.5 * (*stop + *next);
    std::vector<double> heights;
    for (const Segment& s : segments) {
      if (s.u0 < middle && middle < s.u1) heights.push_back(s.at(middle));
    }
    std::sort(heights.begin(), heights.end());
    // Going up, each side switches between outside and inside. Heights 0, 1, 2 and 3 in a strip of
    // width 1 give 1 + 1 = 2, and the part from 1 to 2 stays out.
    for (size_t i = 0; i + 1 < heights.size(); i += 2) {
      area += (heights[i + 1] - heights[i]) * (*next - *stop);
    }
  }
  return area;
}

std::string text(const std::vector<dglTrimPolygon>& polygons) {
  std::string result;
  for (const dglTrimPolygon& polygon : polygons) {
    for (const dglPlace& p : polygon.points) {
      result +=
          "(" + std::to_string(p[0] * kQuantum) + " " + std::to_string(p[1] * kQuantum) + ") ";
    }
    result += "\n";
  }
  return result;
}

// A face in the plane whose polygons are given.
struct Trimmed {
  KeepLimits limits;
  ExactSurface surface{dglSurfaceCreatePlane(kOrigin, kX, kY, kZ)};
  dotOctree* octree = dotOctreeCreate();
  dotLodSet* set = dotLodSetCreate();
  dglFace* face = dglFaceCreate();
  dglTrimContext context;

  explicit Trimmed(const std::vector<Corners>& polygons) {
    dotOctreeAddLodSet(octree, set);
    context.face = face;
    context.octree = octree;
    context.surface = surface.get();
    context.lod = dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr);
    context.group = dotLodGetGroup(context.lod, nullptr, DOT_VERTEX_NORMAL);
    context.quantum[0] = context.quantum[1] = kQuantum;
    for (const Corners& corners : polygons) {
      // With the environment variable JIT set to n, every coordinate moves by -n to n quanta: for
      // 3, rand() % 7 - 3 gives -3 to 3.
      dglTrimPolygon polygon = {};
      for (const auto& [u, v] : corners)
        polygon.points.push_back(
            {{u * kStep + (getenv("JIT")
                               ? rand() % (2 * atoi(getenv("JIT")) + 1) - atoi(getenv("JIT"))
                               : 0),
              v * kStep + (getenv("JIT")
                               ? rand() % (2 * atoi(getenv("JIT")) + 1) - atoi(getenv("JIT"))
                               : 0)}});
      // Polygons refused here are left out, so a face may end up with none.
      if (!dglTrimRemoveSpikes(&polygon)) continue;
      dglTrimOrientLoop(&polygon);
      context.polygons.push_back(polygon);
    }
  }
  ~Trimmed() {
    dglFaceDelete(face);
    dotOctreeDelete(octree);
  }

  std::vector<const dotTriangle*> triangles() const {
    std::vector<const dotTriangle*> all;
    for (const dotTriangle* t = context.group->triangles; t; t = t->next) all.push_back(t);
    return all;
  }
};

// What is wrong with the triangles; empty when nothing is.
std::string fault(const Trimmed& face, double area) {
  using Edge = std::pair<const dotCoord*, const dotCoord*>;
  // Sides by direction, with the points compared by address: triangles only count as neighbours
  // when they share the same dotCoord.
  std::map<Edge, int> edges;
  double sum = 0;
  for (const dotTriangle* t : face.triangles()) {
    const float *a = t->corners[0]->coord->pos, *b = t->corners[1]->coord->pos,
                *c = t->corners[2]->coord->pos;
    // Widened before subtracting, so that the differences aren't rounded to single precision
    // again.
    const double twice = (double{b[0]} - a[0]) * (double{c[1]} - a[1]) -
                         (double{b[1]} - a[1]) * (double{c[0]} - a[0]);
    if (twice < -1e-5) return "a triangle is turned over";
    sum += twice / 2;
    for (int i = 0; i < 3; i++) edges[{t->corners[i]->coord, t->corners[(i + 1) % 3]->coord}]++;
  }
  if (getenv("DUMP"))
    for (const dotTriangle* t : face.triangles()) {
      for (int i = 0; i < 3; i++)
        printf("(%g %g) ", t->corners[i]->coord->pos[0], t->corners[i]->coord->pos[1]);
      puts("");
    }
  // The slack grows with the area: 0.001 for an area of 9.
  if (std::fabs(sum - area) > 1e-4 * (1 + area)) {
    return "area " + std::to_string(sum) + " for " + std::to_string(area);
  }
  std::set<std::array<float, 4>> outline, expected;
  for (const auto& [edge, count] : edges) {
    if (count > 1) return "an edge is used twice in one direction";
    // Inside the face a neighbour uses the side the other way round. What has no such partner
    // belongs to the outline.
    if (edges.count({edge.second, edge.first})) continue;
    const float *a = edge.first->pos, *b = edge.second->pos;
    // The smaller end goes first, so that a side compares equal whichever way it runs.
    outline.insert(
        std::min(std::array{a[0], a[1], b[0], b[1]}, std::array{b[0], b[1], a[0], a[1]}));
  }
  for (const dglTrimPolygon& polygon : face.context.polygons) {
    for (size_t i = 0; i < polygon.points.size(); i++) {
      const dglPlace p = polygon.points[i], q = polygon.points[(i + 1) % polygon.points.size()];
      // Rounded to float like the positions in the mesh, because the sets are compared exactly.
      const float a[2] = {float(p[0] * kQuantum), float(p[1] * kQuantum)};
      const float b[2] = {float(q[0] * kQuantum), float(q[1] * kQuantum)};
      expected.insert(
          std::min(std::array{a[0], a[1], b[0], b[1]}, std::array{b[0], b[1], a[0], a[1]}));
    }
  }
  // Shifted corners are checked only for turned triangles, area and sides used twice.
  if (getenv("JIT")) return "";
  std::string differences;
  const auto list = [&](const auto& some, const auto& others, const char* what) {
    for (const auto& edge : some) {
      if (others.count(edge)) continue;
      differences += what;
      for (float value : edge) differences += " " + std::to_string(value);
    }
  };
  // Both ways round: the first finds sides of polygons that the triangles miss, the second finds
  // gaps and extra vertices along the outline.
  list(expected, outline, "\nnot in the outline:");
  list(outline, expected, "\nnot in a polygon:");
  return differences;
}

TEST(dglTrimFacets, FillWhatAnOddNumberOfPolygonsSurrounds) {
  int abandoned = 0, resolved = 0;
  // The environment variable SEED starts the run at a given case, to repeat one that failed.
  for (uint32_t seed = getenv("SEED") ? atoi(getenv("SEED")) : 0; seed < 20000; seed++) {
    std::mt19937 random(seed);
    // The shapes come from random and the shifts from rand, so both are seeded to make a case
    // repeatable.
    srand(seed);
    if (getenv("JIT")) fprintf(stderr, "S%u\n", seed);
    // The grid has 3 to 8 steps, with one to three polygons of 3 to 8 corners each. So few places
    // make shared corners and overlapping sides common.
    const int size = 3 + random() % 6;
    std::vector<Corners> polygons(1 + random() % 3);
    for (Corners& corners : polygons) {
      corners.resize(3 + random() % 6);
      for (auto& corner : corners)
        corner = {int(random() % (size + 1)), int(random() % (size + 1))};
    }
    Trimmed face(polygons);
    if (face.context.polygons.empty()) continue;
    const std::string before = text(face.context.polygons);
    // Measured before the polygons are resolved, as the reference for the resolved polygons and
    // for the triangles.
    const double area = oddArea(face.context.polygons);
    SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + before);
    dmdTrimLoopsResolve(&face.context);
    if (area < 1e-6) continue;
    ASSERT_NEAR(oddArea(face.context.polygons), area, 1e-5) << text(face.context.polygons);

    std::vector<double> lines[2];
    for (std::vector<double>& line : lines) {
      // The lattice must reach from 0 to size to cover every corner. Lines at whole numbers can
      // run along polygon sides, while those at a third pass between the grid's places.
      line = {0.0, double(size)};
      for (int i = 1; i < size; i++) {
        if (random() % 3 == 0) line.push_back(i);
        if (random() % 8 == 0) line.push_back(i + 1.0 / 3);
      }
      std::sort(line.begin(), line.end());
    }
    ASSERT_EQ(dglGridCreateLattice(&face.context, lines[0], lines[1]), 0);
    for (dglGridSquare* square = face.context.grid.squares; square; square = square->next) {
      // About one square in four is divided. The place is drawn without regard to the square, so
      // it may lie outside it.
      if (random() % 4) continue;
      const int direction = random() % 2;
      dglGridSquareSubDivide(&face.context, square, direction,
                             int64_t(1 + random() % size) * kStep);
    }
    const int status = dglTrimFacets(&face.context);
    if (status) {
      // Counted rather than asserted, so that one run prints every seed that fails.
      abandoned++;
      std::printf("seed %u failed\n", seed);
      continue;
    }
    resolved++;
    if (getenv("JIT")) {
      EXPECT_EQ(fault(face, area), "");
      continue;
    }
    ASSERT_EQ(fault(face, area), "") << text(face.context.polygons);
  }
  EXPECT_EQ(abandoned, 0);
  // Fewer than 5000 of the 20000 cases may drop out as empty; otherwise the test could pass with
  // little tried.
  EXPECT_GT(resolved, 15000);
}

}  // namespace
