/*
 * Inserts, joins and moves positions in small meshes, then compares counts, areas and corner data
 * with values that can be worked out by hand. Flat sheets in the plane z = 0 have texture
 * coordinates equal to x and y, so measureFlat() can tell from the finished mesh alone whether it
 * was folded, torn or given a wrong texture. Grid supplies such a sheet for random insertions. The
 * joining tests look at single corners, lines and points instead.
 */
#include "mesh/dot/stages/coord_edit.h"

#include <gtest/gtest.h>

#include "mesh/dot/stages/stage.h"
#include "mesh/dot/test_mesh.h"
#include "mesh/dot/walk.h"

namespace {

constexpr uint8_t kFormat = DOT_VERTEX_NORMAL | DOT_VERTEX_UV;

// A vertex in the plane z = 0 whose texture coordinates equal x and y.
dotVertex* flat(TestMesh* mesh, float x, float y) {
  const float pos[3] = {x, y, 0}, normal[3] = {0, 0, 1};
  return dotOctreeAddVertex(mesh->octree, kFormat, pos, normal, nullptr, pos);
}

struct Measure {
  double area = 0;
  int boundary = 0;  // edges with one triangle
  int turned = 0;    // triangles that face down
  double uvError = 0;
};

Measure measureFlat(const dotOctree* octree) {
  Measure m;
  for (const dotTriangle* t = dotOctreeGetFirstTriangle(octree, kLodEvery); t;
       t = dotOctreeGetNextTriangle(kLodEvery, t)) {
    const float *a = t->corners[0]->coord->pos, *b = t->corners[1]->coord->pos,
                *c = t->corners[2]->coord->pos;
    // Signed area, half the cross product of two sides, so a triangle that faces down is
    // subtracted. For (0, 0), (2, 0), (1, 1) it is (2 * 1 - 0 * 1) / 2 = 1.
    m.area += ((double{b[0]} - a[0]) * (double{c[1]} - a[1]) -
               (double{b[1]} - a[1]) * (double{c[0]} - a[0])) /
              2;
    m.turned += dotTriangleNormal(t)[2] < 0;
    for (int e = 0; e < 3; e++) {
      // An edge inside the sheet has a neighbour on both sides and adds nothing; an edge of the
      // outline adds 1.
      m.boundary += !dotTriangleGetNeighbour(t, e);
      const dotVertex* v = t->corners[e];
      for (int i = 0; i < 2; i++) {
        m.uvError = std::max(m.uvError, std::fabs(double{v->uv[i]} - v->coord->pos[i]));
      }
    }
  }
  return m;
}

struct Grid : TestMesh {
  static constexpr int kSize = 9;
  std::vector<dotCoord*> coords;

  explicit Grid(std::mt19937* random) {
    // With shifts below 1/4 no triangle can turn over. In the worst case one side is (1 - 2s, 2s)
    // and the diagonal is (1, 1); their cross product 1 - 4s is still 0.04 for s = 0.24.
    std::uniform_real_distribution<float> shift(-0.24f, 0.24f);
    dotVertex* v[kSize][kSize];
    for (int i = 0; i < kSize; i++) {
      for (int j = 0; j < kSize; j++) {
        // False on the outline, where i or j is 0 or 8. Those positions stay exact, so the area is
        // 8 * 8 = 64 and the boundary has 4 * 8 = 32 edges.
        const bool inner = i % (kSize - 1) && j % (kSize - 1);
        v[i][j] = flat(this, i + (inner ? shift(*random) : 0), j + (inner ? shift(*random) : 0));
        coords.push_back(v[i][j]->coord);
      }
    }
    for (int i = 1; i < kSize; i++) {
      for (int j = 1; j < kSize; j++) {
        dotGroupAddTriangle(octree, group, v[i - 1][j - 1], v[i][j - 1], v[i][j]);
        dotGroupAddTriangle(octree, group, v[i - 1][j - 1], v[i][j], v[i - 1][j]);
      }
    }
  }
};

}  // namespace

