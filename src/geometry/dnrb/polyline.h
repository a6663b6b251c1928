// Samples that follow a curve's knots, and polylines without the points that they can do without.
#pragma once

#include <cstdint>

struct dnrbCurve;

constexpr uint32_t DNRB_POINT_REMOVED = 1;
constexpr uint32_t DNRB_POINT_FIXED = 0xFFFFFFFF;

// Flags each point DNRB_POINT_REMOVED that can go while the polyline stays within `tolerance` of
// all points. Points that come flagged DNRB_POINT_FIXED stay; other flags that come in don't count.
// `maxAngle` is the largest turn at a removed point, `maxLength` that of a new segment; neither
// counts when it is 0 or less. Only every `stride`-th point of the array is looked at, `count` in
// all.
void dnrbPolylineThin(int32_t count, const double (*points)[3], uint32_t* flags, double tolerance,
                      double maxAngle, double maxLength, int32_t stride);

// Adds to lengths[i] the length of the control polygon up to point i.
void dnrbCurveGetPolygonLengths(int32_t count, const double (*controlPoints)[4], double* lengths);

// degree - 1 samples inside each knot interval, spaced like the control points, and the knots.
// `parameters` has room for (knotCount - 2 * order + 1) * (order - 1) + 1 values.
void dnrbKnotVectorSampleParameters(uint32_t order, int32_t knotCount, const double* knots,
                                    const double* lengths, uint32_t* count, double* parameters);

// Flags the samples at knots where the curve may have a corner DNRB_POINT_FIXED.
void dnrbSampleMarkBreakpoints(uint32_t order, int32_t knotCount, const double* knots,
                               uint32_t sampleCount, const double* parameters, uint32_t* flags);

// The parameters of a polyline within `tolerance` of the samples, in an array for free().
void dnrbCurveGetSampleParameters(const dnrbCurve* curve, double tolerance, uint32_t* count,
                                  double** parameters);
