// Measures mesh stages with shapes that are difficult for them, in random order and orientation,
// and the triangulation of large outlines. The argument is the number of triangles or corners. The
// time should be proportional to n log n.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/polygon.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/duplicate.h"
#include "mesh/dot/stages/edge_reduce.h"
#include "mesh/dot/stages/edge_weld.h"
#include "mesh/dot/stages/hull.h"
#include "mesh/dot/stages/normals.h"
#include "mesh/dot/stages/orient.h"
#include "mesh/dot/stages/small_triangle.h"
#include "mesh/dot/stages/weld.h"

namespace {

using Point = std::array<float, 3>;
using Triangles = std::vector<std::array<Point, 3>>;

// The modulo makes position `count` give exactly the same floats as position 0, so rounding leaves
// no gap in closed shapes. `i` mustn't be negative, since its remainder would be negative too.
Point onCircle(int i, int count, double radius = 1, float z = 0) {
  const double angle = 2 * std::numbers::pi * (i % count) / count;
  return {float(radius * std::cos(angle)), float(radius * std::sin(angle)), z};
}

// With r rings and 2r sides, the sphere has 4r(r - 1) triangles, slightly fewer than `count`:
// 10000 gives 50 rings, 100 sides and 9800 triangles.
Triangles sphere(int count) {
  const int rings = static_cast<int>(std::sqrt(count / 4)), sides = 2 * rings;
  const auto at = [=](int i, int j) {
    const double angle = std::numbers::pi * i / rings;
    // The computed sine of pi isn't exactly zero, so the radius is set to 0 here to make all
    // points of a pole coincide.
    const bool isPole = i % rings == 0;
    return onCircle(j, sides, isPole ? 0 : std::sin(angle), float(std::cos(angle)));
  };
  Triangles triangles;
  for (int i = 0; i < rings; i++) {
    for (int j = 0; j < sides; j++) {
      // Each cell is cut in two, except at the poles, where one half would have two corners at the
      // same point.
      if (i > 0) triangles.push_back({at(i, j), at(i + 1, j), at(i, j + 1)});
      if (i < rings - 1) triangles.push_back({at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)});
    }
  }
  return triangles;
}

// Returns a disc of `count` triangles, which all meet at its centre.
Triangles hub(int count) {
  Triangles triangles;
  for (int i = 0; i < count; i++) {
    triangles.push_back({Point{}, onCircle(i, count), onCircle(i + 1, count)});
  }
  return triangles;
}

// Returns a disc of `count` triangles, which all meet at its centre. The disc is folded: it has a
// crease at each line from the centre to the rim.
Triangles foldedHub(int count) {
  // Odd rim points are raised. Their height shrinks with `count` just as the rim's spacing of
  // about 6.28 / count does, so the folds are equally steep at every size. `count` must be even,
  // or at(count) would differ in height from at(0).
  const auto at = [=](int i) { return onCircle(i, count, 1, i % 2 ? 100.0f / count : 0); };
  Triangles triangles;
  for (int i = 0; i < count; i++) triangles.push_back({Point{}, at(i), at(i + 1)});
  return triangles;
}

// Returns a strip of slivers, two per step. A step is 0.01 long but at most 3e-5 high, less than
// the 1e-4 that `removeSmall` passes. The heights alternate so that neighbours agree: step 0 ends
// at `high`, where step 1 begins.
Triangles rib(int count) {
  Triangles triangles;
  for (int i = 0; i < count / 2; i++) {
    const float x = i * 0.01f, next = x + 0.01f, low = 1e-5f, high = 3e-5f;
    triangles.push_back({Point{x, 0, 0}, {next, 0, 0}, {next, i % 2 ? low : high, 0}});
    triangles.push_back(
        {Point{x, 0, 0}, {next, i % 2 ? low : high, 0}, {x, i % 2 ? high : low, 0}});
  }
  return triangles;
}

