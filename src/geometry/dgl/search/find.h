// Inside the library: the parameters of a point on or near an exact curve or surface.
//
// Whoever follows a curve passes the parameters of the sample before as `guess`: the search is
// faster then, stays on the same side of a seam, and keeps u or v where the surface is one point.
// `tolerance` is the job's between points (settings.h), kNoLimit when there is none.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglSurface;

enum dglFindFlag : int32_t {
  DGL_FIND_FOUND = 0x1,      // always, unless the result is -1
  DGL_FIND_SECOND = 0x2,     // another place is as near: the other side of a seam
  DGL_FIND_FAR = 0x1000,     // further away than the tolerance between points
  DGL_FIND_FAR_10 = 0x2000,  // ... than ten times that; DGL_FIND_FAR is set too
  // All v, or all u, give this point but for a hundred tolerances: poles, apexes, the axis.
  DGL_FIND_V_UNDETERMINED = 0x20000,
  DGL_FIND_U_UNDETERMINED = 0x40000,
};

// By direction: u, v.
constexpr int32_t DGL_FIND_UNDETERMINED[2] = {DGL_FIND_U_UNDETERMINED, DGL_FIND_V_UNDETERMINED};

// The nearest point within the curve's range. `guess` may be null. Flags, or -1 for a curve that
// has no points.
int32_t dglCurveFindPoint(const dglCurve* curve, const double* guess, const double point[3],
                          double tolerance, double* t, double curvePoint[3]);

// The nearest point of a surface. `guess` may be null. In closed and planar directions parameters
// may lie outside the surface's ranges, within half a period of the guess or of the ranges' middle.
// The second place is written when `uv2` isn't null. Flags, or -1: no nearest point, or none that
// can be computed; the outputs mean nothing then.
int32_t dglSurfaceFindPoint(const dglSurface* surface, const double guess[2], const double point[3],
                            double tolerance, double uv[2], double surfacePoint[3], double uv2[2],
                            double surfacePoint2[3]);

// Goes downhill from `start`, which may be `uv`. 0 when the point is reached within the tolerance,
// DGL_FIND_FAR when the search ended before, -1 when the surface has no point somewhere.
int32_t dglSurfaceRefinePoint(const dglSurface* surface, const double start[2],
                              const double point[3], double tolerance, double uv[2],
                              double surfacePoint[3]);
