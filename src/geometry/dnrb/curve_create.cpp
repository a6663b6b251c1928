/*
 * Turns arcs, lines, point lists and explicit knot definitions into curves. Each constructor
 * checks its input, makes a knot vector and a polygon that match, and hands both to
 * dnrbCurveAssemble, which owns them from then on. For curves through points the knot vector comes
 * first, because the control points are computed from it. Until the hand-over, an early return has
 * to delete the vector itself.
 */
#include "geometry/dnrb/curve_create.h"

#include <algorithm>

#include "foundation/dpg/error.h"
#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/knot_vector_create.h"

namespace {

// Returns null so that a constructor can report and leave in one statement.
dnrbCurve* refuse(int32_t code, const char* function) {
  dpgError(code, 1, "Invalid input to %s\n", function);
  return nullptr;
}

bool canInterpolate(int32_t order, int32_t count) {
  // A curve needs at least as many control points as its order, and interpolation makes one for
  // each given point. Order 4 therefore needs 4 points or more.
  return order >= static_cast<int32_t>(DNRB_MIN_ORDER) &&
         order <= static_cast<int32_t>(DNRB_MAX_ORDER) && count >= order;
}

}  // namespace

dnrbCurve* dnrbCurveCreateBaseCircularArc(double radius, double startAngle, double endAngle) {
  // Only equal angles are refused, as they would give an arc without length. Angles a full turn
  // apart pass and give the whole circle.
  if (startAngle == endAngle) {
    dpgError(8004, 1, "Invalid angle input to dnrbCurveCreateBaseCircularArc\n");
    return nullptr;
  }
  // Both parts derive their segments from the same two angles, which keeps the counts of knots and
  // points consistent. The curve must be rational, since the arc depends on the weights of its
  // middle points.
  return dnrbCurveAssemble(dnrbKnotVectorCreateArc(startAngle, endAngle),
                           dnrbControlPolygonCreateArc(radius, startAngle, endAngle), true);
}

dnrbCurve* dnrbCurveCreateCircularArc(const double centre[3], const double xDirection[3],
                                      const double yDirection[3], double radius, double startAngle,
                                      double endAngle) {
  if (startAngle == endAngle) {
    dpgError(8033, 1, "Invalid angle input to dnrbCurveCreateCircularArc\n");
    return nullptr;
  }
  return dnrbCurveAssemble(dnrbKnotVectorCreateArc(startAngle, endAngle),
                           dnrbControlPolygonCreateArcInFrame(centre, xDirection, yDirection,
                                                              radius, startAngle, endAngle),
                           true);
}

dnrbCurve* dnrbCurveCreateLine(const double start[3], const double end[3]) {
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(2);
  dnrbHomogeneous(start, 1, polygon->controlPoints[0]);
  dnrbHomogeneous(end, 1, polygon->controlPoints[1]);
  // Equal ends aren't refused: dnrbCurveSetClosure then marks the curve as DNRB_POINT.
  return dnrbCurveAssemble(dnrbKnotVectorCreateLine(), polygon, true);
}

dnrbCurve* dnrbCurveCreateFromCatmullRom(int32_t count, const double (*points)[3],
                                         double* parameters) {
  constexpr char kName[] = "dnrbCurveCreateFromCatmullRom";
  if (count < 2 || !points || !parameters) return refuse(8006, kName);
  // The Catmull-Rom construction needs a third point to find the direction at the ends, so two
  // points become a line with parameters from 0 to 1.
  if (count == 2) {
    parameters[0] = 0;
    parameters[1] = 1;
    return dnrbCurveCreateLine(points[0], points[1]);
  }
  dnrbKnotVector* vector = dnrbKnotVectorCreateCatmullRom(count, points, parameters);
  if (!vector) return refuse(8006, kName);
  // The polygon is computed from `vector` before dnrbCurveAssemble is entered, so the vector is
  // still intact when it is read.
  return dnrbCurveAssemble(vector, dnrbControlPolygonFromCatmullRom(vector, count, points), false);
}

dnrbCurve* dnrbCurveCreateFromPoints(int32_t order, int32_t count, const double (*points)[3],
                                     double* parameters) {
  constexpr char kName[] = "dnrbCurveCreateFromPoints";
  if (!canInterpolate(order, count) || !parameters) return refuse(8028, kName);
  dnrbKnotVector* vector = dnrbKnotVectorCreateFromPoints(order, count, points, parameters);
  if (!vector) return refuse(8028, kName);
  // The parameters written with the knot vector are used again here, so that each point is met at
  // its own parameter. If the system has no solution the polygon is null, and dnrbCurveAssemble
  // deletes the vector and returns null.
  return dnrbCurveAssemble(vector, dnrbControlPolygonInterpolate(vector, count, points, parameters),
                           false);
}

dnrbCurve* dnrbCurveCreateFromPointsAndSValues(int32_t order, int32_t count,
                                               const double (*points)[3], double* sValues) {
  constexpr char kName[] = "dnrbCurveCreateFromPointsAndSValues";
  if (!canInterpolate(order, count) || !sValues) return refuse(8029, kName);
  dnrbKnotVector* vector = dnrbKnotVectorCreateFromSValues(order, count, sValues);
  // The check follows the creation of the vector, which sets the last value to 1, and so sees the
  // final values. 0, 0.5, 2 becomes 0, 0.5, 1 and passes, but 0, 1.5, 2 becomes 0, 1.5, 1 and is
  // refused.
  if (!std::is_sorted(sValues, sValues + count) || !(sValues[0] < sValues[count - 1])) {
    dnrbKnotVectorDelete(vector);
    return refuse(8029, kName);
  }
  return dnrbCurveAssemble(vector, dnrbControlPolygonInterpolate(vector, count, points, sValues),
                           false);
}

dnrbCurve* dnrbCurveCreateFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                  const double (*points)[4], int32_t knotType, int32_t valueCount,
                                  const int32_t* multiplicities, const double* values) {
  dnrbKnotVector* vector = dnrbKnotVectorCreateFromDNM(controlPointCount, degree, knotType,
                                                       valueCount, multiplicities, values);
  if (!vector) {
    dpgError(8005, 1, "Invalid knot definition given to dnrbCurveCreateFromDNM\n");
    return nullptr;
  }
  const bool rational = rationalMode == -1 ? dnrbControlPolygonIsRational(controlPointCount, points)
                                           : rationalMode != 0;
  // The caller's knots needn't be clamped, so the result may be a rebuilt curve. dnrbCurveClamp
  // doesn't accept null, but neither part is null here: the vector was tested above, and the
  // polygon constructor has no failing path.
  return dnrbCurveClamp(dnrbCurveAssemble(
      vector, dnrbControlPolygonFromWeightedPoints(controlPointCount, points), rational));
}
