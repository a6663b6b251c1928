// Measures the search for the parameters of points on exact surfaces, and the projection of edges
// into parameter planes.
//
// The argument is the type of surface (dglSurfaceType). The "From" variant starts each search at
// the result of the previous one. Times are for one point or one edge.
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/spaces/curve_space.h"
#include "geometry/dgl/test_surfaces.h"

namespace {

constexpr double kTolerance = 1e-6;

// Returns a closed edge, a curve in space that lies on the surface and away from the limits of its
// parameters.
ExactCurve makeEdge(const dglSurface* surface) {
  const double *u = surface->rangeU, *v = surface->rangeV;
  const double centre[3] = {0.5 * (u[0] + u[1]), 0.5 * (v[0] + v[1]), 0};
  const double x[3] = {0.3 * (u[1] - u[0]), 0, 0}, y[3] = {0, 0.3 * (v[1] - v[0]), 0};
  const ExactCurve psCurve(dglCurveCreateEllipse(centre, x, y, nullptr, 1, 1));
  return ExactCurve(dglMSCurveFromPSCurve(surface, psCurve.get(), kTolerance));
}

struct Fixture {
  ExactSurface surface;
  ExactCurve edge;
  std::vector<dmdVector> points;

  explicit Fixture(int64_t type) {
    Random random(3);
    surface = randomSurface(random, static_cast<dglSurfaceType>(type));
    edge = makeEdge(surface.get());
    for (int i = 0; i < 1000; i++) points.push_back(at(edge.get(), i / 1000.0));
  }
};

void find(benchmark::State& state, bool guided) {
  const Fixture f(state.range(0));
  double uv[2], foot[3], point[3];
  size_t i = 0;
  dglSurfaceFindPoint(f.surface.get(), nullptr, (f.points[0].store(point), point), kTolerance, uv,
                      foot, nullptr, nullptr);
  for (auto _ : state) {
    f.points[i++ % f.points.size()].store(point);
    const double guess[2] = {uv[0], uv[1]};
    benchmark::DoNotOptimize(dglSurfaceFindPoint(f.surface.get(), guided ? guess : nullptr, point,
                                                 kTolerance, uv, foot, nullptr, nullptr));
  }
}

void findPoint(benchmark::State& state) { find(state, false); }
void findPointFrom(benchmark::State& state) { find(state, true); }

void projectEdge(benchmark::State& state) {
  const Fixture f(state.range(0));
  int32_t controlPoints = 0;
  for (auto _ : state) {
    const ExactCurve psCurve(dglPSCurveFromMSCurve(f.surface.get(), f.edge.get(), kTolerance));
    if (psCurve->type != DGL_CURVE_NURB) continue;
    controlPoints = static_cast<const dnrbCurve*>(psCurve->data)->polygon->controlPointCount;
  }
  state.counters["controlPoints"] = controlPoints;
}

}  // namespace

BENCHMARK(findPoint)->DenseRange(1, 9);
BENCHMARK(findPointFrom)->DenseRange(1, 9);
BENCHMARK(projectEdge)->DenseRange(1, 9)->Unit(benchmark::kMicrosecond);
