// Measures the evaluation and the search of NURB surfaces, which dominate trimming and
// tessellation.
//
// The argument is the number of control points in each direction of a wavy bicubic surface. Times
// are for one point.
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <vector>

#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"
#include "geometry/dnrb/surface_find.h"
#include "geometry/dnrb/surface_lines.h"

namespace {

struct Wave {
  dnrbSurface* surface;
  std::vector<double> parameters;  // pairs of u and v
  size_t next = 0;

  explicit Wave(int32_t count) {
    std::vector<double> knots(4);
    for (int32_t i = 1; i <= count - 3; i++) knots.push_back(i);
    knots.insert(knots.end(), 3, count - 3);
    std::vector<double> points;
    for (int32_t j = 0; j < count; j++) {
      for (int32_t i = 0; i < count; i++) {
        points.insert(points.end(), {double(i), double(j), std::sin(i) * std::cos(0.7 * j), 1});
      }
    }
    surface = dnrbSurfaceCreate(4, count + 4, knots.data(), 4, count + 4, knots.data(), count,
                                count, reinterpret_cast<double(*)[4]>(points.data()), 1, 0);
    std::mt19937 generator(1);
    std::uniform_real_distribution<double> parameter(0, count - 3);
    for (int i = 0; i < 2048; i++) parameters.push_back(parameter(generator));
  }
  Wave(const Wave&) = delete;
  ~Wave() { dnrbSurfaceDelete(surface); }

  const double* uv() {
    next = (next + 2) % parameters.size();
    return &parameters[next];
  }
};

void point(benchmark::State& state) {
  Wave wave(static_cast<int32_t>(state.range()));
  double out[3];
  for (auto _ : state) {
    const double* uv = wave.uv();
    dnrbSurfaceGetPoint(wave.surface, uv[0], uv[1], out);
    benchmark::DoNotOptimize(out);
  }
}
BENCHMARK(point)->Arg(8)->Arg(100);

void normal(benchmark::State& state) {
  Wave wave(static_cast<int32_t>(state.range()));
  double out[3];
  for (auto _ : state) {
    const double* uv = wave.uv();
    dnrbSurfaceGetNormal(wave.surface, uv[0], uv[1], out);
    benchmark::DoNotOptimize(out);
  }
}
BENCHMARK(normal)->Arg(8);

// Measures finding the parameters of a point. The points lie slightly off the surface, like those
// of the curves that bound a face.
void find(benchmark::State& state) {
  Wave wave(static_cast<int32_t>(state.range()));
  double target[3], best[2], bestPoint[3];
  for (auto _ : state) {
    const double* uv = wave.uv();
    dnrbSurfaceGetPoint(wave.surface, uv[0], uv[1], target);
    target[2] += 1e-5;
    dnrbSurfaceFindPoint(wave.surface, 1e-4, nullptr, target, best, bestPoint, nullptr, nullptr);
    benchmark::DoNotOptimize(best);
  }
}
BENCHMARK(find)->Arg(8)->Arg(100);

void lines(benchmark::State& state) {
  const Wave wave(static_cast<int32_t>(state.range()));
  for (auto _ : state) {
    uint32_t countU, countV;
    double *u, *v;
    dnrbSurfaceGetTessellationParameters(wave.surface, 0.01, &countU, &u, &countV, &v);
    free(u);
    free(v);
  }
}
BENCHMARK(lines)->Arg(8)->Arg(100);

}  // namespace
