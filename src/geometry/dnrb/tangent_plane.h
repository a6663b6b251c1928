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

// For places close together. `spans` are the knot intervals of the previous place, or zero at
// first.
dnrbTangentPlane dnrbSurfaceGetTangentPlane(const dnrbSurface* surface, double u, double v,
                                            int32_t spans[2]);
