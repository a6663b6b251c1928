#include "geometry/dgl/spaces/sample_place.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/dpg/pool.h"
#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/pole.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/spaces/sample.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"

namespace {

constexpr uint32_t kFitAndBreak = DGL_SAMPLE_FIT | DGL_SAMPLE_BREAK;

void drop(dglSampleNode* node) {
  if (node->prev) node->prev->next = node->next;
  if (node->next) node->next->prev = node->prev;
  dpgPoolDelete(node);
}

const double* rangeOf(const dglSurface* surface, int direction) {
  return direction == 0 ? surface->rangeU : surface->rangeV;
}

bool isBounded(const dglSurface* surface, int direction) {
  const uint32_t endless = direction == 0 ? DGL_SURFACE_CLOSED_U | DGL_SURFACE_PLANAR
                                          : DGL_SURFACE_CLOSED_V | DGL_SURFACE_STRAIGHT_V;
  return !(surface->flags & endless);
}

// ---- Poles

// At a pole, all values of one parameter, u (`direction` 0) or v (1), give the same point in space.
// Returns the value that this parameter approaches as the curve comes to the pole from the side of
// the sample `near`.
double findLimit(const dglSampleSource& source, const dglSampleNode* pole, dglSampleNode* near,
                 int direction) {
  double outer = near->uv[direction], limit = outer;
  constexpr double kNearest = 1e-3;  // nearer to the pole, parameters are unreliable
  for (double share = 0.5; share > kNearest; share /= 4) {
    dglSampleNode* node =
        dglSampleInsert(source, nullptr, pole->t + share * (near->t - pole->t), near->uv);
    if (!node) break;
    const double here = node->uv[direction];
    const bool determined = !(node->result & DGL_FIND_UNDETERMINED[direction]);
    dpgPoolDelete(node);
    if (!determined) break;
    // At the pole itself, all values of the parameter give the same point, so the right one can't
    // be computed. Estimate it by continuing the line through the last two samples.
    limit = here - (outer - here) * (share == 0.5 ? 1.0 : 1.0 / 3);
    outer = here;
  }
  const double* range = rangeOf(source.to, direction);
  return isBounded(source.to, direction) ? std::clamp(limit, range[0], range[1]) : limit;
}

// Merges consecutive samples at the same pole (a line of the parameter plane that is one point in
// space) into one, and returns it. `undetermined` is the search flag that samples at this pole
// have. `first` is the start of the list, which may change. Returns null when the whole curve is at
// the pole.
dglSampleNode* unite(dglSampleNode* node, int32_t undetermined, dglSampleNode** first) {
  while (node->next && node->next->result & undetermined) {
    dglSampleNode* next = node->next;
    if (next->next || !node->prev) {
      if (!next->next) return nullptr;  // the whole curve is at the pole
      drop(next);
    } else {  // the curve ends at the pole
      drop(node);
      node = next;
    }
  }
  if (!node->prev) *first = node;
  return node;
}

// At a pole, all values of u (`direction` 0) or v (1) are the same point. Moves a sample to the
// place where the curve comes nearest to the pole. Sets its parameters to that side of the
// surface's rectangle which is the pole.
void moveToPole(const dglSampleSource& source, dglSampleNode* node, int direction) {
  const int across = 1 - direction;
  const double* range = rangeOf(source.to, across);
  const bool atEnd = 2 * node->uv[across] > range[0] + range[1];
  if (source.from || !dglSurfaceIsPole(source.to, direction, range[atEnd], source.tolerance)) {
    return;
  }
  double uv[2] = {node->uv[0], node->uv[1]}, pole[3], t, foot[3];
  uv[across] = range[atEnd];
  if (dglSurfaceGetPoint(source.to, uv, pole)) return;
  if (node->prev && node->next &&
      dglCurveFindPoint(source.curve, &node->t, pole, source.tolerance, &t, foot) > 0 &&
      t > node->prev->t && t < node->next->t) {
    node->t = t;
    std::copy_n(foot, 3, node->point);
  }
  node->uv[across] = range[atEnd];
  std::copy_n(pole, 3, node->targetPoint);
}

uint32_t settlePoles(const dglSampleSource& source, dglSampleNode** first) {
  constexpr uint32_t kStart[2] = {DGL_CURVE_POLE_V_START, DGL_CURVE_POLE_U_START};
  constexpr uint32_t kEnd[2] = {DGL_CURVE_POLE_V_END, DGL_CURVE_POLE_U_END};
  uint32_t marks = 0;
  for (int i = 0; i < 2; i++) {
    for (dglSampleNode* node = *first; node; node = node->next) {
      if (!(node->result & DGL_FIND_UNDETERMINED[i])) continue;
      node = unite(node, DGL_FIND_UNDETERMINED[i], first);
      if (!node) return kStart[i] | kEnd[i];
      moveToPole(source, node, i);
      if (!node->prev) {
        marks |= kStart[i];
        node->uv[i] = findLimit(source, node, node->next, i);
        continue;
      }
      const double before = findLimit(source, node, node->prev, i);
      if (!node->next) {
        marks |= kEnd[i];
        node->uv[i] = before;
        continue;
      }
      // A pole is a side of the surface's parameter rectangle that is one point in space. When a
      // curve passes through it, the sample there becomes two: in the parameter plane, the curve
      // runs along this side, from where it arrives to where it leaves.
      auto* leaving = dpgPoolNew<dglSampleNode>();
      const double after = findLimit(source, node, node->next, i);
      *leaving = *node;
      leaving->prev = node;
      leaving->next->prev = node->next = leaving;
      node->uv[i] = before;
      leaving->uv[i] = after;
      node->flags = leaving->flags = kFitAndBreak;
      node = leaving;
    }
  }
  return marks;
}

// ---- Seams

// On a closed surface, the start and the end of the range of u (`direction` 0) or v (1) are the
// same line in space, the seam. Moves a curve that lies on the seam to the start of the range.
// False when the curve doesn't lie on the seam.
bool settleOnSeam(const dglSurface* surface, dglSampleNode* first, int direction) {
  // Distance from the seam, the line where a closed surface meets itself, within which samples
  // count as lying on it, relative to the period. Samples near a seam were moved exactly onto it
  // before.
  constexpr double kOnSeam = 1e-9;
  const double period = dglSurfaceGetPeriod(surface, direction);
  const double seam = rangeOf(surface, direction)[0];
  if (period == 0) return false;
  for (const dglSampleNode* node = first; node; node = node->next) {
    if (std::fabs(dglWrapNear(node->uv[direction], seam, period) - seam) > kOnSeam * period) {
      return false;
    }
  }
  for (dglSampleNode* node = first; node; node = node->next) node->uv[direction] = seam;
  return true;
}

// ---- Creases

// Returns the values of u (`direction` 0) or v (1) at which a surface has creases. The result
// covers all periods between `low` and `high`.
std::vector<double> findCreases(const dglSurface* surface, int direction, double low, double high) {
  constexpr double kMostPeriods = 100;  // more periods only occur in bad data
  std::vector<dglBreak> breaks;
  const double* range = rangeOf(surface, direction);
  const double period = dglSurfaceGetPeriod(surface, direction);
  if (period > 0 && !(high - low < kMostPeriods * period)) return {};
  dglSurfaceAddBreaks(surface, direction, period > 0 ? range[0] : low,
                      period > 0 ? range[0] + period : high, &breaks);
  std::vector<double> creases;
  const auto add = [&](double t) {
    if (period > 0) t = dglWrapNear(t, low + 0.5 * period, period);
    for (; t < high; t += period) {
      if (t > low) creases.push_back(t);
      if (period == 0) break;
    }
  };
  for (const dglBreak& b : breaks) {
    if (b.corner) add(b.t);
  }
  if (!creases.empty() && period > 0) add(range[0]);
  std::sort(creases.begin(), creases.end());
  return creases;
}

// Moves a sample to `crease`, a value of u (`direction` 0) or v (1) at which a surface has a
// crease. Returns false, without a change, if the crease is further away than `tolerances` times
// the tolerance between points. The surface is the one from which the curve is converted when
// `inSource` is true, else the one to which it is converted.
bool settleOnCrease(const dglSampleSource& source, dglSampleNode* node, bool inSource,
                    int direction, double crease, double tolerances) {
  double* uv = inSource ? node->sourceUV : node->uv;
  if (uv[direction] == crease) return true;
  const double* point = inSource ? node->point : node->targetPoint;
  double onCrease[2] = {uv[0], uv[1]}, foot[3];
  onCrease[direction] = crease;
  if (dglSurfaceGetPoint(inSource ? source.from : source.to, onCrease, foot)) return false;
  if (length(dmdVector(foot) - point) > tolerances * dglFindTolerance(source.tolerance, point)) {
    return false;
  }
  uv[direction] = crease;
  return true;
}

// Adds a sample after `a` at which the parameter `direction` equals `value`, so that the curve gets
// a sample exactly on a crease. `direction` is 0 for u and 1 for v: of the surface from which the
// curve is converted when `inSource` is true, else of the one to which it is converted. False on
// failure.
bool insertCrossing(const dglSampleSource& source, dglSampleNode* a, bool inSource, int direction,
                    double value) {
  constexpr int kFastSteps = 6;
  constexpr int kMaxSteps = 36;  // where the parameter jumps, a billionth of the interval is left
  constexpr double kEnough = 1e-4;  // in tolerances; errors of searches are smaller
  const auto valueOf = [&](const dglSampleNode* node) {
    return (inSource ? node->sourceUV : node->uv)[direction] - value;
  };
  const dglSampleNode* b = a->next;
  double low = a->t, high = b->t, atLow = valueOf(a), atHigh = valueOf(b);
  dglSampleNode* node = nullptr;
  for (int i = 0; i < kMaxSteps; i++) {
    // The search takes steps of false position, and now and then a bisection, since false position
    // can be slow.
    const double share = i % 3 == 2 || i >= kFastSteps ? 0.5 : atLow / (atLow - atHigh);
    const double t = low + share * (high - low);
    double guess[2];
    for (int k = 0; k < 2; k++) {
      guess[k] = node ? node->uv[k] : std::lerp(a->uv[k], b->uv[k], (t - a->t) / (b->t - a->t));
    }
    if (node) drop(node);
    node = dglSampleInsert(source, a, t, guess);
    if (!node) return false;
    if (settleOnCrease(source, node, inSource, direction, value, kEnough)) break;
    const double here = valueOf(node);
    ((here < 0) == (atLow < 0) ? low : high) = node->t;
    ((here < 0) == (atLow < 0) ? atLow : atHigh) = here;
  }
  node->flags = kFitAndBreak;
  if (!inSource) node->uv[direction] = value;
  return true;
}

bool splitAtCreases(const dglSampleSource& source, dglSampleNode* first, bool inSource) {
  const dglSurface* surface = inSource ? source.from : source.to;
  for (int i = 0; i < 2 && surface; i++) {
    const auto valueOf = [&](const dglSampleNode* node) {
      return (inSource ? node->sourceUV : node->uv)[i];
    };
    double low = valueOf(first), high = low;
    for (const dglSampleNode* node = first; node; node = node->next) {
      low = std::min(low, valueOf(node));
      high = std::max(high, valueOf(node));
    }
    // Samples that are this near to a crease, such as the corners of edges, are meant to lie on it.
    constexpr double kMeant = 0.01;  // in tolerances
    const double* range = rangeOf(surface, i);
    constexpr double kNear = 1e-3;  // only samples this near to a crease are examined more closely
    const double reach = kNear * std::max(high - low, range[1] - range[0]);
    for (const double crease : findCreases(surface, i, low, high)) {
      const auto isOnCrease = [&](dglSampleNode* node) {
        return std::fabs(valueOf(node) - crease) <= reach &&
               settleOnCrease(source, node, inSource, i, crease, kMeant);
      };
      for (dglSampleNode* node = first; node->next; node = node->next) {
        const bool isOn = isOnCrease(node);
        if (isOn) node->flags |= kFitAndBreak;
        if (isOn || isOnCrease(node->next)) continue;
        const double a = valueOf(node) - crease, b = valueOf(node->next) - crease;
        if ((a < 0) == (b < 0)) continue;
        if (node->t == node->next->t) continue;
        if (!insertCrossing(source, node, inSource, i, crease)) return false;
        node = node->next;
      }
    }
  }
  return true;
}

}  // namespace

