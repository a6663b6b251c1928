// Trim polygons with corners on a coarse grid, over lattices with lines on the same grid: so they
// touch, overlap and run along each other in every way.
#include "geometry/dgl/tessellation/facets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "geometry/dgl/face.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dgl/tessellation/trim_repair.h"
#include "geometry/dgl/test_shapes.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

// One quantum is a billionth of a unit, so kStep quanta make exactly one unit and the places of
// the grid have whole coordinates.
constexpr double kQuantum = 1e-9;
constexpr int64_t kStep = 1000000000;  // quanta from one place of the grid to the next

dmdVector at(const dotTriangle* triangle, int corner) {
  const float* p = triangle->corners[corner]->coord->pos;
  return {p[0], p[1], p[2]};
}

// The area that an odd number of polygons surrounds, in strips without crossings.
double oddArea(const std::vector<dglTrimPolygon>& polygons) {
  // The left end comes first, u0 < u1, so `at` never divides by zero. Edges of constant u are left
  // out when the segments are made; their corners still count as stops.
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
      stops.insert(a[0] * s);
      if (a[0] < b[0]) segments.push_back({a[0] * s, a[1] * s, b[0] * s, b[1] * s});
      if (a[0] > b[0]) segments.push_back({b[0] * s, b[1] * s, a[0] * s, a[1] * s});
    }
  }
  // Two segments cross within their common range when their difference in height changes sign
  // there. With a difference of 1 at u = 0 and -3 at u = 4, the stop is 0 + 4 * 1 / (1 + 3) = 1.
  // Segments that only touch or coincide give a product of 0 and need no stop.
  for (const Segment& s : segments) {
    for (const Segment& t : segments) {
      const double from = std::max(s.u0, t.u0), to = std::min(s.u1, t.u1);
      const double before = s.at(from) - t.at(from), after = s.at(to) - t.at(to);
      if (from < to && before * after < 0) {
        stops.insert(from + (to - from) * before / (before - after));
      }
    }
  }
  double area = 0;
  // Without this return, std::next would step past the end of an empty set.
  if (stops.empty()) return area;
  // No segment ends or crosses another between two neighbouring stops, so heights change linearly
  // and the height in the middle times the width is the exact area, apart from rounding.
  for (auto stop = stops.begin(), next = std::next(stop); next != stops.end(); stop = next++) {
    const double middle = 0.5 * (*stop + *next);
    std::vector<double> heights;
    for (const Segment& s : segments) {
      if (s.u0 < middle && middle < s.u1) heights.push_back(s.at(middle));
    }
    std::sort(heights.begin(), heights.end());
    // Going up, each segment switches between outside and inside. Heights 0, 1, 3, 5 add 1 and 2,
    // and leave out the gap from 1 to 3. Edges that lie on each other give equal heights, which
    // cancel out.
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

// A face in the plane with random polygons and a random lattice.
struct Trimmed {
  static constexpr int kMostPolygons = 3, kMostCorners = 8;

  ExactSurface surface{dglSurfaceCreatePlane(kOrigin, kX, kY, kZ)};
  dotOctree* octree = dotOctreeCreate();
  dglFace* face = dglFaceCreate();
  dglSettings limits;
  dglTrimContext context{limits};
  // Has to be declared before `size`, whose initial value is drawn from it. In the same way
  // `limits` precedes `context`, which is constructed from it.
  std::mt19937 random;
  int size;

  // Corners lie up to `apart` quanta beside places of the grid.
  Trimmed(uint32_t seed, int apart) : random(seed), size(3 + random() % 6) {
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(octree, set);
    context.face = face;
    context.octree = octree;
    context.surface = surface.get();
    context.lod = dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr);
    context.group = dotLodGetGroup(context.lod, nullptr, DOT_VERTEX_NORMAL);
    context.quantum[0] = context.quantum[1] = kQuantum;
    const auto value = [&] {
      // Gives 0 to `size` steps, moved by -apart to +apart quanta. With apart = 5 the remainder is
      // 0 to 10, so the shift is -5 to 5; with apart = 0 it is always 0.
      return int64_t(random() % (size + 1)) * kStep + int64_t(random() % (2 * apart + 1)) - apart;
    };
    for (int count = 1 + random() % kMostPolygons; count > 0; count--) {
      dglTrimPolygon polygon = {};
      polygon.points.resize(3 + random() % (kMostCorners - 2));
      for (dglPlace& point : polygon.points) point = {{value(), value()}};
      // Polygons rejected here are dropped, so a face may end up with none. Its area is then 0 and
      // the tests skip it.
      if (!dglTrimRemoveSpikes(&polygon)) continue;
      dglTrimOrientLoop(&polygon);
      context.polygons.push_back(polygon);
    }
  }
  // The context points to this object's own parts, and the destructor deletes the face and the
  // octree, so a copy would delete them twice.
  Trimmed(const Trimmed&) = delete;
  ~Trimmed() {
    dglFaceDelete(face);
    dotOctreeDelete(octree);
  }

  // Returns void because ASSERT_EQ needs that. A failure leaves only this function, and the
  // calling test goes on.
  void createLattice() {
    std::vector<double> lines[2];
    for (std::vector<double>& line : lines) {
      line = {0.0, double(size)};
      for (int i = 1; i < size; i++) {
        if (random() % 3 == 0) line.push_back(i);
        // Lines at a whole i can run through corners and along edges, those at i + 1/3 pass
        // between the places of the grid. The last possible one is size - 1 + 1/3, so the borders
        // are never repeated.
        if (random() % 8 == 0) line.push_back(i + 1.0 / 3);
      }
      std::sort(line.begin(), line.end());
    }
    ASSERT_EQ(dglGridCreateLattice(&context, lines[0], lines[1]), 0);
    for (dglGridSquare* square = context.grid.squares; square; square = square->next) {
      if (random() % 4) continue;
      // The cut is drawn from the range of the whole face, 1 to `size` steps, not from that of the
      // square, so it may lie beside the square or on its border.
      dglGridSquareSubDivide(&context, square, random() % 2, int64_t(1 + random() % size) * kStep);
    }
  }
};

