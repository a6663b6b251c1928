// Runs the clean-up stages one after the other, as shapes are prepared for output, on solids whose
// faces were tessellated separately.
#include <gtest/gtest.h>

#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/duplicate.h"
#include "mesh/dot/stages/edge_weld.h"
#include "mesh/dot/stages/normal_weld.h"
#include "mesh/dot/stages/normals.h"
#include "mesh/dot/stages/orient.h"
#include "mesh/dot/stages/small_triangle.h"
#include "mesh/dot/stages/weld.h"
#include "mesh/dot/test_solid.h"

namespace {

// The solids are tessellated with this chord, and the tolerances of the stages are multiples of
// it: 0.001 for slivers, 0.005 for edge welding and 0.01 for welding.
constexpr float kChord = 0.01f;
constexpr float kSliver = 0.1f * kChord;

// The order of the stages matters. Orientation passes only across edges with exactly two
// triangles, so doubled triangles must be gone and separately tessellated faces must be welded
// before it. It also replaces the normals of flipped corners, so the stages that work on normals
// come after it.
void prepare(dotOctree* octree) {
  const auto cosine = [](double degrees) {
    return static_cast<float>(std::cos(degrees * std::numbers::pi / 180));
  };
  dotOctreeRemoveDuplicateTriangles(octree, 0);
  dotGroupSetThinTriangleTolerance(kSliver, 10);
  dotGroupRemoveThinTriangles(octree, 0);
  dotGroupRemoveSmallTriangles(octree, 0);
  dotGroupSetEdgeWeldTolerance(0.5f * kChord);
  dotGroupEdgeWeldTriangles(octree, 0);
  dotGroupSetWeldParameters(kChord, -1, cosine(15), cosine(45));
  dotGroupWeldTriangles(octree, 0);
  // Without the convex flag the majority of a section decides. A reversed top face is outnumbered
  // by the rest of the solid and turns back.
  dotGroupSetLogicFlipMode(false);
  dotGroupLogicFlipTriangles(octree, 0);
  dotGroupSetNormalWeldAngle(cosine(0.1));
  dotGroupNormalWeldTriangles(octree, 0);
  dotGroupSetNormaliseAngle(cosine(70));
  dotGroupNormalise(octree, 0);
}

// Collects the triangles first, because the caller adds and deletes triangles while it goes
// through them. The bound admits normals within about 0.8 degrees of the z axis.
std::vector<dotTriangle*> topFace(const dotGroup* group) {
  std::vector<dotTriangle*> face;
  for (dotTriangle* t = group->triangles; t; t = t->next) {
    if (dotTriangleNormal(t)[2] > 0.9999f) face.push_back(t);
  }
  return face;
}

}  // namespace

