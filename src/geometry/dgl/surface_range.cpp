#include <cmath>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dnrb/surface.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kSameEnd = 1e-8;  // relative to the natural range: range ends with nine digits

// What the functions below need to know of one parameter direction, u or v: the range that covers
// the whole geometry (the natural range), whether range ends snap to quarter turns, and the flags
// for this direction.
struct Direction {
  double natural[2] = {0, 1};
  bool snaps = false;  // range ends snap to quarter turns
  uint32_t naturalFlag;
  uint32_t trimmedFlag;
  uint32_t closedFlag;
  uint32_t startPoleFlag;
  uint32_t endPoleFlag;
};

// Whether the new range of a surface reaches the start and the end of the natural range, which
// covers the whole geometry.
struct Hits {
  bool start = true;
  bool end = true;
  bool whole = true;
  double tolerance = 0;
};

template <class Data>
const Data* as(const dglSurface* surface) {
  return static_cast<const Data*>(surface->data);
}

void setNatural(Direction* direction, double first, double last, bool snaps) {
  direction->natural[0] = first;
  direction->natural[1] = last;
  direction->snaps = snaps;
}

void setNatural(Direction* direction, const dnrbKnotVector* knots) {
  setNatural(direction, knots->knots[0], knots->knots[knots->knotCount - 1], false);
}

// Finds the ranges of u and v that cover the whole geometry of the surface. False for an unknown
// type and for a surface that still lacks its curves.
bool findNaturalRanges(const dglSurface* surface, Direction* u, Direction* v) {
  switch (surface->type) {
    case DGL_SURFACE_CONE:
    case DGL_SURFACE_CYLINDER:
      setNatural(u, 0, 2 * kPi, true);
      return true;
    case DGL_SURFACE_EXTRUSION: {
      const dglCurve* curve = as<dglSurfaceExtrusion>(surface)->curve;
      if (curve) setNatural(u, curve->range[0], curve->range[1], false);
      return curve;
    }
    case DGL_SURFACE_NURB:
      setNatural(u, as<dnrbSurface>(surface)->knotsU);
      setNatural(v, as<dnrbSurface>(surface)->knotsV);
      return true;
    case DGL_SURFACE_PLANE:
      return true;
    case DGL_SURFACE_REVOLVE: {
      const dglCurve* curve = as<dglSurfaceRevolve>(surface)->curve;
      setNatural(u, 0, 2 * kPi, true);
      if (curve) setNatural(v, curve->range[0], curve->range[1], false);
      return curve;
    }
    case DGL_SURFACE_RULED:
      return as<dglSurfaceRuled>(surface)->curve1 && as<dglSurfaceRuled>(surface)->curve2;
    case DGL_SURFACE_SPHERE:
      setNatural(u, 0, 2 * kPi, true);
      setNatural(v, -kPi / 2, kPi / 2, true);
      return true;
    case DGL_SURFACE_TORUS:
      setNatural(u, 0, 2 * kPi, true);
      setNatural(v, 0, 2 * kPi, true);
      return true;
  }
  dpgError(9054, 1, "Unknown surface type!\n");
  return false;
}

// Returns `end`, an end of a range of angles in radians, or the multiple of a quarter turn next to
// it if that is close. `inwards` is +1 for the start of a range and -1 for its end. With `widen`,
// ends only move outwards. Otherwise an end may move further outwards than inwards: a slightly
// larger range does no harm, but a smaller one leaves a gap.
double snapToQuarterTurn(double end, int inwards, bool widen) {
  constexpr double kInside = 1e-5, kOutside = 1e-7;
  if (end == 0) return end;
  const double quarter = std::floor(end / (kPi / 2) + 0.5) * (kPi / 2);
  const double excess = inwards * (end - quarter);
  return excess > (widen ? 0 : -kOutside) && excess < kInside ? quarter : end;
}

bool snapToNatural(double* end, double natural, int inwards, double tolerance, bool widen) {
  const double excess = inwards * (*end - natural);
  if (!(excess <= tolerance && excess >= (widen ? 0 : -tolerance))) return false;
  *end = natural;
  return true;
}

