// Chooses the parameters at which a curve is sampled, and removes points that a polyline doesn't
// need.
#pragma once

#include <cstdint>

struct dnrbCurve;

constexpr uint32_t DNRB_POINT_REMOVED = 1;
constexpr uint32_t DNRB_POINT_FIXED = 0xFFFFFFFF;

// Finds the points that can be left out while the polyline stays within `tolerance` of all points,
// and flags them DNRB_POINT_REMOVED. Points that the caller has flagged DNRB_POINT_FIXED stay; any
// other flags are overwritten. `maxAngle` limits the turn at a removed point, and `maxLength` the
// length of a new segment; 0 or less means no limit. Only every `stride`-th entry of `points` is
// used, `count` in all.
void dnrbPolylineThin(int32_t count, const double (*points)[3], uint32_t* flags, double tolerance,
                      double maxAngle, double maxLength, int32_t stride);

// Adds to lengths[i] the length of the polyline through the control points from the first one to
// point i.
void dnrbCurveGetPolygonLengths(int32_t count, const double (*controlPoints)[4], double* lengths);

// Returns parameters for sampling a curve: the knots and, inside each knot interval, degree - 1
// more that are spaced like the control points. `parameters` needs room for (knotCount - 2 * order
// + 1) * (order - 1) + 1 values.
void dnrbKnotVectorSampleParameters(uint32_t order, int32_t knotCount, const double* knots,
                                    const double* lengths, uint32_t* count, double* parameters);

// Sets the flag DNRB_POINT_FIXED in flags[i] when the curve may have a corner at sample i, that is,
// when parameters[i] is the value of a knot at which corners are possible.
void dnrbSampleMarkBreakpoints(uint32_t order, int32_t knotCount, const double* knots,
                               uint32_t sampleCount, const double* parameters, uint32_t* flags);

// Returns the parameters at the corners of a polyline that follows the curve and stays within
// `tolerance` of its samples. The caller releases the array with free().
void dnrbCurveGetSampleParameters(const dnrbCurve* curve, double tolerance, uint32_t* count,
                                  double** parameters);
