/*
 * Tests the search for the nearest point of a surface, and the check for another place that may be
 * nearer. The first two tests search random surfaces and judge the result by its position in
 * space. The last two build small shapes by hand whose answers can be worked out on paper, and run
 * through tables of cases. Each search goes through `find`, which gathers the flags and all
 * outputs in one value. A surface keeps its sample grid after the first search, so later searches
 * on it reuse that grid.
 */
#include "geometry/dnrb/surface_find.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/surface_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kTolerance = 1e-7;
const double kO[3] = {}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

// `second` and `secondPoint` have a meaning only if `flags` contains DNRB_FIND_SECOND; otherwise
// they may be uninitialized.
struct Found {
  int32_t flags;
  double uv[2], point[3], second[2], secondPoint[3];
};

Found find(const Surface& surface, const dmdVector& target, const double* start = nullptr) {
  Found found;
  double point[3];
  target.store(point);
  found.flags = dnrbSurfaceFindPoint(surface.get(), kTolerance, start, point, found.uv, found.point,
                                     found.second, found.secondPoint);
  return found;
}

// On the surface and a little off it, against a great many samples.
TEST(dnrbSurfaceFindPoint, FindsTheNearestPoint) {
  Random random(40);
  for (int round = 0; round < 60; round++) {
    SCOPED_TRACE(round);
    const int32_t p = random.whole(2, 4), q = random.whole(2, 4);
    const Surface surface =
        random.surface(p, p + random.whole(0, 3), q, q + random.whole(0, 3), round % 2, 0.4);
    double u[2], v[2];
    dnrbSurfaceGetRange(surface.get(), u, v);
    for (int i = 0; i < 20; i++) {
      const double a = random.parameter(surface->knotsU), b = random.parameter(surface->knotsV);
      const dmdVector on = at(surface.get(), a, b);
      const Found exact = find(surface, on);
      // Compares places in space, not parameters, since a surface that meets itself has several
      // right answers.
      expectNear(exact.point, on, 2 * kTolerance);
      EXPECT_FALSE(exact.flags & DNRB_FIND_FAR);
      if (p == 2 || q == 2) continue;  // these surfaces have creases

      const dmdVector target = on + 0.05 * random.vector();
      const Found found = find(surface, target);
      expectNear(found.point, at(surface.get(), found.uv[0], found.uv[1]), 1e-13);
      // The distance to `on` is an upper bound for the right answer, which the 51 x 51 samples can
      // only lower.
      double nearest = length(on - target);
      for (int j = 0; j <= 50; j++) {
        for (int k = 0; k <= 50; k++) {
          const dmdVector sample =
              at(surface.get(), u[0] + j / 50.0 * (u[1] - u[0]), v[0] + k / 50.0 * (v[1] - v[0]));
          nearest = std::min(nearest, length(sample - target));
        }
      }
      // One-sided, because the true nearest point may lie between samples and so be nearer than
      // all of them.
      EXPECT_LE(length(dmdVector(found.point) - target), nearest + 1e-6);
    }
  }
}

// Between two samples such surfaces may turn round.
TEST(dnrbSurfaceFindPoint, FindsPointsOfCurledSurfaces) {
  Random random(41);
  for (int round = 0; round < 60; round++) {
    SCOPED_TRACE(round);
    const Surface surface = random.surface(4, 6, 4, 6, false, 1);
    for (int i = 0; i < 20; i++) {
      const double a = random.parameter(surface->knotsU), b = random.parameter(surface->knotsV);
      const dmdVector on = at(surface.get(), a, b);
      expectNear(find(surface, on).point, on, 2 * kTolerance);
    }
  }
}