int32_t dglSampleUnwrap(const dglSurface* surface, dglSampleNode* first) {
  int32_t moved = 0;
  for (int i = 0; i < 2; i++) {
    const double period = dglSurfaceGetPeriod(surface, i);
    if (period == 0) continue;
    double low = first->uv[i], high = low;
    for (dglSampleNode* node = first->next; node; node = node->next) {
      const double t = dglWrapNear(node->uv[i], node->prev->uv[i], period);
      moved += t != node->uv[i];
      node->uv[i] = t;
      low = std::min(low, t);
      high = std::max(high, t);
    }
    const double* range = rangeOf(surface, i);
    const double middle = 0.5 * (low + high);
    const double shift = dglWrapNear(middle, 0.5 * (range[0] + range[1]), period) - middle;
    for (dglSampleNode* node = first; node && shift != 0; node = node->next) node->uv[i] += shift;
  }
  return moved;
}

int32_t dglSamplePlace(const dglSampleSource& source, dglSampleNode** first) {
  uint32_t marks = 0;
  if (source.to) marks = settlePoles(source, first);
  if (source.from) marks = 0;
  if (source.to && !source.from) {
    dglSampleUnwrap(source.to, *first);
    for (int i = 0; i < 2; i++) {
      if (settleOnSeam(source.to, *first, i)) marks |= DGL_CURVE_ON_SEAM;
    }
  }
  if (!splitAtCreases(source, *first, true) || !splitAtCreases(source, *first, false)) return -1;
  return static_cast<int32_t>(marks);
}
