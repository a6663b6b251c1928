// Inside the library: finds the poles of surfaces. A pole is a line of the parameter plane that is
// a single point in space.
#pragma once

#include <vector>

struct dglSurface;

// Whether a line of the parameter plane is a pole, that is, whether all its points are the same
// point in space within `tolerance`. `direction` says which parameter varies along the line, u (0)
// or v (1); the other parameter equals `value`.
bool dglSurfaceIsPole(const dglSurface* surface, int direction, double value, double tolerance);

// A pole is a line of the parameter plane that is one point in space. Returns the values of v at
// which there is such a line along u (`direction` 0), or the values of u for lines along v (1),
// also outside the surface's ranges.
std::vector<double> dglSurfaceFindPoles(const dglSurface* surface, int direction, double tolerance);
