// Points and tangents of curves, and where two lines meet.
//
// A backward curve runs from the end of its range to the start, so its parameter t means the point
// at start + end - t. Parameters may lie outside the range: circles and lines continue there, while
// composites, polylines and open NURB curves stay at their end points.
#pragma once

#include <cstdint>

struct dglCurve;

// Returns 0, or -1 after it has reported an error; `point` is unchanged then.
int dglCurveGetPoint(const dglCurve* curve, double t, double point[3]);

// Computes the unit vector in the direction in which the curve runs. Returns 0, or -1 after it has
// reported an error, also for a curve that is a single point.
int dglCurveGetTangent(const dglCurve* curve, double t, double tangent[3]);

// Computes the derivative by the parameter, which can have any length and may be zero. False after
// a reported error; `derivative` is unchanged then.
bool dglCurveGetDerivative(const dglCurve* curve, double t, double derivative[3]);

enum dglIntersectMode : uint8_t {
  DGL_INTERSECT_LINES = 0,
  DGL_INTERSECT_SEGMENTS = 1,  // only from `point` to `point` + `direction`, without `point` itself
};

// Finds the point at which two lines meet within 1e-8 model units. Returns 1 when there is one,
// else 0.
int dglLineLineIntersect(const double point1[3], const double direction1[3], const double point2[3],
                         const double direction2[3], uint8_t mode, double point[3]);

// Intersects two curves of type DGL_CURVE_LINE like dglLineLineIntersect, whatever their ranges.
// Returns -1 after it has reported that a curve has another type.
int dglCurveCurveIntersect(const dglCurve* curve1, const dglCurve* curve2, uint8_t mode,
                           double point[3]);
