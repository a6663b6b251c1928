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

// Finds the nearest point of the surface and, if there is one, a second point that is as near.
// `second` may be null. `start` (u, v) is where the search begins; when it is null, the search
// begins at samples of the surface.
int32_t dnrbSurfaceFindPoint(dnrbSurface* surface, double tolerance, const double start[2],
                             const double point[3], double best[2], double bestPoint[3],
                             double second[2], double secondPoint[3]);

// Whether the surface may be nearer to the point than `distance` at a place other than `known` (u,
// v). False is reliable, except for folds between samples.
bool dnrbSurfaceMayComeNearer(dnrbSurface* surface, const double point[3], const double known[2],
                              double distance);

// Returns flags DNRB_FIND_..._UNDETERMINED for the parameters that have no meaning at a point on
// the surface, because a pole is within `reach`.
int32_t dnrbSurfaceFindPoles(const dnrbSurface* surface, const double point[3], double reach);

// Sets one or two places where a search should begin, and returns their number.
int32_t dnrbSurfaceFindStartPoints(dnrbSurface* surface, const double point[3],
                                   double (*starts)[2]);

dnrbSurfaceSampleGrid* dnrbSurfaceSampleGridCreate(const dnrbSurface* surface);
void dnrbSurfaceSampleGridDelete(dnrbSurfaceSampleGrid* grid);  // null is ignored
