// Inside the library: knot vectors for arcs, lines, interpolation and definitions by type.
//
// All are clamped and run from 0 to 1, but for those of a DNM definition.
#pragma once

#include <cstdint>

#include "geometry/dnrb/knot_vector.h"

struct dnrbCurve;

dnrbKnotVector* dnrbKnotVectorCreateLine();

// One to four quadratic segments, as dnrbControlPolygonCreateArc makes them.
dnrbKnotVector* dnrbKnotVectorCreateArc(double startAngle, double endAngle);

// Each writes the parameter of every point. Null when all points are one.
dnrbKnotVector* dnrbKnotVectorCreateCatmullRom(int32_t count, const double (*points)[3],
                                               double* parameters);
dnrbKnotVector* dnrbKnotVectorCreateFromPoints(int32_t order, int32_t count,
                                               const double (*points)[3], double* parameters);

// For given parameters, of which the last one becomes 1.
dnrbKnotVector* dnrbKnotVectorCreateFromSValues(int32_t order, int32_t count, double* sValues);

enum dnrbKnotType : int32_t {
  DNRB_KNOTS_BY_VALUES = -1,  // explicit when there are values, else uniform
  DNRB_KNOTS_ZERO = 0,        // never makes a usable curve
  DNRB_KNOTS_EXPLICIT = 1,
  DNRB_KNOTS_UNIFORM = 2,
  DNRB_KNOTS_QUASI_UNIFORM = 3,  // the same
  DNRB_KNOTS_BEZIER = 4,         // every inner knot `degree` times
};

// `multiplicities` and `values` have `valueCount` elements; without multiplicities the values are
// the knots. Uniform and Bezier knots are whole numbers from 0. Null when the definition doesn't
// fit the number of control points.
dnrbKnotVector* dnrbKnotVectorCreateFromDNM(int32_t controlPointCount, int32_t degree,
                                            int32_t knotType, int32_t valueCount,
                                            const int32_t* multiplicities, const double* values);

// For a surface through curves of one order and number of control points: the mean of their knots,
// and the knots across them with the parameter of each curve. The second is null when all curves
// are one.
dnrbKnotVector* dnrbKnotVectorCreateAlongCurves(int32_t count, const dnrbCurve* const* curves);
dnrbKnotVector* dnrbKnotVectorCreateAcrossCurves(int32_t order, int32_t count,
                                                 const dnrbCurve* const* curves,
                                                 double* parameters);
