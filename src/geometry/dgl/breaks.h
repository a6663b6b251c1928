// Inside the library: finds the breaks of curves and surfaces, the parameters at which one formula
// ends and the next begins (vertices of a polyline, knots of a NURB curve). Whoever samples a shape
// takes several samples between neighbouring breaks, so that no bump is missed.
#pragma once

#include <cstdint>
#include <vector>

struct dglCurve;
struct dglSurface;

struct dglBreak {
  double t;
  bool corner;  // the direction may change abruptly here
};

// Appends the breaks of a curve (the parameters at which its formula changes) strictly between
// `low` and `high` to `breaks`, unsorted.
void dglCurveAddBreaks(const dglCurve* curve, double low, double high,
                       std::vector<dglBreak>* breaks);

// Appends the breaks of a surface (the parameters at which its formula changes) in u (`direction`
// 0) or v (1) strictly between `low` and `high`, unsorted.
void dglSurfaceAddBreaks(const dglSurface* surface, int direction, double low, double high,
                         std::vector<dglBreak>* breaks);

// Returns parameters from one end of the curve to the other, close enough that the points there
// show its shape. They are the breaks (the parameters at which the curve's formula changes), with
// `steps` even steps between neighbours. More steps show smaller bumps and cost more time.
std::vector<double> dglCurveSampleParameters(const dglCurve* curve, int steps = 8);
