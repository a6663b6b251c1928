/*
 * Checks the evaluation of NURB surfaces against results found in other ways. Random surfaces,
 * with and without weights, are compared with sums over the whole control net and with difference
 * quotients. Spheres and a cylinder around the origin have normals and tangents that are known in
 * advance. Surfaces with a degenerate corner or without any extent cover the cases where the
 * derivatives alone don't give a normal.
 */
#include "geometry/dnrb/surface_eval.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "geometry/dnrb/surface_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

constexpr double kPi = std::numbers::pi;
const double kO[3] = {}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

// Holds derivatives up to order 4 in each direction. `rows` points into the table's own `values`,
// so a copy would still refer to the original.
struct Table {
  double values[5][5][3];
  double (*const rows[5])[3] = {values[0], values[1], values[2], values[3], values[4]};
};

// The middle of a knot interval that isn't empty.
double middle(Random* random, const dnrbKnotVector* vector) {
  // Draws again until the interval has a length, so at least two knots must differ. The last knot
  // is left out because knot[1] is read too.
  for (;;) {
    const double* knot = vector->knots + random->whole(0, vector->knotCount - 2);
    if (knot[0] != knot[1]) return (knot[0] + knot[1]) / 2;
  }
}

TEST(dnrbSurface, PointsAreSumsOverTheWholeNet) {
  Random random(30);
  for (int round = 0; round < 40; round++) {
    const int32_t p = random.whole(2, 6), q = random.whole(2, 6);
    const Surface surface =
        random.surface(p, p + random.whole(0, 3), q, q + random.whole(0, 3), round % 2);
    const double u = random.parameter(surface->knotsU), v = random.parameter(surface->knotsV);
    double sum[4] = {};
    for (int32_t i = 0; i < surface->net->controlPointCountU; i++) {
      for (int32_t j = 0; j < surface->net->controlPointCountV; j++) {
        // p and q are orders, so the degrees are p - 1 and q - 1. The sum includes control points
        // without effect at (u, v), whose basis functions are zero there.
        const double weight = basisByDefinition(surface->knotsU, i, p - 1, u) *
                              basisByDefinition(surface->knotsV, j, q - 1, v);
        for (int k = 0; k < 4; k++) sum[k] += weight * surface->net->rows[i][j][k];
      }
    }
    // Basis functions add up to 1, so with weights of 1 the divisor is 1 and the same formula
    // serves both kinds of surface.
    expectNear(at(surface.get(), u, v), 1 / sum[3] * dmdVector(sum), 1e-12);
  }
}

TEST(dnrbSurface, DerivativesAreDifferenceQuotients) {
  constexpr double kStep = 1e-5;
  Random random(31);
  for (int round = 0; round < 40; round++) {
    const int32_t p = random.whole(2, 5), q = random.whole(2, 5);
    const Surface surface =
        random.surface(p, p + random.whole(0, 3), q, q + random.whole(0, 3), round % 2);
    // Away from the knots, both ends of a difference quotient lie on the same polynomial piece.
    // Across a knot, higher derivatives may jump.
    const double u = middle(&random, surface->knotsU), v = middle(&random, surface->knotsV);
    Table triangle, grid, left, right, below, above;
    dnrbSurfaceGetDerivatives(surface.get(), u, v, 3, triangle.rows);
    dnrbSurfaceGetDerivativeGrid(surface.get(), u, v, 3, grid.rows);
    dnrbSurfaceGetDerivativeGrid(surface.get(), u - kStep, v, 3, left.rows);
    dnrbSurfaceGetDerivativeGrid(surface.get(), u + kStep, v, 3, right.rows);
    dnrbSurfaceGetDerivativeGrid(surface.get(), u, v - kStep, 3, below.rows);
    dnrbSurfaceGetDerivativeGrid(surface.get(), u, v + kStep, 3, above.rows);
    // Anchors the chain: each further derivative is checked against differences of the one an
    // order lower, such as [2][1] against [1][1].
    expectNear(grid.values[0][0], at(surface.get(), u, v), 1e-13);
    for (int k = 0; k <= 3; k++) {
      for (int l = 0; l <= 3; l++) {
        const dmdVector found = grid.values[k][l];
        // The triangle has no values beyond k + l = 3; those entries are uninitialized.
        if (k + l <= 3) expectNear(triangle.values[k][l], found, 1e-12 * (1 + length(found)));
        if (k > 0) {
          const dmdVector quotient =
              0.5 / kStep * (dmdVector(right.values[k - 1][l]) - left.values[k - 1][l]);
          // The error of the quotient depends on derivatives two orders higher, so the tolerance
          // grows faster than the lengths compared. Lengths of 9 and 0 give a size of 10 and a
          // tolerance of 0.1.
          const double size = 1 + length(found) + length(grid.values[k - 1][l]);
          expectNear(found, quotient, 1e-3 * size * size);
        }
        if (l > 0) {
          const dmdVector quotient =
              0.5 / kStep * (dmdVector(above.values[k][l - 1]) - below.values[k][l - 1]);
          const double size = 1 + length(found) + length(grid.values[k][l - 1]);
          expectNear(found, quotient, 1e-3 * size * size);
        }
      }
    }
  }
}

