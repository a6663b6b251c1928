// Inside the library: the first step of dglSurfaceFindPoint, by kind of surface.
#pragma once

#include <cstdint>

#include "geometry/dmd/vector.h"

struct dglSurface;

struct dglProjection {
  const dglSurface* surface;
  dmdVector point;
  double tolerance;
  bool guided;     // `near` is the caller's guess
  double near[2];  // or the middle of the ranges

  double uv[2];
  double uv2[2];  // with DGL_FIND_SECOND
  int32_t flags;  // DGL_FIND_SECOND, ..._V_UNDETERMINED, ..._U_UNDETERMINED
  bool rough;     // the nearest place lies near `uv`, not exactly there
};

// The offset of the surface doesn't count. These answer false where there is no nearest point.
bool dglProjectPoint(dglProjection* search);

bool dglProjectOnExtrusion(dglProjection* search);
bool dglProjectOnNurb(dglProjection* search);
bool dglProjectOnRevolve(dglProjection* search);
bool dglProjectOnRuled(dglProjection* search);

// Whether a NURB surface may come as near to the point as `distance` elsewhere than around `uv`.
bool dglNurbMayComeNearer(const dglSurface* surface, const dmdVector& point, const double uv[2],
                          double distance);
