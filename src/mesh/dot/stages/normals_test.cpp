/*
 * Checks that generated normals match the exact ones of simple solids, that creases split a
 * position into the expected number of fans, and that other users of a vertex aren't affected. The
 * helpers build closed meshes from plain vertices with all faces wound outwards, because the
 * triangle normals, and so the results, depend on the winding. Expected vertex counts follow from
 * the crease angle of 70 degrees.
 */
#include "mesh/dot/stages/normals.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "mesh/dot/test_mesh.h"

namespace {

using Point = std::array<float, 3>;

// Splits the quad along the diagonal a-c. The corners must go counterclockwise as seen from the
// front.
void addQuad(TestMesh* mesh, Point a, Point b, Point c, Point d) {
  dotVertex* v[4];
  const Point* points[] = {&a, &b, &c, &d};
  for (int i = 0; i < 4; i++) v[i] = mesh->plain((*points[i])[0], (*points[i])[1], (*points[i])[2]);
  dotGroupAddTriangle(mesh->octree, mesh->group, v[0], v[1], v[2]);
  dotGroupAddTriangle(mesh->octree, mesh->group, v[0], v[2], v[3]);
}

// Builds the unit cube from 0 to 1. The faces at height 0 list their corners in the opposite order
// to those at height 1, so that both face outwards.
void addCube(TestMesh* mesh) {
  for (int axis = 0; axis < 3; axis++) {
    // The axes are rotated cyclically, which keeps the system right-handed: u, v and the height
    // axis have the same orientation for all three axes.
    const auto at = [axis](float height, float u, float v) {
      Point p;
      p[axis] = height;
      p[(axis + 1) % 3] = u;
      p[(axis + 2) % 3] = v;
      return p;
    };
    addQuad(mesh, at(1, 0, 0), at(1, 1, 0), at(1, 1, 1), at(1, 0, 1));
    addQuad(mesh, at(0, 0, 0), at(0, 0, 1), at(0, 1, 1), at(0, 1, 0));
  }
}

// Adds a closed tube around the z axis with this number of sides, and its two ends.
void addCylinder(TestMesh* mesh, int sides) {
  const auto at = [=](int i, float z) {
    // The modulo makes the last side end at exactly the coordinates where the first one starts; an
    // angle of 2 pi could differ by rounding and leave the tube open.
    const double angle = 2 * M_PI * (i % sides) / sides;
    return Point{float(std::cos(angle)), float(std::sin(angle)), z};
  };
  for (int i = 0; i < sides; i++) {
    for (int z = 0; z < 3; z++)
      addQuad(mesh, at(i, z), at(i + 1, z), at(i + 1, z + 1), at(i, z + 1));
    for (const float z : {0, 3}) {
      dotVertex* v[3] = {mesh->plain(0, 0, z), mesh->plain(at(i, z)[0], at(i, z)[1], z),
                         mesh->plain(at(i + 1, z)[0], at(i + 1, z)[1], z)};
      // Centre, i, i + 1 is counterclockwise from above, which suits the upper end. The lower end
      // must face down.
      if (z == 0) std::swap(v[1], v[2]);
      dotGroupAddTriangle(mesh->octree, mesh->group, v[0], v[1], v[2]);
    }
  }
}

// The 12 corners are those of three rectangles at right angles to each other, with sides of 2 and
// 2 * golden. Faces are found by search: any three corners at the edge length from each other form
// one.
void addIcosahedron(TestMesh* mesh) {
  const double golden = (1 + std::sqrt(5.0)) / 2;
  std::vector<dotVertex*> v;
  for (int axis = 0; axis < 3; axis++) {
    for (int i = 0; i < 4; i++) {
      Point p = {};
      p[axis] = i & 1 ? 1 : -1;
      p[(axis + 1) % 3] = static_cast<float>(i & 2 ? golden : -golden);
      v.push_back(mesh->plain(p[0], p[1], p[2]));
    }
  }
  const auto distance = [](const dotVertex* a, const dotVertex* b) {
    const float *p = a->coord->pos, *q = b->coord->pos;
    return std::hypot(p[0] - q[0], p[1] - q[1], p[2] - q[2]);
  };
  for (dotVertex* a : v) {
    for (dotVertex* b : v) {
      for (dotVertex* c : v) {
        // Takes each set of three corners once, instead of in all six orders.
        if (!(a < b && b < c)) continue;
        // Edges are 2 long and the next greater distance is about 3.24, so 2.1 separates them with
        // room for rounding.
        if (distance(a, b) > 2.1 || distance(b, c) > 2.1 || distance(c, a) > 2.1) continue;
        float normal[3];
        dotCalcNormal(normal, a->coord->pos, b->coord->pos, c->coord->pos);
        const float* p = a->coord->pos;
        // The order of the addresses says nothing about the winding. The solid is centred on the
        // origin, so a normal points outwards if it has a positive product with a corner's
        // position.
        const bool outward = normal[0] * p[0] + normal[1] * p[1] + normal[2] * p[2] > 0;
        dotGroupAddTriangle(mesh->octree, mesh->group, a, outward ? b : c, outward ? c : b);
      }
    }
  }
}

// Counts vertices by the triangle corners that refer to them, so unused ones left at a position
// don't matter.
std::set<const dotVertex*> usedVertices(const dotGroup* group) {
  std::set<const dotVertex*> used;
  for (const dotTriangle* t = group->triangles; t; t = t->next)
    used.insert(t->corners, t->corners + 3);
  return used;
}

}  // namespace

