/*
 * Finds the length after which a closed surface repeats in one parameter. It comes from the
 * profile curve, the NURB's range or a fixed value, depending on the surface type.
 */
#include "geometry/dgl/period.h"

#include <numbers>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/surface.h"

namespace {

double span(const double range[2]) { return range[1] - range[0]; }
// A missing curve gives 0, the same answer as for a surface that isn't closed.
double span(const dglCurve* curve) { return curve ? span(curve->range) : 0; }

}  // namespace

double dglSurfaceGetPeriod(const dglSurface* surface, int direction) {
  const uint32_t closed = direction == 0 ? DGL_SURFACE_CLOSED_U : DGL_SURFACE_CLOSED_V;
  if (!(surface->flags & closed)) return 0;
  switch (surface->type) {
    case DGL_SURFACE_EXTRUSION:
      return span(static_cast<const dglSurfaceExtrusion*>(surface->data)->curve);
    case DGL_SURFACE_NURB: {
      double ranges[2][2];
      dnrbSurfaceGetRange(static_cast<const dnrbSurface*>(surface->data), ranges[0], ranges[1]);
      return span(ranges[direction]);
    }
    case DGL_SURFACE_RULED:
      return 1;
    case DGL_SURFACE_REVOLVE:
      // Here u is the angle of revolution, so its period is the full turn below.
      if (direction == 0) break;
      return span(static_cast<const dglSurfaceRevolve*>(surface->data)->curve);
  }
  return 2 * std::numbers::pi;
}
