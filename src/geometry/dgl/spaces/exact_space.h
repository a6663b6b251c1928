// Inside the library: exact forms of curves on surfaces, the first step of curve_space.h.
//
// Each gives a new curve, or null where there is no such form: nothing is reported.
#pragma once

struct dglCurve;
struct dglSurface;

// Onto a plane, and from it into space.
dglCurve* dglCurveToPlanePSCurve(const dglSurface* plane, const dglCurve* curve);
dglCurve* dglPSCurveFromPlane(const dglSurface* plane, const dglCurve* curve);

// The line or circle in space of a line along one parameter.
dglCurve* dglPSLineToCurve(const dglSurface* surface, const dglCurve* line);

// Between surfaces of which one is a plane, where their parameters are linear in one another.
dglCurve* dglPSCurveToPSCurvePlanar(const dglSurface* from, const dglSurface* to,
                                    const dglCurve* curve, double tolerance);

// Point by point, where the segments between them stay straight.
dglCurve* dglPSListToPSList(const dglSurface* from, const dglSurface* to, const dglCurve* list,
                            double tolerance);
