// NURB curves: knots and control points.
//
// Always: knotCount = controlPointCount + order. Curves of this library are clamped
// (knot_vector.h): they start and end at their first and last control points. Plain records with
// one owner each.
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
  uint8_t rational;               // 0: weights don't count, (w * x, w * y, w * z) is the point
  uint8_t closure;                // DNRB_OPEN, ...
};

// Copies what is given; without `knots` or `controlPoints` the caller fills the record. With both,
// go on with the pointer that comes back: it is null, after a report, for knots that make no curve.
dnrbCurve* dnrbCurveCreate(uint32_t order, int32_t knotCount, const double* knots,
                           int32_t controlPointCount, const double (*controlPoints)[4],
                           uint8_t rational, uint8_t closure);
dnrbCurve* dnrbCurveCopy(const dnrbCurve* curve);  // null for null
void dnrbCurveDelete(dnrbCurve* curve);            // null is ignored
int dnrbCurveCheck(const dnrbCurve* curve);        // 0, or -1 for a record that isn't complete

// Takes the curve over: the same one with its knots put right, its clamped copy, or null after a
// report.
dnrbCurve* dnrbCurveClamp(dnrbCurve* curve);

// The usual factor, a share of the curve's size: ends that were rounded to floats still meet, and
// gaps that are meant stay open.
constexpr double DNRB_CLOSURE_FACTOR = 1e-5;
void dnrbCurveSetClosure(dnrbCurve* curve, double factor);

// To be called after every change of knots or control points in place.
void dnrbCurveForgetSamples(dnrbCurve* curve);

// The knots where the curve may have a corner, its two ends among them, in an array for free().
void dnrbCurveGetBreakpoints(const dnrbCurve* curve, uint32_t* count, double** values);

void dnrbCurveGetKnotRange(const dnrbCurve* curve, double range[2]);
