#include "geometry/dgl/curve_eval.h"

#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/period.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"

namespace {

// Returns the parameter at which to evaluate the curve. For a closed curve, that is `t`, moved by
// whole periods into the range of its knots. For an open curve it is `t` itself.
double nurbParameter(const dnrbCurve* nurb, double t) {
  if (!(nurb->closure & DNRB_CLOSED)) return t;
  const dnrbKnotVector* vector = nurb->knotVector;
  return dglWrapBetween(t, vector->knots[0], vector->knots[vector->knotCount - 1]);
}

// Returns the index of the segment that contains `t` and sets `share` to the position in it, from 0
// to 1. A parameter beyond an end gives the end point.
int32_t findSegment(const dglCurvePolyline* list, double t, double* share) {
  const int32_t last = list->pointCount - 1;
  *share = 0;
  if (!(t > 0) || last < 1) return 0;
  if (t >= last) {
    *share = 1;
    return last - 1;
  }
  const int32_t i = static_cast<int32_t>(t);
  *share = t - i;
  return i;
}

// A composite curve joins other curves, its members, end to end. Returns the member that contains
// `t` and sets `memberT` to the parameter on that member. `depth` is the number of composite curves
// that contain `curve`. Returns null after reporting an error when the member is missing or nested
// too deeply.
const dglCurve* findMember(const dglCurve* curve, double t, int32_t depth, double* memberT) {
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  int32_t i = 0;
  double share = 0;
  if (t >= composite->curveCount) {
    i = composite->curveCount - 1;
    share = 1;
  } else if (t > -1) {
    i = static_cast<int32_t>(t);
    share = t - i;
  }
  const dglCurve* member = depth < DGL_MAX_NESTING ? composite->curves[i] : nullptr;
  if (!member) {
    dpgError(DGL_ERROR_GEOMETRY, 2, "A composite curve lacks curve %d or is nested too deeply\n",
             i);
    return nullptr;
  }
  *memberT = member->range[0] + share * (member->range[1] - member->range[0]);
  return member;
}

bool getPoint(const dglCurve* curve, double t, int32_t depth, double point[3]) {
  t = dglCurveOwnParameter(curve, t);
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE: {
      const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
      const double c = std::cos(t), s = std::sin(t);
      for (int k = 0; k < 3; k++) point[k] = e->point[k] + c * e->axisX[k] + s * e->axisY[k];
      return true;
    }
    case DGL_CURVE_COMPOSITE: {
      double memberT;
      const dglCurve* member = findMember(curve, t, depth, &memberT);
      return member && getPoint(member, memberT, depth + 1, point);
    }
    case DGL_CURVE_DEGENERATE:
      vec3::copy(point, static_cast<const dglCurvePoint*>(curve->data)->point);
      return true;
    case DGL_CURVE_LINE: {
      const auto* line = static_cast<const dglCurveLine*>(curve->data);
      for (int k = 0; k < 3; k++) point[k] = line->point[k] + t * line->direction[k];
      return true;
    }
    case DGL_CURVE_NURB: {
      const auto* nurb = static_cast<const dnrbCurve*>(curve->data);
      dnrbCurveGetPoint(nurb, nurbParameter(nurb, t), point);
      return true;
    }
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
      double share;
      const double(*p)[3] = list->points + findSegment(list, t, &share);
      if (share == 0 || share == 1) {
        vec3::copy(point, p[share == 1]);  // exactly the vertex, without rounding
      } else {
        for (int k = 0; k < 3; k++) point[k] = p[0][k] + share * (p[1][k] - p[0][k]);
      }
      return true;
    }
  }
  dpgError(9012, 2, "dglCurveGetPoint Bad type %d\n", curve->type);
  return false;
}

enum class Derivative { FOUND, NONE, FAILED };  // NONE: the curve is a single point

