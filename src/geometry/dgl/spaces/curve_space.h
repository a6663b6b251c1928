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

// Converts a curve in space that runs along the surface into one in the surface's parameters. On
// the surface, both differ by at most `tolerance`, or a hundred times that beside a pole, where a
// whole side of the surface is one point.
dglCurve* dglPSCurveFromMSCurve(const dglSurface* surface, dglCurve* curve, double tolerance);

// Converts a curve in the surface's parameters into one in space. On the surface, both differ by at
// most `tolerance`, or a hundred times that beside a pole, where a whole side of the surface is one
// point.
dglCurve* dglMSCurveFromPSCurve(const dglSurface* surface, dglCurve* curve, double tolerance);

// Converts a curve from the parameters of one surface to those of another surface of the same
// shape. Copies the flags that say where the curve lies at a pole, a side of the surface that is
// one point.
dglCurve* dglPSCurveToSurface(const dglSurface* from, dglCurve* curve, const dglSurface* to,
                              double tolerance);

// Copies the flags that say where a curve in a parameter plane lies at a pole, a side of the
// surface that is one point. `to` has the same direction as `from`, in another form.
void dglPSCurveCopyPoleMarks(const dglCurve* from, dglCurve* to);

// ---- Curves that aren't composite

// Converts a curve in space into one in the surface's parameters. The curve must not be a composite
// one, which joins several curves. It may lie on the seam of a closed surface, which is both the
// start and the end of a parameter range; it is put at the start or, with `useSecond`, at the end.
// A `curve` without length gets the flag DGL_CURVE_POINT.
dglCurve* dglCurveToPSCurve(const dglSurface* surface, dglCurve* curve, bool useSecond,
                            double tolerance);
dglCurve* dglPSCurveToCurve(const dglSurface* surface, const dglCurve* curve, double tolerance);
dglCurve* dglPSCurveToPSCurve(const dglSurface* from, const dglSurface* to, const dglCurve* curve,
                              double tolerance);
