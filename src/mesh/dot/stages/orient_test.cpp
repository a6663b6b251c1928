/*
 * Runs the orientation stage on small hand-made meshes and checks which triangles it flips. A
 * `Solid` supplies positions and `add` turns a list of faces into triangles, returned in the order
 * of the faces so that expectations can be given by index. The closed solids are judged by signed
 * volume, the other meshes by whether corners 1 and 2 were exchanged, which is how dotTriangleFlip
 * turns a triangle over. dotGroupLogicFlipTriangles reads the thread's flip mode, so the mode has
 * to be set before each run.
 */
#include "mesh/dot/stages/orient.h"

#include <gtest/gtest.h>

#include <array>

#include "geometry/dmd/vector.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/test_mesh.h"

namespace {

using Faces = std::vector<std::array<int, 3>>;

struct Solid {
  std::vector<std::array<float, 3>> points;
  Faces faces;  // oriented outward
};

Solid newCube() {
  Solid cube;
  // The bits of the index are the coordinates: point 5 is binary 101, so x = 1, y = 0, z = 1. The
  // quads below rely on this numbering.
  for (int i = 0; i < 8; i++)
    cube.points.push_back({float(i & 1), float(i >> 1 & 1), float(i >> 2)});
  const int quads[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                           {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  // Both halves share the diagonal from q[0] to q[2] and run along it in opposite directions, so
  // they agree in orientation: {0, 2, 3, 1} gives {0, 2, 3} and {0, 3, 1}, which both face down at
  // z = 0.
  for (const auto& q : quads) {
    cube.faces.push_back({q[0], q[1], q[2]});
    cube.faces.push_back({q[0], q[2], q[3]});
  }
  return cube;
}

// A tetrahedron so slanted that most triangles at its outermost corners face towards its centre.
Solid splinter() {
  return {
      {{0.61f, 0.91f, 0.65f}, {0.72f, 0.23f, 0.13f}, {0.85f, 0.97f, 0.17f}, {0.62f, 0.19f, 0.3f}},
      {{0, 1, 2}, {0, 3, 1}, {1, 3, 2}, {2, 3, 0}}};
}

std::vector<dotTriangle*> add(TestMesh* mesh, const Solid& solid, const Faces& faces) {
  std::vector<dotTriangle*> triangles;
  for (const auto& f : faces) {
    dotVertex* v[3];
    for (int i = 0; i < 3; i++) {
      const auto& p = solid.points[f[i]];
      v[i] = mesh->plain(p[0], p[1], p[2]);
    }
    triangles.push_back(dotGroupAddTriangle(mesh->octree, mesh->group, v[0], v[1], v[2]));
  }
  return triangles;
}

// Sums the signed tetrahedra between each triangle and the coordinate origin. This is a volume
// only for a closed, consistently wound surface: the unit cube gives 1 if it faces outward and -1
// if inward.
double volumeOf(const dotGroup* group) {
  double volume = 0;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    dmdVector c[3];
    for (int i = 0; i < 3; i++) c[i] = dotCoordPosition(t->corners[i]->coord);
    volume += dot(c[0], cross(c[1], c[2])) / 6;
  }
  return volume;
}

// Zero means that no linked neighbours contradict each other. It doesn't tell whether they face
// outward, so the test compares the volume as well.
int countReversedNeighbours(const dotGroup* group) {
  int count = 0;
  for (const dotTriangle* t = group->triangles; t; t = t->next) {
    for (const dotNeighbour* n = t->neighbours; n; n = n->next) {
      count += (n->flags & DOT_NEIGHBOUR_REVERSED) != 0;
    }
  }
  return count;
}

void reverse(std::array<int, 3>* face) { std::swap((*face)[1], (*face)[2]); }

}  // namespace

TEST(dotOrient, ClosedSurfacesFaceOutward) {
  const struct {
    const char* name;
    Solid solid;
  } cases[] = {{"cube", newCube()}, {"splinter", splinter()}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh expected;
    add(&expected, c.solid, c.solid.faces);
    for (uint32_t seed = 0; seed < 20; seed++) {
      SCOPED_TRACE(seed);
      std::mt19937 random(seed);
      Faces faces = c.solid.faces;
      for (auto& face : faces) {
        // Seed 0 turns the whole solid inside out, seed 1 leaves it sound, and the others reverse
        // faces at random.
        if (seed == 0 || (seed > 1 && random() % 2)) reverse(&face);
        // A rotation changes which corner comes first but keeps the winding, so it must not
        // influence the result.
        std::rotate(face.begin(), face.begin() + random() % 3, face.end());
      }
      std::shuffle(faces.begin(), faces.end(), random);
      TestMesh mesh;
      add(&mesh, c.solid, faces);
      dotGroupSetLogicFlipMode(true);
      dotGroupLogicFlipTriangles(mesh.octree, 0);
      EXPECT_EQ(countReversedNeighbours(mesh.group), 0);
      // The tolerance is fine enough even for the splinter: its volume is about 0.0007, so facing
      // inward would make a difference of about 0.0013.
      EXPECT_NEAR(volumeOf(mesh.group), volumeOf(expected.group), 1e-5);
      EXPECT_EQ(mesh.group->singleTriangles, nullptr) << "the stage uses their links";
      EXPECT_EQ(meshFault(mesh.octree), "");
    }
  }
}

// Triangles are added in the given order, but visited from the newest to the oldest.
TEST(dotOrient, SectionsWithoutInside) {
  // In the tie, both triangles run from 0 to 2 along their common edge and so disagree; the newer
  // one is visited first and the older one flips. In the next case the first one visited, {2, 3,
  // 4}, disagrees with the other two and flips alone.
  const Solid points = {{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 2, 0}, {0, 0, 1}}, {}};
  const Solid band = {{{0, 0, 0}, {4, 0, 1}, {1, 3, 0}, {3, 3, 2}, {0, 4, 3}}, {}};
  const struct {
    const char* name;
    const Solid& solid;
    Faces faces;
    bool convex;
    std::vector<bool> flips;
  } cases[] = {
      {"a tie: the first one visited stays", points, {{0, 2, 1}, {0, 2, 3}}, false, {true, false}},
      {"the first one is outnumbered",
       points,
       {{0, 1, 2}, {0, 2, 3}, {2, 3, 4}},
       false,
       {false, false, true}},
      {"three triangles at an edge are strangers",
       points,
       {{0, 1, 2}, {0, 1, 4}, {0, 1, 5}},
       false,
       {false, false, false}},
      {"a lid looks away from its middle",
       {{{0, 0, 0}, {2, 0, 0}, {0, 2, 0}, {.5f, .5f, 1}}, {}},
       {{0, 3, 1}, {1, 3, 2}, {2, 3, 0}},
       true,
       {true, true, true}},
      {"a Moebius strip stays",
       band,
       {{0, 1, 2}, {1, 2, 3}, {2, 3, 4}, {3, 4, 0}, {4, 0, 1}},
       true,
       {false, false, false, false, false}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    const std::vector<dotTriangle*> triangles = add(&mesh, c.solid, c.faces);
    // A flip exchanges corners 1 and 2, so a changed second corner reveals it.
    std::vector<const dotVertex*> second;
    for (const dotTriangle* t : triangles) second.push_back(t->corners[1]);
    dotGroupSetLogicFlipMode(c.convex);
    dotGroupLogicFlipTriangles(mesh.octree, kLodEvery);
    for (size_t i = 0; i < triangles.size(); i++) {
      EXPECT_EQ(triangles[i]->corners[1] != second[i], c.flips[i]) << i;
    }
  }
}

TEST(dotOrient, SeedTurnsItsSectionRound) {
  TestMesh mesh;
  const Solid cube = newCube();
  Faces faces = cube.faces;
  // Five faces look inward and seven outward. Triangle 0 is one of the five, so the first call
  // turns just these and closes the cube properly. In the second call all twelve agree with the
  // seed and turn inward, although no majority asks for it.
  for (int i = 0; i < 5; i++) reverse(&faces[i]);
  const std::vector<dotTriangle*> triangles = add(&mesh, cube, faces);
  EXPECT_EQ(dotGroupLogicFlipSeed(mesh.octree, triangles[0]), 5);
  EXPECT_DOUBLE_EQ(volumeOf(mesh.group), 1);
  EXPECT_EQ(dotGroupLogicFlipSeed(mesh.octree, triangles[0]), 12);
  EXPECT_DOUBLE_EQ(volumeOf(mesh.group), -1);
}

TEST(dotOrient, FlipReversesNormalsAndKeepsColours) {
  TestMesh mesh;
  const float pos[3] = {0, 1, 0}, red[4] = {1, 0, 0, 1};
  // A vertex with a colour is kept as it is by the flip. It must therefore come back as the same
  // pointer, moved from corner 2 to corner 1.
  dotVertex* coloured =
      dotOctreeAddVertex(mesh.octree, DOT_VERTEX_COLOUR, pos, nullptr, red, nullptr);
  dotTriangle* triangle = dotGroupAddTriangle(mesh.octree, mesh.group, mesh.normal(0, 0, 0, 1),
                                              mesh.normal(1, 0, 0, 1), coloured);
  dotTriangleFlip(mesh.octree, triangle);
  EXPECT_EQ(dotTriangleNormal(triangle)[2], -1);
  EXPECT_EQ(triangle->corners[0]->normal[2], -1);
  EXPECT_EQ(triangle->corners[1], coloured);
  EXPECT_EQ(triangle->corners[2]->normal[2], -1);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
