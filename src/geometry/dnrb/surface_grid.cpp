#include "geometry/dnrb/surface_grid.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <limits>
#include <memory>
#include <utility>

#include "geometry/dnrb/basis.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"
#include "geometry/dnrb/surface_find.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr int32_t kSide = dnrbSurfaceSampleGrid::kSide;
using Block = dnrbSurfaceSampleGrid::Block;
using Box = dnrbSurfaceSampleGrid::Box;

// Returns the parameters at which the surface is sampled in one direction: each knot interval is
// divided into `parts` equal parts, and the middles of these parts are returned.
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

// Whether the stored sample points still lie on the surface. Only the first one is checked.
[[maybe_unused]] bool isCurrent(const dnrbSurfaceSampleGrid& grid, const dnrbSurface* surface) {
  constexpr double kRounding = 1e-9;  // relative to the surface's size
  double point[3];
  dnrbSurfaceGetPoint(surface, grid.uParameters[0], grid.vParameters[0], point);
  return !(grid.distance(0, 0, point) > kRounding * kRounding * grid.size * grid.size);
}

struct Sample {
  int32_t u = 0;
  int32_t v = 0;
  double distance = std::numeric_limits<double>::max();  // squared

  // Whether this sample of the surface is nearer than `other` to the point from which `distance` is
  // measured. Of two equally near samples, the one with the higher index u counts as better or, if
  // that is the same, the one with the higher v.
  bool isBetterThan(const Sample& other) const {
    if (distance != other.distance) return distance < other.distance;
    return u != other.u ? u > other.u : v > other.v;
  }
};

double boxDistance(const Box& box, const double point[3]) {  // squared
  double sum = 0;
  for (int k = 0; k < 3; k++) {
    // The point can only be outside on one side of the box, so `below` and `above` are never both
    // positive.
    const double below = box.limits[k] - point[k];
    const double above = point[k] - box.limits[3 + k];
    const double outside = std::max(0.0, std::max(below, above));
    sum += outside * outside;
  }
  return sum;
}

// Finds the samples of the surface that lie near a point. All distances in this class are squared.
class Search {
 public:
  Search(dnrbSurfaceSampleGrid* grid, const double point[3]) : grid_(grid), point_(point) {
    for (size_t b = 0; b < grid->boxes.size(); b++) {
      grid->boxes[b].distance = boxDistance(grid->boxes[b], point);
      if (grid->boxes[b].distance < grid->boxes[nearest_].distance) nearest_ = b;
    }
  }

  // Calls `visit` with every sample whose squared distance is at most `*limit`. `visit` may lower
  // the limit. Samples are stored in blocks. The block that is nearest to the point comes first, so
  // that the limit is already low for the others.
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

  const dnrbSurfaceSampleGrid* grid_;
  const double* point_;
  size_t nearest_ = 0;  // index of the block with the nearest sample
};

// The values of the basis functions at each of the given parameters, computed once and used for
// many curves.
class Basis {
 public:
  Basis(const dnrbKnotVector* vector, const std::vector<double>& parameters)
      : order_(static_cast<int32_t>(vector->order)), values_(order_ * parameters.size()) {
    for (const double t : parameters) {
      const int32_t span = dnrbKnotVectorFindSpan(vector, t);
      dnrbBasisFunctions(vector, t, span, &values_[order_ * firsts_.size()]);
      firsts_.push_back(span - order_ + 1);
    }
  }

  // Computes the point at parameter number i of the curve with these control points.
  void sum(size_t i, const double (*points)[4], double total[4]) const {
    const double* values = &values_[order_ * i];
    points += firsts_[i];
    dnrbPointSum sum;
    for (int32_t j = 0; j < order_; j++) sum.add(values[j], points[j]);
    sum.store(total);
  }

 private:
  int32_t order_;
  std::vector<double> values_;
  std::vector<int32_t> firsts_;  // first control point for each parameter
};

