/*
 * Finds the lines of the parameter plane that shrink to one point in space. dglSurfaceFindPoles
 * lists candidates from the geometry of each surface type, then keeps those that dglSurfaceIsPole
 * confirms by evaluating points.
 */
#include "geometry/dgl/pole.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"

bool dglSurfaceIsPole(const dglSurface* surface, int direction, double value, double tolerance) {
  const double* range = direction == 0 ? surface->rangeU : surface->rangeV;
  double point[3], first[3] = {};
  // At a pole, all points of the line are the same point in space. Three of them are compared. They
  // are unevenly spaced, since a symmetric surface may have equal points at even distances without
  // being a pole.
  for (const double share : {0.1, 0.4, 0.8}) {
    double uv[2] = {value, value};
    uv[direction] = range[0] + share * (range[1] - range[0]);
    if (dglSurfaceGetPoint(surface, uv, point)) return false;
    if (share == 0.1) std::copy_n(point, 3, first);
    // Written with a negation so that a NaN distance also means that there is no pole.
    if (!(length(dmdVector(point) - first) <= dglFindTolerance(tolerance, first))) return false;
  }
  return true;
}

std::vector<double> dglSurfaceFindPoles(const dglSurface* surface, int direction,
                                        double tolerance) {
  // The range of the parameter that stays fixed along the line, so the choice is opposite to that
  // in dglSurfaceIsPole.
  const double* range = direction == 0 ? surface->rangeV : surface->rangeU;
  std::vector<double> places;
  switch (surface->type) {
    case DGL_SURFACE_CONE: {
      const auto* cone = static_cast<const dglSurfaceCone*>(surface->data);
      if (cone->slope != 0) places = {cone->apexV};
      break;
    }
    case DGL_SURFACE_SPHERE:
      places = {-0.5 * std::numbers::pi, 0.5 * std::numbers::pi};
      break;
    case DGL_SURFACE_TORUS: {
      const double axisCos = static_cast<const dglSurfaceTorus*>(surface->data)->axisCos;
      // Beyond 1 the arc cosine doesn't exist, and there are no candidates. An axisCos of 0.5
      // gives v = -pi/3 and pi/3.
      if (std::fabs(axisCos) <= 1) places = {-std::acos(axisCos), std::acos(axisCos)};
      break;
    }
    case DGL_SURFACE_REVOLVE: {
      const dglCurve* profile = static_cast<const dglSurfaceRevolve*>(surface->data)->curve;
      if (profile) places = {profile->range[0], profile->range[1]};
      break;
    }
    case DGL_SURFACE_NURB:
    case DGL_SURFACE_RULED:
      places = {range[0], range[1]};
  }
  // Some candidates are values of v whatever `direction` is, and ends of a range needn't be poles,
  // so each one has to pass the test.
  std::erase_if(places, [=](double value) {
    return !dglSurfaceIsPole(surface, direction, value, tolerance);
  });
  return places;
}
