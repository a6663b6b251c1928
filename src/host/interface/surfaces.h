// Faces of a solid and their exact geometry.
#ifndef ZEM_SURFACES_H
#define ZEM_SURFACES_H

#include "host/interface/common.h"
#include "host/interface/curves.h"

using ZemSurface = struct ZemSurfaceObject*;

enum ZemSurfaceType : int {
  ZEM_SURFACE_PLANE = 34,
  ZEM_SURFACE_CYLINDER = 36,
  ZEM_SURFACE_CONE = 37,
  ZEM_SURFACE_TORUS = 38,
  ZEM_SURFACE_RULED = 42,
  ZEM_SURFACE_REVOLVED = 43,
  ZEM_SURFACE_TABULATED_CYLINDER = 44,
  ZEM_SURFACE_NURBS = 45,
};

struct ZemSurfacedata {
  int32_t type;  // ZEM_SURFACE_...
  ZemPoint2d uvMin, uvMax;
  ZemPoint3d xyzMin, xyzMax;
  int32_t orientation;  // negative: the normal is reversed
  union {
    struct {
      ZemPoint3d e1, e2, e3, origin;
      union {
        double values[2];        // radius or half angle; second radius
        ZemCurvedata curves[2];  // generating curves
      };
    } frame;
    struct {
      int32_t uDegree, vDegree;
      double* uKnots;
      double* vKnots;
      double* weights;     // null for a surface without weights
      ZemPoint3d* points;  // point (i, j) has the index i * (number of points along v) + j
      int32_t uKnotCount, vKnotCount, pointCount;
    } nurbs;
  };
};

// A closed part of a face's boundary. Outer contours run counter-clockwise seen from outside the
// solid, inner ones clockwise.
struct ZemContour {
  int32_t traversal;  // 1: outer contour; 0: unknown; any other: inner
  int32_t* edgeIds;   // an array: ZemArraySizeGet tells its size
};

struct ZemGeomitemdata {
  int32_t type;  // ZEM_ITEM_SURFACE, or ZEM_ITEM_EDGE for an edge or a curve
  union {
    ZemSurfacedata* surface;
    ZemCurvedata* curve;
  };
  ZemContour* contours;  // an array, only for surfaces
};

static_assert(sizeof(ZemSurfacedata) == 1520 && offsetof(ZemSurfacedata, orientation) == 88 &&
              offsetof(ZemSurfacedata, frame) == 96 &&
              offsetof(ZemSurfacedata, frame.curves) == 192 &&
              offsetof(ZemSurfacedata, nurbs.uKnotCount) == 136);

using ZemSurfaceFilter = int (*)(ZemSurface surface, void* data);
using ZemSurfaceAction = int (*)(ZemSurface surface, int status, void* data);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemSolidSurfaceVisit, (ZemMdl, model), (ZemSurfaceAction, action),
             (ZemSurfaceFilter, filter), (void*, data))
ZEM_FUNCTION(ZemSurfaceInit, (ZemMdl, model), (int, id), (ZemSurface*, surface))
ZEM_FUNCTION(ZemSurfaceToGeomitem, (ZemMdl, model), (ZemSurface, surface), (ZemModelitem*, item))
ZEM_FUNCTION(ZemSurfaceDataGet, (ZemSurface, surface), (ZemGeomitemdata**, data))
ZEM_FUNCTION(ZemGeomitemdataFree, (ZemGeomitemdata**, data))
ZEM_FUNCTION(ZemSurfaceToNURBS, (ZemSurface, surface), (ZemSurfacedata**, data))
ZEM_FUNCTION(ZemSurfacedataFree, (ZemSurfacedata*, data))
ZEM_FUNCTION(ZemSurfaceNeedsreparamGet, (ZemSurface, surface), (int*, flag))
ZEM_FUNCTION(ZemSurfaceUvReparameterize, (ZemSurface, surface), (const double*, uv),
             (double*, newUv))
ZEM_FUNCTION(ZemSurfaceXyzdataEval, (ZemSurface, surface), (const double*, uv), (double*, point))

#endif
