#include "geometry/dgl/spaces/sample.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>
#include <vector>

#include "foundation/dpg/pool.h"
#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/spaces/sample_place.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"

namespace {

// Maps (u, v) to the place with the same relative position in the ranges of `to`. In a NURB form of
// `from`, that is about the same point.
void mapRanges(const dglSampleSource& source, const double uv[2], double mapped[2]) {
  const double* const ranges[2][2] = {{source.from->rangeU, source.to->rangeU},
                                      {source.from->rangeV, source.to->rangeV}};
  for (int i = 0; i < 2; i++) mapped[i] = dglMapToRange(uv[i], ranges[i][0], ranges[i][1]);
}

bool evaluate(const dglSampleSource& source, dglSampleNode* node) {
  if (dglCurveGetPoint(source.curve, node->t, node->point)) return false;
  if (source.from) {
    std::copy_n(node->point, 2, node->sourceUV);
    if (dglSurfaceGetPoint(source.from, node->sourceUV, node->point)) return false;
  }
  if (!source.to) {
    std::copy_n(node->point, 3, node->targetPoint);
    node->result = DGL_FIND_FOUND;
  }
  return true;
}

// Returns, in ascending order, the parameters at which samples are needed: where the formula of the
// curve changes, and after each quarter turn of an arc.
std::vector<dglBreak> findBreaks(const dglCurve* curve) {
  const double first = curve->range[0], last = curve->range[1], span = last - first;
  std::vector<dglBreak> breaks = {{first, true}, {last, true}};
  dglCurveAddBreaks(curve, first, last, &breaks);
  if (curve->type == DGL_CURVE_CIRCLE || curve->type == DGL_CURVE_ELLIPSE) {
    constexpr double kMostQuarters = 400;  // a hundred turns; more are bad data
    constexpr double kRounding = 1e-9;  // rounding errors don't add a fifth quarter to a whole turn
    const int quarters = static_cast<int>(
        std::min(std::ceil(span / (0.5 * std::numbers::pi) - kRounding), kMostQuarters));
    for (int i = 1; i < quarters; i++) breaks.push_back({first + i * span / quarters, false});
  }
  std::sort(breaks.begin(), breaks.end(),
            [](const dglBreak& a, const dglBreak& b) { return a.t < b.t; });
  // Breaks are parameters at which the curve's formula changes. Those that are nearer to each other
  // than this differ only by rounding and are merged.
  constexpr double kApart = 1e-10;  // relative to the range
  std::vector<dglBreak> apart = {breaks[0]};
  for (const dglBreak& next : breaks) {
    if (next.t - apart.back().t > kApart * span) {
      apart.push_back(next);
    } else {
      apart.back().corner = apart.back().corner || next.corner;
    }
  }
  apart.back().t = last;
  return apart;
}

[[maybe_unused]] bool endsAreBreaks(const dglSampleNode* first) {
  const dglSampleNode* last = first;
  while (last->next) last = last->next;
  return first != last && first->flags & last->flags & DGL_SAMPLE_BREAK;
}

class Sampler {
 public:
  explicit Sampler(const dglSampleSource& source) : source_(source) {}

  bool begin();
  bool advance(double t, uint32_t flags, int32_t depth);
  dglSampleNode* first() { return first_; }

 private:
  bool isLongStep(const dglSampleNode* a, const dglSampleNode* b) const;
  bool losesSurface(const dglSampleNode* a, const dglSampleNode* b) const;
  void guess(double t, double uv[2]) const;

