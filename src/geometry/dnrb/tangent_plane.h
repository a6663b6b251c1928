// Inside the library: a surface point with its first derivatives. Normals and searches spend most
// of their time on it.
#pragma once

#include <cstdint>

#include "geometry/dmd/vector.h"

struct dnrbSurface;

struct dnrbTangentPlane {
  dmdVector point;
  dmdVector byU;
  dmdVector byV;
  dmdVector mixed;  // by u and v
};

dnrbTangentPlane dnrbSurfaceGetTangentPlane(const dnrbSurface* surface, double u, double v);

// Computes the point at (u, v) and its first derivatives. `spans` holds the knot intervals of the
// last place, which makes calls for neighbouring places faster. Set it to zeros before the first
// call and keep it between calls.
dnrbTangentPlane dnrbSurfaceGetTangentPlane(const dnrbSurface* surface, double u, double v,
                                            int32_t spans[2]);
