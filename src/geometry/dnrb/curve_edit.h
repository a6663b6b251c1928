// NURB curves from other ones, and changes in place. Shapes stay exactly what they were.
#pragma once

#include <cstdint>

struct dnrbCurve;

// With the ascending `values` as further knots. They lie within the curve's range.
dnrbCurve* dnrbCurveRefineKnots(const dnrbCurve* curve, int32_t count, const double* values);

// The part from u1 to u2 with its parameters kept. Null unless u1 < u2 within the curve's range.
dnrbCurve* dnrbCurveCreateSegment(const dnrbCurve* curve, double u1, double u2);

// Null for an order above 50 or below the curve's own, and for a curve that isn't clamped.
dnrbCurve* dnrbCurveElevateDegree(const dnrbCurve* curve, uint32_t newOrder);

// One curve with parameters from 0 to 1 out of curves that meet end to start. Null for none.
dnrbCurve* dnrbCurveJoin(int32_t count, const dnrbCurve* const* curves);

int dnrbCurveReverse(dnrbCurve* curve);  // 0, or -1 for null

// From the local frame (control_polygon.h) to the world, in place.
void dnrbCurveTransform(dnrbCurve* curve, const double origin[3], const double xAxis[3],
                        const double yAxis[3], const double zAxis[3]);
