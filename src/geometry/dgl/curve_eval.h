// Where a curve is at a parameter, which way it runs there, and where two lines meet.
//
// A backward curve runs from the end of its range to the start, so its parameter t means the point
// at start + end - t. Parameters aren't held to the range: circles and lines go on beyond it,
// composites, polylines and open NURB curves stay at their ends.
#pragma once

#include <cstdint>

struct dglCurve;

// These two answer 0, or -1 after a report; nothing is written then.
int dglCurveGetPoint(const dglCurve* curve, double t, double point[3]);

// Unit length, in the direction in which the curve runs. Fails for curves that are one point.
int dglCurveGetTangent(const dglCurve* curve, double t, double tangent[3]);

// By the parameter: not of unit length, and zero where the curve stands still. False after a
// report; nothing is written then.
bool dglCurveGetDerivative(const dglCurve* curve, double t, double derivative[3]);

enum dglIntersectMode : uint8_t {
  DGL_INTERSECT_LINES = 0,
  DGL_INTERSECT_SEGMENTS = 1,  // from each point to point + direction, without the first point
};

// 1 when the lines meet within 1e-8, else 0.
int dglLineLineIntersect(const double point1[3], const double direction1[3], const double point2[3],
                         const double direction2[3], uint8_t mode, double point[3]);

// The same for two line curves, whatever their ranges; -1 for other curves.
int dglCurveCurveIntersect(const dglCurve* curve1, const dglCurve* curve2, uint8_t mode,
                           double point[3]);