TEST(dnrbSurface, HigherDerivativesVanishWithoutWeightsOnly) {
  Random random(32);
  // Order 3 means degree 2, so third derivatives are exactly 0 without weights. On the sphere, the
  // division by the weight keeps them from vanishing.
  const Surface plain = random.surface(3, 4, 3, 4, false);
  const Surface sphere(dnrbSurfaceCreateSphere(kO, kX, kY, kZ, 1, 0, 2 * kPi, -kPi / 2, kPi / 2));
  Table table;
  dnrbSurfaceGetDerivatives(plain.get(), 0.1, 0.1, 4, table.rows);
  EXPECT_EQ(length(table.values[3][0]), 0);
  EXPECT_EQ(length(table.values[0][3]), 0);
  dnrbSurfaceGetDerivatives(sphere.get(), 0.1, 0.1, 4, table.rows);
  EXPECT_GT(length(table.values[3][0]), 1);
}

// Spheres of all sizes, from edge to edge and beyond: at the poles one derivative vanishes.
TEST(dnrbSurface, NormalsOfASpherePointOutwards) {
  for (const double radius : {1e-4, 1.0, 1e4}) {
    const Surface sphere(
        dnrbSurfaceCreateSphere(kO, kX, kY, kZ, radius, 0, 2 * kPi, -kPi / 2, kPi / 2));
    // Sixteenths are exact in binary, so the loop does reach the edge at u = 1.
    for (double u = 0; u <= 1; u += 1.0 / 16) {
      for (const double v : {-1.0, 0.0, 1e-9, 1e-5, 0.1, 0.25, 0.5, 0.9, 1 - 1e-7, 1.0, 2.0}) {
        SCOPED_TRACE(testing::Message() << "radius " << radius << " at " << u << ", " << v);
        double normal[3];
        ASSERT_EQ(dnrbSurfaceGetNormal(sphere.get(), u, v, normal), 0);
        // The centre is the origin, so a point divided by the radius is its own outward unit
        // normal.
        expectNear(normal, 1 / radius * at(sphere.get(), u, v), 1e-6);
      }
    }
  }
}

TEST(dnrbSurface, NormalsOfDegenerateSurfaces) {
  double normal[3];
  // Two sides run into each other in one corner, where both derivatives are parallel.
  const double knots[] = {0, 0, 0, 1, 1, 1};
  double points[9][4];
  for (int i = 0; i < 9; i++) dmdVector(i % 3, i / 3, 0).store(points[i]);
  for (auto& point : points) point[3] = 1;
  // These two are the neighbours of the corner point (0, 0, 0), one in each direction. The
  // derivatives there are twice their offsets, (1, 1, 0) and (1.4, 1.4, 0), whose cross product is
  // zero.
  dmdVector(0.5, 0.5, 0).store(points[1]);
  dmdVector(0.7, 0.7, 0).store(points[3]);
  const Surface corner(dnrbSurfaceCreate(3, 6, knots, 3, 6, knots, 3, 3, points, 0, 0));
  ASSERT_EQ(dnrbSurfaceGetNormal(corner.get(), 0, 0, normal), 0);
  // The surface lies in the plane z = 0, which leaves only the sign open. The normal slightly
  // inside the corner settles it below.
  EXPECT_NEAR(std::abs(normal[2]), 1, 1e-12);
  double inside[3];
  ASSERT_EQ(dnrbSurfaceGetNormal(corner.get(), 1e-3, 1e-3, inside), 0);
  EXPECT_GT(dot(normal, inside), 0);

  const double same[12] = {1, 2, 3, 1, 2, 3, 1, 2, 3, 1, 2, 3};
  const Surface point(dnrbSurfaceCreateBilinear(same));
  EXPECT_EQ(dnrbSurfaceGetNormal(point.get(), 0.5, 0.5, normal), -1);
}

TEST(dnrbSurface, TangentsAndCreases) {
  const Surface cylinder(dnrbSurfaceCreateCylinder(kO, kX, kY, kZ, 2, 5, 0, 2 * kPi));
  double tangent[3], lengthU, lengthV;
  dnrbSurfaceGetTangentU(cylinder.get(), 0, 0.5, tangent);
  expectNear(tangent, kY, 1e-14);
  dnrbSurfaceGetTangentV(cylinder.get(), 0, 0.5, tangent);
  expectNear(tangent, kZ, 1e-14);
  dnrbSurfaceGetSecondDerivativeLengths(cylinder.get(), 0.1, 0.5, &lengthU, &lengthV);
  EXPECT_GT(lengthU, 1);
  // The cylinder is straight along v, so only the second derivative by u has a length.
  EXPECT_NEAR(lengthV, 0, 1e-12);

  uint32_t countU, countV;
  double *u, *v;
  dnrbSurfaceGetBreakpoints(cylinder.get(), &countU, &u, &countV, &v);
  // The full circle consists of four arcs that meet at these knots, while v has no knots between
  // its ends.
  EXPECT_EQ(std::vector<double>(u, u + countU), (std::vector<double>{0, 0.25, 0.5, 0.75, 1}));
  EXPECT_EQ(std::vector<double>(v, v + countV), (std::vector<double>{0, 1}));
  free(u);
  free(v);
}

}  // namespace