  const dglSampleSource& source_;
  dglSampleNode* first_ = nullptr;
  dglSampleNode* last_ = nullptr;
  int32_t splitsLeft_ = 5000;  // a curve that needs more jumps everywhere, so its data are damaged
};

bool Sampler::begin() {
  first_ = last_ = dglSampleInsert(source_, nullptr, source_.curve->range[0], nullptr);
  if (first_) first_->flags = DGL_SAMPLE_FIT | DGL_SAMPLE_BREAK;
  return first_;
}

constexpr double kLongStep = 0.25;  // in periods

// Whether a parameter changes by more than a quarter of a period between two samples. The curve may
// then have gone round the closed surface the other way, or through a point at which this parameter
// can have any value. So a sample between them is needed.
bool Sampler::isLongStep(const dglSampleNode* a, const dglSampleNode* b) const {
  for (int i = 0; i < 2 && source_.to; i++) {
    const double period = dglSurfaceGetPeriod(source_.to, i);
    const bool atPole = (a->result | b->result) & DGL_FIND_UNDETERMINED[i];
    if (period > 0 && !atPole && std::fabs(a->uv[i] - b->uv[i]) > kLongStep * period) return true;
  }
  return false;
}

// Whether the search for `b` ended at a wrong part of the surface, far away from the curve. A
// sample between `a` and `b` can help the search to follow the curve.
bool Sampler::losesSurface(const dglSampleNode* a, const dglSampleNode* b) const {
  return source_.to && !(a->result & DGL_FIND_FAR_10) && b->result & DGL_FIND_FAR_10;
}

// Predicts the parameters at `t` from the last two samples if the curve runs smoothly there and `t`
// isn't too far away. Otherwise takes those of the last sample.
void Sampler::guess(double t, double uv[2]) const {
  constexpr int32_t kAtPole = DGL_FIND_U_UNDETERMINED | DGL_FIND_V_UNDETERMINED;
  constexpr double kMostSteps = 2;
  std::copy_n(last_->uv, 2, uv);
  const dglSampleNode* before = last_->prev;
  if (!source_.to || !before || last_->flags & DGL_SAMPLE_BREAK ||
      (last_->result | before->result) & kAtPole) {
    return;
  }
  const double steps = (t - last_->t) / (last_->t - before->t);
  if (!(steps <= kMostSteps)) return;
  for (int i = 0; i < 2; i++) {
    const double way = steps * (last_->uv[i] - before->uv[i]);
    const double period = dglSurfaceGetPeriod(source_.to, i);
    if (period == 0 || std::fabs(way) <= kLongStep * period) uv[i] += way;
  }
}

bool Sampler::advance(double t, uint32_t flags, int32_t depth) {
  constexpr int32_t kMaxDepth = 20;  // a jump within a millionth of a step can't be followed
  constexpr int32_t kMaxLost = 3;    // more samples are useless where an edge leaves the surface
  double near[2];
  guess(t, near);
  dglSampleNode* node = dglSampleInsert(source_, last_, t, near);
  if (!node) return false;
  if (splitsLeft_ > 0 && ((depth < kMaxDepth && isLongStep(last_, node)) ||
                          (depth < kMaxLost && losesSurface(last_, node)))) {
    splitsLeft_--;
    last_->next = nullptr;
    dpgPoolDelete(node);
    return advance(0.5 * (last_->t + t), DGL_SAMPLE_FIT, depth + 1) && advance(t, flags, depth + 1);
  }
  node->flags = flags;
  last_ = node;
  return true;
}

}  // namespace

bool dglSampleLocate(const dglSampleSource& source, dglSampleNode* node, const double guess[2]) {
  if (!source.to) return true;
  double mapped[2];
  if (source.from) {
    mapRanges(source, node->sourceUV, mapped);
    if (const dglSampleNode* before = node->prev) {
      double mappedBefore[2];
      mapRanges(source, before->sourceUV, mappedBefore);
      for (int i = 0; i < 2; i++) mapped[i] += before->uv[i] - mappedBefore[i];
    }
    guess = mapped;
  }
  node->result = dglSurfaceFindPoint(source.to, guess, node->point, source.tolerance, node->uv,
                                     node->targetPoint, nullptr, nullptr);
  return node->result > 0;
}

dglSampleNode* dglSampleInsert(const dglSampleSource& source, dglSampleNode* after, double t,
                               const double guess[2]) {
  dglSampleNode* node = dglSampleInsertInSpace(source, after, t);
  if (!node || dglSampleLocate(source, node, guess)) return node;
  if (after) after->next = node->next;
  if (node->next) node->next->prev = after;
  dpgPoolDelete(node);
  return nullptr;
}

dglSampleNode* dglSampleInsertInSpace(const dglSampleSource& source, dglSampleNode* after,
                                      double t) {
  auto* node = dpgPoolNew<dglSampleNode>();
  node->t = t;
  if (!evaluate(source, node)) {
    dpgPoolDelete(node);
    return nullptr;
  }
  node->prev = after;
  if (!after) return node;
  node->next = after->next;
  after->next = node;
  if (node->next) node->next->prev = node;
  return node;
}

void dglSampleFree(dglSampleNode* first) {
  while (first) {
    dglSampleNode* next = first->next;
    dpgPoolDelete(first);
    first = next;
  }
}

int32_t dglCurveSample(const dglSampleSource& source, dglSampleNode** first) {
  constexpr size_t kFewest = 8;  // samples of a simple curve
  Sampler sampler(source);
  const std::vector<dglBreak> breaks = findBreaks(source.curve);
  const size_t intervals = breaks.size() - 1;
  const size_t steps = intervals > kFewest / 2 ? 2 : kFewest / std::max<size_t>(intervals, 1);
  bool complete = sampler.begin();
  for (size_t i = 0; i < intervals && complete; i++) {
    const double start = breaks[i].t, end = breaks[i + 1].t;
    for (size_t k = 1; k < steps && complete; k++) {
      complete = sampler.advance(start + k * (end - start) / steps, DGL_SAMPLE_FIT, 0);
    }
    const uint32_t flags =
        breaks[i + 1].corner ? DGL_SAMPLE_FIT | DGL_SAMPLE_BREAK : DGL_SAMPLE_FIT;
    if (complete) complete = sampler.advance(end, flags, 0);
  }
  dglSampleNode* list = sampler.first();
  const int32_t marks = complete && list->next ? dglSamplePlace(source, &list) : -1;
  if (marks < 0) {
    dglSampleFree(list);
  } else {
    assert(endsAreBreaks(list));
    *first = list;
  }
  return marks;
}

bool dglSampleIsPoint(const dglSampleNode* first, const dglSampleNode* last) {
  for (const dglSampleNode* node = first; node != last; node = node->next) {
    if (!std::equal(node->point, node->point + 3, node->next->point)) return false;
  }
  return true;
}
