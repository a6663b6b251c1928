#include "geometry/dnrb/surface_grid.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstring>
#include <limits>
#include <memory>
#include <utility>

#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"
#include "geometry/dnrb/surface_find.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr int32_t kSide = dnrbSurfaceSampleGrid::kSide;
using Block = dnrbSurfaceSampleGrid::Block;
using Box = dnrbSurfaceSampleGrid::Box;

// The middles of `parts` equal parts of each knot interval.
std::vector<double> sampleParameters(const dnrbKnotVector* vector, int32_t parts) {
  const auto order = static_cast<int32_t>(vector->order);
  const double* knots = vector->knots;
  std::vector<double> parameters;
  for (int32_t i = order - 1; i < vector->knotCount - order; i++) {
    if (knots[i] == knots[i + 1]) continue;
    const double part = (knots[i + 1] - knots[i]) / parts;
    for (int32_t k = 0; k < parts; k++) parameters.push_back(knots[i] + (k + 0.5) * part);
  }
  return parameters;
}

// Whether the surface has stayed as it was when it was sampled.
[[maybe_unused]] bool isCurrent(const dnrbSurfaceSampleGrid& grid, const dnrbSurface* surface) {
  double point[3];
  dnrbSurfaceGetPoint(surface, grid.uParameters[0], grid.vParameters[0], point);
  const double sample[3] = {grid.blocks[0].x[0], grid.blocks[0].y[0], grid.blocks[0].z[0]};
  return memcmp(point, sample, sizeof(point)) == 0;
}

struct Sample {
  int32_t u = 0;
  int32_t v = 0;
  double distance = std::numeric_limits<double>::max();  // squared

  // Of equal ones the last counts.
  bool isBetterThan(const Sample& other) const {
    if (distance != other.distance) return distance < other.distance;
    return u != other.u ? u > other.u : v > other.v;
  }
};

// One search: the squared distances of samples from a point.
class Search {
 public:
  Search(dnrbSurfaceSampleGrid* grid, const double point[3]) : grid_(grid), point_(point) {
    for (size_t b = 0; b < grid->boxes.size(); b++) {
      grid->boxes[b].distance = boxDistance(grid->boxes[b]);
      if (grid->boxes[b].distance < grid->boxes[nearest_].distance) nearest_ = b;
    }
  }

  // Calls `visit` with every sample no further away than `*limit`, which it may lower. With the
  // nearest block first, the limit is low for all others.
  template <class Visit>
  void forEachWithin(const double* limit, const Visit& visit) const {
    visitBlock(nearest_, limit, visit);
    for (size_t b = 0; b < grid_->boxes.size(); b++) {
      if (b != nearest_ && grid_->boxes[b].distance <= *limit) visitBlock(b, limit, visit);
    }
  }

  double distance(int32_t u, int32_t v) const { return grid_->distance(u, v, point_); }

 private:
  template <class Visit>
  void visitBlock(size_t b, const double* limit, const Visit& visit) const {
    const Block& block = grid_->blocks[b];
    double distances[kSide * kSide];
    for (int32_t i = 0; i < kSide * kSide; i++) distances[i] = block.distance(i, point_);
    const int32_t u = static_cast<int32_t>(b) / grid_->blocksV * kSide;
    const int32_t v = static_cast<int32_t>(b) % grid_->blocksV * kSide;
    for (int32_t i = 0; i < kSide * kSide; i++) {
      if (distances[i] <= *limit) visit(Sample{u + i / kSide, v + i % kSide, distances[i]});
    }
  }

  double boxDistance(const Box& box) const {
    double sum = 0;
    for (int k = 0; k < 3; k++) {
      // Of the two, the positive one if any.
      const double below = box.limits[k] - point_[k];
      const double above = point_[k] - box.limits[3 + k];
      const double outside = std::max(0.0, std::max(below, above));
      sum += outside * outside;
    }
    return sum;
  }

  const dnrbSurfaceSampleGrid* grid_;
  const double* point_;
  size_t nearest_ = 0;  // block
};

dnrbSurfaceSampleGrid* createGrid(const dnrbSurface* surface, std::vector<double> uParameters,
                                  std::vector<double> vParameters) {
  auto* grid = new dnrbSurfaceSampleGrid;
  grid->uParameters = std::move(uParameters);
  grid->vParameters = std::move(vParameters);
  const auto countU = static_cast<int32_t>(grid->uParameters.size());
  const auto countV = static_cast<int32_t>(grid->vParameters.size());
  grid->blocksV = (countV + kSide - 1) / kSide;
  const int32_t blocksU = (countU + kSide - 1) / kSide;
  for (int32_t b = 0; b < blocksU * grid->blocksV; b++) {
    Block& block = grid->blocks.emplace_back();
    Box& box = grid->boxes.emplace_back();
    std::fill_n(box.limits, 3, kInfinity);
    std::fill_n(box.limits + 3, 3, -kInfinity);
    for (int32_t i = 0; i < kSide * kSide; i++) {
      const int32_t u = b / grid->blocksV * kSide + i / kSide;
      const int32_t v = b % grid->blocksV * kSide + i % kSide;
      double point[3] = {kInfinity, kInfinity, kInfinity};
      if (u < countU && v < countV) {
        dnrbSurfaceGetPoint(surface, grid->uParameters[u], grid->vParameters[v], point);
        for (int k = 0; k < 3; k++) {
          box.limits[k] = std::min(box.limits[k], point[k]);
          box.limits[3 + k] = std::max(box.limits[3 + k], point[k]);
        }
      }
      block.x[i] = point[0];
      block.y[i] = point[1];
      block.z[i] = point[2];
    }
  }
  double squared = 0;
  for (int k = 0; k < 3; k++) {
    double low = kInfinity, high = -kInfinity;
    for (const Box& box : grid->boxes) {
      low = std::min(low, box.limits[k]);
      high = std::max(high, box.limits[3 + k]);
    }
    squared += (high - low) * (high - low);
  }
  grid->size = std::sqrt(squared);
  return grid;
}