TEST(dotCoordInsert, SplitsBothTrianglesOfAnEdge) {
  TestMesh mesh;
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(2, 0, 0), *c = mesh.plain(1, 1, 0),
            *d = mesh.plain(1, -1, 0);
  dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
  // Runs from b to a, against the direction of the first triangle, so that both face up. Each has
  // the area 2 * 1 / 2 = 1.
  dotGroupAddTriangle(mesh.octree, mesh.group, b, a, d);
  dotCoordInsert(mesh.octree, 0, a->coord, b->coord, mesh.plain(1, 0, 0)->coord, nullptr);
  EXPECT_EQ(mesh.group->triangleCount, 4);
  EXPECT_EQ(measureFlat(mesh.octree).turned, 0);
  EXPECT_DOUBLE_EQ(measureFlat(mesh.octree).area, 2);
  EXPECT_EQ(mesh.group->singleTriangles, nullptr) << "the records are out of date";
  EXPECT_EQ(meshFault(mesh.octree), "");
}

// The inserted position is the third corner, so both halves of the split would have two equal
// corners and nothing may remain. The cursor pointed to the deleted triangle and must become null,
// as no other is left.
TEST(dotCoordInsert, CornerOfTheTriangleRemovesIt) {
  TestMesh mesh;
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(2, 0, 0), *c = mesh.plain(1, 0.1f, 0);
  dotTriangle* cursor = dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
  dotCoordInsert(mesh.octree, 0, a->coord, b->coord, c->coord, &cursor);
  EXPECT_EQ(mesh.group->triangleCount, 0);
  EXPECT_EQ(cursor, nullptr);
}

// Inserting positions that lie far beside an edge also changes neighbouring edges. Area, boundary,
// orientation and texture must not change.
TEST(dotCoordInsert, KeepsAClosedSheetClosedAndUnfolded) {
  std::mt19937 random(3);
  for (int round = 0; round < 300; round++) {
    SCOPED_TRACE(round);
    Grid mesh(&random);
    std::uniform_real_distribution<float> inside(1, Grid::kSize - 2);
    for (int i = 0; i < 4; i++) {
      dotCoord* p = mesh.coords[random() % mesh.coords.size()];
      std::vector<dotCoord*> neighbours;
      dotCoordGetNeighbours(0, p, &neighbours);
      if (neighbours.empty()) continue;  // merged into another one before
      dotCoord* q = neighbours[random() % neighbours.size()];
      // Bending an edge of the outline towards a position beside it would change the area, so such
      // edges are left out.
      if (dotCoordCountEdgeTriangles(0, p, q, nullptr) < 2) continue;
      const float t = (random() % 100) / 100.0f, reach = i % 2 ? 0.3f : 1.5f;
      // The offset from the edge depends on t. With reach 1.5, t = 0 shifts the position by
      // (-0.75, 1.05) and t = 0.5 by (0, 0.3).
      const float pos[3] = {p->pos[0] + t * (q->pos[0] - p->pos[0]) + reach * (t - 0.5f),
                            p->pos[1] + t * (q->pos[1] - p->pos[1]) + reach * (0.7f - t), 0};
      if (pos[0] < 0 || pos[1] < 0 || pos[0] > Grid::kSize - 1 || pos[1] > Grid::kSize - 1)
        continue;
      dotCoordInsert(mesh.octree, 0, p, q, dotOctreeAddCoord(mesh.octree, pos), nullptr);
    }
    const Measure m = measureFlat(mesh.octree);
    EXPECT_NEAR(m.area, 64, 1e-4);
    EXPECT_EQ(m.boundary, 32);
    EXPECT_EQ(m.turned, 0);
    EXPECT_LT(m.uvError, 1e-3);
    ASSERT_EQ(meshFault(mesh.octree), "");
  }
}

