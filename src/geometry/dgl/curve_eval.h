// Points and tangents of curves, and where two lines meet.
//
// A backward curve runs from the end of its range to the start, so its parameter t means the point
// at start + end - t. Parameters may lie outside the range: circles and lines continue there, while
// composites, polylines and open NURB curves stay at their end points.
#pragma once

#include <cstdint>

struct dglCurve;

// Computes the point at the parameter `t`. Returns 0, or -1 after it has reported an error; `point`
// is unchanged then.
int dglCurveGetPoint(const dglCurve* curve, double t, double point[3]);

// Computes the unit vector in the direction in which the curve runs at `t`. Returns 0, or -1 after
// it has reported an error, also for a curve that is a single point.
int dglCurveGetTangent(const dglCurve* curve, double t, double tangent[3]);

// Computes the derivative by the parameter, which can have any length and may be zero. False after
// a reported error; `derivative` is unchanged then.
bool dglCurveGetDerivative(const dglCurve* curve, double t, double derivative[3]);

enum dglIntersectMode : uint8_t {
  DGL_INTERSECT_LINES = 0,
  DGL_INTERSECT_SEGMENTS = 1,  // only from `point` to `point` + `direction`, without `point` itself
};

// Sets `point` to the point at which two lines meet within 1e-8 model units. With
// DGL_INTERSECT_SEGMENTS in `mode`, each line only reaches from its point to point + direction.
// Returns 1 when there is a common point, else 0.
int dglLineLineIntersect(const double point1[3], const double direction1[3], const double point2[3],
                         const double direction2[3], uint8_t mode, double point[3]);

// Sets `point` to the point at which two curves of type DGL_CURVE_LINE meet, whatever their ranges.
// With DGL_INTERSECT_SEGMENTS in `mode`, each line only reaches from its first point to its second
// one. Returns 1 when there is a common point, else 0, or -1 after it has reported that a curve has
// another type.
int dglCurveCurveIntersect(const dglCurve* curve1, const dglCurve* curve2, uint8_t mode,
                           double point[3]);
