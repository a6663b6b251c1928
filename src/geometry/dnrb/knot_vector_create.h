// Inside the library: knot vectors for arcs, lines and curves through points, and knot vectors of a
// given type (dnrbKnotType).
//
// All are clamped and run from 0 to 1, except for those that dnrbKnotVectorCreateFromDNM makes from
// given knots.
#pragma once

#include <cstdint>

#include "geometry/dnrb/knot_vector.h"

struct dnrbCurve;

dnrbKnotVector* dnrbKnotVectorCreateLine();

// Creates the knots for the arc that dnrbControlPolygonCreateArc makes from the same angles. It
// consists of one to four quadratic segments.
dnrbKnotVector* dnrbKnotVectorCreateArc(double startAngle, double endAngle);

// These functions create the knots of a curve through points and write the parameter of every point
// to `parameters`. They return null when all points are the same.
dnrbKnotVector* dnrbKnotVectorCreateCatmullRom(int32_t count, const double (*points)[3],
                                               double* parameters);
dnrbKnotVector* dnrbKnotVectorCreateFromPoints(int32_t order, int32_t count,
                                               const double (*points)[3], double* parameters);

// Creates the knots of a curve that passes through `count` points. The points themselves aren't
// needed, only the parameters at which the curve reaches them. These are `sValues`, in ascending
// order; the last one is changed to 1.
dnrbKnotVector* dnrbKnotVectorCreateFromSValues(int32_t order, int32_t count, double* sValues);

enum dnrbKnotType : int32_t {
  DNRB_KNOTS_BY_VALUES = -1,  // DNRB_KNOTS_EXPLICIT when there are values, else DNRB_KNOTS_UNIFORM
  DNRB_KNOTS_ZERO = 0,        // all knots are 0, so the curve can't be used
  DNRB_KNOTS_EXPLICIT = 1,
  DNRB_KNOTS_UNIFORM = 2,
  DNRB_KNOTS_QUASI_UNIFORM = 3,  // same as DNRB_KNOTS_UNIFORM
  DNRB_KNOTS_BEZIER = 4,         // every inner knot `degree` times
};

// Creates knots as `knotType` (dnrbKnotType) defines them. `multiplicities` and `values` have
// `valueCount` elements: each value and how often it occurs. Without multiplicities, the values are
// the knots. Uniform and Bezier knots are whole numbers from 0. Returns null when the definition
// doesn't fit the number of control points.
dnrbKnotVector* dnrbKnotVectorCreateFromDNM(int32_t controlPointCount, int32_t degree,
                                            int32_t knotType, int32_t valueCount,
                                            const int32_t* multiplicities, const double* values);

// Creates the knots of a surface through curves, in the direction along the curves. They are the
// mean of the curves' knots. All curves must have the same order and number of control points.
dnrbKnotVector* dnrbKnotVectorCreateAlongCurves(int32_t count, const dnrbCurve* const* curves);
// Creates the knots of a surface through curves, in the direction across the curves, and writes the
// parameter of each curve to `parameters`. Returns null when all curves are the same.
dnrbKnotVector* dnrbKnotVectorCreateAcrossCurves(int32_t order, int32_t count,
                                                 const dnrbCurve* const* curves,
                                                 double* parameters);
