// Inside the library: the periods of closed curves and surfaces.
#pragma once

#include <cassert>
#include <cmath>

struct dglSurface;

// Returns the surface's period in u (`direction` 0) or v (1), or 0 when the surface isn't closed in
// that direction.
double dglSurfaceGetPeriod(const dglSurface* surface, int direction);

// Returns `t`, shifted by whole periods to within half a period of `near`.
inline double dglWrapNear(double t, double near, double period) {
  assert(period > 0);
  return t + period * std::ceil((near - t) / period - 0.5);
}

// Returns `t`, shifted by whole periods to between `first` and `last`, the ends of a closed
// direction.
inline double dglWrapBetween(double t, double first, double last) {
  assert(first < last);
  const double period = last - first;
  if (t < first) return t + period * std::ceil((first - t) / period);
  if (t > last) return t - period * std::ceil((t - last) / period);
  return t;
}