// The corner moves from (4, 0) to (5, 1). Without interpolation it keeps its texture coordinates
// (4, 0); with it, they follow the plane of the triangle, where they equal x and y.
TEST(dotCoordJoin, CarriesCornerDataOrTakesThemFromThePlane) {
  for (const bool interpolate : {false, true}) {
    SCOPED_TRACE(interpolate);
    TestMesh mesh;
    dotVertex *a = flat(&mesh, 0, 0), *b = flat(&mesh, 4, 0), *c = flat(&mesh, 0, 4);
    dotTriangle* triangle = dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
    const float pos[3] = {5, 1, 0};
    dotCoord* moved = dotCoordMove(mesh.octree, 0, b->coord, pos, interpolate, nullptr);
    EXPECT_EQ(triangle->corners[1]->coord, moved);
    EXPECT_FLOAT_EQ(triangle->corners[1]->uv[0], interpolate ? 5 : 4);
    EXPECT_FLOAT_EQ(triangle->corners[1]->uv[1], interpolate ? 1 : 0);
    EXPECT_EQ(dotCoordMove(mesh.octree, 0, moved, pos, interpolate, nullptr), moved);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// On a curved face, the plane of a triangle doesn't lead to the texture coordinates that the face
// has elsewhere.
TEST(dotCoordJoin, MovesAPictureAlongTheEdge) {
  TestMesh mesh;
  const auto add = [&](float x, float z, float u, float y) {
    const float pos[3] = {x, y, z}, normal[3] = {0, 0, 1}, uv[2] = {u, y};
    return dotOctreeAddVertex(mesh.octree, kFormat, pos, normal, nullptr, uv);
  };
  // In the plane of a, b and c, u equals x, which would give u = 2 at d. But d has 2.4, because u
  // grows with the length of the edge from b to d, about 1.41. The corner must therefore take over
  // the vertex d itself.
  dotVertex *a = add(0, 0, 0, 0), *b = add(1, 0, 1, 0), *c = add(1, 0, 1, 1),
            *d = add(2, -1, 2.4f, 0);
  dotTriangle* triangle = dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
  dotGroupAddTriangle(mesh.octree, mesh.group, b, d, c);
  dotCoordJoin(mesh.octree, 0, d->coord, b->coord, true, nullptr);
  EXPECT_EQ(triangle->corners[1], d);
  EXPECT_EQ(mesh.group->triangleCount, 1);
}

// Corners on a line span no plane from which data could be computed. The moved corner must then
// keep its own normal and texture coordinates, although interpolation is asked for.
TEST(dotCoordJoin, CornersOnALineKeepTheirOwnData) {
  TestMesh mesh;
  dotVertex *a = flat(&mesh, 0, 0), *b = flat(&mesh, 1, 0), *c = flat(&mesh, 2, 0);
  float normal[3], colour[4], uv[2] = {7, 7};
  EXPECT_EQ(dotVertexInterpolate(a, b, c, a->coord->pos, normal, colour, uv), 0);
  EXPECT_EQ(uv[0], 0);

  dotTriangle* triangle = dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
  dotCoordJoin(mesh.octree, 0, mesh.plain(1, 1, 0)->coord, b->coord, true, nullptr);
  EXPECT_EQ(triangle->corners[1]->uv[0], 1);
  EXPECT_EQ(triangle->corners[1]->normal[2], 1);
}

TEST(dotCoordJoin, LeavesWhatItMustNotMove) {
  TestMesh mesh;
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(1, 0, 0), *c = mesh.plain(0, 1, 0);
  dotVertex *shaded = mesh.normal(0, 0, 0, 1), *target = mesh.plain(-1, 0, 0);
  dotTriangle* near = dotGroupAddTriangle(mesh.octree, mesh.group, a, b, c);
  dotTriangle* far = dotGroupAddTriangle(mesh.octree, mesh.groupAt(9), a, b, c);
  dotLine* plainLine = dotGroupAddLine(mesh.octree, mesh.group, a, b);
  dotLine* shadedLine = dotGroupAddLine(mesh.octree, mesh.group, shaded, b);
  dotLine* collapsing = dotGroupAddLine(mesh.octree, mesh.group, a, target);
  // If this line had not been added, the count of 2 at the end would not prove that joining
  // removes a line whose ends meet.
  ASSERT_NE(collapsing, nullptr);
  dotPoint* point = dotGroupAddPoint(mesh.octree, mesh.group, a);

  dotCoordJoin(mesh.octree, 0, target->coord, a->coord, false, nullptr);
  EXPECT_EQ(near->corners[0]->coord, target->coord);
  EXPECT_EQ(far->corners[0], a) << "another level of detail";
  EXPECT_EQ(plainLine->ends[0], target);
  EXPECT_EQ(point->vertex, target);
  EXPECT_EQ(shadedLine->ends[0], shaded) << "its vertex has data";
  EXPECT_EQ(dotGroupCountLines(mesh.group), 2);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