// Sets the range of the surface in one direction to `range`, or to the natural range, which covers
// the whole geometry, if that is null. With `widen`, the ends may only be moved outwards when they
// are rounded. Also sets the flags that say whether this is the natural range or a part of it.
// Returns which ends of the natural range are reached.
Hits setRange(dglSurface* surface, const Direction& direction, bool widen, double range[2],
              double stored[2]) {
  Hits hits;
  surface->flags &= ~(direction.naturalFlag | direction.trimmedFlag | direction.closedFlag |
                      direction.startPoleFlag | direction.endPoleFlag);
  const double *natural = direction.natural, span = natural[1] - natural[0];
  if (!range) {
    surface->flags |= direction.naturalFlag;
    stored[0] = natural[0];
    stored[1] = natural[1];
    return hits;
  }
  if (direction.snaps) {
    range[0] = snapToQuarterTurn(range[0], 1, widen);
    range[1] = snapToQuarterTurn(range[1], -1, widen);
  }
  hits.tolerance = span * kSameEnd;
  hits.start = snapToNatural(&range[0], natural[0], 1, hits.tolerance, widen);
  hits.end = snapToNatural(&range[1], natural[1], -1, hits.tolerance, widen);
  hits.whole = (hits.start && hits.end) || span - (range[1] - range[0]) <= hits.tolerance;
  if (!hits.start || !hits.end) surface->flags |= direction.trimmedFlag;
  stored[0] = range[0];
  stored[1] = range[1];
  return hits;
}

bool isClosed(const dglCurve* curve) { return curve->flags & DGL_CURVE_CLOSED; }

uint32_t closureU(const dglSurface* surface, const Hits& hits) {
  bool closed = false;
  uint32_t flags = 0;
  switch (surface->type) {
    case DGL_SURFACE_CONE:
    case DGL_SURFACE_CYLINDER:
    case DGL_SURFACE_REVOLVE:
    case DGL_SURFACE_SPHERE:
    case DGL_SURFACE_TORUS:
      closed = true;
      break;
    case DGL_SURFACE_EXTRUSION:
      closed = isClosed(as<dglSurfaceExtrusion>(surface)->curve);
      break;
    case DGL_SURFACE_RULED:
      closed = isClosed(as<dglSurfaceRuled>(surface)->curve1) &&
               isClosed(as<dglSurfaceRuled>(surface)->curve2);
      break;
    case DGL_SURFACE_NURB: {
      const uint8_t shape = as<dnrbSurface>(surface)->shape;
      closed = shape & DNRB_CLOSED_U;
      if (hits.start && shape & DNRB_COLLAPSED_U_START) flags |= DGL_SURFACE_POLE_U_START;
      if (hits.end && shape & DNRB_COLLAPSED_U_END) flags |= DGL_SURFACE_POLE_U_END;
    }
  }
  return closed && hits.whole ? flags | DGL_SURFACE_CLOSED_U : flags;
}

uint32_t closureV(const dglSurface* surface, const Hits& hits) {
  bool closed = false, startPole = false, endPole = false;
  switch (surface->type) {
    case DGL_SURFACE_NURB: {
      const uint8_t shape = as<dnrbSurface>(surface)->shape;
      closed = shape & DNRB_CLOSED_V;
      startPole = hits.start && shape & DNRB_COLLAPSED_V_START;
      endPole = hits.end && shape & DNRB_COLLAPSED_V_END;
      break;
    }
    case DGL_SURFACE_REVOLVE:
      closed = isClosed(as<dglSurfaceRevolve>(surface)->curve);
      break;
    case DGL_SURFACE_SPHERE:
      startPole = hits.start;
      endPole = hits.end;
      break;
    case DGL_SURFACE_TORUS: {
      const double axisCos = as<dglSurfaceTorus>(surface)->axisCos;
      constexpr double kOnAxis = 1e-7;  // relative to the minor radius
      const auto isOnAxis = [&](double v) {
        return axisCos <= 1 && std::fabs(std::cos(v) - axisCos) < kOnAxis;
      };
      closed = true;
      startPole = isOnAxis(surface->rangeV[0]);
      endPole = isOnAxis(surface->rangeV[1]);
      break;
    }
    case DGL_SURFACE_CONE: {
      const double apexV = as<dglSurfaceCone>(surface)->apexV;
      startPole = std::fabs(surface->rangeV[0] - apexV) <= hits.tolerance;
      endPole = !startPole && std::fabs(surface->rangeV[1] - apexV) <= hits.tolerance;
    }
  }
  return (closed && hits.whole ? DGL_SURFACE_CLOSED_V : 0u) |
         (startPole ? DGL_SURFACE_POLE_V_START : 0u) | (endPole ? DGL_SURFACE_POLE_V_END : 0u);
}

}  // namespace

