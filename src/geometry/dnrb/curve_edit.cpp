#include "geometry/dnrb/curve_edit.h"

#include <algorithm>
#include <array>
#include <vector>

#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/knot_edit.h"
#include "geometry/dnrb/owned.h"

namespace {

// Inserts `count` additional knots into a curve without changing its shape, and writes the
// resulting knots and control points to `knots` and `points`.
void refineInto(const dnrbCurve* curve, int32_t count, const double* values, double* knots,
                double* points) {
  dnrbRefine(curve->knotVector, curve->polygon->controlPoints[0], 4, count, values, knots, points);
}

// Returns the curve with one degree more, as the mean of degree + 1 refined curves (H. Prautzsch,
// Degree elevation of B-spline curves, 1984). Only means are taken, so rounding errors don't grow.
//
// In the new knot vector, every distinct knot occurs once more. Leaving out every (degree + 1)-th
// knot of it, from a different start each time, gives the knots of the refined curves.
dnrbCurve* elevateOnce(const dnrbCurve* curve) {
  const dnrbKnotVector* old = curve->knotVector;
  const auto order = static_cast<int32_t>(old->order);
  std::vector<double> knots;
  for (int32_t i = 0; i < old->knotCount; i++) {
    if (i == 0 || old->knots[i] != old->knots[i - 1]) knots.push_back(old->knots[i]);
    knots.push_back(old->knots[i]);
  }
  const auto knotCount = static_cast<int32_t>(knots.size());
  const int32_t count = knotCount - order - 1;
  dnrbCurve* result = dnrbCurveCreate(old->order + 1, knotCount, nullptr, count, nullptr,
                                      curve->rational, curve->closure);
  std::copy(knots.begin(), knots.end(), result->knotVector->knots);
  double(*points)[4] = result->polygon->controlPoints;
  std::fill_n(points[0], 4 * count, 0.0);

  const auto leftOut = [&](int32_t i, int32_t start) {
    // The result is the mean of `order` refined curves. Returns whether the refined curve number
    // `start` lacks knot `i` of the result. It lacks every `order`-th knot, beginning with knot
    // `start`, except for one whose value occurs again `order` knots later, as at the start of the
    // curve. Otherwise the curve would lose two of these equal knots.
    return i % order == start && !(i + order < knotCount && knots[i] == knots[i + order]);
  };
  std::vector<double> kept, inserted, refinedKnots, refinedPoints;
  for (int32_t start = 0; start < order; start++) {
    kept.clear();
    inserted.clear();
    for (int32_t i = 0; i < knotCount; i++) {
      if (!leftOut(i, start)) kept.push_back(knots[i]);
    }
    std::set_difference(kept.begin(), kept.end(), old->knots, old->knots + old->knotCount,
                        std::back_inserter(inserted));
    refinedKnots.resize(old->knotCount + inserted.size());
    refinedPoints.resize(4 * (curve->polygon->controlPointCount + inserted.size()));
    refineInto(curve, static_cast<int32_t>(inserted.size()), inserted.data(), refinedKnots.data(),
               refinedPoints.data());
    const double* refined = refinedPoints.data();
    for (int32_t i = 0; i < count; i++) {
      if (leftOut(i, start)) refined -= 4;
      for (int k = 0; k < 4; k++) points[i][k] += refined[k] / order;
      refined += 4;
    }
  }
  return result;
}

}  // namespace

dnrbCurve* dnrbCurveRefineKnots(const dnrbCurve* curve, int32_t count, const double* values) {
  const dnrbKnotVector* vector = curve->knotVector;
  dnrbCurve* result = dnrbCurveCreate(vector->order, vector->knotCount + count, nullptr,
                                      curve->polygon->controlPointCount + count, nullptr,
                                      curve->rational, curve->closure);
  refineInto(curve, count, values, result->knotVector->knots, result->polygon->controlPoints[0]);
  return result;
}

