#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/basis.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/curve_edit.h"
#include "geometry/dnrb/owned.h"
#include "geometry/dnrb/surface_create.h"

namespace {

using OwnedNurb = dnrbOwned<dnrbCurve>;
using Rails = std::array<OwnedNurb, 2>;

// Returns the angle, in radians, that a circle or an ellipse covers. Returns 0 for other curves.
double sweepOf(const dglCurve* curve) {
  const bool isArc = curve->type == DGL_CURVE_CIRCLE || curve->type == DGL_CURVE_ELLIPSE;
  return isArc ? curve->range[1] - curve->range[0] : 0;
}

// Returns a smooth curve through points at even steps of the arc, on which it runs as evenly.
OwnedNurb convertEvenly(const dglCurve* arc, const double range[2]) {
  constexpr double kStep = std::numbers::pi / 64;  // misses the arc by a millionth of its radius
  constexpr int kFewest = 8;
  const int steps = std::max(kFewest, static_cast<int>(std::ceil((range[1] - range[0]) / kStep)));
  std::vector<std::array<double, 3>> points(steps + 1);
  std::vector<double> shares(steps + 1);
  for (int i = 0; i <= steps; i++) {
    shares[i] = double(i) / steps;
    const double t = std::lerp(range[0], range[1], shares[i]);
    if (dglCurveGetPoint(arc, t, points[i].data())) return nullptr;
  }
  return OwnedNurb(dnrbCurveCreateFromPointsAndSValues(
      4, steps + 1, reinterpret_cast<const double(*)[3]>(points.data()), shares.data()));
}

// Whether the exact NURB forms of both curves run along them in the same way, if `b` isn't null.
// Those of arcs don't run evenly.
bool runAlike(const dglCurve* a, const dglCurve* b) {
  constexpr double kSameSweep = 1e-9;
  return b && std::fabs(sweepOf(a) - sweepOf(b)) <= kSameSweep;
}

OwnedNurb convertSingle(const dglCurve* curve, const double range[2], bool isAlike) {
  if (sweepOf(curve) > 0 && !isAlike) return convertEvenly(curve, range);
  dglCurve* converted = dglCurveToNurb(curve, range);
  if (!converted) return nullptr;
  OwnedNurb nurb(dnrbCurveCopy(static_cast<const dnrbCurve*>(converted->data)));
  dglCurveRelease(converted);
  return nurb;
}

// Moves an end of a composite curve's range to the joint between two members, if it misses that by
// no more than a rounding error. Else the curve would get a piece without length.
double settleOnJoint(double t) {
  constexpr double kRounding = 1e-12;
  return std::fabs(t - std::round(t)) <= kRounding * std::max(1.0, std::fabs(t)) ? std::round(t)
                                                                                 : t;
}

// Converts a composite curve, which joins other curves, its members. Each member gets the same
// share of the parameters as in the composite curve. `other` is the second curve of the ruled
// surface.
OwnedNurb convertMembers(const dglCurve* curve, const dglCurve* other, const double range[2]) {
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  const auto* opposite = other->type == DGL_CURVE_COMPOSITE
                             ? static_cast<const dglCurveComposite*>(other->data)
                             : nullptr;
  // Whether the surface connects each member with the one of the same number.
  const bool isPaired = opposite && opposite->curveCount == composite->curveCount &&
                        std::equal(curve->range, curve->range + 2, other->range) &&
                        !((curve->flags ^ other->flags) & DGL_CURVE_BACKWARD);
  double covered[2];
  dglCurveTurnRange(curve, range, covered);
  for (double& end : covered) end = settleOnJoint(end);
  const dglMemberSpan span = dglCompositeGetSpan(curve, covered);
  std::vector<OwnedNurb> pieces;
  std::vector<const dnrbCurve*> pointers;
  for (int32_t i = span.first; i <= span.last; i++) {
    dglMemberPart part;
    if (!dglCompositeGetPart(curve, covered, i, &part)) return nullptr;
    const bool isAlike = isPaired && runAlike(composite->curves[i], opposite->curves[i]);
    pieces.push_back(convertSingle(&part.curve, part.curve.range, isAlike));
    if (!pieces.back()) return nullptr;
    dnrbKnotVectorNormalise(pieces.back()->knotVector, 0,
                            std::min(covered[1], i + 1.0) - std::max<double>(covered[0], i));
    pointers.push_back(pieces.back().get());
  }
  OwnedNurb joined(dnrbCurveJoin(static_cast<int32_t>(pointers.size()), pointers.data()));
  if (joined && curve->flags & DGL_CURVE_BACKWARD) dnrbCurveReverse(joined.get());
  return joined;
}

// Converts one of the two curves that a ruled surface connects, as far as the surface's range in u
// covers it. The parameters of the new curve run from 0 to 1. `other` is the second curve.
OwnedNurb convert(const dglCurve* curve, const dglCurve* other, const double rangeU[2]) {
  if (!curve || !other) return nullptr;
  const double first = curve->range[0], last = curve->range[1], span = last - first;
  const double range[2] = {first + rangeU[0] * span, last - (1 - rangeU[1]) * span};
  // The exact NURB form of an arc doesn't run evenly along it. Unless the second curve is uneven in
  // the same way, the surface would connect wrong points of the two curves.
  OwnedNurb nurb = curve->type == DGL_CURVE_COMPOSITE
                       ? convertMembers(curve, other, range)
                       : convertSingle(curve, range, runAlike(curve, other));
  if (nurb) dnrbKnotVectorNormalise(nurb->knotVector, 0, 1);
  return nurb;
}

void addKnots(OwnedNurb* nurb, const dnrbKnotVector* other) {
  const dnrbKnotVector* own = (*nurb)->knotVector;
  std::vector<double> missing;
  std::set_difference(other->knots, other->knots + other->knotCount, own->knots,
                      own->knots + own->knotCount, std::back_inserter(missing));
  if (missing.empty()) return;
  nurb->reset(
      dnrbCurveRefineKnots(nurb->get(), static_cast<int32_t>(missing.size()), missing.data()));
}

// Gives the two curves that a ruled surface connects the same order and the same knot vector. False
// when that fails.
bool unify(Rails* rails) {
  constexpr double kSameKnot = 1e-12;  // knots run from 0 to 1; larger than rounding errors
  const uint32_t order = std::max((*rails)[0]->knotVector->order, (*rails)[1]->knotVector->order);
  for (OwnedNurb& rail : *rails) {
    rail.reset(dnrbCurveElevateDegree(rail.get(), order));
    if (!rail) return false;
  }
  // Knots that differ by a rounding error become the same one. The knots at the ends are equal in
  // both vectors, and an inner knot next to them stays an inner one.
  const dnrbKnotVector *a = (*rails)[0]->knotVector, *b = (*rails)[1]->knotVector;
  const double *inner = a->knots + order, *end = a->knots + a->knotCount - order;
  for (double* knot = b->knots + order; knot < b->knots + b->knotCount - order; knot++) {
    const double* near = std::lower_bound(inner, end, *knot - kSameKnot);
    if (near != end && *near <= *knot + kSameKnot) *knot = *near;
  }
  addKnots(&(*rails)[0], b);
  addKnots(&(*rails)[1], (*rails)[0]->knotVector);
  return true;
}

bool haveSameWeights(const Rails& rails) {
  constexpr double kRounding = 1e-14;
  const dnrbControlPolygon *a = rails[0]->polygon, *b = rails[1]->polygon;
  for (int32_t i = 0; i < a->controlPointCount; i++) {
    if (std::fabs(a->controlPoints[i][3] - b->controlPoints[i][3]) > kRounding) return false;
  }
  return true;
}

using Homogeneous = std::array<double, 4>;

Homogeneous at(const dnrbCurve* curve, double u) {
  double basis[DNRB_MAX_ORDER];
  const dnrbKnotVector* vector = curve->knotVector;
  const int32_t span = dnrbKnotVectorFindSpan(vector, u);
  const auto order = static_cast<int32_t>(vector->order);
  dnrbBasisFunctions(vector, u, span, basis);
  Homogeneous sum = {};
  for (int32_t j = 0; j < order; j++) {
    const double* point = curve->polygon->controlPoints[span - order + 1 + j];
    for (int k = 0; k < 4; k++) sum[k] += basis[j] * point[k];
  }
  return sum;
}

// Gives the two curves that a ruled surface connects the same weights for their control points:
// multiplies each curve by the weight function of the other one. The products are splines of twice
// the degree and are computed by interpolation. False when that degree is too high or the
// interpolation fails.
bool shareWeights(Rails* rails) {
  const dnrbKnotVector* old = (*rails)[0]->knotVector;
  const auto degree = static_cast<int32_t>(old->order) - 1;
  const int32_t newDegree = 2 * degree;
  if (newDegree + 1 > static_cast<int32_t>(DNRB_MAX_ORDER)) return false;
  std::vector<double> knots;
  for (int32_t i = 0; i < old->knotCount; i++) {
    if (i == 0 || old->knots[i] != old->knots[i - 1]) {
      knots.insert(knots.end(), degree, old->knots[i]);
    }
    knots.push_back(old->knots[i]);
  }
  const int32_t count = static_cast<int32_t>(knots.size()) - newDegree - 1;
  std::vector<double> parameters(count);
  for (int32_t i = 0; i < count; i++) {
    for (int32_t j = 1; j <= newDegree; j++) parameters[i] += knots[i + j] / newDegree;
  }
  Rails products;
  for (int r = 0; r < 2; r++) {
    std::vector<std::array<double, 3>> points(count), weights(count);
    for (int32_t i = 0; i < count; i++) {
      const Homogeneous own = at((*rails)[r].get(), parameters[i]);
      const double other = at((*rails)[1 - r].get(), parameters[i])[3];
      for (int k = 0; k < 3; k++) points[i][k] = other * own[k];
      weights[i] = {other * own[3], 0, 0};
    }
    OwnedNurb& product = products[r];
    product.reset(dnrbCurveCreate(newDegree + 1, static_cast<int32_t>(knots.size()), knots.data(),
                                  count, nullptr, 1, (*rails)[r]->closure));
    const auto interpolate = [&](const std::vector<std::array<double, 3>>& values) {
      return dnrbControlPolygonInterpolate(product->knotVector, count,
                                           reinterpret_cast<const double(*)[3]>(values.data()),
                                           parameters.data());
    };
    dnrbControlPolygon *p = interpolate(points), *w = interpolate(weights);
    for (int32_t i = 0; p && w && i < count; i++) {
      std::copy_n(p->controlPoints[i], 3, product->polygon->controlPoints[i]);
      product->polygon->controlPoints[i][3] = w->controlPoints[i][0];
    }
    const bool complete = p && w;
    dnrbControlPolygonDelete(p);
    dnrbControlPolygonDelete(w);
    if (!complete) return false;
  }
  *rails = std::move(products);
  return true;
}

// A ruled surface connects two curves, which are at v = 0 and v = 1. Replaces them by the surface's
// curves at the ends of its range in v.
void cut(const Rails& rails, const double rangeV[2]) {
  for (int32_t i = 0; i < rails[0]->polygon->controlPointCount; i++) {
    double *a = rails[0]->polygon->controlPoints[i], *b = rails[1]->polygon->controlPoints[i];
    for (int k = 0; k < 4; k++) {
      const double way = b[k] - a[k], start = a[k];
      a[k] = start + rangeV[0] * way;
      b[k] = start + rangeV[1] * way;
    }
  }
}

}  // namespace

dglSurface* dglSurfaceRuledToNurb(const dglSurface* surface) {
  const auto* ruled = static_cast<const dglSurfaceRuled*>(surface->data);
  Rails rails = {convert(ruled->curve1, ruled->curve2, surface->rangeU),
                 convert(ruled->curve2, ruled->curve1, surface->rangeU)};
  if (!rails[0] || !rails[1] || !unify(&rails)) return nullptr;
  if (surface->rangeV[0] != 0 || surface->rangeV[1] != 1) {
    if (!haveSameWeights(rails) && !shareWeights(&rails)) return nullptr;
    cut(rails, surface->rangeV);
  }
  const dnrbCurve* const pair[2] = {rails[0].get(), rails[1].get()};
  dnrbSurface* nurb = dnrbSurfaceCreateRuled(pair);
  return nurb ? dglSurfaceCreateNurb(nurb) : nullptr;
}
