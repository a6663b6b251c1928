/*
 * Checks the texture projections on generated surfaces whose correct coordinates follow from a
 * formula. Most tests build a mesh, set fields of a new projection, fit it, project the
 * coordinates and then compare the corners, or the box around all coordinates, with expected
 * values. Fitting has to come between setting the fields and projecting. The rotation of u and v
 * is tested without a mesh, since it reads only the uv fields.
 */
#include "mesh/dot/textures/tex_projection.h"

#include <gtest/gtest.h>

#include "foundation/dpg/memory.h"
#include "mesh/dot/test_surface.h"
#include "mesh/dot/textures/tex_coords.h"

namespace {

constexpr double kPi = std::numbers::pi;

dmdVector cylinder(double u, double v) {  // radius 2, from z = 1 to 4
  return {2 * std::cos(2 * kPi * u), 2 * std::sin(2 * kPi * u), 1 + 3 * v};
}

// A unit sphere: v = 0 is the pole at z = -1 and v = 1 the one at z = 1.
dmdVector sphere(double u, double v) {
  const double side = std::sin(kPi * v);
  return {side * std::cos(2 * kPi * u), side * std::sin(2 * kPi * u), -std::cos(kPi * v)};
}

// Turns an angle into a fraction of a full turn from 0 up to 1. Rounding down makes this work for
// negative angles: -pi / 2 gives -0.25 - (-1) = 0.75.
double part(double angle) { return angle / (2 * kPi) - std::floor(angle / (2 * kPi)); }

}  // namespace

