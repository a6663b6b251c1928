// Inside the library: curves between model space and the parameter planes of surfaces.
//
// Each gives a new curve that runs like the old one, or null. Where there is an exact form it is
// taken; otherwise the new curve keeps within the tolerance between points (settings.h), measured
// in space. Next to poles, and where it can't be had, a hundred tolerances have to do. The steps:
// exact_space.h, sample.h.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglSurface;

enum dglSpaceMode : int32_t {
  DGL_PS_TO_PS = 1,  // from the parameters of one surface to those of another one
  DGL_PS_TO_MS = 2,
  DGL_MS_TO_PS = 3,
};

// The curve on the surface that a curve in space runs along.
dglCurve* dglPSCurveFromMSCurve(const dglSurface* surface, dglCurve* curve, double tolerance);

// The curve in space of one in the surface's parameters.
dglCurve* dglMSCurveFromPSCurve(const dglSurface* surface, dglCurve* curve, double tolerance);

// From the parameters of one surface to those of another one of the same shape. The marks for
// poles go with it.
dglCurve* dglPSCurveToSurface(const dglSurface* from, dglCurve* curve, const dglSurface* to,
                              double tolerance);

// ---- The same for a curve that isn't composite

// `useSecond` puts a curve that lies on a seam on the seam's other side. A curve without length
// gets DGL_CURVE_POINT itself.
dglCurve* dglCurveToPSCurve(const dglSurface* surface, dglCurve* curve, bool useSecond,
                            double tolerance);
dglCurve* dglPSCurveToCurve(const dglSurface* surface, const dglCurve* curve, double tolerance);
dglCurve* dglPSCurveToPSCurve(const dglSurface* from, const dglSurface* to, const dglCurve* curve,
                              double tolerance);
