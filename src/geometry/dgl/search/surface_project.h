// Inside the library: the first step of dglSurfaceFindPoint, for each kind of surface.
#pragma once

#include <cstdint>

#include "geometry/dmd/vector.h"

struct dglSurface;

struct dglProjection {
  const dglSurface* surface;
  dmdVector point;
  double tolerance;
  bool guided;     // `near` is the caller's guess
  double near[2];  // the guess or, without one, the middle of the ranges

  double uv[2];
  double uv2[2];  // valid with DGL_FIND_SECOND
  int32_t flags;  // DGL_FIND_SECOND, ..._V_UNDETERMINED, ..._U_UNDETERMINED
  bool rough;     // `uv` is near the nearest place, but not exactly there
};

// Each of these functions finds the place on one kind of surface that is nearest to the point. They
// ignore the surface's offset, a constant distance by which it is moved along its normals. False
// when there is no such place.
bool dglProjectPoint(dglProjection* search);

bool dglProjectOnExtrusion(dglProjection* search);
bool dglProjectOnNurb(dglProjection* search);
bool dglProjectOnRevolve(dglProjection* search);
bool dglProjectOnRuled(dglProjection* search);

// Whether a NURB surface may be nearer to the point than `distance` at a place other than `uv`.
bool dglNurbMayComeNearer(const dglSurface* surface, const dmdVector& point, const double uv[2],
                          double distance);
