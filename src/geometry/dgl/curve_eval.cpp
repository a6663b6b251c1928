#include "geometry/dgl/curve_eval.h"

#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/init.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"

namespace {

// The parameter by which the geometry is described.
double ownParameter(const dglCurve* curve, double t) {
  return curve->flags & DGL_CURVE_BACKWARD ? curve->range[0] + curve->range[1] - t : t;
}

// Closed curves go round.
double nurbParameter(const dnrbCurve* nurb, double t) {
  if (!(nurb->closure & DNRB_CLOSED)) return t;
  const double first = nurb->knotVector->knots[0];
  const double last = nurb->knotVector->knots[nurb->knotVector->knotCount - 1];
  const double period = last - first;
  if (t < first) return t + period * std::ceil((first - t) / period);
  if (t > last) return t - period * std::ceil((t - last) / period);
  return t;
}

// The interval of a point list that holds t, and the share of it. Beyond the ends: the end.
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

// The member of a composite that holds t, with its own parameter there. Null, after a report, where
// there is none.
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

int getPoint(const dglCurve* curve, double t, int32_t depth, double point[3]) {
  t = ownParameter(curve, t);
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE: {
      const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
      const double c = std::cos(t), s = std::sin(t);
      for (int k = 0; k < 3; k++) point[k] = e->point[k] + c * e->axisX[k] + s * e->axisY[k];
      return 0;
    }
    case DGL_CURVE_COMPOSITE: {
      double memberT;
      const dglCurve* member = findMember(curve, t, depth, &memberT);
      return member ? getPoint(member, memberT, depth + 1, point) : -1;
    }
    case DGL_CURVE_DEGENERATE:
      vec3::copy(point, static_cast<const dglCurvePoint*>(curve->data)->point);
      return 0;
    case DGL_CURVE_LINE: {
      const auto* line = static_cast<const dglCurveLine*>(curve->data);
      for (int k = 0; k < 3; k++) point[k] = line->point[k] + t * line->direction[k];
      return 0;
    }
    case DGL_CURVE_NURB: {
      const auto* nurb = static_cast<const dnrbCurve*>(curve->data);
      dnrbCurveGetPoint(nurb, nurbParameter(nurb, t), point);
      return 0;
    }
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
      double share;
      const double(*p)[3] = list->points + findSegment(list, t, &share);
      if (share == 0 || share == 1) {
        vec3::copy(point, p[share == 1]);  // vertices are met exactly
      } else {
        for (int k = 0; k < 3; k++) point[k] = p[0][k] + share * (p[1][k] - p[0][k]);
      }
      return 0;
    }
  }
  return dpgError(9012, 2, "dglCurveGetPoint Bad type %d\n", curve->type);
}

// 0, -1 after a report, or 1 for a curve that is one point.
int getDerivative(const dglCurve* curve, double t, int32_t depth, dmdVector* derivative) {
  t = ownParameter(curve, t);
  int status = 0;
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
      status = member ? getDerivative(member, memberT, depth + 1, derivative) : -1;
      if (status == 0) *derivative = (member->range[1] - member->range[0]) * *derivative;
      break;
    }
    case DGL_CURVE_DEGENERATE:
      return 1;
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
      if (list->pointCount < 2) return 1;
      double share;
      const double(*p)[3] = list->points + findSegment(list, t, &share);
      *derivative = dmdVector(p[1]) - dmdVector(p[0]);
      break;
    }
    default:
      return dpgError(9013, 2, "dglCurveGetTangent Bad type %d\n", curve->type);
  }
  if (status == 0 && curve->flags & DGL_CURVE_BACKWARD) *derivative = -1 * *derivative;
  return status;
}

}  // namespace

int dglCurveGetPoint(const dglCurve* curve, double t, double point[3]) {
  return getPoint(curve, t, 0, point);
}

int dglCurveGetDerivative(const dglCurve* curve, double t, double derivative[3]) {
  dmdVector value(0, 0, 0);
  if (getDerivative(curve, t, 0, &value) < 0) return -1;
  value.store(derivative);
  return 0;
}

int dglCurveGetTangent(const dglCurve* curve, double t, double tangent[3]) {
  dmdVector value(0, 0, 0);
  int status = getDerivative(curve, t, 0, &value);
  if (status > 0) dpgError(9013, 2, "dglCurveGetTangent Bad type %d\n", curve->type);
  if (status != 0) return -1;
  if (squaredLength(value) == 0) {
    // Control points on one place: a little further inwards the curve has its direction again.
    const double span = curve->range[1] - curve->range[0];
    const double inwards = 2 * t > curve->range[0] + curve->range[1] ? -1e-6 : 1e-6;
    getDerivative(curve, t + inwards * span, 0, &value);
  }
  value.store(tangent);
  vec3::normalise(tangent);
  return 0;
}

int dglLineLineIntersect(const double point1[3], const double direction1[3], const double point2[3],
                         const double direction2[3], uint8_t mode, double point[3]) {
  constexpr double kParallel = 1e-8, kDistance = 1e-8;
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
