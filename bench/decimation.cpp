// Compares the decimation of a torus with normals with that of meshoptimizer at the same tolerance.
// The argument is the number of triangles.
//
//   per_triangle   time in seconds
//   left           percentage of triangles that are left
//   error          greatest distance from the torus, relative to the tolerance
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#ifdef MESHOPTIMIZER
#include <meshoptimizer.h>
#endif

namespace {

// The radius of the circle along which the tube runs, and the radius of the tube itself. The torus
// lies around the z axis, so its outermost points are 40 + 12 = 52 away from that axis.
constexpr double kRing = 40, kTube = 12;
constexpr float kTolerance = 0.02f;

using Point = std::array<float, 3>;

struct Torus {
  std::vector<Point> points, normals;
  std::vector<uint32_t> corners;

  // Builds a grid of `around` by `across` squares with two triangles each, so about around²
  // triangles. The number is rounded down: 250000 gives 500 x 250 squares and exactly 250000
  // triangles, but 20000 gives 141 x 70 squares and 19740 triangles. Results are therefore based
  // on the size of `corners`, not on the argument.
  explicit Torus(int64_t triangles) {
    const int around = static_cast<int>(std::sqrt(triangles)), across = around / 2;
    // Wraps both indices, so that the last row and column use the points of the first again. This
    // closes the surface without a seam or duplicate points.
    const auto at = [=](int i, int j) {
      return static_cast<uint32_t>(i % around * across + j % across);
    };
    for (int i = 0; i < around; i++) {
      for (int j = 0; j < across; j++) {
        // `u` runs around the ring and `v` around the tube. The normal has length 1 by
        // construction, and the point is the centre of the tube at `u` plus kTube times that
        // normal.
        const double u = 2 * std::numbers::pi * i / around, v = 2 * std::numbers::pi * j / across;
        const double nx = std::cos(v) * std::cos(u), ny = std::cos(v) * std::sin(u);
        normals.push_back({float(nx), float(ny), float(std::sin(v))});
        points.push_back({float(kRing * std::cos(u) + kTube * nx),
                          float(kRing * std::sin(u) + kTube * ny), float(kTube * std::sin(v))});
        // The two triangles share the diagonal from a to c. Their corners run counterclockwise
        // when seen from outside, which agrees with the normals.
        const uint32_t a = at(i, j), b = at(i + 1, j), c = at(i + 1, j + 1), d = at(i, j + 1);
        corners.insert(corners.end(), {a, b, c, a, c, d});
      }
    }
  }
};

// Returns how far a triangle is from the surface of the torus: the greatest distance at its centre
// and at the middle of its three sides.
double errorOf(const float* a, const float* b, const float* c) {
  // Weights of the three corners for each measured place: the centre first, then the middles of
  // the sides.
  constexpr double kPlaces[][3] = {
      {1 / 3.0, 1 / 3.0, 1 / 3.0}, {0.5, 0.5, 0}, {0, 0.5, 0.5}, {0.5, 0, 0.5}};
  double error = 0;
  for (const double* w : kPlaces) {
    double p[3];
    for (int i = 0; i < 3; i++) p[i] = w[0] * a[i] + w[1] * b[i] + w[2] * c[i];
    // The inner hypot is the distance from the z axis; subtracting kRing leaves the offset from
    // the centre of the tube. The point (51.9, 0, 0) gives 11.9, hence an error of 0.1. Points
    // inside and outside the tube count alike.
    const double toTube = std::hypot(std::hypot(p[0], p[1]) - kRing, p[2]);
    error = std::max(error, std::fabs(toTube - kTube));
  }
  return error;
}

void report(benchmark::State& state, size_t triangles, size_t left, double error) {
  const auto count = static_cast<double>(triangles);
  // The library multiplies the count by the number of iterations and divides it by the elapsed
  // time; kInvert turns this rate into seconds per triangle.
  state.counters["per_triangle"] = benchmark::Counter(
      count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
  state.counters["left"] = 100 * static_cast<double>(left) / count;
  state.counters["error"] = error / kTolerance;
}

void ours(benchmark::State& state) {
  const Torus torus(state.range());
  size_t left = 0;
  double error = 0;
  for (auto _ : state) {
    // Decimation changes the group, so each pass builds a new octree while the clock stands still.
    // Only dotGroupDecimateTriangles is timed.
    state.PauseTiming();
    dotOctree* octree = dotOctreeCreate();
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(octree, set);
    dotGroup* group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr),
                                     nullptr, DOT_VERTEX_NORMAL);
    for (size_t i = 0; i < torus.corners.size(); i += 3) {
      dotVertex* v[3];
      for (int k = 0; k < 3; k++) {
        const uint32_t corner = torus.corners[i + k];
        // A point of the grid is passed six times, once for each triangle that uses it, always
        // with the same position and normal.
        v[k] = dotOctreeAddVertex(octree, DOT_VERTEX_NORMAL, torus.points[corner].data(),
                                  torus.normals[corner].data(), nullptr, nullptr);
      }
      dotGroupAddTriangle(octree, group, v[0], v[1], v[2]);
    }
    // Receives neither the octree nor the group, so it must be called before the decimation that
    // is to use these values.
    dotGroupSetDecimateParameters(0, 0, kTolerance, kTolerance, 0.9962f);
    state.ResumeTiming();
    dotGroupDecimateTriangles(octree, 0);
    state.PauseTiming();
    // The result is read before the octree is deleted. Each pass overwrites both variables, so the
    // report describes the last one.
    left = group->triangleCount;
    error = 0;
    for (const dotTriangle* t = group->triangles; t; t = t->next) {
      error = std::max(error, errorOf(t->corners[0]->coord->pos, t->corners[1]->coord->pos,
                                      t->corners[2]->coord->pos));
    }
    dotOctreeDelete(octree);
    state.ResumeTiming();
  }
  report(state, torus.corners.size() / 3, left, error);
}
BENCHMARK(ours)->Arg(20000)->Arg(250000)->Unit(benchmark::kMillisecond);

#ifdef MESHOPTIMIZER
void meshoptimizer(benchmark::State& state) {
  const Torus torus(state.range());
  // meshoptimizer expects its error limit relative to the largest extent of the mesh, here 2 * (40
  // + 12) = 104. So 0.02 becomes about 0.00019.
  const auto extent = static_cast<float>(2 * (kRing + kTube));
  std::vector<uint32_t> corners(torus.corners.size());
  size_t left = 0;
  for (auto _ : state) {
    // The target of 0 indices can't be what ends the simplification, so the error limit decides.
    // The indices go to a separate array, which must have room for as many as the input; `torus`
    // stays unchanged for the next pass.
    left = meshopt_simplify(corners.data(), torus.corners.data(), torus.corners.size(),
                            torus.points[0].data(), torus.points.size(), sizeof(Point), 0,
                            kTolerance / extent, 0, nullptr);
  }
  // Measured once after the loop, from the indices of the last pass, so that it doesn't add to the
  // time. `left` counts indices here, not triangles, hence the division by 3 below.
  double error = 0;
  for (size_t i = 0; i < left; i += 3) {
    error = std::max(error,
                     errorOf(torus.points[corners[i]].data(), torus.points[corners[i + 1]].data(),
                             torus.points[corners[i + 2]].data()));
  }
  report(state, torus.corners.size() / 3, left / 3, error);
}
BENCHMARK(meshoptimizer)->Arg(20000)->Arg(250000)->Unit(benchmark::kMillisecond);
#endif

}  // namespace
