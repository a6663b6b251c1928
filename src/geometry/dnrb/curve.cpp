/*
 * Manages the life of a curve record and brings its data into the form that the library expects.
 * dnrbCurveCreate copies arrays, whereas dnrbCurveAssemble takes over a finished knot vector and
 * polygon. dnrbCurveClamp checks and repairs a filled curve and may replace it by another one, so
 * callers must go on with the pointer it returns. The table of samples belongs to the curve as
 * well, and is deleted with it or when its points become outdated.
 */
#include "geometry/dnrb/curve.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/curve_edit.h"
#include "geometry/dnrb/curve_eval.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/knot_edit.h"

dnrbCurve* dnrbCurveCreate(uint32_t order, int32_t knotCount, const double* knots,
                           int32_t controlPointCount, const double (*controlPoints)[4],
                           uint8_t rational, uint8_t closure) {
  if (!dnrbCountsFit(order, knotCount, controlPointCount)) {
    dpgError(8002, 1, "Nurb curve of order %u with %d knots and %d control points is invalid\n",
             order, knotCount, controlPointCount);
    return nullptr;
  }
  // Zeroed memory leaves `samples` null, which marks that no table has been made yet.
  auto* curve = static_cast<dnrbCurve*>(dpgCalloc(1, sizeof(dnrbCurve)));
  curve->knotVector = dnrbKnotVectorCreate(order, knotCount);
  curve->polygon = dnrbControlPolygonCreate(controlPointCount);
  curve->rational = rational;
  curve->closure = closure;
  if (knots) std::copy_n(knots, knotCount, curve->knotVector->knots);
  if (controlPoints) {
    std::copy_n(controlPoints[0], 4 * controlPointCount, curve->polygon->controlPoints[0]);
  }
  // Clamping reads all knots and points, so it has to wait until both are filled. For knots that
  // are already clamped it also replaces the given closure by a computed one.
  return knots && controlPoints ? dnrbCurveClamp(curve) : curve;
}

dnrbCurve* dnrbCurveAssemble(dnrbKnotVector* vector, dnrbControlPolygon* polygon, bool rational) {
  // Accepts the results of two constructors unchecked. If one of them failed, the other result is
  // deleted here, so the caller has nothing to release in either case.
  if (!vector || !polygon) {
    dnrbKnotVectorDelete(vector);
    dnrbControlPolygonDelete(polygon);
    return nullptr;
  }
  assert(dnrbCountsFit(vector->order, vector->knotCount, polygon->controlPointCount));
  auto* curve = static_cast<dnrbCurve*>(dpgCalloc(1, sizeof(dnrbCurve)));
  curve->knotVector = vector;
  curve->polygon = polygon;
  curve->rational = rational;
  dnrbCurveSetClosure(curve, DNRB_CLOSURE_FACTOR);
  return curve;
}

dnrbCurve* dnrbCurveCopy(const dnrbCurve* curve) {
  if (!curve) return nullptr;
  auto* copy = static_cast<dnrbCurve*>(dpgCalloc(1, sizeof(dnrbCurve)));
  copy->knotVector = dnrbKnotVectorCopy(curve->knotVector);
  copy->polygon = dnrbControlPolygonCopy(curve->polygon);
  copy->rational = curve->rational;
  copy->closure = curve->closure;
  return copy;
}

void dnrbCurveDelete(dnrbCurve* curve) {
  if (!curve) return;
  dnrbKnotVectorDelete(curve->knotVector);
  dnrbControlPolygonDelete(curve->polygon);
  dnrbCurveSampleTableDelete(curve->samples);
  free(curve);
}

int dnrbCurveCheck(const dnrbCurve* curve) {
  if (!curve || dnrbKnotVectorCheck(curve->knotVector)) return -1;
  return dnrbControlPolygonCheck(curve->polygon);
}

