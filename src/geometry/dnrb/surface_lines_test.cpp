/*
 * Checks which parameters are kept for the triangles of a surface, and the text that describes a
 * surface record. lines() copies the two returned arrays into vectors and frees them, so that
 * whole lists can be compared. Exact values are expected for simple shapes; on random surfaces the
 * distance of the dropped samples is measured instead.
 */
#include "geometry/dnrb/surface_lines.h"

#include <gtest/gtest.h>

#include <numbers>

#include "geometry/dnrb/dump.h"
#include "geometry/dnrb/surface_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

using List = std::vector<double>;
const double kO[3] = {}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

struct Lines {
  List u, v;
};

Lines lines(const dnrbSurface* surface, double tolerance) {
  uint32_t countU, countV;
  double *u, *v;
  dnrbSurfaceGetTessellationParameters(surface, tolerance, &countU, &u, &countV, &v);
  Lines result = {{u, u + countU}, {v, v + countV}};
  free(u);
  free(v);
  return result;
}

TEST(dnrbSurfaceLines, StraightDirectionsNeedTheirEndsOnly) {
  const double corners[12] = {0, 0, 0, 2, 0, 0, 1, 1, 0, 3, 1, 0};
  const Lines flat = lines(Surface(dnrbSurfaceCreateBilinear(corners)).get(), 0.01);
  EXPECT_EQ(flat.u, (List{0, 1}));
  EXPECT_EQ(flat.v, (List{0, 1}));
  const Surface cylinder(dnrbSurfaceCreateCylinder(kO, kX, kY, kZ, 1, 2, 0, 2 * std::numbers::pi));
  const Lines round = lines(cylinder.get(), 0.01);
  // Without the sample at 0.125, one chord would span 90 degrees and miss it by 1 - cos(45
  // degrees) = 0.29, more than 0.01.
  EXPECT_EQ(round.u, (List{0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1}));
  EXPECT_EQ(round.v, (List{0, 1}));
  // The tolerance exceeds the whole cylinder, yet the joints of the quarter arcs stay, because
  // they are marked before any thinning.
  EXPECT_EQ(lines(cylinder.get(), 10).u, (List{0, 0.25, 0.5, 0.75, 1}));
}

// Every sampled point that a polyline left out lies near the polyline through those that stayed.
TEST(dnrbSurfaceLines, StayWithinTheTolerance) {
  Random random(50);
  for (int round = 0; round < 20; round++) {
    const Surface surface = random.surface(4, random.whole(4, 9), 3, random.whole(3, 8), round % 2);
    const Lines all = lines(surface.get(), 0);
    const double tolerance = 0.05;
    const Lines kept = lines(surface.get(), tolerance);
    EXPECT_LE(kept.u.size(), all.u.size());
    // The lines along u were thinned at the sampled values of v, so the tolerance is promised
    // there and not in between.
    for (const double v : all.v) {
      for (size_t i = 1; i < kept.u.size(); i++) {
        const dmdVector a = at(surface.get(), kept.u[i - 1], v);
        const dmdVector b = at(surface.get(), kept.u[i], v);
        for (const double u : all.u) {
          if (u <= kept.u[i - 1] || u >= kept.u[i]) continue;
          const dmdVector way = b - a, p = at(surface.get(), u, v) - a;
          // Clamping measures the distance from the segment between two kept points, not from the
          // endless line through them.
          const double share = std::clamp(dot(p, way) / squaredLength(way), 0.0, 1.0);
          EXPECT_LE(length(p - share * way), tolerance + 1e-9);
        }
      }
    }
  }
}

TEST(dnrbDump, PrintsRecords) {
  const double corners[12] = {0, 0, 0, 0.1, 0, 0, 0, 1, 0, 1, 1, 0};
  const Surface flat(dnrbSurfaceCreateBilinear(corners));
  testing::internal::CaptureStderr();
  dnrbSurfaceDump(flat.get(), 2);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "  degreeU    : 1\n  degreeV    : 1\n"
            "  controlPointCountU : 2\n  controlPointCountV : 2\n"
            "    [0, 0] { 0, 0, 0, 1 }\n    [1, 0] { 0.1, 0, 0, 1 }\n"
            "    [0, 1] { 0, 1, 0, 1 }\n    [1, 1] { 1, 1, 0, 1 }\n"
            "  knotCountU : 4\n    0 0 1 1\n  knotCountV : 4\n    0 0 1 1\n");
}

}  // namespace
