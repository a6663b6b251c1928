// Inside the library: knot vectors for arcs, lines, interpolation and definitions by type.
//
// All are clamped and run from 0 to 1, except for those of a DNM definition.
#pragma once

#include <cstdint>

#include "geometry/dnrb/knot_vector.h"

struct dnrbCurve;

dnrbKnotVector* dnrbKnotVectorCreateLine();

// Creates the knots of one to four quadratic segments, as dnrbControlPolygonCreateArc makes them.
dnrbKnotVector* dnrbKnotVectorCreateArc(double startAngle, double endAngle);

// These functions write the parameter of every point to `parameters`. They return null when all
// points are the same.
dnrbKnotVector* dnrbKnotVectorCreateCatmullRom(int32_t count, const double (*points)[3],
                                               double* parameters);
dnrbKnotVector* dnrbKnotVectorCreateFromPoints(int32_t order, int32_t count,
                                               const double (*points)[3], double* parameters);

// Creates the knots for interpolation at given parameters, of which the last one is changed to 1.
dnrbKnotVector* dnrbKnotVectorCreateFromSValues(int32_t order, int32_t count, double* sValues);

enum dnrbKnotType : int32_t {
  DNRB_KNOTS_BY_VALUES = -1,  // DNRB_KNOTS_EXPLICIT when there are values, else DNRB_KNOTS_UNIFORM
  DNRB_KNOTS_ZERO = 0,        // all knots are 0, so the curve can't be used
  DNRB_KNOTS_EXPLICIT = 1,
  DNRB_KNOTS_UNIFORM = 2,
  DNRB_KNOTS_QUASI_UNIFORM = 3,  // same as DNRB_KNOTS_UNIFORM
  DNRB_KNOTS_BEZIER = 4,         // every inner knot `degree` times
};

// `multiplicities` and `values` have `valueCount` elements; without multiplicities, the values are
// the knots. Uniform and Bezier knots are whole numbers from 0. Returns null when the definition
// doesn't fit the number of control points.
dnrbKnotVector* dnrbKnotVectorCreateFromDNM(int32_t controlPointCount, int32_t degree,
                                            int32_t knotType, int32_t valueCount,
                                            const int32_t* multiplicities, const double* values);

// For a surface through curves with the same order and number of control points: returns the mean
// of their knots.
dnrbKnotVector* dnrbKnotVectorCreateAlongCurves(int32_t count, const dnrbCurve* const* curves);
// For a surface through curves: returns the knots across the curves and writes the parameter of
// each curve. Returns null when all curves are the same.
dnrbKnotVector* dnrbKnotVectorCreateAcrossCurves(int32_t order, int32_t count,
                                                 const dnrbCurve* const* curves,
                                                 double* parameters);
