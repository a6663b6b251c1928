// Inside the library: exact conversions of curves on surfaces, the first step of curve_space.h.
//
// Each function returns a new curve or, without a report, null when there is no exact form.
#pragma once

struct dglCurve;
struct dglSurface;

// dglCurveToPlanePSCurve converts a curve in space into the parameters of a plane, and
// dglPSCurveFromPlane converts it back.
dglCurve* dglCurveToPlanePSCurve(const dglSurface* plane, const dglCurve* curve);
dglCurve* dglPSCurveFromPlane(const dglSurface* plane, const dglCurve* curve);

// Converts a line along which one parameter is constant into a line or a circle in space.
dglCurve* dglPSLineToCurve(const dglSurface* surface, const dglCurve* line);

// Converts a curve between the parameters of a plane and another surface, if they depend on each
// other linearly.
dglCurve* dglPSCurveToPSCurvePlanar(const dglSurface* from, const dglSurface* to,
                                    const dglCurve* curve, double tolerance);

// Converts a polyline point by point, if its segments stay straight in the new parameters.
dglCurve* dglPSListToPSList(const dglSurface* from, const dglSurface* to, const dglCurve* list,
                            double tolerance);
