// NURB curves from arcs, lines, point sequences and definitions by degree.
//
// Each gives a new curve, or null after a report. Angles are radians.
#pragma once

#include <cstdint>

struct dnrbCurve;

// Counter-clockwise about the origin in the xy plane. An end angle below the start lies in the next
// turn.
dnrbCurve* dnrbCurveCreateBaseCircularArc(double radius, double startAngle, double endAngle);

// The directions are used as they are: unit vectors at right angles give a circle.
dnrbCurve* dnrbCurveCreateCircularArc(const double centre[3], const double xDirection[3],
                                      const double yDirection[3], double radius, double startAngle,
                                      double endAngle);

dnrbCurve* dnrbCurveCreateLine(const double start[3], const double end[3]);

// Curves through all points. The parameter of each point is written to `parameters`.
dnrbCurve* dnrbCurveCreateFromCatmullRom(int32_t count, const double (*points)[3],
                                         double* parameters);
dnrbCurve* dnrbCurveCreateFromPoints(int32_t order, int32_t count, const double (*points)[3],
                                     double* parameters);

// The same at given, ascending parameters, of which the last one becomes 1.
dnrbCurve* dnrbCurveCreateFromPointsAndSValues(int32_t order, int32_t count,
                                               const double (*points)[3], double* sValues);

// Points are (x, y, z, w) with plain coordinates. `rationalMode` -1 looks at the weights, otherwise
// it says whether they count. Knots: dnrbKnotVectorCreateFromDNM.
dnrbCurve* dnrbCurveCreateFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                  const double (*points)[4], int32_t knotType, int32_t valueCount,
                                  const int32_t* multiplicities, const double* values);