// Each corner must have the value of the formula, apart from whole repeats, and no triangle may
// contain a jump.
TEST(dotTexProjection, CylinderAndSphereFollowTheAngle) {
  const struct {
    const char* name;
    dotTexMapping type;
    dmdVector (*surface)(double u, double v);
    float wrapU;
  } cases[] = {
      {"cylinder", DOT_TEX_CYLINDER, cylinder, 1},
      {"cylinder, four times round", DOT_TEX_CYLINDER, cylinder, 4},
      {"sphere", DOT_TEX_SPHERE, sphere, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    addSurface(&mesh, c.surface, 24, 12, false);
    dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
    projection->type = c.type;
    projection->wrapU = c.wrapU;
    dotTexProjectionFit(mesh.octree, projection.get());
    dotGroupProjectTexCoords(mesh.octree, mesh.group, projection.get());
    EXPECT_EQ(meshFault(mesh.octree), "");
    EXPECT_TRUE(mesh.group->kind & DOT_VERTEX_UV);
    forEachTriangle(mesh.octree, [&](const dotTriangle* triangle) {
      float least = 1e9f, greatest = -1e9f;
      for (const dotVertex* corner : triangle->corners) {
        const float* p = corner->coord->pos;
        least = std::min(least, corner->uv[0]);
        greatest = std::max(greatest, corner->uv[0]);
        // On the sphere v grows evenly with the angle from the lower pole, so the equator has 0.5.
        // On the cylinder it grows with the height, from 0 at z = 1 to 1 at z = 4.
        const double v = c.type == DOT_TEX_SPHERE ? 1 - std::acos(p[2]) / kPi : (p[2] - 1) / 3;
        EXPECT_NEAR(corner->uv[1], v, 1e-3);
        if (std::hypot(p[0], p[1]) < 1e-3) continue;  // no angle at a pole
        // The mapping counts the angle from the negative y axis, atan2 from the positive x axis,
        // hence the quarter turn. A point on the positive x axis must get 0.25.
        const double u = part(std::atan2(p[1], p[0]) + kPi / 2);
        // Seam repair may add a whole range to u, so after division by the number of repeats only
        // the distance to the nearest whole number counts.
        const double apart = corner->uv[0] / c.wrapU - u;
        EXPECT_NEAR(apart, std::round(apart), 1e-5);
      }
      // A triangle spans at most one of the 24 columns. Without seam repair, one that crosses the
      // seam would span nearly the whole range. The factor 1.01 leaves room for rounding.
      EXPECT_LT(greatest - least, c.wrapU * 1.01 / 24);
    });
  }
}

TEST(dotTexProjection, PlaneCubeAndBoxCoverABrick) {
  // With the origin at the centre, a plane has positions from -0.5 to 0.5 repeats and shifts them
  // by another -0.5, hence -1 to 0. Cube and box give u from 0 to 1, but negate it on the sides at
  // the negative ends, hence -1 to 1.
  const struct {
    const char* name;
    dotTexMapping type;
    bool autoAxes;
    float size[3];
    float box[4];  // smallest u and v, greatest u and v
  } cases[] = {
      {"plane over x and z", DOT_TEX_PLANE, false, {1, 1, 1}, {-1, -1, 0, 0}},
      {"plane over the large sides", DOT_TEX_PLANE, true, {5, 0.1f, 2}, {-1, -1, 0, 0}},
      {"cube", DOT_TEX_CUBE, false, {1, 1, 1}, {-1, 0, 1, 1}},
      {"small cube", DOT_TEX_CUBE, false, {0.01f, 0.01f, 0.01f}, {-1, 0, 1, 1}},
      {"box", DOT_TEX_BOX, false, {5, 0.1f, 2}, {-1, -1, 1, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TestMesh mesh;
    // Builds the six sides of a brick whose lowest corner is at (7, 7, 7), away from the origin,
    // so that the result depends on the centring done by the fit.
    for (int axis = 0; axis < 3; axis++) {
      for (const double end : {0, 1}) {
        const auto side = [&](double u, double v) {
          double p[3];
          p[axis] = 7 + end * c.size[axis];
          // Swapping u and v at the lower end makes both sides of an axis face outwards. The box
          // mapping needs this, since it picks the side by the normal of the triangle.
          p[(axis + 1) % 3] = 7 + (end ? u : v) * c.size[(axis + 1) % 3];
          p[(axis + 2) % 3] = 7 + (end ? v : u) * c.size[(axis + 2) % 3];
          return dmdVector(p);
        };
        addSurface(&mesh, side, 1, 1, false);
      }
    }
    dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
    projection->type = c.type;
    projection->autoAxes = c.autoAxes;
    dotTexProjectionFit(mesh.octree, projection.get());
    dotOctreeProjectTexCoords(mesh.octree, kLodEvery, projection.get());
    float box[4];
    dotOctreeTexCoordBox(mesh.octree, 0, box);
    for (int i = 0; i < 4; i++) EXPECT_NEAR(box[i], c.box[i], 1e-3);
  }
}

// The distance from the centre of the texture must equal the angle from the pole.
TEST(dotTexProjection, PolarKeepsAnglesFromThePole) {
  TestMesh mesh;
  addSurface(&mesh, sphere, 16, 16, false);
  dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
  projection->type = DOT_TEX_POLAR;
  // With these axes the pole lies on z, the remaining axis.
  projection->axisU = 0;
  projection->axisV = 1;
  dotTexProjectionFit(mesh.octree, projection.get());
  dotGroupProjectTexCoords(mesh.octree, mesh.group, projection.get());
  forEachTriangle(mesh.octree, [&](const dotTriangle* triangle) {
    for (const dotVertex* corner : triangle->corners) {
      const float z = corner->coord->pos[2];
      if (z < -0.999f) continue;  // the opposite pole has no definite place in the texture
      // The axes 0 and 1 make the fit set mirrorU, which negates u after it was shifted to the
      // range 0 to 1; the absolute value undoes that.
      const double u = std::fabs(corner->uv[0]) - 0.5, v = corner->uv[1] - 0.5;
      // One repeat stands for a full turn, so a point on the equator lies 0.25 from the centre: 2
      // pi * 0.25 = pi / 2. The limit of 1 keeps acos from returning NaN after rounding.
      EXPECT_NEAR(2 * kPi * std::hypot(u, v), std::acos(std::min(z, 1.0f)), 1e-3);
    }
  });
}

// The cylinder is tilted. Either the mapping finds its principal directions, or the mapping itself
// is rotated.
TEST(dotTexProjection, FramesFollowTheMesh) {
  for (const bool autoFrame : {false, true}) {
    SCOPED_TRACE(autoFrame);
    TestMesh mesh;
    const auto lying = [=](double u, double v) {
      const dmdVector p = cylinder(u, 4 * v);  // 12 long, along x
      // At slant 0 the cylinder lies exactly along x; otherwise it is turned by 0.6 radians in the
      // plane of x and y, and no coordinate axis fits it.
      const double slant = autoFrame ? 0.6 : 0;
      return dmdVector(p.z * std::cos(slant) - p.x * std::sin(slant),
                       p.z * std::sin(slant) + p.x * std::cos(slant), p.y);
    };
    addSurface(&mesh, lying, 24, 3, false);
    dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
    projection->type = DOT_TEX_CYLINDER;
    projection->autoFrame = projection->autoAxes = autoFrame;
    // Turns the z axis of the mapping, its default axis V, onto the x axis of the mesh.
    if (!autoFrame) dotTexProjectionRotateY(projection.get(), float(kPi / 2));
    dotTexProjectionFit(mesh.octree, projection.get());
    dotGroupProjectTexCoords(mesh.octree, mesh.group, projection.get());
    float box[4];
    dotOctreeTexCoordBox(mesh.octree, 0, box);
    // Repaired triangles at the seam may reach past the end of the range by up to one column, so u
    // gets a wider tolerance than v.
    EXPECT_NEAR(box[2] - box[0], 1, 1.01 / 24);
    EXPECT_NEAR(box[3] - box[1], 1, 1e-4);
    forEachTriangle(mesh.octree, [&](const dotTriangle* t) {
      const float *a = t->corners[0]->uv, *b = t->corners[1]->uv, *c = t->corners[2]->uv;
      EXPECT_LT(std::max({a[0], b[0], c[0]}) - std::min({a[0], b[0], c[0]}), 1.01 / 24);
    });
  }
}

TEST(dotTexProjection, TurnsAboutTheMiddle) {
  // The point starts 0.25 to the left of the middle. At 45 degrees both offsets have the size 0.25
  // * 0.707107 = 0.176777, which gives 0.323223 and 0.676777.
  const struct {
    float angle, u, v;
  } cases[] = {{0, 0.25f, 0.5f},   {90, 0.5f, 0.75f},  {180, 0.75f, 0.5f},
               {270, 0.5f, 0.25f}, {360, 0.25f, 0.5f}, {45, 0.323223f, 0.676777f}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.angle);
    dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
    dotTexProjectionSetUvAngle(projection.get(), c.angle);
    float uv[2] = {0.25f, 0.5f};
    dotTexUvTransform(projection.get(), uv);
    EXPECT_NEAR(uv[0], c.u, 1e-6);
    EXPECT_NEAR(uv[1], c.v, 1e-6);
  }
}

TEST(dotTexProjection, AxesThatCannotBeAreChosenAnew) {
  TestMesh mesh;
  addCube(&mesh, 1, false);
  dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
  projection->type = DOT_TEX_SPHERE;
  // The index 7 is outside the three axes, and the two are equal. The fit must replace them
  // although autoAxes is off.
  projection->axisU = projection->axisV = 7;
  dotTexProjectionFit(mesh.octree, projection.get());
  dotGroupProjectTexCoords(mesh.octree, mesh.group, projection.get());
  EXPECT_LT(projection->axisU, 3);
  EXPECT_LT(projection->axisV, 3);
  EXPECT_NE(projection->axisU, projection->axisV);
}
