// Inside the library: what the searches for points share.
#pragma once

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdint>
#include <limits>

#include "geometry/dgl/settings.h"
#include "geometry/dmd/vector.h"

struct dglCurve;

// The tolerance between points at one of them. Without one, it is the rounding of coordinates to
// floats.
inline double dglFindTolerance(double tolerance, const dmdVector& point) {
  return tolerance < kNoLimit ? tolerance : 1e-7 * (1 + length(point));
}

// Edges that end as near to a pole are meant for the pole itself.
inline double dglFindPoleReach(double tolerance, const dmdVector& point) {
  return 100 * dglFindTolerance(tolerance, point);
}

// Found points are compared with the tolerance later on, so searches end well below it.
inline double dglFindPrecision(double tolerance, const dmdVector& point) {
  return 1e-3 * dglFindTolerance(tolerance, point);
}

// For a search along one parameter: enough for a curve of 250 control points. More would cost time
// in every search, and room on the stack.
constexpr int32_t DGL_MOST_SAMPLES = 1000;

// A sample of such a search: how far away the target is, and two points. Between two samples
// nothing moves much further than these do.
struct dglSearchSample {
  double distance;
  dmdVector a;
  dmdVector b;
};

// The parameter in a range at which the target is nearest. `descend` goes downhill from a start;
// it is called for each interval between samples that can hold the nearest place.
template <class Take, class Descend>
double dglSearchRange(const double range[2], int32_t count, double enough, const Take& take,
                      const Descend& descend) {
  constexpr double kArc = 1.5;  // way between two samples, by its chord: an arc of 171 degrees
  assert(count > 0);
  dglSearchSample samples[DGL_MOST_SAMPLES + 1];
  count = std::min(count, DGL_MOST_SAMPLES);
  const double step = (range[1] - range[0]) / count;
  double best = range[0], nearest = std::numeric_limits<double>::infinity();
  const auto keep = [&](double t, double distance) {
    if (!(distance < nearest)) return;
    best = t;
    nearest = distance;
  };
  for (int32_t i = 0; i <= count; i++) {
    samples[i] = take(range[0] + i * step);
    keep(range[0] + i * step, samples[i].distance);
  }
  for (int32_t i = 0; i < count && nearest > enough; i++) {
    const dglSearchSample &p = samples[i], &q = samples[i + 1];
    const double way = kArc * std::max(length(q.a - p.a), length(q.b - p.b));
    if (!(p.distance + q.distance - way < 2 * nearest)) continue;
    const double share = way > 0 ? 0.5 + 0.5 * (p.distance - q.distance) / way : 0.5;
    const double bottom = descend(range[0] + (i + std::clamp(share, 0.0, 1.0)) * step);
    keep(bottom, take(bottom).distance);
  }
  return best;
}

// How many samples show a curve's shape: at least one.
int32_t dglCurveCountSamples(const dglCurve* curve);
