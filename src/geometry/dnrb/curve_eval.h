// Points and derivatives of NURB curves, and the search for the parameter of a point.
//
// A parameter outside the curve's range gives the end of the curve. The search stores a table of
// samples in the curve.
#pragma once

#include <cstdint>

struct dnrbCurve;

void dnrbCurveGetPoint(const dnrbCurve* curve, double u, double point[3]);

// Computes the point and its derivatives up to `order`, and stores them as one vector after
// another, beginning with the point.
void dnrbCurveGetDerivatives(const dnrbCurve* curve, double u, int32_t order,
                             double (*derivatives)[3]);

// Computes the unit tangent. `tangent` is unchanged where the derivative is zero.
void dnrbCurveGetTangent(const dnrbCurve* curve, double u, double tangent[3]);

void dnrbCurveGetCurvature(const dnrbCurve* curve, double u, double* curvature);

// Finds the largest curvature in the parameter range `range` and stores it in `maximum`. It is
// measured at samplesPerSpan * degree steps in each knot interval. Returns 0, or -1 when no step is
// in the range.
int dnrbCurveGetMaxCurvature(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                             double* maximum);
// Computes the mean of the unit tangents in a parameter range, and `spread`, the angle in radians
// by which their directions differ. It is the larger of two differences: that of the directions in
// the xy plane, and that of the slopes against this plane. The tangents are taken at samplesPerSpan
// * degree steps in each knot interval. Returns 0, or -1 when no step is in the range.
int dnrbCurveGetTangentSpread(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                              double* spread, double meanTangent[3]);

// Both functions test all control points: whether they are within `tolerance` of the straight line
// between the curve's ends (IsStraight), or of a single point (IsPoint).
bool dnrbCurveIsStraight(const dnrbCurve* curve, double tolerance);
bool dnrbCurveIsPoint(const dnrbCurve* curve, double tolerance);

// A caller's measure of the distance between `point` and a point of the curve.
// dnrbCurveFindParameter uses it in place of the squared distance. Its last call is for the point
// that the search returns, so the function can keep what it knows about this point in `data`.
typedef double (*dnrbCurveDistance)(const dnrbCurve* curve, const double point[3],
                                    const double curvePoint[3], void* data);

// Finds the point of the curve that is nearest to `point`, and stores it in `curvePoint` and its
// parameter in `parameter`. The search begins at the parameter `*start`; when `start` is null, it
// covers the whole curve. It ends early at a point within `tolerance`. `distance` is called with
// `data`; when it is null, the squared distance is used. Always returns 1, even when the nearest
// point is far away.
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