TEST(dotPrepare, SolidsAreClosedWoundOutwardAndSmooth) {
  constexpr double kHeight = 2;
  enum Damage { kNone, kReversed, kDoubled, kMissing };
  const struct {
    const char* name;
    Damage damage;
  } cases[] = {{"sound", kNone},
               {"a face reversed", kReversed},
               {"a face doubled", kDoubled},
               {"a face missing", kMissing}};
  for (const auto& c : cases) {
    for (uint32_t seed = 1; seed <= 6; seed++) {
      SCOPED_TRACE(c.name);
      SCOPED_TRACE(seed);
      std::mt19937 random(seed);
      TestMesh mesh;
      // Odd seeds make a cylinder and even ones a rounded box, so each kind of damage meets three
      // of each.
      const bool isCylinder = seed % 2;
      const double volume = isCylinder ? addCylinder(&mesh, kHeight, kChord, &random)
                                       : addRoundedBox(&mesh, kChord, &random);
      dotGroupClearRecords(mesh.group, DOT_RECORDS_TRIANGLES);
      for (dotTriangle* t : topFace(mesh.group)) {
        dotVertex* const* v = t->corners;
        // Exchanging two corners turns the copy over. kReversed then deletes the original,
        // kDoubled keeps both and kMissing deletes without a copy. `v` points into `t`, so the
        // deletion must come last.
        if (c.damage == kReversed || c.damage == kDoubled) {
          dotGroupAddTriangle(mesh.octree, mesh.group, v[1], v[0], v[2]);
        }
        if (c.damage == kReversed || c.damage == kMissing) dotTriangleDelete(t);
      }

      prepare(mesh.octree);
      // This demands open edges for the missing face, too: the stages must not close a real hole.
      // The volume is compared only where the surface is closed.
      EXPECT_EQ(countOpenEdges(mesh.octree) == 0, c.damage != kMissing);
      if (c.damage != kMissing) { EXPECT_NEAR(volumeOf(mesh.octree), volume, 10 * kChord); }
      forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
        const auto [p, q, r] = cornersOf(t);
        const dmdVector centre = (1.0 / 3) * (p + q + r), normal = cross(q - p, r - p);
        const double longest = std::max({length(q - p), length(r - q), length(p - r)});
        // The cross product is twice the area, so dividing it by the longest side gives the
        // smallest height of the triangle.
        EXPECT_GE(length(normal) / longest, kSliver);
        EXPECT_GT(dot(normal, isCylinder ? outOfCylinder(centre, kHeight, kChord)
                                         : outOfRoundedBox(centre)),
                  0);
        for (const dotVertex* corner : t->corners) {
          const float* n = corner->normal;
          // The bound is the cosine of about 37 degrees. A normal averaged across a right-angled
          // edge would be 45 degrees off both faces, with a cosine of 0.71, and fail.
          EXPECT_GT(dot(normal, {n[0], n[1], n[2]}) / length(normal), 0.8) << "creases stay";
        }
      });
      EXPECT_EQ(meshFault(mesh.octree), "");
    }
  }
}

// Each level of detail is made from the one before. Every removal may change the current mesh by
// the tolerance, so the errors could add up; in practice they hardly do.
TEST(dotPrepare, LevelsOfDetailStayClosedAndNear) {
  constexpr double kHeight = 2;
  constexpr float kLast = 5 * kChord;
  for (const uint32_t seed : {1, 2}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    TestMesh mesh;
    const bool isCylinder = seed == 1;
    isCylinder ? addCylinder(&mesh, kHeight, kChord, &random)
               : addRoundedBox(&mesh, kChord, &random);
    prepare(mesh.octree);
    // Taken before the loop, since decimation changes the mesh in place and the last level is
    // compared with this state.
    const Patch solid = patchOf(mesh.octree);
    // The tolerances are 0.0005, 0.01, 0.02 and 0.05, and each pass starts from the result of the
    // one before.
    for (const float tolerance : {0.05f * kChord, kChord, 2 * kChord, kLast}) {
      SCOPED_TRACE(tolerance);
      dotGroupSetDecimateParameters(0, 0, tolerance, tolerance, 0.9962f);
      dotGroupDecimateTriangles(mesh.octree, 0);
      EXPECT_EQ(countOpenEdges(mesh.octree), 0);
      forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
        const auto [p, q, r] = cornersOf(t);
        const dmdVector centre = (1.0 / 3) * (p + q + r);
        EXPECT_GT(dot(cross(q - p, r - p), isCylinder ? outOfCylinder(centre, kHeight, tolerance)
                                                      : outOfRoundedBox(centre)),
                  0);
      });
    }
    const Patch level = patchOf(mesh.octree);
    EXPECT_LT(level.size(), solid.size() * 2 / 3);
    // The limit is 0.075, which is less than the sum of the four tolerances, 0.0805. Both
    // directions are checked, so that neither surface may have a part far from the other.
    EXPECT_LT(distance(solid, level, 1), 1.5 * kLast);
    EXPECT_LT(distance(level, solid, 1), 1.5 * kLast);
  }
}
