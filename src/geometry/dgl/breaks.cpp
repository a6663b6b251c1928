/*
 * Collects the parameters at which the formula of a curve or surface changes, and turns them into
 * sampling positions. Work is split by type: knots for NURBs, vertices for point lists, and joints
 * plus the members' own breaks for composites, which recurse. Surfaces pass the question on to
 * their knot vectors or to the curves they are built from. Results are appended to the caller's
 * vector, so a step that converts parameters must touch only the entries added since it began.
 */
#include "geometry/dgl/breaks.h"

#include <algorithm>
#include <cmath>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/surface.h"

namespace {

void addBetween(double t, double low, double high, bool corner, std::vector<dglBreak>* breaks) {
  if (low < t && t < high) breaks->push_back({t, corner});
}

// Needs ascending knots. Each upper_bound jumps over a whole group of equal knots, so a repeated
// knot gives one break. A knot repeated at least `degree` times counts as a corner: for order 4
// and knots 0 0 0 0 1 2 2 2 3 3 3 3 between 0 and 3, the results are 1 (smooth) and 2 (corner).
void addKnots(const dnrbKnotVector* vector, double low, double high,
              std::vector<dglBreak>* breaks) {
  const double *knots = vector->knots, *end = knots + vector->knotCount;
  const auto degree = static_cast<int32_t>(vector->order) - 1;
  const double* knot = std::upper_bound(knots, end, low);
  while (knot != end && *knot < high) {
    const double* next = std::upper_bound(knot, end, *knot);
    breaks->push_back({*knot, next - knot >= degree});
    knot = next;
  }
}

// Declared ahead because addComposite and addBreaks call each other.
void addBreaks(const dglCurve* curve, double low, double high, int32_t depth,
               std::vector<dglBreak>* breaks);

// Adds the breaks (parameters at which a curve's formula changes) between `low` and `high` of a
// composite curve. Its member number i, counted from 0, covers the parameters i to i + 1. `depth`
// is the number of composite curves that contain this one.
void addComposite(const dglCurveComposite* composite, double low, double high, int32_t depth,
                  std::vector<dglBreak>* breaks) {
  // Ends the recursion for a composite that contains itself. Deeper breaks are left out without an
  // error.
  if (depth >= DGL_MAX_NESTING) return;
  // Clamping comes before the cast, as converting a double outside the int32_t range is undefined.
  // A `low` of 2.4 starts at member 2.
  const auto first = static_cast<int32_t>(std::clamp<double>(low, 0, composite->curveCount - 1));
  for (int32_t i = first; i < composite->curveCount && i < high; i++) {
    addBetween(i, low, high, true, breaks);
    const dglCurve* member = composite->curves[i];
    // Written as a negation so that a range containing NaN is skipped too. An empty range would
    // make the division by `span` below fail.
    if (!member || !(member->range[1] > member->range[0])) continue;
    const double start = member->range[0], span = member->range[1] - start;
    const size_t old = breaks->size();
    // The member is searched over its whole range, and its breaks arrive in its own parameters.
    // The loop below converts them and keeps those inside the limits, compacting in place. For
    // member 2 with range 10 to 14, a break at 11 becomes 2 + 1/4 = 2.25.
    addBreaks(member, start, member->range[1], depth + 1, breaks);
    size_t kept = old;
    for (size_t k = old; k < breaks->size(); k++) {
      const dglBreak found = {i + ((*breaks)[k].t - start) / span, (*breaks)[k].corner};
      if (low < found.t && found.t < high) (*breaks)[kept++] = found;
    }
    breaks->resize(kept);
  }
}

void addBreaks(const dglCurve* curve, double low, double high, int32_t depth,
               std::vector<dglBreak>* breaks) {
  const bool backward = curve->flags & DGL_CURVE_BACKWARD;
  const double turned = curve->range[0] + curve->range[1];
  const size_t old = breaks->size();
  // A backward curve is searched in mirrored parameters, where t stands for `turned` - t. With
  // range 0 to 3 and limits 0.5 to 2, the search covers 1 to 2.5. A vertex found at 2 is mirrored
  // back to 1 at the end.
  if (backward) {
    const double first = turned - high;
    high = turned - low;
    low = first;
  }
  // Lines, circles, ellipses and degenerate curves have one formula throughout and add nothing.
  switch (curve->type) {
    case DGL_CURVE_COMPOSITE:
      addComposite(static_cast<const dglCurveComposite*>(curve->data), low, high, depth, breaks);
      break;
    case DGL_CURVE_NURB:
      addKnots(static_cast<const dnrbCurve*>(curve->data)->knotVector, low, high, breaks);
      break;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      const int32_t last = static_cast<const dglCurvePolyline*>(curve->data)->pointCount - 1;
      const auto first = static_cast<int32_t>(std::clamp<double>(low, 0, last));
      for (int32_t i = first; i <= last && i < high; i++) addBetween(i, low, high, true, breaks);
    }
  }
  if (!backward) return;
  for (size_t i = old; i < breaks->size(); i++) (*breaks)[i].t = turned - (*breaks)[i].t;
}

