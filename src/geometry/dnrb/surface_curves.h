// Curves of a NURB surface: its four sides and its lines of constant u or v. Only programs outside
// the repository use this header.
#pragma once

struct dnrbCurve;
struct dnrbSurface;

dnrbCurve* dnrbSurfaceCreateCurveUMin(const dnrbSurface* surface);  // runs along v
dnrbCurve* dnrbSurfaceCreateCurveUMax(const dnrbSurface* surface);
dnrbCurve* dnrbSurfaceCreateCurveVMin(const dnrbSurface* surface);  // runs along u
dnrbCurve* dnrbSurfaceCreateCurveVMax(const dnrbSurface* surface);

dnrbCurve* dnrbSurfaceCreateCurveAtU(const dnrbSurface* surface, double u);
dnrbCurve* dnrbSurfaceCreateCurveAtV(const dnrbSurface* surface, double v);
