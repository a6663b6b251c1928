// What a NURB curve is at a parameter, and the parameter of a point near it.
//
// Parameters outside the curve count as its ends. Nothing here fails; the search keeps a table of
// samples in the curve.
#pragma once

#include <cstdint>

struct dnrbCurve;

void dnrbCurveGetPoint(const dnrbCurve* curve, double u, double point[3]);

// The point and its derivatives up to `order`, one vector after another.
void dnrbCurveGetDerivatives(const dnrbCurve* curve, double u, int32_t order,
                             double (*derivatives)[3]);

// Unit length. Not written where the curve stands still.
void dnrbCurveGetTangent(const dnrbCurve* curve, double u, double tangent[3]);

void dnrbCurveGetCurvature(const dnrbCurve* curve, double u, double* curvature);

// Over a range, from samplesPerSpan * degree steps in each knot interval. -1 when no sample falls
// into the range. The spread is an angle: the larger one of those in the xy plane and above it.
int dnrbCurveGetMaxCurvature(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                             double* maximum);
int dnrbCurveGetTangentSpread(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                              double* spread, double meanTangent[3]);

// Whether all control points lie that near to the line between the ends, or to one point.
bool dnrbCurveIsStraight(const dnrbCurve* curve, double tolerance);
bool dnrbCurveIsPoint(const dnrbCurve* curve, double tolerance);

// Takes the place of the squared distance between the two points. The last call of a search is for
// the point that it finds.
typedef double (*dnrbCurveDistance)(const dnrbCurve* curve, const double point[3],
                                    const double curvePoint[3], void* data);

// The parameter where the curve comes nearest to `point`: near `start`, or on the whole curve when
// that is null. Always 1: the distance to `curvePoint` tells whether the point is on the curve.
// `distance` may be null.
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