// Two leaves, 0.6 apart, that are joined by a bend at x = 1.
TEST(dnrbSurfaceFindPoint, KnowsWhereItMayComeNearer) {
  const double knots[2][8] = {{0, 0, 0, 1, 2, 2, 2}, {0, 0, 1, 1}};
  double points[8][4];
  const double profile[4][2] = {{0, 0}, {1, 0}, {1, 0.6}, {0, 0.6}};
  for (int i = 0; i < 8; i++) {
    // The index runs along the profile first: points 0 to 3 have y = 0, points 4 to 7 have y = 1.
    dnrbHomogeneous({profile[i % 4][0], double(i / 4), profile[i % 4][1]}, 1, points[i]);
  }
  // Order 3 with 7 knots takes 4 control points along the profile, order 2 with 4 knots takes 2
  // across it.
  const Surface leaves(dnrbSurfaceCreate(3, 7, knots[0], 2, 4, knots[1], 4, 2, points, 0, 0));
  const double point[3] = {0.2, 0.5, 0.2};
  const Found nearest = find(leaves, point);
  // The profile is symmetric about u = 1, so this is the same place on the other leaf. The nearest
  // place has u near 0.1 and is about 0.2 from the point; this one is about 0.4 away.
  const double beyond[2] = {2 - nearest.uv[0], nearest.uv[1]};
  const struct {
    const char* name;
    const double* known;
    // The search adds 1.5 times the largest step between samples, about 0.15 here, so 0.1 reaches
    // to about 0.33 and still misses the leaf at 0.4.
    double distance;
    bool mayCome;
  } cases[] = {
      {"the other leaf is further away", nearest.uv, 0.1, false},
      {"the other leaf is as near", nearest.uv, 0.45, true},
      {"from the other leaf", beyond, 0.25, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(dnrbSurfaceMayComeNearer(leaves.get(), point, c.known, c.distance), c.mayCome);
  }
}

TEST(dnrbSurfaceFindPoint, TellsWhatItFound) {
  const Surface sphere(dnrbSurfaceCreateSphere(kO, kX, kY, kZ, 1, 0, 2 * kPi, -kPi / 2, kPi / 2));
  const Surface torus(
      dnrbSurfaceCreateTorus(kO, kX, kY, kZ, kX, kZ, kY, 1, 0.25, 0, 2 * kPi, 0, 2 * kPi));
  // This patch is the parallelogram (2u + v, v, 0), so u = v = 0.5 gives (1.5, 0.5, 0).
  const double corners[12] = {0, 0, 0, 2, 0, 0, 1, 1, 0, 3, 1, 0};
  const Surface flat(dnrbSurfaceCreateBilinear(corners));
  const double start[2] = {0.3, 0.8};
  const struct {
    const char* name;
    const Surface& surface;
    dmdVector target;
    const double* start;
    // For example, 0x3003 means that two points were found and neither is within the tolerance:
    // the torus comes no nearer to its centre than 1 - 0.25 = 0.75.
    int32_t flags;
    double u, v;  // negative: any
  } cases[] = {
      {"on a flat patch", flat, {1.5, 0.5, 0}, nullptr, 0x1, 0.5, 0.5},
      {"above it", flat, {1.5, 0.5, 7}, nullptr, 0x1001, 0.5, 0.5},
      {"beside it", flat, {0.5, -3, 1}, nullptr, 0x1001, 0.25, 0},
      {"beyond a corner", flat, {-1, -1, 0}, nullptr, 0x1001, 0, 0},
      {"the north pole, along two meridians", sphere, {0, 0, 1}, nullptr, 0x40003, -1, 1},
      {"the south pole from a start", sphere, {0, 0, -1}, start, 0x40001, 0.3, 0},
      {"two sides of a torus, as near", torus, {0, 0, 0}, nullptr, 0x3003, -1, -1},
      {"the seam of a sphere", sphere, {1, 0, 0}, nullptr, 0x3, -1, 0.5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Found found = find(c.surface, c.target, c.start);
    EXPECT_EQ(found.flags, c.flags) << std::hex << found.flags;
    if (c.u >= 0) { EXPECT_NEAR(found.uv[0], c.u, 1e-6); }
    if (c.v >= 0) { EXPECT_NEAR(found.uv[1], c.v, 1e-6); }
    if (found.flags & DNRB_FIND_SECOND) {
      EXPECT_NEAR(length(c.target - found.secondPoint), length(c.target - found.point), 1e-6);
      // Where these cases have two answers, they differ in u; on the seam, for instance, both ends
      // of the u range are the same point.
      EXPECT_GT(std::abs(found.uv[0] - found.second[0]), 0.1);
    }
  }
}

}  // namespace
