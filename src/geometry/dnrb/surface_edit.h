// Inside the library: NURB surfaces from other ones, without a change of shape.
#pragma once

#include <cstdint>

struct dnrbSurface;

// With further ascending knots, which lie within the surface's ranges. A count may be 0.
dnrbSurface* dnrbSurfaceRefineKnots(const dnrbSurface* surface, int32_t countU,
                                    const double* valuesU, int32_t countV, const double* valuesV);

// The part over a rectangle, with its parameters kept. Null unless it lies within the surface's
// ranges and isn't empty.
dnrbSurface* dnrbSurfaceExtract(const dnrbSurface* surface, double uStart, double uEnd,
                                double vStart, double vEnd);