// Creates the samples at all pairs of the given parameters. They are computed line by line, since
// the surface is a curve along each line.
dnrbSurfaceSampleGrid* createGrid(const dnrbSurface* surface, std::vector<double> uParameters,
                                  std::vector<double> vParameters) {
  auto* grid = new dnrbSurfaceSampleGrid;
  const auto countU = static_cast<int32_t>(uParameters.size());
  const auto countV = static_cast<int32_t>(vParameters.size());
  grid->blocksV = (countV + kSide - 1) / kSide;
  const int32_t blocksU = (countU + kSide - 1) / kSide;
  Block emptyBlock;
  for (double* values : {emptyBlock.x, emptyBlock.y, emptyBlock.z}) {
    std::fill_n(values, kSide * kSide, kInfinity);
  }
  const Box emptyBox = {
      {kInfinity, kInfinity, kInfinity, -kInfinity, -kInfinity, -kInfinity}, 0, 0};
  grid->blocks.assign(blocksU * grid->blocksV, emptyBlock);
  grid->boxes.assign(blocksU * grid->blocksV, emptyBox);

  const Basis basisU(surface->knotsU, uParameters), basisV(surface->knotsV, vParameters);
  const int32_t rows = surface->net->controlPointCountU;
  const std::unique_ptr<double[][4]> line(new double[rows][4]);
  for (int32_t v = 0; v < countV; v++) {
    for (int32_t r = 0; r < rows; r++) basisV.sum(v, surface->net->rows[r], line[r]);
    for (int32_t u = 0; u < countU; u++) {
      double point[4];
      basisU.sum(u, line.get(), point);
      const double weight = surface->rational ? point[3] : 1;
      const int32_t b = u / kSide * grid->blocksV + v / kSide;
      const int32_t i = u % kSide * kSide + v % kSide;
      double* const values[3] = {grid->blocks[b].x, grid->blocks[b].y, grid->blocks[b].z};
      double* limits = grid->boxes[b].limits;
      for (int k = 0; k < 3; k++) {
        const double value = values[k][i] = point[k] / weight;
        limits[k] = std::min(limits[k], value);
        limits[3 + k] = std::max(limits[3 + k], value);
      }
    }
  }
  grid->uParameters = std::move(uParameters);
  grid->vParameters = std::move(vParameters);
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

void measureSteps(dnrbSurfaceSampleGrid* grid) {
  const auto countU = static_cast<int32_t>(grid->uParameters.size());
  const auto countV = static_cast<int32_t>(grid->vParameters.size());
  const auto measure = [grid](int32_t u, int32_t v, int32_t nextU, int32_t nextV) {
    const double distance = grid->distance(nextU, nextV, grid->point(u, v).data());
    for (const int32_t b : {grid->blockOf(u, v), grid->blockOf(nextU, nextV)}) {
      grid->boxes[b].step = std::max(grid->boxes[b].step, distance);
    }
  };
  for (int32_t u = 0; u < countU; u++) {
    for (int32_t v = 0; v < countV; v++) {
      if (u + 1 < countU) measure(u, v, u + 1, v);
      if (v + 1 < countV) measure(u, v, u, v + 1);
    }
  }
  for (Box& box : grid->boxes) box.step = std::sqrt(box.step);
}

// Whether the parameter `t` lies beside sample i: between the sample before it and the one after
// it.
bool isBeside(const std::vector<double>& parameters, int32_t i, double t) {
  const auto last = static_cast<int32_t>(parameters.size()) - 1;
  return parameters[std::max(i - 1, 0)] <= t && t <= parameters[std::min(i + 1, last)];
}

// Returns how far the surface at a sample is from the straight line between the neighbouring
// samples. For a point that is further away than this, the distance has only one minimum near the
// sample.
double measureBend(const dnrbSurfaceSampleGrid& grid, int32_t u, int32_t v) {
  const auto bend = [&grid](const std::vector<double>& parameters, int32_t i, const auto& pointAt) {
    const auto last = static_cast<int32_t>(parameters.size()) - 1;
    i = std::clamp(i, 1, last - 1);
    const double share =
        (parameters[i] - parameters[i - 1]) / (parameters[i + 1] - parameters[i - 1]);
    const dmdVector before = pointAt(i - 1).data(), after = pointAt(i + 1).data();
    return length(before + share * (after - before) - pointAt(i).data());
  };
  return std::max(bend(grid.uParameters, u, [&](int32_t i) { return grid.point(i, v); }),
                  bend(grid.vParameters, v, [&](int32_t i) { return grid.point(u, i); }));
}

// Creates a grid of sample points on the surface. It has several times as many points as the grid
// from which a search normally starts, and some of them lie on the edges of the surface.
dnrbSurfaceSampleGrid* createFineGrid(const dnrbSurface* surface) {
  constexpr int32_t kFiner = 4;
  // Largest number of samples in the finer grid; they take 2 MB. A surface with many control points
  // has many samples anyway.
  constexpr size_t kMostSamples = 1 << 16;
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
  dnrbSurfaceSampleGrid* grid =
      createGrid(surface, std::move(parameters[0]), std::move(parameters[1]));
  measureSteps(grid);
  return grid;
}

const dnrbSurfaceSampleGrid& getFineGrid(dnrbSurface* surface) {
  if (!surface->sampleGrid) surface->sampleGrid = dnrbSurfaceSampleGridCreate(surface);
  std::unique_ptr<dnrbSurfaceSampleGrid>& grid = surface->sampleGrid->finer;
  if (!grid) grid.reset(createFineGrid(surface));
  assert(isCurrent(*grid, surface));
  return *grid;
}

// Finds samples of the finer grid near which the surface may be nearer to `point` than `distance`.
// `known` (u, v) is the nearest place that an earlier search has found, so the samples beside it
// are left out, unless the surface bends a lot there.
class FineSearch {
 public:
  FineSearch(dnrbSurface* surface, const double point[3], const double known[2], double distance)
      : grid_(getFineGrid(surface)), point_(point), known_(known), distance_(distance) {}

  // Calls `visit` with every sample that has a place on the surface around it, up to the next
  // samples, that may be nearer to the point than `distance_`.
  template <class Visit>
  void forEachNear(const Visit& visit) const {
    // No place on the surface is expected to be further from the nearest sample than this factor
    // times the largest distance between neighbouring samples. On a flat surface, half the diagonal
    // of a square would do, a factor of 0.71. It is doubled for surfaces that curl between the
    // samples.
    constexpr double kArc = 1.5;
    for (size_t b = 0; b < grid_.boxes.size(); b++) {
      const double reach = distance_ + kArc * grid_.boxes[b].step, limit = reach * reach;
      if (boxDistance(grid_.boxes[b], point_) > limit) continue;
      const int32_t u = static_cast<int32_t>(b) / grid_.blocksV * kSide;
      const int32_t v = static_cast<int32_t>(b) % grid_.blocksV * kSide;
      for (int32_t i = 0; i < kSide * kSide; i++) {
        const double here = grid_.blocks[b].distance(i, point_);
        if (here <= limit && here < kInfinity) visit(Sample{u + i / kSide, v + i % kSide, here});
      }
    }
  }

  // Whether the surface bends so much at the sample that the distance to the point may have several
  // minimums between the neighbouring samples.
  bool bends(const Sample& sample) const {
    return measureBend(grid_, sample.u, sample.v) >= distance_;
  }
  bool isInNewValley(const Sample& sample) const {
    if (!isLowest(sample)) return false;
    const bool isKnown = isBeside(grid_.uParameters, sample.u, known_[0]) &&
                         isBeside(grid_.vParameters, sample.v, known_[1]);
    return !isKnown || bends(sample);
  }
  std::array<double, 2> placeOf(const Sample& sample) const {
    return {grid_.uParameters[sample.u], grid_.vParameters[sample.v]};
  }

 private:
  bool isLowest(const Sample& sample) const {
    const auto lastU = static_cast<int32_t>(grid_.uParameters.size()) - 1;
    const auto lastV = static_cast<int32_t>(grid_.vParameters.size()) - 1;
    for (int32_t u = std::max(sample.u - 1, 0); u <= std::min(sample.u + 1, lastU); u++) {
      for (int32_t v = std::max(sample.v - 1, 0); v <= std::min(sample.v + 1, lastV); v++) {
        if (grid_.distance(u, v, point_) < sample.distance) return false;
      }
    }
    return true;
  }

  const dnrbSurfaceSampleGrid& grid_;
  const double* point_;
  const double* known_;
  double distance_;
};

}  // namespace

