// Points and derivatives of NURB curves, and the search for the parameter of a point.
//
// A parameter outside the curve's range gives the end of the curve. The search stores a table of
// samples in the curve.
#pragma once

#include <cstdint>

struct dnrbCurve;

void dnrbCurveGetPoint(const dnrbCurve* curve, double u, double point[3]);

// Computes the point and its derivatives up to `order`, as one vector after another.
void dnrbCurveGetDerivatives(const dnrbCurve* curve, double u, int32_t order,
                             double (*derivatives)[3]);

// Computes the unit tangent. `tangent` is unchanged where the derivative is zero.
void dnrbCurveGetTangent(const dnrbCurve* curve, double u, double tangent[3]);

void dnrbCurveGetCurvature(const dnrbCurve* curve, double u, double* curvature);

// Finds the largest curvature in a range, from samplesPerSpan * degree steps in each knot interval.
// Returns 0, or -1 when no sample is in the range.
int dnrbCurveGetMaxCurvature(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                             double* maximum);
// Finds the mean tangent in a range and the angle over which the tangents spread: the larger one of
// those in the xy plane and above it. Samples and return value are as for dnrbCurveGetMaxCurvature.
int dnrbCurveGetTangentSpread(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                              double* spread, double meanTangent[3]);

// Whether all control points are within `tolerance` of the line between the ends (IsStraight) or of
// one point (IsPoint).
bool dnrbCurveIsStraight(const dnrbCurve* curve, double tolerance);
bool dnrbCurveIsPoint(const dnrbCurve* curve, double tolerance);

// A function that replaces the squared distance between the two points. The last call of a search
// is for the point that it has found.
typedef double (*dnrbCurveDistance)(const dnrbCurve* curve, const double point[3],
                                    const double curvePoint[3], void* data);

// Finds the parameter at which the curve is nearest to `point`: near `start`, or on the whole curve
// when `start` is null. `distance` may be null. Always returns 1; whether the point is on the curve
// follows from its distance to `curvePoint`.
int dnrbCurveFindParameter(dnrbCurve* curve, double tolerance, dnrbCurveDistance distance,
                           void* data, const double* start, const double point[3],
                           double* parameter, double curvePoint[3]);

void dnrbCurveGetNearestSample(dnrbCurve* curve, const double point[3], double* parameter);

struct dnrbCurveSampleTable {
  int32_t count;
  double* parameters;
  double (*points)[3];
};

dnrbCurveSampleTable* dnrbCurveSampleTableCreate(const dnrbCurve* curve);
void dnrbCurveSampleTableDelete(dnrbCurveSampleTable* table);  // null is ignored
