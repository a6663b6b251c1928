// Curves between model space and the parameter planes of surfaces.
//
// Each gives a new curve, or null after a report. Not built yet: all of them fail.
#pragma once

struct dglCurve;
struct dglSurface;

// The curve on the surface that a curve in space runs along.
dglCurve* dglPSCurveFromMSCurve(dglSurface* surface, dglCurve* curve);

// The curve in space of one in the surface's parameters.
dglCurve* dglMSCurveFromPSCurve(dglSurface* surface, dglCurve* curve);

// From the parameters of one surface to those of another one of the same shape.
dglCurve* dglPSCurveToSurface(dglSurface* from, dglCurve* curve, dglSurface* to);
