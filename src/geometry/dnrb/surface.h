// NURB surfaces: two knot vectors and a net of control points.
//
// As for curves (curve.h), in both directions; u is the first index of the net.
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
  DNRB_COLLAPSED_U_START = 0x02,  // one point for the whole side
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
  uint8_t rational;                   // 0: weights don't count
  uint8_t shape;                      // DNRB_..._U, ..._V
};

// `points` are homogeneous with u running fastest: (u, v) stands at v * countU + u. Without them
// the caller fills the record. With knots and points, go on with the pointer that comes back: it is
// null, after a report, for knots that make no surface.
dnrbSurface* dnrbSurfaceCreate(uint32_t orderU, int32_t knotCountU, const double* knotsU,
                               uint32_t orderV, int32_t knotCountV, const double* knotsV,
                               int32_t countU, int32_t countV, const double (*points)[4],
                               uint8_t rational, uint8_t shape);
dnrbSurface* dnrbSurfaceCopy(const dnrbSurface* surface);  // null for null
void dnrbSurfaceDelete(dnrbSurface* surface);              // null is ignored
int dnrbSurfaceCheck(const dnrbSurface* surface);  // 0, or -1 for a record that isn't complete

// Takes the surface over: the same one with its knots put right, its clamped copy, or null after a
// report.
dnrbSurface* dnrbSurfaceClamp(dnrbSurface* surface);

void dnrbSurfaceSetClosure(dnrbSurface* surface, double factor);  // DNRB_CLOSURE_FACTOR

// To be called after every change of knots or control points in place.
void dnrbSurfaceForgetSamples(dnrbSurface* surface);

void dnrbSurfaceGetRange(const dnrbSurface* surface, double rangeU[2], double rangeV[2]);
