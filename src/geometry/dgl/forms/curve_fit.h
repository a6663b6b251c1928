// Fits lines, circles and ellipses to curves, mostly NURB curves, that have their shape. Only
// programs outside the repository use this header.
//
// The new curve passes through a few samples of the old one; the caller has to know that both also
// agree in between. Each function returns a new curve, or null when the samples don't fit.
#pragma once

#include <cstdint>

struct dglCurve;

// Fits a curve of the type `kind` to a NURB curve: DGL_CURVE_CIRCLE, DGL_CURVE_ELLIPSE or
// DGL_CURVE_LINE.
dglCurve* dglCurveFromNurb(const dglCurve* curve, uint8_t kind);

// These functions replace a curve of any type by a line, a circle or an ellipse. dglCurveChordLine
// simply joins the two ends, without testing whether the curve is straight.
dglCurve* dglCurveChordLine(const dglCurve* curve);
dglCurve* dglCurveFitCircle(const dglCurve* curve);
dglCurve* dglCurveFitEllipse(const dglCurve* curve);
