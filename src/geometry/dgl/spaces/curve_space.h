// Inside the library: converts curves between model space and the parameter planes of surfaces.
//
// Each function returns a new curve with the direction of the old one, or null. Where there is an
// exact form, it is used; otherwise the new curve stays within the tolerance between points
// (settings.h), measured in space. Next to poles, and where this can't be reached, a hundred
// tolerances are accepted. The steps of the conversion: exact_space.h, sample.h.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglSurface;

enum dglSpaceMode : int32_t {
  DGL_PS_TO_PS = 1,  // from the parameters of one surface to those of another one
  DGL_PS_TO_MS = 2,
  DGL_MS_TO_PS = 3,
};

// Converts a curve in space that runs along the surface into one in the surface's parameters.
dglCurve* dglPSCurveFromMSCurve(const dglSurface* surface, dglCurve* curve, double tolerance);

// Converts a curve in the surface's parameters into one in space.
dglCurve* dglMSCurveFromPSCurve(const dglSurface* surface, dglCurve* curve, double tolerance);

// Converts a curve from the parameters of one surface to those of another surface of the same
// shape. Its flags for poles are copied.
dglCurve* dglPSCurveToSurface(const dglSurface* from, dglCurve* curve, const dglSurface* to,
                              double tolerance);

// ---- Curves that aren't composite

// `useSecond` puts a curve that lies on a seam on the other side of the seam. A `curve` without
// length gets the flag DGL_CURVE_POINT.
dglCurve* dglCurveToPSCurve(const dglSurface* surface, dglCurve* curve, bool useSecond,
                            double tolerance);
dglCurve* dglPSCurveToCurve(const dglSurface* surface, const dglCurve* curve, double tolerance);
dglCurve* dglPSCurveToPSCurve(const dglSurface* from, const dglSurface* to, const dglCurve* curve,
                              double tolerance);
