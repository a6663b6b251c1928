// Creates NURB curves from arcs, lines, sequences of points and definitions by degree.
//
// Each function returns a new curve, or null after it has reported an error. Angles are in radians.
#pragma once

#include <cstdint>

struct dnrbCurve;

// Creates an arc about the origin in the xy plane, counter-clockwise. An end angle below the start
// lies in the next turn.
dnrbCurve* dnrbCurveCreateBaseCircularArc(double radius, double startAngle, double endAngle);

// The directions are used without being normalised; perpendicular unit vectors give a circle.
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

// Creates a curve through all points at the given ascending parameters. The last parameter is
// changed to 1.
dnrbCurve* dnrbCurveCreateFromPointsAndSValues(int32_t order, int32_t count,
                                               const double (*points)[3], double* sValues);

// Points are (x, y, z, w), with coordinates that aren't multiplied by the weight. `rationalMode`
// says whether the weights count; -1 decides by the weights themselves. dnrbKnotVectorCreateFromDNM
// explains the knots.
dnrbCurve* dnrbCurveCreateFromDNM(int32_t rationalMode, int32_t degree, int32_t controlPointCount,
                                  const double (*points)[4], int32_t knotType, int32_t valueCount,
                                  const int32_t* multiplicities, const double* values);
