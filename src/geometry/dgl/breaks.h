// Inside the library: the parameters at which curves and surfaces go over into another formula,
// with enough places between them that samples there show every bump.
#pragma once

#include <cstdint>
#include <vector>

struct dglCurve;
struct dglSurface;

struct dglBreak {
  double t;
  bool corner;  // there may be a kink
};

// Adds those strictly between two parameters, in no order.
void dglCurveAddBreaks(const dglCurve* curve, double low, double high,
                       std::vector<dglBreak>* breaks);

// ... of a surface in u (0) or v (1).
void dglSurfaceAddBreaks(const dglSurface* surface, int direction, double low, double high,
                         std::vector<dglBreak>* breaks);

// Parameters from one end of the curve to the other at which the places show its course. More steps
// from one break to the next would show smaller bumps, and cost more time.
std::vector<double> dglCurveSampleParameters(const dglCurve* curve, int steps = 8);
