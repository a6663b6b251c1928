/*
 * Decimates small meshes and checks how many lines or triangles are left, whether closed surfaces
 * stay closed and how far a surface moves. The settings belong to the thread and are copied when a
 * run starts, so each test sets them before it decimates. Some tests treat a whole mesh; others
 * try one chosen position with dotCoordDecimateTrianglesOnce(), which shows the decision for this
 * position without the influence of the queue.
 */
#include "mesh/dot/stages/decimate.h"

#include <gtest/gtest.h>

#include "mesh/dot/test_surface.h"
#include "mesh/dot/walk.h"

namespace {

constexpr float kFiveDegrees = 0.9962f;

// Mode 0 means that there is no percentage to reach and no removal beyond the tolerance, which is
// the same on both sides of a triangle.
void setTolerance(float tolerance) {
  dotGroupSetDecimateParameters(0, 0, tolerance, tolerance, kFiveDegrees);
}

// Successive lines share the vertex between them; dotLineVertexTest() would otherwise refuse to
// remove the position.
void addLines(TestMesh* mesh, const std::vector<dotVertex*>& way) {
  for (size_t i = 1; i < way.size(); i++) {
    dotGroupAddLine(mesh->octree, mesh->group, way[i - 1], way[i]);
  }
}

dotCoord* coordAt(const TestMesh& mesh, float x, float y, float z) {
  const float pos[3] = {x, y, z};
  return dotOctreeLeafFindCoord(dotOctreeFindLeaf(mesh.octree->root, pos), pos);
}

}  // namespace

