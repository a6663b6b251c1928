// NURB curves: knots and control points.
//
// Always: knotCount = controlPointCount + order. Curves of this library are clamped
// (knot_vector.h): they start and end at their first and last control points. Every curve has one
// owner; there is no reference count.
//
// Constructors: curve_create.h. Points and tangents: curve_eval.h. Changes: curve_edit.h.
#pragma once

#include <cstdint>

#include "geometry/dnrb/control_polygon.h"
#include "geometry/dnrb/knot_vector.h"

struct dnrbCurveSampleTable;

enum dnrbClosure : uint8_t { DNRB_OPEN = 0, DNRB_CLOSED = 1, DNRB_POINT = 2 };

struct dnrbCurve {
  dnrbKnotVector* knotVector;
  dnrbControlPolygon* polygon;
  dnrbCurveSampleTable* samples;  // made by the first search for a point; never copied
  uint8_t rational;               // 0: weights are ignored, and points are (x, y, z)
  uint8_t closure;                // DNRB_OPEN, ...
};

// Creates a curve with copies of the given arrays. Without `knots` or `controlPoints`, the caller
// fills the record afterwards. With both, the result is converted to a clamped curve, which begins
// at its first control point and ends at its last. Returns null after it has reported that the
// arguments don't define a curve.
dnrbCurve* dnrbCurveCreate(uint32_t order, int32_t knotCount, const double* knots,
                           int32_t controlPointCount, const double (*controlPoints)[4],
                           uint8_t rational, uint8_t closure);
dnrbCurve* dnrbCurveCopy(const dnrbCurve* curve);  // null for null
void dnrbCurveDelete(dnrbCurve* curve);            // null is ignored
int dnrbCurveCheck(const dnrbCurve* curve);        // 0, or -1 for an incomplete record

// Makes sure that a curve is clamped: that it begins at its first control point and ends at its
// last. Takes ownership of `curve` and returns either `curve` itself with its knots repaired, or a
// clamped copy. Returns null after it has reported an error.
dnrbCurve* dnrbCurveClamp(dnrbCurve* curve);

// The usual factor for dnrbCurveSetClosure, which marks a curve as closed when its ends are nearer
// to each other than this factor times its size. Ends that were rounded to floats still meet then,
// and intended gaps stay open.
constexpr double DNRB_CLOSURE_FACTOR = 1e-5;
// Marks the curve as closed when its ends are nearer to each other than `factor` times its size.
void dnrbCurveSetClosure(dnrbCurve* curve, double factor);

// Deletes the table of points on the curve that the first search for a nearest point has stored.
// Call this after changing knots or control points in place, because the table is then wrong.
void dnrbCurveForgetSamples(dnrbCurve* curve);

// Returns the knots at which the curve may have a corner, including its two ends. The caller
// releases the array with free().
void dnrbCurveGetBreakpoints(const dnrbCurve* curve, uint32_t* count, double** values);

void dnrbCurveGetKnotRange(const dnrbCurve* curve, double range[2]);
