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

// A pole is a side of a surface that is one point in space. Returns the largest distance from it at
// which an edge still counts as ending there: a hundred tolerances. Errors in the model may keep
// the edge from the pole itself.
inline double dglFindPoleReach(double tolerance, const dmdVector& point) {
  return 100 * dglFindTolerance(tolerance, point);
}

// Returns the largest error, in model units, with which a search finds a point. It is well below
// the tolerance, with which distances are compared later.
inline double dglFindPrecision(double tolerance, const dmdVector& point) {
  return 1e-3 * dglFindTolerance(tolerance, point);
}

// Largest number of samples for a search along one parameter: enough for a curve of 250 control
// points. More samples would cost time in every search, and space on the stack.
constexpr int32_t DGL_MOST_SAMPLES = 1000;

// A sample for dglSearchRange, which searches a path for the place nearest to a target. It has the
// distance from the target at one parameter, and two points that move along with the parameter.
// Between two samples, the distance changes by hardly more than one of these points moves. So the
// search can leave out intervals in which no place can be nearer.
struct dglSearchSample {
  double distance;
  dmdVector a;
  dmdVector b;
};

// Finds the parameter in `range` at which the distance from the target is smallest. `take` computes
// a sample. `descend` finds the smallest distance near a given parameter; it is called for each
// interval between samples that may contain the result. The search ends early at a distance below
// `enough`.
template <class Take, class Descend>
double dglSearchRange(const double range[2], int32_t count, double enough, const Take& take,
                      const Descend& descend) {
  // The search assumes that between two samples, a path is at most this many times as long as the
  // straight line between them. That is true for arcs of up to 171 degrees.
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

// Returns how many samples a search along the curve needs, so that it misses no part of its shape:
// at least one.
int32_t dglCurveCountSamples(const dglCurve* curve);