dnrbSurfaceSampleGrid* dnrbSurfaceSampleGridCreate(const dnrbSurface* surface) {
  const dnrbKnotVector *u = surface->knotsU, *v = surface->knotsV;
  return createGrid(surface, sampleParameters(u, static_cast<int32_t>(u->order)),
                    sampleParameters(v, static_cast<int32_t>(v->order)));
}

void dnrbSurfaceSampleGridDelete(dnrbSurfaceSampleGrid* grid) { delete grid; }

int32_t dnrbSurfaceFindStartPoints(dnrbSurface* surface, const double point[3],
                                   double (*starts)[2]) {
  // A search for the nearest point may need a second start, when the surface comes near in two
  // places. The second start is chosen among the samples whose squared distance is at most this
  // many times the smallest one. The limit is high, since the surface may come much nearer between
  // samples.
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

  // Look for a second minimum of the distance: a sample that is near, while the sample halfway
  // between it and the nearest one is further away than both.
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

std::vector<std::array<double, 2>> dnrbSurfaceFindNearSamples(dnrbSurface* surface,
                                                              const double point[3],
                                                              const double known[2],
                                                              double distance, size_t most) {
  const FineSearch search(surface, point, known, distance);
  std::vector<Sample> samples;
  search.forEachNear([&](const Sample& sample) {
    if (search.isInNewValley(sample) || search.bends(sample)) samples.push_back(sample);
  });
  most = std::min(most, samples.size());
  std::partial_sort(samples.begin(), samples.begin() + most, samples.end(),
                    [](const Sample& a, const Sample& b) { return a.isBetterThan(b); });
  std::vector<std::array<double, 2>> places;
  for (size_t i = 0; i < most; i++) places.push_back(search.placeOf(samples[i]));
  return places;
}

bool dnrbSurfaceMayComeNearer(dnrbSurface* surface, const double point[3], const double known[2],
                              double distance) {
  const FineSearch search(surface, point, known, distance);
  bool found = false;
  search.forEachNear([&](const Sample& sample) { found |= search.isInNewValley(sample); });
  return found;
}
