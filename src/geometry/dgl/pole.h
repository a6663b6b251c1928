// Inside the library: finds the poles of surfaces. A pole is a line of the parameter plane that is
// a single point in space.
#pragma once

#include <vector>

struct dglSurface;

// Whether a line of the parameter plane is a pole. `direction` says which parameter varies along
// the line, u (0) or v (1); the other parameter equals `value`.
bool dglSurfaceIsPole(const dglSurface* surface, int direction, double value, double tolerance);

// Returns all `value`s for which dglSurfaceIsPole is true, also outside the surface's ranges.
std::vector<double> dglSurfaceFindPoles(const dglSurface* surface, int direction, double tolerance);