// Computes the derivative by the parameter `t`. Returns FOUND, NONE when the curve is a single
// point, or FAILED after reporting an error. `depth` is the number of composite curves that contain
// this one.
Derivative getDerivative(const dglCurve* curve, double t, int32_t depth, dmdVector* derivative) {
  t = dglCurveOwnParameter(curve, t);
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE: {
      const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
      *derivative = -std::sin(t) * dmdVector(e->axisX) + std::cos(t) * dmdVector(e->axisY);
      break;
    }
    case DGL_CURVE_COMPOSITE: {
      double memberT;
      const dglCurve* member = findMember(curve, t, depth, &memberT);
      if (!member) return Derivative::FAILED;
      const Derivative ofMember = getDerivative(member, memberT, depth + 1, derivative);
      if (ofMember != Derivative::FOUND) return ofMember;
      *derivative = (member->range[1] - member->range[0]) * *derivative;
      break;
    }
    case DGL_CURVE_DEGENERATE:
      return Derivative::NONE;
    case DGL_CURVE_LINE:
      *derivative = static_cast<const dglCurveLine*>(curve->data)->direction;
      break;
    case DGL_CURVE_NURB: {
      const auto* nurb = static_cast<const dnrbCurve*>(curve->data);
      double values[2][3];
      dnrbCurveGetDerivatives(nurb, nurbParameter(nurb, t), 1, values);
      *derivative = values[1];
      break;
    }
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
      if (list->pointCount < 2) return Derivative::NONE;
      double share;
      const double(*p)[3] = list->points + findSegment(list, t, &share);
      *derivative = dmdVector(p[1]) - dmdVector(p[0]);
      break;
    }
    default:
      dpgError(9013, 2, "dglCurveGetTangent Bad type %d\n", curve->type);
      return Derivative::FAILED;
  }
  if (curve->flags & DGL_CURVE_BACKWARD) *derivative = -1 * *derivative;
  return Derivative::FOUND;
}

}  // namespace

int dglCurveGetPoint(const dglCurve* curve, double t, double point[3]) {
  return getPoint(curve, t, 0, point) ? 0 : -1;
}

bool dglCurveGetDerivative(const dglCurve* curve, double t, double derivative[3]) {
  dmdVector value(0, 0, 0);
  if (getDerivative(curve, t, 0, &value) == Derivative::FAILED) return false;
  value.store(derivative);
  return true;
}

int dglCurveGetTangent(const dglCurve* curve, double t, double tangent[3]) {
  dmdVector value(0, 0, 0);
  const Derivative found = getDerivative(curve, t, 0, &value);
  if (found == Derivative::NONE) {
    return dpgError(9013, 2, "dglCurveGetTangent Bad type %d\n", curve->type);
  }
  if (found == Derivative::FAILED) return -1;
  if (squaredLength(value) == 0) {
    // Where control points coincide, the derivative is zero. The tangent is then taken this much
    // further inside the curve. A longer step would be affected by the curve's bend, a shorter one
    // mostly by rounding errors.
    constexpr double kStep = 1e-6;  // relative to the length of the range
    const double span = curve->range[1] - curve->range[0];
    const double inwards = 2 * t > curve->range[0] + curve->range[1] ? -kStep : kStep;
    getDerivative(curve, t + inwards * span, 0, &value);
  }
  value.store(tangent);
  vec3::normalise(tangent);
  return 0;
}

int dglLineLineIntersect(const double point1[3], const double direction1[3], const double point2[3],
                         const double direction2[3], uint8_t mode, double point[3]) {
  // Smallest sine of the angle between two lines that aren't parallel. Below it, the cross product
  // has lost more than half of a double's digits.
  constexpr double kParallel = 1e-8;
  constexpr double kDistance = 1e-8;  // in model units: 0.01 micrometres when they are metres
  const dmdVector p1 = point1, d1 = direction1, p2 = point2, d2 = direction2;
  const double length1 = length(d1), length2 = length(d2);
  const dmdVector normal = cross(d1, d2);
  if (!(length(normal) > length1 * length2 * kParallel)) return 0;
  const dmdVector between = p1 - p2;
  if (std::fabs(dot(normal, between)) / length(normal) > kDistance) return 0;

  const dmdVector across = cross(d1, normal);
  const double t = dot(across, between) / dot(across, d2);
  const dmdVector meeting = p2 + t * d2;
  if (mode & DGL_INTERSECT_SEGMENTS) {
    const auto isWithin = [&](const dmdVector& start, const dmdVector& along, double reach) {
      const dmdVector way = meeting - start;
      return length(way) <= reach && dot(way, along) > 0;
    };
    if (t < 0 || t > 1 || !isWithin(p1, d1, length1) || !isWithin(p2, d2, length2)) return 0;
  }
  meeting.store(point);
  return 1;
}

int dglCurveCurveIntersect(const dglCurve* curve1, const dglCurve* curve2, uint8_t mode,
                           double point[3]) {
  if (curve1->type != DGL_CURVE_LINE || curve2->type != DGL_CURVE_LINE) {
    return dpgError(9062, 1, "Unsupported curve type given to CurveCurveIntersect (%d,%d)\n",
                    curve1->type, curve2->type);
  }
  const auto* line1 = static_cast<const dglCurveLine*>(curve1->data);
  const auto* line2 = static_cast<const dglCurveLine*>(curve2->data);
  return dglLineLineIntersect(line1->point, line1->direction, line2->point, line2->direction, mode,
                              point);
}
