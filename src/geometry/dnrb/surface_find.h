// The parameters of a point on or near a NURB surface.
//
// The first search builds a grid of samples that stays with the surface until it changes
// (dnrbSurfaceForgetSamples).
#pragma once

#include <cstdint>

struct dnrbSurface;
struct dnrbSurfaceSampleGrid;

enum dnrbFindFlag : int32_t {
  DNRB_FIND_FOUND = 0x1,  // always
  DNRB_FIND_SECOND = 0x2,
  DNRB_FIND_FAR = 0x1000,  // not within the tolerance
  DNRB_FIND_SECOND_FAR = 0x2000,
  DNRB_FIND_V_UNDETERMINED = 0x20000,  // on a side of constant u that is one point
  DNRB_FIND_U_UNDETERMINED = 0x40000,
};

// The nearest point of the surface, and another one that is as near where there is one: `second`
// may be null. `start` (u, v) may be null; with it the search takes no samples.
int32_t dnrbSurfaceFindPoint(dnrbSurface* surface, double tolerance, const double start[2],
                             const double point[3], double best[2], double bestPoint[3],
                             double second[2], double secondPoint[3]);

// Whether the surface may come as near to the point as `distance` elsewhere than around `known`
// (u, v). False is sure but for folds between samples.
bool dnrbSurfaceMayComeNearer(dnrbSurface* surface, const double point[3], const double known[2],
                              double distance);

// The parameters that mean nothing within `reach` of a point on the surface:
// DNRB_FIND_..._UNDETERMINED.
int32_t dnrbSurfaceFindPoles(const dnrbSurface* surface, const double point[3], double reach);

// One or two places where a search should begin; returns their number.
int32_t dnrbSurfaceFindStartPoints(dnrbSurface* surface, const double point[3],
                                   double (*starts)[2]);

dnrbSurfaceSampleGrid* dnrbSurfaceSampleGridCreate(const dnrbSurface* surface);
void dnrbSurfaceSampleGridDelete(dnrbSurfaceSampleGrid* grid);  // null is ignored
