// Inside the library: creates NURB surfaces from others without changing their shape.
#pragma once

#include <cstdint>

struct dnrbSurface;

// Returns a copy with additional ascending knots, which must be within the surface's ranges. A
// count may be 0.
dnrbSurface* dnrbSurfaceRefineKnots(const dnrbSurface* surface, int32_t countU,
                                    const double* valuesU, int32_t countV, const double* valuesV);

// Returns the part of the surface within a rectangle of the parameters u and v. Points of this part
// keep their parameters. Returns null unless the rectangle is within the surface's ranges and isn't
// empty.
dnrbSurface* dnrbSurfaceExtract(const dnrbSurface* surface, double uStart, double uEnd,
                                double vStart, double vEnd);
