/*
 * Makes deep copies of surfaces and frees surfaces when their last reference goes. Both jobs
 * switch on the surface's type, since `data` is untyped and only the type tells which struct it
 * points to and whether that struct holds curves. The two switches have to agree: what
 * copyGeometry allocates or adds a reference to, freeGeometry must give back.
 */
#include "geometry/dgl/surface.h"

#include <cassert>

#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/transform.h"
#include "geometry/dnrb/surface.h"

namespace {

template <class Data>
Data* copyData(const dglSurface* surface) {
  Data* copy = dpgPoolNew<Data>();
  *copy = *static_cast<const Data*>(surface->data);
  return copy;
}

// The copied surface owns one reference to its curve, which is added here and which freeGeometry
// releases. A curve that hasn't been set stays null.
dglCurve* copyCurve(const dglCurve* curve) {
  dglCurve* copy = curve ? dglCurveCopy(curve, nullptr) : nullptr;
  if (copy) copy->refCount++;
  return copy;
}

void* copyGeometry(const dglSurface* surface) {
  switch (surface->type) {
    case DGL_SURFACE_CONE:
      return copyData<dglSurfaceCone>(surface);
    case DGL_SURFACE_CYLINDER:
    case DGL_SURFACE_PLANE:
    case DGL_SURFACE_SPHERE:
      return copyData<dglSurfaceFrame>(surface);
    case DGL_SURFACE_TORUS:
      return copyData<dglSurfaceTorus>(surface);
    case DGL_SURFACE_NURB:
      return dnrbSurfaceCopy(static_cast<const dnrbSurface*>(surface->data));
    case DGL_SURFACE_EXTRUSION: {
      auto* copy = copyData<dglSurfaceExtrusion>(surface);
      // copyData has copied the pointer to the original's curve. Without this replacement, two
      // surfaces would share a single reference and release it twice.
      copy->curve = copyCurve(copy->curve);
      return copy;
    }
    case DGL_SURFACE_REVOLVE: {
      auto* copy = copyData<dglSurfaceRevolve>(surface);
      copy->curve = copyCurve(copy->curve);
      return copy;
    }
    case DGL_SURFACE_RULED: {
      auto* copy = copyData<dglSurfaceRuled>(surface);
      copy->curve1 = copyCurve(copy->curve1);
      copy->curve2 = copyCurve(copy->curve2);
      return copy;
    }
  }
  return nullptr;
}

}  // namespace

dglSurface* dglSurfaceCopy(const dglSurface* surface, const double matrix[16]) {
  dglSurface* copy = dpgPoolNew<dglSurface>();
  *copy = *surface;
  // The assignment above also took over the original's count, but nobody holds the copy yet.
  copy->refCount = 0;
  copy->data = surface->data ? copyGeometry(surface) : nullptr;
  if (matrix) dglSurfaceTransform(copy, matrix, 0);
  return copy;
}

namespace {

void freeGeometry(dglSurface* surface) {
  switch (surface->type) {
    case DGL_SURFACE_CONE:
      dpgPoolDelete(static_cast<dglSurfaceCone*>(surface->data));
      break;
    case DGL_SURFACE_CYLINDER:
    case DGL_SURFACE_PLANE:
    case DGL_SURFACE_SPHERE:
      dpgPoolDelete(static_cast<dglSurfaceFrame*>(surface->data));
      break;
    case DGL_SURFACE_TORUS:
      dpgPoolDelete(static_cast<dglSurfaceTorus*>(surface->data));
      break;
    case DGL_SURFACE_NURB:
      dnrbSurfaceDelete(static_cast<dnrbSurface*>(surface->data));
      break;
    case DGL_SURFACE_EXTRUSION: {
      auto* extrusion = static_cast<dglSurfaceExtrusion*>(surface->data);
      dglCurveRelease(extrusion->curve);
      dpgPoolDelete(extrusion);
      break;
    }
    case DGL_SURFACE_REVOLVE: {
      auto* revolve = static_cast<dglSurfaceRevolve*>(surface->data);
      dglCurveRelease(revolve->curve);
      dpgPoolDelete(revolve);
      break;
    }
    case DGL_SURFACE_RULED: {
      auto* ruled = static_cast<dglSurfaceRuled*>(surface->data);
      dglCurveRelease(ruled->curve1);
      dglCurveRelease(ruled->curve2);
      dpgPoolDelete(ruled);
    }
  }
}

}  // namespace

void dglSurfaceRelease(dglSurface* surface) {
  assert(!surface || surface->refCount >= 0);
  // Going from 2 to 1 keeps the surface, and going from 1 to 0 frees it. A new surface that nobody
  // kept goes from 0 to -1 and is freed as well.
  if (!surface || --surface->refCount > 0) return;
  if (surface->data) freeGeometry(surface);
  dpgPoolDelete(surface);
}