// Returns closed cylinders with at least `count` triangles altogether. The flat ends of a cylinder
// are divided into another number of segments than its side, so the corners of their triangles
// don't meet.
Triangles cylinders(int count) {
  std::mt19937 random(1);
  Triangles triangles;
  // The size is checked only between whole cylinders of 200 to 276 triangles, so the result can
  // exceed `count` by up to 275.
  for (int n = 0; static_cast<int>(triangles.size()) < count; n++) {
    const float x = 3.0f * (n % 100), y = 3.0f * (n / 100);
    const auto rim = [=](int i, int sides, float z) {
      const Point p = onCircle(i, sides);
      return Point{p[0] + x, p[1] + y, z};
    };
    // With at least 50 segments, a chord is at most 1 - cos(pi / 50), about 0.002, away from the
    // circle, so the rims of side and lid nearly touch.
    const int sides = 50 + random() % 20;
    for (int i = 0; i < sides; i++) {
      triangles.push_back({rim(i, sides, 0), rim(i + 1, sides, 0), rim(i + 1, sides, 1)});
      triangles.push_back({rim(i, sides, 0), rim(i + 1, sides, 1), rim(i, sides, 1)});
    }
    for (const float z : {0.0f, 1.0f}) {
      // The lid at z = 0 runs the other way round, so that both lids face outwards like the side.
      const int lid = 50 + random() % 20, next = z > 0 ? 1 : -1;
      // Starting at `lid` instead of 0 keeps i - 1 from becoming negative.
      for (int i = lid; i < 2 * lid; i++) {
        triangles.push_back({Point{x, y, z}, rim(i, lid, z), rim(i + next, lid, z)});
      }
    }
  }
  return triangles;
}

using Stage = void (*)(dotOctree* octree);

void removeDuplicates(dotOctree* octree) { dotOctreeRemoveDuplicateTriangles(octree, kLodEvery); }

void weldEdges(dotOctree* octree) {
  dotGroupSetEdgeWeldTolerance(1e-3f);
  dotGroupEdgeWeldTriangles(octree, kLodEvery);
}

void weldPoints(dotOctree* octree) {
  dotGroupSetWeldParameters(2e-3f, -1, 0.9659f, 0.7071f);
  dotGroupWeldTriangles(octree, kLodEvery);
}

void removeSmall(dotOctree* octree) {
  dotGroupSetThinTriangleTolerance(1e-4f, 100);
  dotGroupRemoveSmallTriangles(octree, kLodEvery);
}

void orient(dotOctree* octree) {
  dotGroupSetLogicFlipMode(true);
  dotGroupLogicFlipTriangles(octree, kLodEvery);
}

void normals(dotOctree* octree) { dotGroupNormalise(octree, kLodEvery); }

void decimate(dotOctree* octree) {
  dotGroupSetDecimateParameters(0, 0, 1e-3f, 1e-3f, 0.9962f);
  dotGroupDecimateTriangles(octree, kLodEvery);
}

void reduceEdges(dotOctree* octree) {
  dotGroupSetEdgeReduceTolerance(0.02f);
  dotGroupEdgeReduceTriangles(octree, kLodEvery);
}

void hull(dotOctree* octree) { dotOctreeBoundingVolume(octree, kLodEvery); }

// Stages work on the octree in place, so each iteration builds a new one from the same shuffled
// triangles. Only the call of `run` is timed.
void stage(benchmark::State& state, Triangles (*shape)(int), Stage run) {
  Triangles triangles = shape(static_cast<int>(state.range()));
  std::mt19937 random(1);
  std::shuffle(triangles.begin(), triangles.end(), random);
  for (auto _ : state) {
    state.PauseTiming();
    dotOctree* octree = dotOctreeCreate();
    dotLodSet* set = dotLodSetCreate();
    dotOctreeAddLodSet(octree, set);
    dotGroup* group =
        dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr), nullptr, 0);
    for (const auto& corners : triangles) {
      dotVertex* v[3];
      for (int i = 0; i < 3; i++) {
        v[i] = dotOctreeAddVertex(octree, 0, corners[i].data(), nullptr, nullptr, nullptr);
      }
      // Only the orientation stage gets about half of its triangles reversed; the others keep the
      // winding of the shape.
      if (run == orient && random() % 2) std::swap(v[1], v[2]);
      dotGroupAddTriangle(octree, group, v[0], v[1], v[2]);
    }
    state.ResumeTiming();
    run(octree);
    state.PauseTiming();
    dotOctreeDelete(octree);
    // The timer must run again before the next iteration pauses it.
    state.ResumeTiming();
  }
  state.SetComplexityN(state.range());
}

