/*
 * Builds small meshes, measures or simplifies them, and compares the results with values that
 * follow from their geometry. Two tests call the functions that rate how prominent a position is;
 * the others run edge reduction or decimation. The limits are set through functions that take no
 * mesh, so that call has to come before the stage runs. For solids the signed volume is the main
 * witness: it falls to zero or below if opposite sides collapse onto each other or turn inside
 * out.
 */
#include "mesh/dot/stages/edge_reduce.h"

#include <gtest/gtest.h>

#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/test_surface.h"
#include "mesh/dot/walk.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// Finds the octree leaf around the position first, then the entry in that leaf. An entry can
// outlast its vertices, so finding one doesn't prove that the mesh still uses the position.
dotCoord* coordAt(const TestMesh& mesh, float x, float y, float z) {
  const float pos[3] = {x, y, z};
  return dotOctreeLeafFindCoord(dotOctreeFindLeaf(mesh.octree->root, pos), pos);
}

}  // namespace

TEST(dotEdgeReduce, ProminenceOnACube) {
  TestMesh mesh;
  addCube(&mesh, 4, true);
  // At the corner three right angles meet, 1.5 pi in total. On an edge two half planes make 2 pi,
  // as on a flat side, so the angle sum alone can't tell these two apart. The vertex count equals
  // the number of cube sides that meet, since their normals differ.
  const struct {
    const char* name;
    float x, y;
    float angles, crease;
    int vertices;
  } cases[] = {
      {"corner", 1, 1, 1.5f * kPi, kPi / 2, 3},
      {"edge", 0.5f, 1, 2 * kPi, kPi / 2, 2},
      {"side", 0.5f, 0.5f, 2 * kPi, 0, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const dotCoord* coord = coordAt(mesh, c.x, c.y, 1);
    EXPECT_NEAR(dotCoordAngleSum(0, coord), c.angles, 1e-5);
    EXPECT_NEAR(dotCoordCreaseAngle(0, coord), c.crease, 1e-5);
    EXPECT_EQ(dotCoordCountTriangleVertices(0, coord), c.vertices);
  }
}

// With many normals the search stops early. Its result must equal that of comparing all pairs.
TEST(dotEdgeReduce, CreaseAngleOfAHub) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> height(-0.2f, 0.6f);
  for (const int count : {5, 60, 500}) {
    SCOPED_TRACE(count);
    TestMesh mesh;
    const float first = height(random);
    std::vector<dotVertex*> rim;
    for (int i = 0; i < count; i++) {
      const float angle = 2 * kPi * i / count;
      rim.push_back(mesh.plain(std::cos(angle), std::sin(angle), i ? height(random) : first));
    }
    for (int i = 0; i < count; i++) {
      // The remainder joins the last rim vertex to the first, which closes the fan.
      dotGroupAddTriangle(mesh.octree, mesh.group, mesh.plain(0, 0, 0), rim[i],
                          rim[(i + 1) % count]);
    }
    double greatest = 0;
    // Each triangle touches the hub, so the greatest angle between two normals of the whole mesh
    // is the crease angle there.
    forEachTriangle(mesh.octree, [&](const dotTriangle* a) {
      forEachTriangle(mesh.octree, [&](const dotTriangle* b) {
        const float *n = dotTriangleNormal(a), *m = dotTriangleNormal(b);
        double cosine = 0;
        for (int i = 0; i < 3; i++) cosine += double{n[i]} * m[i];
        // Rounding can push the cosine of two equal normals just above 1, where acos returns NaN.
        greatest = std::max(greatest, std::acos(std::clamp(cosine, -1.0, 1.0)));
      });
    });
    EXPECT_NEAR(dotCoordCreaseAngle(0, coordAt(mesh, 0, 0, 0)), greatest, 0.011);
  }
}

// A line of positions runs close beside each edge of the cube.
TEST(dotEdgeReduce, SidesGiveWayToEdgesAndEdgesToCorners) {
  for (const bool withNormals : {false, true}) {
    SCOPED_TRACE(withNormals);
    TestMesh mesh;
    const auto warp = [](double x) { return x < 0.5 ? 1.5 * x : x < 0.7 ? 1.35 * x + 0.05 : x; };
    addCube(&mesh, 3, withNormals, warp);
    ASSERT_TRUE(coordAt(mesh, 1, 0.95f, 0.5f));
    dotGroupSetEdgeReduceTolerance(0.08f);
    dotGroupEdgeReduceTriangles(mesh.octree, 0);
    // Without the line at 0.95, each of the 6 sides has 2 * 2 cells of 2 triangles: 48 in total,
    // down from 108.
    EXPECT_EQ(dotOctreeCountTriangles(mesh.octree, 0), 6 * 2 * 4u);
    EXPECT_FALSE(coordAt(mesh, 1, 0.95f, 0.5f)->vertices);
    // The volume stays 1 only if the inner positions move to the cube's edges. An edge that moved
    // inwards would shave the cube.
    EXPECT_NEAR(volumeOf(mesh.octree), 1, 1e-6);
    EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    EXPECT_EQ(meshFault(mesh.octree), "");
  }
}