using Edge = std::array<float, 4>;  // in either direction

Edge makeEdge(const std::array<float, 2>& a, const std::array<float, 2>& b) {
  // The lexicographically smaller order is kept: (1, 0) to (0, 2) and its reverse both become {0,
  // 2, 1, 0}.
  return std::min(Edge{a[0], a[1], b[0], b[1]}, Edge{b[0], b[1], a[0], a[1]});
}

std::set<Edge> edgesOf(const std::vector<dglTrimPolygon>& polygons) {
  const auto position = [](const dglPlace& place) {
    // Rounded to float like the positions in the mesh, since the outlines are compared for exact
    // equality.
    return std::array{float(place[0] * kQuantum), float(place[1] * kQuantum)};
  };
  std::set<Edge> edges;
  for (const dglTrimPolygon& polygon : polygons) {
    for (size_t i = 0; i < polygon.points.size(); i++) {
      const dglPlace& next = polygon.points[(i + 1) % polygon.points.size()];
      edges.insert(makeEdge(position(polygon.points[i]), position(next)));
    }
  }
  return edges;
}

struct Measures {
  double area = 0;
  bool isUpright = true;   // no triangle is turned over
  bool isManifold = true;  // no edge runs twice in one direction
  std::set<Edge> outline;  // edges with a triangle on one side only
};

Measures measure(const dotGroup* group) {
  Measures result;
  // Counts directed sides by the address of their coordinates, so vertices that share one count as
  // the same place. A side between two triangles that face the same way appears once in each
  // direction.
  std::map<std::pair<const dotCoord*, const dotCoord*>, int> edges;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    const dmdVector p[3] = {at(t, 0), at(t, 1), at(t, 2)};
    const double area = 0.5 * cross(p[1] - p[0], p[2] - p[0]).z;
    result.area += area;
    // The tolerance lets through thin triangles that rounding to float has turned over slightly.
    if (area < -1e-5) result.isUpright = false;
    for (int i = 0; i < 3; i++) edges[{t->corners[i]->coord, t->corners[(i + 1) % 3]->coord}]++;
  }
  for (const auto& [edge, count] : edges) {
    if (count > 1) result.isManifold = false;
    if (edges.count({edge.second, edge.first})) continue;
    const float *a = edge.first->pos, *b = edge.second->pos;
    result.outline.insert(makeEdge({a[0], a[1]}, {b[0], b[1]}));
  }
  return result;
}

TEST(dglTrimFacets, FillWhatAnOddNumberOfPolygonsSurrounds) {
  for (uint32_t seed = 0; seed < 3000; seed++) {
    Trimmed face(seed, 0);
    // Taken before the polygons are resolved, which may change their corners but must preserve
    // this area. The trace also shows the polygons as they were drawn.
    const double area = oddArea(face.context.polygons);
    SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text(face.context.polygons));
    if (area == 0) continue;
    ASSERT_EQ(dmdTrimLoopsResolve(&face.context), 0);
    ASSERT_NEAR(oddArea(face.context.polygons), area, 1e-5);
    face.createLattice();
    ASSERT_EQ(dglTrimFacets(&face.context), 0);

    const Measures found = measure(face.context.group);
    ASSERT_NEAR(found.area, area, 1e-5 * (1 + area));
    ASSERT_TRUE(found.isUpright && found.isManifold);
    // Each polygon side must be exactly one triangle side, so no vertex may remain where the
    // lattice crosses it. This holds only while dgl_RMV_BOGUSVERT is unset or 0.
    ASSERT_EQ(found.outline, edgesOf(face.context.polygons));
  }
}

// Corners next to each other, to edges and to lines of the lattice, and edges that almost run along
// one another.
TEST(dglTrimFacets, FillFacesWithAlmostContacts) {
  for (uint32_t seed = 0; seed < 3000; seed++) {
    // Seeds 0, 1, 2, 3 give 1, 5, 300, 1 quanta and so on.
    Trimmed face(seed, std::array{1, 5, 300}[seed % 3]);
    const double area = oddArea(face.context.polygons);
    SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text(face.context.polygons));
    if (area < 1e-3) continue;
    ASSERT_EQ(dmdTrimLoopsResolve(&face.context), 0);
    face.createLattice();
    ASSERT_EQ(dglTrimFacets(&face.context), 0);
    const Measures found = measure(face.context.group);
    ASSERT_NEAR(found.area, area, 1e-5 * (1 + area));
    // Outlines aren't compared here: between 2 and 4, floats are about 240 quanta apart, so
    // corners that differ by a few quanta can get the same position.
    ASSERT_TRUE(found.isUpright);
  }
}

}  // namespace
