// Closed surfaces: how far it is once round.
#pragma once

#include <cmath>

struct dglSurface;

// In u (0) or v (1); 0 for a surface that isn't closed there.
double dglSurfaceGetPeriod(const dglSurface* surface, int direction);

// `t` moved by whole periods to within half a period of `near`, and not without need.
inline double dglWrapNear(double t, double near, double period) {
  return t + period * std::ceil((near - t) / period - 0.5);
}
