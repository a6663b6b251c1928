// More functions of the host interface that need no host (records.h): they fill curve and surface data
// and take it apart again. ZEM_TK_BAD_INPUTS for a null record or anything else that they need; the
// getters answer ZEM_TK_INVALID_TYPE for data of another kind and skip null outputs.
#pragma once

#include "host/interface/zem.h"

// ---- Curves. Their getters: records.h.

int ZemPointdataInit(const double point[3], ZemCurvedata* curve);
int ZemLinedataInit(const double end1[3], const double end2[3], ZemCurvedata* curve);
int ZemArrowdataInit(const double end1[3], const double end2[3], ZemCurvedata* curve);
int ZemArcdataInit(const double vector1[3], const double vector2[3], const double origin[3],
                   double startAngle, double endAngle, double radius, ZemCurvedata* curve);
int ZemCircledataInit(const double centre[3], const double axis[3], double radius,
                      ZemCurvedata* curve);
int ZemEllipsedataInit(const double centre[3], const double xAxis[3], const double normal[3],
                       double xRadius, double yRadius, double startAngle, double endAngle,
                       ZemCurvedata* curve);
// `attributes` are 16 numbers.
int ZemTextdataInit(const char16_t* text, const double point[3], double angle, int font,
                    const int* attributes, ZemCurvedata* curve);
int ZemTextdataGet(const ZemCurvedata* curve, char16_t* text, double point[3], double* angle,
                   int* font, int* attributes);

// ZEM_TK_BAD_INPUTS for a B-spline with too few knots, or with inner ones that coincide.
int ZemBsplinedataCheck(const ZemCurvedata* curve);
// Copies in any case. ZEM_TK_BSPL_MULTI_INNER_KNOTS for a B-spline that fails the check.
int ZemCurvedataCopy(const ZemCurvedata* from, ZemCurvedata* to);

// ---- Surfaces in a frame of their own, whose null vectors are zeros

struct ZemSurfaceFrame {
  const double *e1, *e2, *e3, *origin;
};

// `values` has as many numbers as the type needs: none, a radius or half angle, two radii.
int ZemSurfacedataInit(int type, const ZemSurfaceFrame& frame, const double* values,
                       ZemSurfacedata* surface);
// For types that curves generate; `curve2` for a ruled surface alone. The record is filled also when a
// curve doesn't suit: ZEM_TK_BAD_SRF_CRV, or the answer of ZemCurvedataCopy.
int ZemSurfacedataFromCurvesInit(int type, const ZemSurfaceFrame& frame, const ZemCurvedata* curve1,
                                 const ZemCurvedata* curve2, ZemSurfacedata* surface);
// `frame` gets the record's own vectors; `values` or `curves` as many as the type has.
int ZemSurfacedataGet(const ZemSurfacedata* surface, int type, ZemSurfaceFrame* frame,
                      double* values, ZemCurvedata* curves);

// Types that the host alone computes keep what it needs for that behind the frame.
constexpr int ZEM_SURFACE_BLOCK_SIZE = 56;
int ZemSurfacedataBlockInit(int type, const ZemSurfaceFrame& frame, const void* block,
                            ZemSurfacedata* surface);
int ZemSurfacedataBlockGet(const ZemSurfacedata* surface, int type, ZemSurfaceFrame* frame,
                           void* block);
