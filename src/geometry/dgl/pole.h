// Inside the library: poles of surfaces, lines of the parameter plane that are one point in space.
#pragma once

#include <vector>

struct dglSurface;

// Whether all u (direction 0) or all v (1) give one point, with the other parameter at `value`.
bool dglSurfaceIsPole(const dglSurface* surface, int direction, double value, double tolerance);

// The values of the other parameter for which that holds, also outside of the surface's ranges.
std::vector<double> dglSurfaceFindPoles(const dglSurface* surface, int direction, double tolerance);