TEST(dotEdgeReduce, LeavesNoShortEdge) {
  // The cubes have grid edges of 0.1 with diagonals of about 0.141. A tolerance of 0.12 lies
  // between the two, and 0.25 exceeds both.
  const struct {
    const char* name;
    void (*build)(TestMesh* mesh);
    float tolerance;
  } cases[] = {
      {"cube", [](TestMesh* m) { addCube(m, 10, true); }, 0.12f},
      {"cube without normals", [](TestMesh* m) { addCube(m, 10, false); }, 0.25f},
      {"torus", [](TestMesh* m) { addSurface(m, torus, 40, 30, true); }, 0.3f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    c.build(&mesh);
    const Patch before = patchOf(mesh.octree);
    const double volume = volumeOf(mesh.octree);
    dotGroupSetEdgeReduceTolerance(c.tolerance);
    dotGroupEdgeReduceTriangles(mesh.octree, 0);

    const Patch after = patchOf(mesh.octree);
    EXPECT_LT(after.size(), before.size() * 2 / 3);
    EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    EXPECT_NEAR(volumeOf(mesh.octree), volume, volume * 0.05);
    EXPECT_EQ(meshFault(mesh.octree), "");
    for (const auto& triangle : after) {
      for (int i = 0; i < 3; i++) {
        EXPECT_GT(length(triangle[i] - triangle[(i + 1) % 3]), c.tolerance);
      }
    }
  }
}

// Each merge turns the sides by less than a right angle, but several could flatten the box.
TEST(dotEdgeReduce, SmallSolidsKeepTheirInside) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> size(0.2, 1.2), share(0.2, 1);
  for (int i = 0; i < 200; i++) {
    const double sizes[] = {size(random), size(random), size(random)};
    SCOPED_TRACE(testing::Message() << sizes[0] << " " << sizes[1] << " " << sizes[2]);
    TestMesh mesh;
    for (int side = 0; side < 6; side++) {
      const auto place = [&](double u, double v) {
        const int axis = side / 2, end = side % 2;
        // Swapping u and v mirrors the grid, so that the sides at 0 also face outwards. Otherwise
        // they would count with the wrong sign in the volume.
        if (end == 0) std::swap(u, v);
        double p[3];
        p[axis] = end * sizes[axis];
        p[(axis + 1) % 3] = u * sizes[(axis + 1) % 3];
        p[(axis + 2) % 3] = v * sizes[(axis + 2) % 3];
        return dmdVector(p);
      };
      addSurface(&mesh, place, 1, 1, false);
    }
    // Gives tolerances from 0.24 to 1.2, which can exceed even the longest side of a box.
    dotGroupSetEdgeReduceTolerance(static_cast<float>(share(random) * 1.2));
    dotGroupEdgeReduceTriangles(mesh.octree, 0);
    EXPECT_GT(volumeOf(mesh.octree), 0);
  }
}

// Adds a disc around the z axis. Top and bottom are fans of triangles from one corner.
void addDisc(TestMesh* mesh, float radius, float height, int count, float bottom = 0) {
  const auto corner = [&](int i, bool isTop) {
    const float angle = 2 * kPi * (i % count) / count;
    const float z = isTop ? bottom + height : bottom;
    return mesh->plain(radius * std::cos(angle), radius * std::sin(angle), z);
  };
  const auto add = [&](dotVertex* a, dotVertex* b, dotVertex* c) {
    dotGroupAddTriangle(mesh->octree, mesh->group, a, b, c);
  };
  for (int i = 0; i < count; i++) {
    add(corner(i, false), corner(i + 1, false), corner(i + 1, true));
    add(corner(i, false), corner(i + 1, true), corner(i, true));
    // The bottom takes its corners in the opposite order to the top, so that it faces down. For
    // the first and last i two corners coincide, and the triangle has no area.
    add(corner(0, false), corner(i + 1, false), corner(i, false));
    add(corner(0, true), corner(i, true), corner(i + 1, true));
  }
}

