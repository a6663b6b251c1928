// Inside the library: a surface point with its first derivatives, the inner loop of normals and
// searches.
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

// For places close together: `spans`, zero at first, are the knot intervals of the place before.
dnrbTangentPlane dnrbSurfaceGetTangentPlane(const dnrbSurface* surface, double u, double v,
                                            int32_t spans[2]);