// Several times as many samples, and some on the edges of the surface.
dnrbSurfaceSampleGrid* createFineGrid(const dnrbSurface* surface) {
  constexpr int32_t kFiner = 4;
  constexpr size_t kMostSamples = 1 << 16;  // they take 2 MB; large nets are dense as they are
  const dnrbKnotVector* const vectors[2] = {surface->knotsU, surface->knotsV};
  std::vector<double> parameters[2];
  for (int32_t finer = kFiner; finer > 0; finer /= 2) {
    for (int i = 0; i < 2; i++) {
      parameters[i] = sampleParameters(vectors[i], finer * static_cast<int32_t>(vectors[i]->order));
    }
    if (parameters[0].size() * parameters[1].size() <= kMostSamples) break;
  }
  double ranges[2][2];
  dnrbSurfaceGetRange(surface, ranges[0], ranges[1]);
  for (int i = 0; i < 2; i++) {
    parameters[i].insert(parameters[i].begin(), ranges[i][0]);
    parameters[i].push_back(ranges[i][1]);
  }
  return createGrid(surface, std::move(parameters[0]), std::move(parameters[1]));
}

}  // namespace

dnrbSurfaceSampleGrid* dnrbSurfaceSampleGridCreate(const dnrbSurface* surface) {
  const dnrbKnotVector *u = surface->knotsU, *v = surface->knotsV;
  return createGrid(surface, sampleParameters(u, static_cast<int32_t>(u->order)),
                    sampleParameters(v, static_cast<int32_t>(v->order)));
}

void dnrbSurfaceSampleGridDelete(dnrbSurfaceSampleGrid* grid) { delete grid; }

int32_t dnrbSurfaceFindStartPoints(dnrbSurface* surface, const double point[3],
                                   double (*starts)[2]) {
  // Times the smallest squared distance: between samples the surface may come much nearer.
  constexpr double kNearEnough = 100;
  if (!surface->sampleGrid) surface->sampleGrid = dnrbSurfaceSampleGridCreate(surface);
  dnrbSurfaceSampleGrid* grid = surface->sampleGrid;
  assert(isCurrent(*grid, surface));
  const Search search(grid, point);
  const auto store = [grid](const Sample& sample, double start[2]) {
    start[0] = grid->uParameters[sample.u];
    start[1] = grid->vParameters[sample.v];
  };

  Sample nearest;
  search.forEachWithin(&nearest.distance, [&](const Sample& sample) {
    if (sample.isBetterThan(nearest)) nearest = sample;
  });
  store(nearest, starts[0]);

  // Another valley of the distance: the sample halfway lies higher than both.
  Sample other;
  other.distance = std::min(kNearEnough * nearest.distance, other.distance);
  bool found = false;
  search.forEachWithin(&other.distance, [&](const Sample& sample) {
    if (std::abs(sample.u - nearest.u) + std::abs(sample.v - nearest.v) <= 2) return;
    if (found ? !sample.isBetterThan(other) : sample.distance >= other.distance) return;
    const int32_t u = (sample.u + nearest.u) / 2;
    const int32_t v = (sample.v + nearest.v) / 2;
    const double halfway =
        search.distance(u == sample.u ? nearest.u : u, v == sample.v ? nearest.v : v);
    if (halfway <= sample.distance) return;
    other = sample;
    found = true;
  });
  if (!found) return 1;
  store(other, starts[1]);
  return 2;
}

std::vector<std::array<double, 2>> dnrbSurfaceFindValleys(const dnrbSurface* surface,
                                                          const double point[3]) {
  assert(surface->sampleGrid);
  std::unique_ptr<dnrbSurfaceSampleGrid>& grid = surface->sampleGrid->finer;
  if (!grid) grid.reset(createFineGrid(surface));
  assert(isCurrent(*grid, surface));
  const auto countU = static_cast<int32_t>(grid->uParameters.size());
  const auto countV = static_cast<int32_t>(grid->vParameters.size());
  std::vector<double> distances;
  for (int32_t u = 0; u < countU; u++) {
    for (int32_t v = 0; v < countV; v++) distances.push_back(grid->distance(u, v, point));
  }
  const auto isLowest = [&](int32_t u, int32_t v) {
    const double here = distances[u * countV + v];
    for (int32_t i = std::max(u - 1, 0); i <= std::min(u + 1, countU - 1); i++) {
      for (int32_t j = std::max(v - 1, 0); j <= std::min(v + 1, countV - 1); j++) {
        if (distances[i * countV + j] < here) return false;
      }
    }
    return true;
  };
  std::vector<std::pair<double, std::array<double, 2>>> valleys;
  for (int32_t u = 0; u < countU; u++) {
    for (int32_t v = 0; v < countV; v++) {
      if (!isLowest(u, v)) continue;
      valleys.push_back({distances[u * countV + v], {grid->uParameters[u], grid->vParameters[v]}});
    }
  }
  std::sort(valleys.begin(), valleys.end());
  std::vector<std::array<double, 2>> starts;
  for (const auto& valley : valleys) starts.push_back(valley.second);
  return starts;
}
