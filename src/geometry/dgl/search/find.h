// Inside the library: finds the parameters of a point on or near an exact curve or surface.
//
// Whoever follows a curve step by step passes the parameters of the previous sample as `guess`. The
// search is then faster, stays on the same side of a seam, and keeps u or v where the surface is a
// single point. `tolerance` is the job's distance between equal points (settings.h), or kNoLimit.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglSurface;

enum dglFindFlag : int32_t {
  DGL_FIND_FOUND = 0x1,      // set in every result except -1
  DGL_FIND_SECOND = 0x2,     // a second place is as near, on the other side of a seam
  DGL_FIND_FAR = 0x1000,     // the point found is further away than the tolerance
  DGL_FIND_FAR_10 = 0x2000,  // ... than ten tolerances; DGL_FIND_FAR is set too
  // The point doesn't determine v (or u): all values of it give the same point (within a hundred
  // times the tolerance), as at a pole or an apex.
  DGL_FIND_V_UNDETERMINED = 0x20000,
  DGL_FIND_U_UNDETERMINED = 0x40000,
};

// At some places, such as a pole, where a whole side of the surface is one point, all values of a
// parameter give the same point. These are the flags for that. The index is 0 for u and 1 for v.
constexpr int32_t DGL_FIND_UNDETERMINED[2] = {DGL_FIND_U_UNDETERMINED, DGL_FIND_V_UNDETERMINED};

// Finds the point within the curve's range that is nearest to `point`. Sets `t` to its parameter
// and `curvePoint` to its position. `guess` is an approximate parameter or null. `tolerance` is the
// distance beyond which the result gets the flag DGL_FIND_FAR. Returns DGL_FIND_... flags, or -1
// for a curve that has no points.
int32_t dglCurveFindPoint(const dglCurve* curve, const double* guess, const double point[3],
                          double tolerance, double* t, double curvePoint[3]);

// Finds the nearest point of a surface. Sets `uv` to its parameters and `surfacePoint` to its
// position. `guess` has approximate parameters or is null. Where the surface is closed or endless
// (as a plane is), parameters may lie outside its ranges: in a closed direction within half a
// period of the guess or of the middle of the range. A second place that is as near is stored in
// `uv2` and `surfacePoint2`, unless `uv2` is null. Returns DGL_FIND_... flags, or -1 when there is
// no nearest point or it can't be computed; the outputs are then undefined.
int32_t dglSurfaceFindPoint(const dglSurface* surface, const double guess[2], const double point[3],
                            double tolerance, double uv[2], double surfacePoint[3], double uv2[2],
                            double surfacePoint2[3]);

// Moves from the parameters `start` towards the point, as long as the distance falls. Sets `uv` to
// the parameters reached and `surfacePoint` to the surface's point there. `start` and `uv` may be
// the same array. Returns 0 when the distance is within the tolerance, DGL_FIND_FAR when the search
// ended before, or -1 when the surface has no point somewhere on the way.
int32_t dglSurfaceRefinePoint(const dglSurface* surface, const double start[2],
                              const double point[3], double tolerance, double uv[2],
                              double surfacePoint[3]);