TEST(dotDecimate, LinesKeepJunctionsAndBends) {
  const struct {
    const char* name;
    void (*build)(TestMesh* mesh);
    uint32_t left;
  } cases[] = {
      {"straight",
       [](TestMesh* m) {
         // The nine inner positions lie exactly on the line and cost 0, so 10 lines become 1. The
         // two ends stay because a single line meets there.
         std::vector<dotVertex*> way;
         for (int i = 0; i <= 10; i++) way.push_back(m->plain(i, 0, 0));
         addLines(m, way);
       },
       1},
      {"a bend within the tolerance",
       [](TestMesh* m) {
         // The middle position is 0.4 away from the line between its neighbours, within the
         // tolerance of 0.5 that the loop sets. In the next case it is 0.6 away.
         addLines(m, {m->plain(0, 0, 0), m->plain(5, 0.4f, 0), m->plain(9, 0, 0)});
       },
       1},
      {"a bend beyond it",
       [](TestMesh* m) {
         addLines(m, {m->plain(0, 0, 0), m->plain(5, 0.6f, 0), m->plain(9, 0, 0)});
       },
       2},
      {"three lines at one position",
       [](TestMesh* m) {
         addLines(m, {m->plain(0, 0, 0), m->plain(5, 0, 0), m->plain(9, 0, 0)});
         addLines(m, {m->plain(5, 0, 0), m->plain(5, 5, 0)});
       },
       3},
      {"there and back",
       [](TestMesh* m) {
         // From either position, both lines lead to the same other position, so a removal would
         // leave a line without length.
         addLines(m, {m->plain(0, 0, 0), m->plain(0.1f, 0, 0), m->plain(0, 0, 0)});
       },
       2},
      {"two vertices at the position",
       [](TestMesh* m) {
         addLines(m, {m->plain(0, 0, 0), m->plain(5, 0, 0)});
         addLines(m, {m->normal(5, 0, 0, 1), m->plain(9, 0, 0)});
       },
       2},
      {"two groups",
       [](TestMesh* m) {
         addLines(m, {m->plain(0, 0, 0), m->plain(5, 0, 0)});
         dotGroupAddLine(m->octree, m->groupAt(0, DOT_VERTEX_UV), m->plain(5, 0, 0),
                         m->plain(9, 0, 0));
       },
       2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    c.build(&mesh);
    setTolerance(0.5f);
    dotGroupDecimateLines(mesh.octree, 0);
    EXPECT_EQ(dotOctreeCountLines(mesh.octree, 0), c.left);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotDecimate, PercentageGoesOnBeyondTheCheapOnes) {
  for (const bool percent : {false, true}) {
    SCOPED_TRACE(percent);
    TestMesh mesh;
    std::vector<dotVertex*> way;
    // Each inner position is 2 away from the line between its neighbours. This passes the
    // tolerance of 9, but without a percentage the run ends at the first cost of 1 or more, so 10
    // lines stay. With 50 percent it goes on until (100 - 50) * 10 / 100 = 5 are left.
    for (int i = 0; i <= 10; i++) way.push_back(mesh.plain(i * 10, i % 2 ? 2 : 0, 0));
    addLines(&mesh, way);
    dotGroupSetDecimateParameters(percent * DOT_DECIMATE_PERCENT, 50, 9, 9, kFiveDegrees);
    dotGroupDecimateLines(mesh.octree, 0);
    EXPECT_EQ(dotOctreeCountLines(mesh.octree, 0), percent ? 5u : 10u);
  }
}

// Each case decimates one position of a cube whose sides are grids of 4 x 4 squares.
TEST(dotDecimate, TriangleStepKnowsCornersCreasesAndGroups) {
  // A closed ring of n triangles around a position is refilled with n - 2, for example 6 with 4.
  // This is why a successful removal changes the count by -2 here.
  const struct {
    const char* name;
    bool withNormals;
    float x, y, z;
    int change;  // expected change of the number of triangles
  } cases[] = {
      {"middle of a side", false, 0.5f, 0.5f, 1, -2},
      {"the same with normals", true, 0.5f, 0.5f, 1, -2},
      {"corner", false, 1, 1, 1, 0},
      {"corner with normals", true, 1, 1, 1, 0},
      {"edge that only its normals show to be straight", true, 0.5f, 1, 1, -2},
      {"edge without normals", false, 0.5f, 1, 1, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    addCube(&mesh, 4, c.withNormals);
    setTolerance(0.01f);
    const int before = dotOctreeCountTriangles(mesh.octree, 0);
    const int result = dotCoordDecimateTrianglesOnce(mesh.octree, 0, coordAt(mesh, c.x, c.y, c.z));
    EXPECT_EQ(result, c.change ? 0 : -1);
    EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, 0), before + c.change);
    EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// A flat strip of squares along x; its upper row may belong to another group.
TEST(dotDecimate, TriangleStepAtBoundariesAndGroups) {
  // At (1, 0) three triangles meet, and the open ring is refilled with two, hence -1. At (1, 1)
  // each of the two groups has three triangles and loses one, hence -2.
  const struct {
    const char* name;
    uint8_t upperKind;
    float x, y;
    int change;
  } cases[] = {
      {"straight boundary", DOT_VERTEX_PLAIN, 1, 0, -1},
      {"corner of the boundary", DOT_VERTEX_PLAIN, 0, 0, 0},
      {"line between two groups", DOT_VERTEX_UV, 1, 1, -2},
      {"end of this line", DOT_VERTEX_UV, 0, 1, 0},
      {"beside a coloured group", DOT_VERTEX_COLOUR, 1, 1, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    for (int y = 0; y < 2; y++) {
      dotGroup* group = mesh.groupAt(0, y * c.upperKind);
      for (int x = 0; x < 3; x++) {
        const auto at = [&](int dx, int dy) {
          // Zeros serve as normal, colour and texture coordinates alike, so the two rows differ in
          // their kind but not in their data.
          const float pos[3] = {float(x + dx), float(y + dy), 0}, data[4] = {};
          return dotOctreeAddVertex(mesh.octree, group->kind, pos, data, data, data);
        };
        dotGroupAddTriangle(mesh.octree, group, at(0, 0), at(1, 0), at(1, 1));
        dotGroupAddTriangle(mesh.octree, group, at(0, 0), at(1, 1), at(0, 1));
      }
    }
    setTolerance(0.01f);
    const int before = dotOctreeCountTriangles(mesh.octree, 0);
    dotCoordDecimateTrianglesOnce(mesh.octree, 0, coordAt(mesh, c.x, c.y, 0));
    EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, 0), before + c.change);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// The tolerance must hold everywhere between the old and the new surface, not only at the removed
// position.
TEST(dotDecimate, EachRemovalStaysWithinTheTolerance) {
  const struct {
    const char* name;
    dmdVector (*surface)(double u, double v);
    bool withNormals, isClosed;
    float tolerance;
  } cases[] = {
      {"torus", torus, false, true, 0.05f},
      {"torus with normals", torus, true, true, 0.1f},
      {"saddle", saddle, false, false, 0.01f},
      {"saddle with normals", saddle, true, false, 0.02f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    addSurface(&mesh, c.surface, 24, 16, c.withNormals);
    setTolerance(c.tolerance);
    const dotGroup* group = mesh.groupAt(0, c.withNormals);
    int removed = 0;
    forEachCoord(mesh.octree->root, [&](const dotOctreeNode*, dotCoord* coord) {
      Patch old, made;
      for (const dotTriangle* t : dotTrianglesAt(coord, 0)) old.push_back(cornersOf(t));
      const uint32_t before = group->triangleCount;
      if (dotCoordDecimateTrianglesOnce(mesh.octree, 0, coord) != 0) return;
      removed++;
      const dotTriangle* t = group->triangles;
      // The new triangles are expected at the front of the group's list. With 100 triangles
      // before, 6 of them around the position, and 98 after, i runs from 94 to 97 and visits the 4
      // new ones.
      for (size_t i = before - old.size(); i < group->triangleCount; i++, t = t->next) {
        made.push_back(cornersOf(t));
        for (const dotVertex* corner : t->corners) {
          const float *n = corner->normal, *m = dotTriangleNormal(t);
          const bool faces = n[0] * m[0] + n[1] * m[1] + n[2] * m[2] > 0;
          EXPECT_TRUE(faces || !c.withNormals);
        }
      }
      if (made.empty()) return;  // a corner was cut off
      // Measured in both directions, since one surface can lie close to the other while a part of
      // the other is far from it. The factor leaves room for rounding.
      EXPECT_LE(distance(old, made, 6), c.tolerance * 1.001);
      EXPECT_LE(distance(made, old, 6), c.tolerance * 1.001);
    });
    // Without this check the test would also pass if nothing were removed.
    EXPECT_GT(removed, 70);
    EXPECT_EQ(countOpenEdges(mesh.octree) == 0, c.isClosed);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

// Of a sheet only the outline and the fold remain, whether the fold is marked by groups, by two
// normals or by the shape alone.
TEST(dotDecimate, FoldStaysWhereTwoSidesMeet) {
  constexpr int kCells = 12;
  const struct {
    const char* name;
    float slope;               // of the right side
    uint8_t kind;              // of its group
    bool isShared;             // the fold has the normals of the left side only
    uint32_t most, mostRight;  // greatest number of triangles expected in the two groups
  } cases[] = {
      {"flat", 0, DOT_VERTEX_NORMAL, true, 2, 0},
      {"flat, with another group", 0, DOT_VERTEX_NORMAL | DOT_VERTEX_UV, false, 2, 2},
      {"two normals on the fold", 0.5f, DOT_VERTEX_NORMAL, false, 4, 0},
      // The shading changes only within the cells beside the fold, so these cells stay.
      {"one normal on the fold", 0.5f, DOT_VERTEX_NORMAL, true, 2 * kCells + 2, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    dotGroup* groups[] = {mesh.groupAt(0, DOT_VERTEX_NORMAL), mesh.groupAt(0, c.kind)};
    for (int x = 0; x < kCells; x++) {
      const bool isRight = x >= kCells / 2;
      for (int y = 0; y < kCells; y++) {
        const auto at = [&](int dx, int dy) {
          const int beyond = x + dx - kCells / 2;
          // Positions on the fold are used by the cells of both sides. If the fold is shared, the
          // right cells take the upright normal there too; otherwise these positions get a second,
          // tilted one.
          const bool isTilted = isRight && (beyond > 0 || !c.isShared);
          // The right side rises from the fold at x = 6: with slope 0.5, x = 8 gives z = 1. The
          // normal (-slope, 0, 1) is at right angles to this side.
          const float pos[3] = {float(x + dx), float(y + dy), c.slope * std::max(beyond, 0)};
          const float normal[3] = {isTilted ? -c.slope : 0, 0, 1}, uv[2] = {};
          return dotOctreeAddVertex(mesh.octree, groups[isRight]->kind, pos, normal, nullptr, uv);
        };
        dotGroupAddTriangle(mesh.octree, groups[isRight], at(0, 0), at(1, 0), at(1, 1));
        dotGroupAddTriangle(mesh.octree, groups[isRight], at(0, 0), at(1, 1), at(0, 1));
      }
    }
    setTolerance(0.01f);
    dotGroupDecimateTriangles(mesh.octree, 0);
    EXPECT_LE(groups[0]->triangleCount, c.most);
    if (groups[1] != groups[0]) { EXPECT_LE(groups[1]->triangleCount, c.mostRight); }
    double area = 0;
    forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
      const auto [p, q, r] = cornersOf(t);
      area += length(cross(q - p, r - p)) / 2;
    });
    // Each half covers 12 * 6 = 72, and the slope stretches the right one by sqrt(1 + slope *
    // slope). For slope 0.5 the sum is 72 * 2.118, about 152.5.
    EXPECT_NEAR(area, kCells * kCells / 2 * (1 + std::hypot(1, c.slope)), 1e-4);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotDecimate, SolidKeepsItsShapeAndCreases) {
  TestMesh mesh;
  addCube(&mesh, 12, true);
  setTolerance(0.01f);
  dotGroupDecimateTriangles(mesh.octree, 0);
  // Two triangles for each of the six sides.
  EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, 0), 12u);
  EXPECT_DOUBLE_EQ(volumeOf(mesh.octree), 1);
  EXPECT_EQ(countOpenEdges(mesh.octree), 0);
  EXPECT_EQ(meshFault(mesh.octree), "");
  // The stage must be reset when the run ends.
  EXPECT_EQ(dotOptimiseStage, DOT_STAGE_NONE);
}

// A position isn't removed if two triangles would then lie on top of each other or an edge would
// get a third triangle, however small the solid is.
TEST(dotDecimate, SmallSolidStaysASolid) {
  // Two pyramids on a common base with 3, 4 or 5 sides. The tolerance of 10 exceeds the size of
  // the solid, so the distance alone would not keep any position.
  for (const int sides : {3, 4, 5}) {
    SCOPED_TRACE(sides);
    TestMesh mesh;
    const auto at = [&](int i) {
      const double angle = 2 * std::numbers::pi * i / sides;
      return mesh.plain(float(std::cos(angle)), float(std::sin(angle)), 0);
    };
    for (int i = 0; i < sides; i++) {
      // The index wraps around so that the last side ends exactly at the first position. Computed
      // from the full angle, the sine would be slightly off 0 and leave a gap.
      dotVertex *a = at(i), *b = at((i + 1) % sides);
      dotGroupAddTriangle(mesh.octree, mesh.group, a, b, mesh.plain(0, 0, 1));
      dotGroupAddTriangle(mesh.octree, mesh.group, b, a, mesh.plain(0, 0, -1));
    }
    setTolerance(10);
    dotGroupDecimateTriangles(mesh.octree, 0);
    EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    // Triangles that lie back to back have no open edges either, so the volume has to show that
    // the solid was not flattened.
    EXPECT_GT(volumeOf(mesh.octree), 0.1);
  }
}