TEST(dotNormals, AreThoseOfTheSurface) {
  // Returns the exact normal at a corner of a triangle whose own normal is `face`.
  using Exact = Point (*)(const float pos[3], const float face[3]);
  const Exact ofFace = [](const float*, const float* face) {
    return Point{face[0], face[1], face[2]};
  };
  const Exact ofSphere = [](const float* p, const float*) {
    const float r = std::hypot(p[0], p[1], p[2]);
    return Point{p[0] / r, p[1] / r, p[2] / r};
  };
  // Faces that point along z are the flat ends. On the sides the radius is 1, so x and y already
  // form a unit normal.
  const Exact ofCylinder = [](const float* p, const float* face) {
    return std::fabs(face[2]) > 0.5f ? Point{0, 0, face[2]} : Point{p[0], p[1], 0};
  };
  // A cube corner has three faces and so three normals: 8 * 3 = 24. With 20 sides, neighbours meet
  // at 18 degrees and are smoothed: 4 rings of 20 vertices, 2 more rings for the ends, and 2
  // centres. With 5 sides they meet at 72 degrees, just above the limit, so each side has 4 * 2
  // vertices of its own, plus 2 at the ends.
  const struct {
    const char* name;
    void (*fill)(TestMesh*);
    Exact exact;
    size_t vertices;
  } cases[] = {
      {"cube", addCube, ofFace, 24},
      {"sphere", addIcosahedron, ofSphere, 12},
      {"cylinder", [](TestMesh* mesh) { addCylinder(mesh, 20); }, ofCylinder, 20 * 6 + 2},
      {"cylinder of five sides", [](TestMesh* mesh) { addCylinder(mesh, 5); }, ofFace, 5 * 10 + 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    c.fill(&mesh);
    // The second pass strips the normals and adds them again, which must give the same result.
    for (const bool again : {false, true}) {
      SCOPED_TRACE(again);
      if (again) doGroupRemoveTriangleNormals(mesh.octree, kLodEvery);
      dotGroupNormalise(mesh.octree, kLodEvery);
      // Fetched anew in each pass, because the removal moves the triangles to another group and
      // deletes the old one.
      const dotGroup* group = mesh.set->lods->groups;
      EXPECT_EQ(group->kind, DOT_VERTEX_NORMAL);
      EXPECT_EQ(group->next, nullptr);
      EXPECT_EQ(usedVertices(group).size(), c.vertices);
      for (const dotTriangle* t = group->triangles; t; t = t->next) {
        for (const dotVertex* corner : t->corners) {
          const Point exact = c.exact(corner->coord->pos, dotTriangleNormal(t));
          for (int i = 0; i < 3; i++) ASSERT_NEAR(corner->normal[i], exact[i], 2e-6);
        }
      }
      EXPECT_EQ(meshFault(mesh.octree), "");
    }
  }
}

TEST(dotNormals, CornersOfACubeBreakInThree) {
  TestMesh mesh;
  addCube(&mesh);
  // dotCoordNormalise doesn't discard records itself, unlike dotGroupNormalise, so this must come
  // first.
  dotGroupClearRecords(mesh.group, DOT_RECORDS_TRIANGLES);
  // Faces of a cube have a product of 0, which is above -0.1, so all triangles at the corner form
  // one fan and nothing breaks away. With 0.34202 they split into three fans, which counts as 2.
  dotGroupSetNormaliseAngle(-0.1f);
  EXPECT_EQ(dotCoordNormalise(mesh.octree, 0, mesh.plain(0, 0, 0)->coord), 0) << "all is smooth";
  dotGroupSetNormaliseAngle(0.34202f);
  EXPECT_EQ(dotCoordNormalise(mesh.octree, 0, mesh.plain(1, 1, 1)->coord), 2);
  // No triangle corner at this position lacks a normal any more, so no fan is started.
  EXPECT_EQ(dotCoordNormalise(mesh.octree, 0, mesh.plain(1, 1, 1)->coord), 0) << "it has normals";
}

// Vertex `a` is used by the quad, by a line and by a triangle of another LOD. The quad must
// therefore get new vertices with normals, while `a` stays plain for the others.
TEST(dotNormals, SparesOthersThatUseTheVertices) {
  TestMesh mesh;
  addQuad(&mesh, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0});
  dotVertex *a = mesh.plain(0, 0, 0), *b = mesh.plain(1, 0, 0), *c = mesh.plain(1, 1, 0);
  const dotLine* line = dotGroupAddLine(mesh.octree, mesh.group, a, b);
  const dotTriangle* coarse = dotGroupAddTriangle(mesh.octree, mesh.groupAt(9), a, b, c);

  // Colour and normal exclude each other, so a triangle with colours must come through unchanged.
  const float red[4] = {1, 0, 0, 1};
  dotVertex* coloured[3];
  for (int i = 0; i < 3; i++) {
    const float pos[3] = {float(i == 1), float(i == 2), 5};
    coloured[i] = dotOctreeAddVertex(mesh.octree, DOT_VERTEX_COLOUR, pos, nullptr, red, nullptr);
  }
  dotGroup* colours = mesh.groupAt(0, DOT_VERTEX_COLOUR);
  dotGroupAddTriangle(mesh.octree, colours, coloured[0], coloured[1], coloured[2]);

  dotGroupNormalise(mesh.octree, 0);
  EXPECT_EQ(mesh.group->kind, DOT_VERTEX_NORMAL);
  EXPECT_EQ(line->ends[0], a);
  EXPECT_EQ(coarse->corners[0], a);
  EXPECT_EQ(a->format, DOT_VERTEX_PLAIN);
  EXPECT_EQ(coarse->group->kind, DOT_VERTEX_PLAIN);
  EXPECT_EQ(colours->kind, DOT_VERTEX_COLOUR);
  EXPECT_EQ(coloured[0]->format, DOT_VERTEX_COLOUR);
  EXPECT_EQ(coloured[0]->colour[0], 1);
  EXPECT_EQ(meshFault(mesh.octree), "");
}

