// Lines, circles and ellipses out of NURB curves that have their shape.
//
// They pass through a few samples of the curve; whether it keeps to them in between is for the
// caller to know. Each gives a new curve, or null.
#pragma once

#include <cstdint>

struct dglCurve;

// `kind`: DGL_CURVE_CIRCLE, DGL_CURVE_ELLIPSE or DGL_CURVE_LINE.
dglCurve* dglCurveFromNurb(const dglCurve* curve, uint8_t kind);

// From curves of any kind.
dglCurve* dglCurveChordLine(const dglCurve* curve);
dglCurve* dglCurveFitCircle(const dglCurve* curve);
dglCurve* dglCurveFitEllipse(const dglCurve* curve);
