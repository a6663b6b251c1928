// Inside the library: closed curves and surfaces, and how far it is once round.
#pragma once

#include <cassert>
#include <cmath>

struct dglSurface;

// In u (0) or v (1); 0 for a surface that isn't closed there.
double dglSurfaceGetPeriod(const dglSurface* surface, int direction);

// `t` moved by whole periods to within half a period of `near`, and not without need.
inline double dglWrapNear(double t, double near, double period) {
  assert(period > 0);
  return t + period * std::ceil((near - t) / period - 0.5);
}

// `t` moved by whole periods to between the ends of a closed direction.
inline double dglWrapBetween(double t, double first, double last) {
  assert(first < last);
  const double period = last - first;
  if (t < first) return t + period * std::ceil((first - t) / period);
  if (t > last) return t - period * std::ceil((t - last) / period);
  return t;
}
