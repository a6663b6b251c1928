// Inside the library: tolerances and the search along one parameter, for curves and surfaces.
#pragma once

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdint>
#include <limits>

#include "geometry/dgl/settings.h"
#include "geometry/dmd/vector.h"

struct dglCurve;

// Returns the tolerance between points or, when there is none, the error of a point whose
// coordinates were rounded to floats.
inline double dglFindTolerance(double tolerance, const dmdVector& point) {
  return tolerance < kNoLimit ? tolerance : 1e-7 * (1 + length(point));
}

// Returns the distance within which an edge that ends near a pole is meant to end at the pole.
inline double dglFindPoleReach(double tolerance, const dmdVector& point) {
  return 100 * dglFindTolerance(tolerance, point);
}

// Returns how exactly a search finds a point: well below the tolerance, with which it is compared
// later.
inline double dglFindPrecision(double tolerance, const dmdVector& point) {
  return 1e-3 * dglFindTolerance(tolerance, point);
}

// Limits the samples of a search along one parameter: enough for a curve of 250 control points.
// More would cost time in every search, and space on the stack.
constexpr int32_t DGL_MOST_SAMPLES = 1000;

// A sample of dglSearchRange: the distance of the target, and two points. Between two samples, the
// distance changes by hardly more than the larger distance that one of these points moves.
struct dglSearchSample {
  double distance;
  dmdVector a;
  dmdVector b;
};

// Returns the parameter in `range` at which the target is nearest. `take` computes a sample, and
// `descend` finds the nearest place around a start; it is called for each interval between samples
// that may contain the nearest place. The search ends early at a distance below `enough`.
template <class Take, class Descend>
double dglSearchRange(const double range[2], int32_t count, double enough, const Take& take,
                      const Descend& descend) {
  // Longest path between two samples, in chords: an arc of 171 degrees.
  constexpr double kArc = 1.5;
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

// Returns how many samples show the shape of a curve: at least one.
int32_t dglCurveCountSamples(const dglCurve* curve);
