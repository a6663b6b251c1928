// Chooses the parameters at which a curve is sampled, and removes points that a polyline doesn't
// need.
#pragma once

#include <cstdint>

struct dnrbCurve;

constexpr uint32_t DNRB_POINT_REMOVED = 1;
constexpr uint32_t DNRB_POINT_FIXED = 0xFFFFFFFF;

// Flags each point DNRB_POINT_REMOVED that can be left out while the polyline stays within
// `tolerance` of all points. Points that are flagged DNRB_POINT_FIXED beforehand stay; other flags
// are ignored beforehand. `maxAngle` limits the turn at a removed point, and `maxLength` the length
// of a new segment; 0 or less means no limit. Only every `stride`-th entry of `points` is used,
// `count` in all.
void dnrbPolylineThin(int32_t count, const double (*points)[3], uint32_t* flags, double tolerance,
                      double maxAngle, double maxLength, int32_t stride);

// Adds to lengths[i] the length of the control polygon up to point i.
void dnrbCurveGetPolygonLengths(int32_t count, const double (*controlPoints)[4], double* lengths);

// Returns the knots and, inside each knot interval, degree - 1 parameters that are spaced like the
// control points. `parameters` needs room for (knotCount - 2 * order + 1) * (order - 1) + 1 values.
void dnrbKnotVectorSampleParameters(uint32_t order, int32_t knotCount, const double* knots,
                                    const double* lengths, uint32_t* count, double* parameters);

// Flags the samples DNRB_POINT_FIXED that are at knots where the curve may have a corner.
void dnrbSampleMarkBreakpoints(uint32_t order, int32_t knotCount, const double* knots,
                               uint32_t sampleCount, const double* parameters, uint32_t* flags);

// Returns the parameters of a polyline that stays within `tolerance` of the samples. The caller
// releases the array with free().
void dnrbCurveGetSampleParameters(const dnrbCurve* curve, double tolerance, uint32_t* count,
                                  double** parameters);
