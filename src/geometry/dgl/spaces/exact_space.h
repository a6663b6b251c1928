// Inside the library: exact conversions of curves on surfaces, the first step of curve_space.h.
//
// Each function returns a new curve or, without a report, null when there is no exact form.
#pragma once

struct dglCurve;
struct dglSurface;

// dglCurveToPlanePSCurve converts a curve in space into the parameters of a plane.
// dglPSCurveFromPlane converts it back.
dglCurve* dglCurveToPlanePSCurve(const dglSurface* plane, const dglCurve* curve);
dglCurve* dglPSCurveFromPlane(const dglSurface* plane, const dglCurve* curve);

// Converts a straight line in the parameter plane, along which u or v is constant, into a line or a
// circle in space.
dglCurve* dglPSLineToCurve(const dglSurface* surface, const dglCurve* line);

// Converts a curve from the parameters of one surface to those of another, of which one is a plane.
// Returns null unless the parameters of both depend on each other linearly.
dglCurve* dglPSCurveToPSCurvePlanar(const dglSurface* from, const dglSurface* to,
                                    const dglCurve* curve, double tolerance);

// Converts a polyline point by point from the parameters of one surface to those of another.
// Returns null if its segments wouldn't stay straight there.
dglCurve* dglPSListToPSList(const dglSurface* from, const dglSurface* to, const dglCurve* list,
                            double tolerance);
