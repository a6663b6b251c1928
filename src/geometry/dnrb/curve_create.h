// Creates NURB curves: arcs, lines, curves through given points, and curves with given control
// points.
//
// Each function returns a new curve, or null after it has reported an error. But when no curve
// passes through the given points, as when two successive ones are the same, it returns null
// without a report. Angles are in radians.
#pragma once

#include <cstdint>

struct dnrbCurve;

// Creates an arc about the origin in the xy plane, counter-clockwise. An end angle below the start
// is increased by a full turn.
dnrbCurve* dnrbCurveCreateBaseCircularArc(double radius, double startAngle, double endAngle);

// Creates an arc in the plane of two directions. They are used without being normalised;
// perpendicular unit vectors give a circle, others an ellipse.
dnrbCurve* dnrbCurveCreateCircularArc(const double centre[3], const double xDirection[3],
                                      const double yDirection[3], double radius, double startAngle,
                                      double endAngle);

dnrbCurve* dnrbCurveCreateLine(const double start[3], const double end[3]);

// These functions create a curve through all points and write the parameter of each point to
// `parameters`.
dnrbCurve* dnrbCurveCreateFromCatmullRom(int32_t count, const double (*points)[3],
                                         double* parameters);
dnrbCurve* dnrbCurveCreateFromPoints(int32_t order, int32_t count, const double (*points)[3],
                                     double* parameters);

// Creates a curve through all points. `sValues` has the parameter of each point, in ascending
// order; the last one is changed to 1.
dnrbCurve* dnrbCurveCreateFromPointsAndSValues(int32_t order, int32_t count,
                                               const double (*points)[3], double* sValues);

// Creates a curve from its degree, control points and a definition of its knots, which
// dnrbKnotVectorCreateFromDNM explains. Points are (x, y, z, w), with coordinates that aren't
// multiplied by the weight. `rationalMode` is 0 to ignore the weights, 1 to use them, and -1 to use
// them only if any weight differs from 1.
dnrbCurve* dnrbCurveCreateFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                  const double (*points)[4], int32_t knotType, int32_t valueCount,
                                  const int32_t* multiplicities, const double* values);