void dglSurfaceCalculateInfo(dglSurface* surface, uint32_t mode, double rangeU[2],
                             double rangeV[2]) {
  Direction u, v;
  u.naturalFlag = DGL_SURFACE_NATURAL_U;
  u.trimmedFlag = DGL_SURFACE_TRIMMED_U;
  u.closedFlag = DGL_SURFACE_CLOSED_U;
  u.startPoleFlag = DGL_SURFACE_POLE_U_START;
  u.endPoleFlag = DGL_SURFACE_POLE_U_END;
  v.naturalFlag = DGL_SURFACE_NATURAL_V;
  v.trimmedFlag = DGL_SURFACE_TRIMMED_V;
  v.closedFlag = DGL_SURFACE_CLOSED_V;
  v.startPoleFlag = DGL_SURFACE_POLE_V_START;
  v.endPoleFlag = DGL_SURFACE_POLE_V_END;
  if (!findNaturalRanges(surface, &u, &v)) return;

  const bool widen = mode & DGL_RANGE_WIDEN;
  if (mode & DGL_RANGE_U) {
    const Hits hits = setRange(surface, u, widen, rangeU, surface->rangeU);
    surface->flags |= closureU(surface, hits);
  }
  if (mode & DGL_RANGE_V) {
    const Hits hits = setRange(surface, v, widen, rangeV, surface->rangeV);
    surface->flags |= closureV(surface, hits);
  }
}

void dglSurfaceSetRange(dglSurface* surface, double rangeU[2], double rangeV[2]) {
  dglSurfaceCalculateInfo(surface, DGL_RANGE_U | DGL_RANGE_V, rangeU, rangeV);
}

void dglSurfaceSetRangeU(dglSurface* surface, double range[2]) {
  dglSurfaceCalculateInfo(surface, DGL_RANGE_U, range, nullptr);
}

void dglSurfaceSetRangeV(dglSurface* surface, double range[2]) {
  dglSurfaceCalculateInfo(surface, DGL_RANGE_V, nullptr, range);
}

namespace {

void copyRange(double out[2], const double range[2]) {
  out[0] = range[0];
  out[1] = range[1];
}

}  // namespace

void dglSurfaceGetRange(const dglSurface* surface, double rangeU[2], double rangeV[2]) {
  if (rangeU) copyRange(rangeU, surface->rangeU);
  if (rangeV) copyRange(rangeV, surface->rangeV);
}

void dglSurfaceGetInfo(const dglSurface* surface, uint32_t* flags, double rangeU[2],
                       double rangeV[2]) {
  *flags = surface->flags;
  dglSurfaceGetRange(surface, rangeU, rangeV);
}

void dglSurfaceSetInfo(dglSurface* surface, uint32_t flags, const double rangeU[2],
                       const double rangeV[2]) {
  surface->flags = flags;
  copyRange(surface->rangeU, rangeU);
  copyRange(surface->rangeV, rangeV);
}

void dglSurfaceFlipSense(dglSurface* surface) { surface->flags ^= DGL_SURFACE_BACKWARD; }

bool dglSurfaceIsForward(const dglSurface* surface) {
  return !(surface->flags & DGL_SURFACE_BACKWARD);
}

void dglSurfaceSetOffset(dglSurface* surface, double distance) {
  surface->flags &= ~DGL_SURFACE_OFFSET;
  if (distance == 0) return;
  surface->offset = distance;
  surface->flags |= DGL_SURFACE_OFFSET;
}