dnrbCurve* dnrbCurveClamp(dnrbCurve* curve) {
  dnrbKnotVector* vector = curve->knotVector;
  dnrbControlPolygon* polygon = curve->polygon;
  // The repair works on the knots in place, and its result decides whether the curve is refused,
  // kept or rebuilt.
  const dnrbKnotState state = dnrbKnotVectorRepair(vector);
  bool refused = true;
  if (state == dnrbKnotState::Empty) {
    dpgError(8001, 1, "Nurb curve knot values invalid - no change\n");
  } else if (state == dnrbKnotState::Falling) {
    dpgError(8002, 1, "Nurb curve knot values invalid\n");
  } else if (!dnrbPointsAreFinite(polygon->controlPointCount, polygon->controlPoints)) {
    dpgError(8002, 1, "Nurb curve control points invalid\n");
  } else {
    refused = false;
  }
  if (refused) {
    // The function owns the curve, so refusing it also means deleting it. The caller's pointer is
    // invalid afterwards.
    dnrbCurveDelete(curve);
    return nullptr;
  }

  // A curve that isn't rational ignores its weights, so they are set to 1. Otherwise they would
  // have an effect as soon as the curve is transformed or joined.
  if (!curve->rational) {
    for (int32_t i = 0; i < polygon->controlPointCount; i++) polygon->controlPoints[i][3] = 1;
  }
  if (state == dnrbKnotState::Clamped) {
    assert(dnrbCurveCheck(curve) == 0);
    dnrbCurveSetClosure(curve, DNRB_CLOSURE_FACTOR);
    return curve;
  }
  const auto order = static_cast<int32_t>(vector->order);
  // An unclamped curve is defined only between these two knots. With order 4 and the ten knots 0
  // to 9, that is knots[3] to knots[6], the range from 3 to 6.
  dnrbCurve* segment = dnrbCurveCreateSegment(curve, vector->knots[order - 1],
                                              vector->knots[vector->knotCount - order]);
  // The segment is the whole curve with clamped knots, so that it begins and ends at control
  // points. It is null when the parameter range of the curve is empty.
  if (!segment) dpgError(8003, 1, "Failed to clamp nurb curve\n");
  // The segment was built from this curve, so the curve can go only now. It is deleted even if
  // there is no segment.
  dnrbCurveDelete(curve);
  return segment;
}

void dnrbCurveSetClosure(dnrbCurve* curve, double factor) {
  const double(*points)[4] = curve->polygon->controlPoints;
  const int32_t last = curve->polygon->controlPointCount - 1;
  // With one or two control points there is no separate middle point to measure a size with. Such
  // a curve is a point if its first and last control points agree exactly in all four values, and
  // a single control point always does.
  if (last < 2) {
    const bool same = std::equal(points[0], points[0] + 4, points[last]);
    curve->closure = same ? DNRB_POINT : DNRB_OPEN;
    return;
  }
  const dmdVector start = dnrbCartesian(points[0]);
  const dmdVector middle = dnrbCartesian(points[last / 2]);
  const dmdVector end = dnrbCartesian(points[last]);
  // The size combines the distances from the middle control point to both ends. Distances of 3 and
  // 4 give 5, and a factor of 1e-5 then gives a tolerance of 5e-5.
  const double tolerance =
      factor * std::sqrt(squaredLength(start - middle) + squaredLength(middle - end));
  const dmdVector gap = end - start;
  // Each coordinate is compared on its own. The comparison is strict, so a tolerance of 0, when
  // all three points coincide, leaves the curve open.
  const bool closed =
      std::abs(gap.x) < tolerance && std::abs(gap.y) < tolerance && std::abs(gap.z) < tolerance;
  curve->closure = closed ? DNRB_CLOSED : DNRB_OPEN;
}

void dnrbCurveForgetSamples(dnrbCurve* curve) {
  dnrbCurveSampleTableDelete(curve->samples);
  // Without this, dnrbCurveDelete would free the table a second time.
  curve->samples = nullptr;
}

void dnrbCurveGetBreakpoints(const dnrbCurve* curve, uint32_t* count, double** values) {
  dnrbKnotVectorGetBreakpoints(curve->knotVector, count, values);
}

void dnrbCurveGetKnotRange(const dnrbCurve* curve, double range[2]) {
  // The outermost knots bound the parameters of a clamped curve. For an unclamped one the usable
  // range is narrower, as dnrbCurveClamp shows.
  range[0] = curve->knotVector->knots[0];
  range[1] = curve->knotVector->knots[curve->knotVector->knotCount - 1];
}
