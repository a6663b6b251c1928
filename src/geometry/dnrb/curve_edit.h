// Creates NURB curves from others, and changes curves in place. Except for dnrbCurveTransform, the
// shape remains exactly the same.
#pragma once

#include <cstdint>

struct dnrbCurve;

// Returns a copy with the ascending `values` as additional knots. They must be within the curve's
// range.
dnrbCurve* dnrbCurveRefineKnots(const dnrbCurve* curve, int32_t count, const double* values);

// Returns the part from u1 to u2 with unchanged parameters, or null unless u1 < u2 within the
// curve's range.
dnrbCurve* dnrbCurveCreateSegment(const dnrbCurve* curve, double u1, double u2);

// Returns a copy with a higher order. Null for an order above 50 or below the curve's own, and for
// a curve that isn't clamped.
dnrbCurve* dnrbCurveElevateDegree(const dnrbCurve* curve, uint32_t newOrder);

// Joins curves into one with parameters from 0 to 1. Each curve has to begin where the one before
// it ends. Returns null when `count` is less than 1.
dnrbCurve* dnrbCurveJoin(int32_t count, const dnrbCurve* const* curves);

int dnrbCurveReverse(dnrbCurve* curve);  // 0, or -1 for null

// Transforms the curve in place from a local frame into the world: each point (a, b, c) of the
// curve moves to origin + a * xAxis + b * yAxis + c * zAxis.
void dnrbCurveTransform(dnrbCurve* curve, const double origin[3], const double xAxis[3],
                        const double yAxis[3], const double zAxis[3]);
