// NURB surfaces: two knot vectors and a net of control points.
//
// The rules for curves (curve.h) hold in both directions; u is the first index of the net.
//
// Constructors: surface_create.h. Points and normals: surface_eval.h. Parts: surface_edit.h.
// Parameters of a point: surface_find.h.
#pragma once

#include <cstdint>

#include "geometry/dnrb/control_net.h"
#include "geometry/dnrb/curve.h"

struct dnrbSurfaceSampleGrid;

enum dnrbShapeFlag : uint8_t {
  DNRB_CLOSED_U = 0x01,
  DNRB_COLLAPSED_U_START = 0x02,  // the whole side at the start of u is one point
  DNRB_COLLAPSED_U_END = 0x04,
  DNRB_CLOSED_V = 0x10,
  DNRB_COLLAPSED_V_START = 0x20,
  DNRB_COLLAPSED_V_END = 0x40,
};

struct dnrbSurface {
  dnrbKnotVector* knotsU;
  dnrbKnotVector* knotsV;
  dnrbControlNet* net;
  dnrbSurfaceSampleGrid* sampleGrid;  // made by the first search for a point; never copied
  uint8_t rational;                   // 0: weights are ignored
  uint8_t shape;                      // DNRB_..._U, ..._V
};

// Creates a surface with copies of the given arrays. `points` are homogeneous, and the point (u, v)
// has the index v * countU + u. Without points or knots, the caller fills the record afterwards.
// With all of them, the result is converted to a clamped surface, whose corners are control points.
// Returns null after it has reported that the arguments don't define a surface.
dnrbSurface* dnrbSurfaceCreate(uint32_t orderU, int32_t knotCountU, const double* knotsU,
                               uint32_t orderV, int32_t knotCountV, const double* knotsV,
                               int32_t countU, int32_t countV, const double (*points)[4],
                               uint8_t rational, uint8_t shape);
dnrbSurface* dnrbSurfaceCopy(const dnrbSurface* surface);  // null for null
void dnrbSurfaceDelete(dnrbSurface* surface);              // null is ignored
int dnrbSurfaceCheck(const dnrbSurface* surface);          // 0, or -1 for an incomplete record

// Makes sure that a surface is clamped: that its corners are control points. Takes ownership of
// `surface` and returns either `surface` itself with its knots repaired, or a clamped copy. Returns
// null after it has reported an error.
dnrbSurface* dnrbSurfaceClamp(dnrbSurface* surface);

// Sets the flags for closed directions and for sides that are a single point: points that are
// nearer to each other than `factor` times the surface's size count as one. The usual factor is
// DNRB_CLOSURE_FACTOR.
void dnrbSurfaceSetClosure(dnrbSurface* surface, double factor);

// Deletes the table of points on the surface that the first search for a nearest point has stored.
// Call this after changing knots or control points in place, because the table is then wrong.
void dnrbSurfaceForgetSamples(dnrbSurface* surface);

void dnrbSurfaceGetRange(const dnrbSurface* surface, double rangeU[2], double rangeV[2]);