TEST(dotNormals, RemovalKeepsEverythingElse) {
  TestMesh mesh;
  dotGroup* group = mesh.groupAt(0, DOT_VERTEX_NORMAL | DOT_VERTEX_UV);
  dotVertex* v[3];
  for (int i = 0; i < 3; i++) {
    const float pos[3] = {float(i == 1), float(i == 2), 0}, normal[3] = {0, 0, 1};
    // The position also serves as texture coordinates, so v[1] has u = 1, which is checked below.
    v[i] = dotOctreeAddVertex(mesh.octree, group->kind, pos, normal, nullptr, pos);
  }
  const float stress = 7;
  dotVertexSetAttribute(v[1], "stress", 1, 1, 0, &stress);
  dotGroupAddTriangle(mesh.octree, group, v[0], v[1], v[2]);
  dotGroupAddLine(mesh.octree, group, v[0], v[1]);
  dotGroupAddPoint(mesh.octree, group, v[0]);
  const float axis[3] = {1, 0, 0};
  dotGroupAddText(mesh.octree, group, v[0], axis, axis, "A")->style = 5;

  doGroupRemoveTriangleNormals(mesh.octree, 0);
  // The removal deletes `group`, so its contents are looked up in the group of the remaining kind.
  const dotGroup* plain = mesh.groupAt(0, DOT_VERTEX_UV);
  ASSERT_EQ(plain->triangleCount, 1u);
  const dotVertex* corner = plain->triangles->corners[1];
  EXPECT_EQ(corner->format, DOT_VERTEX_UV);
  EXPECT_EQ(corner->uv[0], 1);
  ASSERT_NE(dotVertexGetAttribute(corner, "stress"), nullptr);
  EXPECT_EQ(memcmp(dotVertexGetAttribute(corner, "stress")->data, &stress, 4), 0);
  // The triangle's own normal follows from the order of its corners; a swapped pair would give -1.
  EXPECT_EQ(dotTriangleNormal(plain->triangles)[2], 1) << "wound as before";
  EXPECT_NE(plain->lines, nullptr);
  EXPECT_NE(plain->points, nullptr);
  EXPECT_EQ(plain->texts->style, 5u);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