// Adds the breaks (parameters at which a curve's formula changes) of one of the two curves that a
// ruled surface connects. `low`, `high` and the results are relative positions on that curve, from
// 0 to 1, like the surface's u.
void addRail(const dglCurve* curve, double low, double high, std::vector<dglBreak>* breaks) {
  if (!curve) return;
  const double start = curve->range[0], span = curve->range[1] - start;
  if (!(span > 0)) return;
  const size_t old = breaks->size();
  // For a curve with range 2 to 6, the relative limits 0.25 and 0.75 become 3 and 5, and a break
  // found at 4 is returned as 0.5.
  dglCurveAddBreaks(curve, start + low * span, start + high * span, breaks);
  for (size_t i = old; i < breaks->size(); i++) (*breaks)[i].t = ((*breaks)[i].t - start) / span;
}

}  // namespace

void dglCurveAddBreaks(const dglCurve* curve, double low, double high,
                       std::vector<dglBreak>* breaks) {
  addBreaks(curve, low, high, 0, breaks);
}

void dglSurfaceAddBreaks(const dglSurface* surface, int direction, double low, double high,
                         std::vector<dglBreak>* breaks) {
  switch (surface->type) {
    case DGL_SURFACE_NURB: {
      const auto* nurb = static_cast<const dnrbSurface*>(surface->data);
      addKnots(direction == 0 ? nurb->knotsU : nurb->knotsV, low, high, breaks);
      break;
    }
    // An extrusion follows its curve in u only, and a revolved surface follows its curve in v
    // only. The other direction has no breaks.
    case DGL_SURFACE_EXTRUSION: {
      const dglCurve* curve = static_cast<const dglSurfaceExtrusion*>(surface->data)->curve;
      if (direction == 0 && curve) dglCurveAddBreaks(curve, low, high, breaks);
      break;
    }
    case DGL_SURFACE_REVOLVE: {
      const dglCurve* curve = static_cast<const dglSurfaceRevolve*>(surface->data)->curve;
      if (direction == 1 && curve) dglCurveAddBreaks(curve, low, high, breaks);
      break;
    }
    case DGL_SURFACE_RULED: {
      if (direction != 0) break;
      const auto* ruled = static_cast<const dglSurfaceRuled*>(surface->data);
      // Both curves share the same u, so a break of either one is a break of the surface. One that
      // they have in common is appended twice.
      addRail(ruled->curve1, low, high, breaks);
      addRail(ruled->curve2, low, high, breaks);
    }
  }
}

std::vector<double> dglCurveSampleParameters(const dglCurve* curve, int steps) {
  // The ends are put in by hand because dglCurveAddBreaks leaves out its limits. Sorting is needed
  // since the breaks come unsorted.
  std::vector<dglBreak> breaks = {{curve->range[0], true}, {curve->range[1], true}};
  dglCurveAddBreaks(curve, curve->range[0], curve->range[1], &breaks);
  std::sort(breaks.begin(), breaks.end(),
            [](const dglBreak& a, const dglBreak& b) { return a.t < b.t; });
  std::vector<double> parameters;
  for (size_t i = 0; i + 1 < breaks.size(); i++) {
    for (int step = 0; step < steps; step++) {
      // Each interval adds its start but not its end, which the next interval supplies; the last
      // end is added after the loop. A polyline of three points with 8 steps gives 0, 0.125, ...
      // 1, ... 1.875, 2, which is 17 parameters. Equal breaks merely repeat a parameter.
      parameters.push_back(breaks[i].t + step * (breaks[i + 1].t - breaks[i].t) / steps);
    }
  }
  parameters.push_back(curve->range[1]);
  return parameters;
}