// Three sizes, 10000 to 1000000, let the library fit the factor of n log n and report the
// deviation from it.
#define STAGE(run, shape)                             \
  BENCHMARK_CAPTURE(stage, run##_##shape, shape, run) \
      ->RangeMultiplier(10)                           \
      ->Range(10000, 1000000)                         \
      ->Complexity(benchmark::oNLogN)                 \
      ->Unit(benchmark::kMillisecond)
STAGE(removeDuplicates, sphere);
STAGE(weldEdges, sphere);
STAGE(weldEdges, cylinders);
STAGE(weldPoints, sphere);
STAGE(weldPoints, cylinders);
STAGE(weldPoints, hub);
STAGE(removeSmall, sphere);
STAGE(removeSmall, hub);
STAGE(removeSmall, rib);
STAGE(orient, sphere);
STAGE(orient, hub);
STAGE(normals, sphere);
STAGE(normals, hub);
STAGE(normals, foldedHub);
STAGE(decimate, sphere);
STAGE(decimate, hub);
STAGE(decimate, rib);
STAGE(reduceEdges, sphere);
STAGE(reduceEdges, hub);
STAGE(reduceEdges, rib);
STAGE(hull, sphere);

// The functions below describe outlines by their radius. The argument is the position on the
// outline: it runs from 0 to 1 while the outline goes round once.
double disc(double) { return 100; }
double wave(double part) { return 100 + 20 * std::sin(75 * part) + 3 * std::sin(1200 * part); }
// Makes spikes with radii from 10 to 100. With 100 corners, the argument of fmod grows by 1e5 per
// corner, which is 10 modulo 90, so the radius climbs by about 10 per corner and drops back after
// nine.
double noise(double part) { return 10 + std::fmod(part * 1e7, 90); }

// The angle grows from corner to corner and the radius functions stay positive, so each edge keeps
// to its own sector and the outline never crosses itself. The corners are created once, outside
// the timed loop, and all iterations share them and the group.
void outline(benchmark::State& state, double (*radius)(double)) {
  const int count = static_cast<int>(state.range());
  dotOctree* octree = dotOctreeCreate();
  std::vector<dotVertex*> loop;
  for (int i = 0; i < count; i++) {
    const Point p = onCircle(i, count, radius(double(i) / count));
    loop.push_back(dotOctreeAddVertex(octree, 0, p.data(), nullptr, nullptr, nullptr));
  }
  dotGroup* group = dotGroupCreate();
  for (auto _ : state) {
    const int result = dotPolygonTriangulate(octree, DOT_POLYGON_CHECK, group, count, loop.data(),
                                             nullptr, nullptr, nullptr);
    if (result != 0) state.SkipWithError("not cut");
  }
  dotGroupDelete(group);
  dotOctreeDelete(octree);
  state.SetComplexityN(state.range());
}

#define OUTLINE(radius)                      \
  BENCHMARK_CAPTURE(outline, radius, radius) \
      ->RangeMultiplier(10)                  \
      ->Range(10, 100000)                    \
      ->Complexity(benchmark::oNLogN)        \
      ->Unit(benchmark::kMicrosecond)
OUTLINE(disc);
OUTLINE(wave);
OUTLINE(noise);

}  // namespace