dnrbCurve* dnrbCurveCreateSegment(const dnrbCurve* curve, double u1, double u2) {
  dnrbKnotPart part;
  if (!dnrbKnotVectorCut(curve->knotVector, u1, u2, &part)) return nullptr;
  const dnrbOwned<dnrbCurve> refined(dnrbCurveRefineKnots(
      curve, static_cast<int32_t>(part.inserted.size()), part.inserted.data()));
  const uint32_t order = curve->knotVector->order;
  const int32_t count = part.knotCount - static_cast<int32_t>(order);
  dnrbKnotVector* vector = dnrbKnotVectorCreate(order, part.knotCount);
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(count);
  std::copy_n(refined->knotVector->knots + part.first, part.knotCount, vector->knots);
  std::copy_n(refined->polygon->controlPoints[part.first], 4 * count, polygon->controlPoints[0]);
  return dnrbCurveAssemble(vector, polygon, curve->rational);
}

dnrbCurve* dnrbCurveElevateDegree(const dnrbCurve* curve, uint32_t newOrder) {
  if (newOrder < curve->knotVector->order || newOrder > DNRB_MAX_ORDER) return nullptr;
  if (dnrbCurveCheck(curve)) return nullptr;
  dnrbOwned<dnrbCurve> result(dnrbCurveCopy(curve));
  while (result->knotVector->order < newOrder) result.reset(elevateOnce(result.get()));
  return result.release();
}

dnrbCurve* dnrbCurveJoin(int32_t count, const dnrbCurve* const* curves) {
  if (count < 1) return nullptr;
  uint32_t order = 0;
  bool rational = false;
  for (int32_t c = 0; c < count; c++) {
    order = std::max(order, curves[c]->knotVector->order);
    rational = rational || curves[c]->rational;
  }

  std::vector<double> knots;
  std::vector<std::array<double, 4>> points;
  double offset = 0;
  for (int32_t c = 0; c < count; c++) {
    const dnrbOwned<dnrbCurve> piece(dnrbCurveElevateDegree(curves[c], order));
    if (!piece) return nullptr;
    const dnrbKnotVector* vector = piece->knotVector;
    const double start = vector->knots[order - 1];
    const int32_t end = vector->knotCount - 1;
    for (int32_t i = c == 0 ? 0 : static_cast<int32_t>(order); i < end; i++) {
      knots.push_back(vector->knots[i] - start + offset);
    }
    offset += vector->knots[vector->knotCount - static_cast<int32_t>(order)] - start;

    // Points are homogeneous. Multiplying all four numbers by the same factor doesn't change the
    // curve, but makes the weights agree where two curves meet.
    const double(*added)[4] = piece->polygon->controlPoints;
    const double scale = c == 0 || !rational ? 1 : points.back()[3] / added[0][3];
    for (int32_t i = c == 0 ? 0 : 1; i < piece->polygon->controlPointCount; i++) {
      const double* p = added[i];
      points.push_back({scale * p[0], scale * p[1], scale * p[2], scale * p[3]});
    }
  }
  knots.push_back(offset);

  dnrbKnotVector* vector = dnrbKnotVectorCreate(order, static_cast<int32_t>(knots.size()));
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(static_cast<int32_t>(points.size()));
  std::copy(knots.begin(), knots.end(), vector->knots);
  std::copy_n(points[0].data(), 4 * points.size(), polygon->controlPoints[0]);
  dnrbKnotVectorNormalise(vector, 0, 1);
  return dnrbCurveAssemble(vector, polygon, rational);
}

int dnrbCurveReverse(dnrbCurve* curve) {
  if (!curve) return -1;
  double* knots = curve->knotVector->knots;
  const int32_t knotCount = curve->knotVector->knotCount;
  const auto order = static_cast<int32_t>(curve->knotVector->order);
  const double first = knots[order - 1];
  const double last = knots[knotCount - order];
  for (int32_t i = 0; i < knotCount; i++) {
    // Mirror each knot. The first and the last value are copied, since computing them could add a
    // rounding error.
    knots[i] = knots[i] == first ? last : knots[i] == last ? first : first + last - knots[i];
  }
  std::reverse(knots, knots + knotCount);
  double(*points)[4] = curve->polygon->controlPoints;
  for (int32_t i = 0, j = curve->polygon->controlPointCount - 1; i < j; i++, j--) {
    std::swap_ranges(points[i], points[i] + 4, points[j]);
  }
  dnrbCurveForgetSamples(curve);
  return 0;
}

void dnrbCurveTransform(dnrbCurve* curve, const double origin[3], const double xAxis[3],
                        const double yAxis[3], const double zAxis[3]) {
  dnrbControlPolygonTransformFromLocal(curve->polygon, origin, xAxis, yAxis, zAxis);
  dnrbCurveForgetSamples(curve);
}
