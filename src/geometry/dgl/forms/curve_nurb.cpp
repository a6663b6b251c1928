#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/curve_edit.h"
#include "geometry/dnrb/owned.h"

namespace {

using OwnedNurb = dnrbOwned<dnrbCurve>;

constexpr double kRounding = 1e-12;  // relative to a period, for sums of a few parameters

// A curve can be marked as backward: it then runs against the parameters of its own geometry. This
// is a range of a curve, converted to the parameters of the geometry. When `range` is null, it is
// the curve's own range.
struct OwnRange {
  double first;
  double last;

  OwnRange(const dglCurve* curve, const double* range) {
    double own[2];
    dglCurveTurnRange(curve, range ? range : curve->range, own);
    first = own[0];
    last = own[1];
  }
};

// Makes the result of a conversion: takes ownership of `nurb`, which follows the geometry of
// `curve`, and reverses it when `curve` is backward. Returns null when `nurb` is null.
dglCurve* finish(const dglCurve* curve, OwnedNurb nurb) {
  if (!nurb) return nullptr;
  if (curve->flags & DGL_CURVE_BACKWARD) dnrbCurveReverse(nurb.get());
  return dglCurveCreateNurb(nurb.release());
}

OwnedNurb join(int32_t count, const dnrbCurve* const* pieces) {
  for (int32_t i = 0; i < count; i++) {
    if (!pieces[i]) return nullptr;
  }
  return OwnedNurb(dnrbCurveJoin(count, pieces));
}

// Cuts the piece from `first` to `last` out of a closed curve. When the piece passes the point
// where the curve starts and ends, it is joined from two pieces.
OwnedNurb cutClosed(const dnrbCurve* nurb, double first, double last, const double knots[2]) {
  const double period = knots[1] - knots[0], slack = kRounding * period;
  if (last - first > period + slack) return nullptr;
  const double shift = period * std::floor((first - knots[0] + slack) / period);
  first = std::max(first - shift, knots[0]);
  last -= shift;
  if (last <= knots[1] + slack) {
    return OwnedNurb(dnrbCurveCreateSegment(nurb, first, std::min(last, knots[1])));
  }
  const OwnedNurb before(dnrbCurveCreateSegment(nurb, first, knots[1]));
  const OwnedNurb behind(dnrbCurveCreateSegment(nurb, knots[0], last - period));
  const dnrbCurve* const pieces[2] = {before.get(), behind.get()};
  return join(2, pieces);
}

dglCurve* convert(const dglCurve* curve, const double range[2], int32_t depth);

dglCurve* convertComposite(const dglCurve* curve, const double range[2], int32_t depth) {
  if (depth >= DGL_MAX_NESTING) return nullptr;
  const OwnRange own(curve, range);
  const double covered[2] = {own.first, own.last};
  const dglMemberSpan span = dglCompositeGetSpan(curve, covered);
  std::vector<dglCurve*> pieces;
  std::vector<const dnrbCurve*> nurbs;
  for (int32_t i = span.first; i <= span.last; i++) {
    dglMemberPart part;
    if (!dglCompositeGetPart(curve, covered, i, &part)) break;
    dglCurve* piece = convert(&part.curve, nullptr, depth + 1);
    if (!piece) break;
    pieces.push_back(piece);
    nurbs.push_back(static_cast<const dnrbCurve*>(piece->data));
  }
  const auto count = static_cast<int32_t>(nurbs.size());
  OwnedNurb joined;
  if (count > 0 && count == span.last - span.first + 1) joined = join(count, nurbs.data());
  for (dglCurve* piece : pieces) dglCurveRelease(piece);
  return finish(curve, std::move(joined));
}

dglCurve* convert(const dglCurve* curve, const double range[2], int32_t depth) {
  if (!curve || !curve->data) return nullptr;
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      return dglEllipseToNurb(curve, range);
    case DGL_CURVE_COMPOSITE:
      return convertComposite(curve, range, depth);
    case DGL_CURVE_LINE:
      return dglLineToNurb(curve, range);
    case DGL_CURVE_NURB:
      return dglNurbToTrimmedNurb(curve, range);
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      return dglPolylineToNurb(curve, range);
  }
  return nullptr;
}

}  // namespace

