// Finds the parameters of a point on or near a NURB surface.
//
// The first search builds a grid of samples, which is kept in the surface until
// dnrbSurfaceForgetSamples is called.
#pragma once

#include <cstdint>

struct dnrbSurface;
struct dnrbSurfaceSampleGrid;

enum dnrbFindFlag : int32_t {
  DNRB_FIND_FOUND = 0x1,  // always set
  DNRB_FIND_SECOND = 0x2,
  DNRB_FIND_FAR = 0x1000,  // not within the tolerance
  DNRB_FIND_SECOND_FAR = 0x2000,
  DNRB_FIND_V_UNDETERMINED = 0x20000,  // a whole side of constant u is this point
  DNRB_FIND_U_UNDETERMINED = 0x40000,
};

// Finds the nearest point of the surface and stores its parameters (u, v) in `best`. If a second
// point is as near, its parameters are stored in `second`, which may be null. The search begins at
// `start` (u, v), or at samples of the surface when `start` is null. Returns flags DNRB_FIND_...;
// DNRB_FIND_FAR means that the nearest point isn't within `tolerance`.
int32_t dnrbSurfaceFindPoint(dnrbSurface* surface, double tolerance, const double start[2],
                             const double point[3], double best[2], double bestPoint[3],
                             double second[2], double secondPoint[3]);

// Whether the surface may come nearer to the point than `distance` at another place than `known`
// (u, v), the nearest place that the caller has found so far. The answer "false" is certain, unless
// the surface is folded more finely than it is sampled.
bool dnrbSurfaceMayComeNearer(dnrbSurface* surface, const double point[3], const double known[2],
                              double distance);

// Returns DNRB_FIND_U_UNDETERMINED or DNRB_FIND_V_UNDETERMINED when this parameter can have any
// value at `point`, because a pole is nearer to it than `reach`. A pole is a side of the surface
// that is a single point, such as the tip of a cone. Returns 0 when no pole is near.
int32_t dnrbSurfaceFindPoles(const dnrbSurface* surface, const double point[3], double reach);

// Finds one or two places on the surface where a search for the point nearest to `point` should
// begin. Stores their parameters (u, v) in `starts`, which has room for two, and returns their
// number.
int32_t dnrbSurfaceFindStartPoints(dnrbSurface* surface, const double point[3],
                                   double (*starts)[2]);

dnrbSurfaceSampleGrid* dnrbSurfaceSampleGridCreate(const dnrbSurface* surface);
void dnrbSurfaceSampleGridDelete(dnrbSurfaceSampleGrid* grid);  // null is ignored