void addRing(TestMesh* mesh, double radius, double tube) {
  const auto ring = [=](double u, double v) {
    const dmdVector p = torus(u, v);  // of radius 2, with a tube of 1
    // r - 2 is the offset from the middle of the tube, from -1 to 1. With radius 30 and tube 0.3,
    // a point at r = 3 gets the scale 30.3 / 3 = 10.1 and lands at 30.3.
    const double r = std::hypot(p.x, p.y), scale = (radius + tube * (r - 2)) / r;
    return dmdVector{scale * p.x, scale * p.y, tube * p.z};
  };
  addSurface(mesh, ring, 48, 12, false);
}

// In this and the next tests, opposite sides are closer together than the tolerance.
TEST(dotEdgeReduce, ThinSolidsKeepTheirInside) {
  // Steps along the disc's rim are 2 * 30 * sin(pi / 48) long, about 3.92. They are shorter than
  // the tolerance only from 4.5 on.
  for (const float size : {0.3f, 2.0f}) {
    for (const float tolerance : {0.5f, 2.0f, 4.5f, 20.0f}) {
      for (const bool isRing : {false, true}) {
        SCOPED_TRACE(testing::Message() << isRing << " " << size << " " << tolerance);
        TestMesh mesh;
        isRing ? addRing(&mesh, 30, size) : addDisc(&mesh, 30, size, 48);
        const double volume = volumeOf(mesh.octree);
        dotGroupSetEdgeReduceTolerance(tolerance);
        dotGroupEdgeReduceTriangles(mesh.octree, 0);
        EXPECT_GT(volumeOf(mesh.octree), 0.5 * volume);
        EXPECT_EQ(countOpenEdges(mesh.octree), 0);
        EXPECT_EQ(meshFault(mesh.octree), "");
      }
    }
  }
}

TEST(dotDecimate, ThinSolidsKeepTheirInside) {
  for (const float tolerance : {0.5f, 2.0f, 5.0f, 10.0f}) {
    for (const int corners : {24, 96, 118}) {
      SCOPED_TRACE(testing::Message() << tolerance << " " << corners);
      TestMesh mesh;
      addDisc(&mesh, 30, 0.3f, corners);
      const double volume = volumeOf(mesh.octree);
      dotGroupSetDecimateParameters(0, 0, tolerance, tolerance, 0.9962f);
      dotGroupDecimateTriangles(mesh.octree, 0);
      // At full height, an equilateral triangle inscribed in the rim would keep only about 0.41 of
      // the volume and fail, while a square would keep about 0.64.
      EXPECT_GT(volumeOf(mesh.octree), 0.49 * volume);
      EXPECT_LT(dotOctreeCountTriangles(mesh.octree, 0), 4u * corners);
      EXPECT_EQ(countOpenEdges(mesh.octree), 0);
    }
  }
}

TEST(dotDecimate, LargeSolidsDontMakeUpForThinOnes) {
  TestMesh mesh;
  // This disc has over 300 times the volume of the thin one, so the total would hide the loss of
  // the thin one.
  addDisc(&mesh, 30, 100, 96, 10);
  addDisc(&mesh, 30, 0.3f, 96);
  const auto thinVolume = [&] {
    double volume = 0;
    for (const auto& [a, b, c] : patchOf(mesh.octree)) {
      // The thin disc ends at z = 0.3 and the large one starts at 10, so one corner is enough to
      // tell them apart. Each triangle adds the signed volume of its tetrahedron with the origin.
      if (a.z < 1) volume += dot(a, cross(b, c)) / 6;
    }
    return volume;
  };
  const double volume = thinVolume();
  dotGroupSetDecimateParameters(0, 0, 10, 10, 0.9962f);
  dotGroupDecimateTriangles(mesh.octree, 0);
  EXPECT_GT(thinVolume(), 0.49 * volume);
}

TEST(dotEdgeReduce, LinesKeepJunctions) {
  TestMesh mesh;
  // Only the piece from 5 to 5.1 is shorter than the tolerance of 0.2.
  const float x[] = {0, 5, 5.1f, 9};
  for (int i = 0; i < 3; i++) {
    dotGroupAddLine(mesh.octree, mesh.group, mesh.plain(x[i], 0, 0), mesh.plain(x[i + 1], 0, 0));
  }
  dotGroupAddLine(mesh.octree, mesh.group, mesh.plain(5.1f, 0, 0), mesh.plain(5.1f, 5, 0));
  dotGroupSetEdgeReduceTolerance(0.2f);
  dotGroupEdgeReduceLines(mesh.octree, 0);
  EXPECT_EQ(dotOctreeCountLines(mesh.octree, 0), 3u);
  // The line from 0 must now end at 5.1, beside the line to 9 and the branch. If the junction had
  // moved to 5 instead, no lines would be left here.
  EXPECT_EQ(dotCoordCountLines(0, coordAt(mesh, 5.1f, 0, 0)), 3);
  EXPECT_EQ(meshFault(mesh.octree), "");
}