dglCurve* dglCurveToNurb(const dglCurve* curve, const double range[2]) {
  return convert(curve, range, 0);
}

dglCurve* dglCompositeToNurb(const dglCurve* curve, const double range[2]) {
  return convertComposite(curve, range, 0);
}

dglCurve* dglEllipseToNurb(const dglCurve* curve, const double range[2]) {
  constexpr double kTurn = 2 * std::numbers::pi;
  const OwnRange own(curve, range);
  const double sweep = own.last - own.first;
  if (!(sweep > 0 && sweep <= kTurn * (1 + kRounding))) return nullptr;
  OwnedNurb nurb(dnrbCurveCreateBaseCircularArc(1, own.first, own.last));
  const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
  if (nurb) dnrbCurveTransform(nurb.get(), e->point, e->axisX, e->axisY, e->axisZ);
  return finish(curve, std::move(nurb));
}

dglCurve* dglLineToNurb(const dglCurve* curve, const double range[2]) {
  if (!range) range = curve->range;
  double start[3], end[3];
  if (dglCurveGetPoint(curve, range[0], start) || dglCurveGetPoint(curve, range[1], end)) {
    return nullptr;
  }
  return dglCurveCreateNurb(dnrbCurveCreateLine(start, end));
}

dglCurve* dglNurbToTrimmedNurb(const dglCurve* curve, const double range[2]) {
  const auto* nurb = static_cast<const dnrbCurve*>(curve->data);
  const OwnRange own(curve, range);
  double knots[2];
  dnrbCurveGetKnotRange(nurb, knots);
  if (own.first == knots[0] && own.last == knots[1]) {
    return finish(curve, OwnedNurb(dnrbCurveCopy(nurb)));
  }
  if (nurb->closure & DNRB_CLOSED) {
    return finish(curve, cutClosed(nurb, own.first, own.last, knots));
  }
  return finish(curve, OwnedNurb(dnrbCurveCreateSegment(nurb, std::max(own.first, knots[0]),
                                                        std::min(own.last, knots[1]))));
}

// Converts a polyline into a NURB curve: each segment becomes a straight piece, and the parameters
// are scaled to run from 0 to 1.
dglCurve* dglPolylineToNurb(const dglCurve* curve, const double range[2]) {
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  const OwnRange own(curve, range);
  const double first = std::max(own.first, 0.0);
  const double last = std::min<double>(own.last, list->pointCount - 1);
  if (!(last > first)) return nullptr;
  const auto before = static_cast<int32_t>(first);
  const auto behind = static_cast<int32_t>(std::ceil(last));
  const int32_t segments = behind - before;
  OwnedNurb nurb(dnrbCurveCreate(2, segments + 3, nullptr, segments + 1, nullptr, 0, DNRB_OPEN));
  double(*points)[4] = nurb->polygon->controlPoints;
  double* knots = nurb->knotVector->knots;
  const auto at = [&](double t) {
    const int32_t i = std::min(static_cast<int32_t>(t), list->pointCount - 2);
    const dmdVector start = list->points[i];
    return t == i ? start : start + (t - i) * (dmdVector(list->points[i + 1]) - start);
  };
  for (int32_t i = 0; i <= segments; i++) {
    const double t = std::clamp<double>(before + i, first, last);
    at(t).store(points[i]);
    points[i][3] = 1;
    knots[i + 1] = (t - first) / (last - first);
  }
  knots[0] = 0;
  knots[segments + 2] = 1;
  dnrbCurveSetClosure(nurb.get(), DNRB_CLOSURE_FACTOR);
  return finish(curve, std::move(nurb));
}
