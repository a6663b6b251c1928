/*
 * Manages the life of surface records, each of which owns two knot vectors, a control net and a
 * cached grid of samples. Raw arrays are copied into a new record and, when complete, go through
 * clamping, which repairs the knots, refuses unusable data and cuts the surface down to its domain
 * if necessary. Finished parts are instead adopted as they are. Both ways lead to the flags for
 * closed and collapsed sides, which are worked out from the control points on the border. Code
 * that changes knots or points in place must drop the cached grid itself.
 */
#include "geometry/dnrb/surface.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/knot_edit.h"
#include "geometry/dnrb/surface_edit.h"
#include "geometry/dnrb/surface_find.h"

namespace {

// Returns true if the state rules the surface out, after reporting it. Any other state passes,
// including knots that are valid but not clamped.
bool reportKnots(dnrbKnotState state, char direction, int32_t emptyCode, int32_t fallingCode) {
  if (state == dnrbKnotState::Empty) {
    dpgError(emptyCode, 1, "Nurb surface %c knot values invalid - no change\n", direction);
  } else if (state == dnrbKnotState::Falling) {
    dpgError(fallingCode, 1, "Nurb surface %c knot values invalid\n", direction);
  } else {
    return false;
  }
  return true;
}

// domainStart and domainEnd return the first and last parameter of a knot vector, which needn't be
// clamped.
double domainStart(const dnrbKnotVector* vector) { return vector->knots[vector->order - 1]; }
// With order 3 and the knots 0, 1, ... 7, the domain runs from knots[2] = 2 to knots[5] = 5.
double domainEnd(const dnrbKnotVector* vector) {
  return vector->knots[vector->knotCount - static_cast<int32_t>(vector->order)];
}

}  // namespace

dnrbSurface* dnrbSurfaceCreate(uint32_t orderU, int32_t knotCountU, const double* knotsU,
                               uint32_t orderV, int32_t knotCountV, const double* knotsV,
                               int32_t countU, int32_t countV, const double (*points)[4],
                               uint8_t rational, uint8_t shape) {
  const bool fitsU = dnrbCountsFit(orderU, knotCountU, countU);
  // Dividing tests the number of points without forming a product that could overflow. For 65536
  // times 32768 points, INT32_MAX / 32768 is 65535, so the surface is refused. dnrbSurfaceClamp
  // later multiplies the counts as int32_t.
  if (!fitsU || !dnrbCountsFit(orderV, knotCountV, countV) || countU > INT32_MAX / countV) {
    dpgError(fitsU ? 8018 : 8008, 1,
             "Nurb surface of orders %u and %u with %d and %d knots and %d times %d control points "
             "is invalid\n",
             orderU, orderV, knotCountU, knotCountV, countU, countV);
    return nullptr;
  }
  auto* surface = static_cast<dnrbSurface*>(dpgCalloc(1, sizeof(dnrbSurface)));
  surface->knotsU = dnrbKnotVectorCreate(orderU, knotCountU);
  surface->knotsV = dnrbKnotVectorCreate(orderV, knotCountV);
  surface->net = dnrbControlNetCreate(countU, countV);
  surface->rational = rational;
  surface->shape = shape;
  if (knotsU) std::copy_n(knotsU, knotCountU, surface->knotsU->knots);
  if (knotsV) std::copy_n(knotsV, knotCountV, surface->knotsV->knots);
  if (!points) return surface;
  // The input runs along u first, but the first index of the net is u, so the points can't be
  // copied as one block.
  for (int32_t j = 0; j < countV; j++) {
    for (int32_t i = 0; i < countU; i++) std::copy_n(*points++, 4, surface->net->rows[i][j]);
  }
  // Clamping may delete the record and return null or another one, so `surface` must not be used
  // after this call.
  return knotsU && knotsV ? dnrbSurfaceClamp(surface) : surface;
}

// Takes ownership of all three parts, even on failure: if one is missing, the others are released.
// Callers can therefore pass the results of other functions directly. The knots are neither
// repaired nor clamped here, and the counts are only asserted.
dnrbSurface* dnrbSurfaceAssemble(dnrbKnotVector* knotsU, dnrbKnotVector* knotsV,
                                 dnrbControlNet* net, bool rational) {
  if (!knotsU || !knotsV || !net) {
    dnrbKnotVectorDelete(knotsU);
    dnrbKnotVectorDelete(knotsV);
    dnrbControlNetDelete(net);
    return nullptr;
  }
  assert(dnrbCountsFit(knotsU->order, knotsU->knotCount, net->controlPointCountU));
  assert(dnrbCountsFit(knotsV->order, knotsV->knotCount, net->controlPointCountV));
  auto* surface = static_cast<dnrbSurface*>(dpgCalloc(1, sizeof(dnrbSurface)));
  surface->knotsU = knotsU;
  surface->knotsV = knotsV;
  surface->net = net;
  surface->rational = rational;
  dnrbSurfaceSetClosure(surface, DNRB_CLOSURE_FACTOR);
  return surface;
}

// The flags in `shape` are copied rather than worked out again, so flags set with an unusual
// factor are kept.
dnrbSurface* dnrbSurfaceCopy(const dnrbSurface* surface) {
  if (!surface) return nullptr;
  auto* copy = static_cast<dnrbSurface*>(dpgCalloc(1, sizeof(dnrbSurface)));
  copy->knotsU = dnrbKnotVectorCopy(surface->knotsU);
  copy->knotsV = dnrbKnotVectorCopy(surface->knotsV);
  copy->net = dnrbControlNetCopy(surface->net);
  copy->rational = surface->rational;
  copy->shape = surface->shape;
  return copy;
}

void dnrbSurfaceDelete(dnrbSurface* surface) {
  if (!surface) return;
  dnrbKnotVectorDelete(surface->knotsU);
  dnrbKnotVectorDelete(surface->knotsV);
  dnrbControlNetDelete(surface->net);
  dnrbSurfaceSampleGridDelete(surface->sampleGrid);
  free(surface);
}

int dnrbSurfaceCheck(const dnrbSurface* surface) {
  if (!surface || dnrbKnotVectorCheck(surface->knotsU) || dnrbKnotVectorCheck(surface->knotsV)) {
    return -1;
  }
  return dnrbControlNetCheck(surface->net);
}

dnrbSurface* dnrbSurfaceClamp(dnrbSurface* surface) {
  const dnrbControlNet* net = surface->net;
  const int32_t count = net->controlPointCountU * net->controlPointCountV;
  const dnrbKnotState stateU = dnrbKnotVectorRepair(surface->knotsU);
  const dnrbKnotState stateV = dnrbKnotVectorRepair(surface->knotsV);
  // Both vectors have been repaired by now, but an error in u hides one in v, so at most one is
  // reported.
  bool refused = reportKnots(stateU, 'S', 8007, 8008) || reportKnots(stateV, 'T', 8012, 8018);
  // rows[0] is used as the start of one block that holds the points of all rows.
  if (!refused && !dnrbPointsAreFinite(count, net->rows[0])) {
    dpgError(8008, 1, "Nurb surface control points invalid\n");
    refused = true;
  }
  if (refused) {
    dnrbSurfaceDelete(surface);
    return nullptr;
  }

  // A surface that isn't rational ignores its weights, so they are set to 1. Otherwise they would
  // have an effect as soon as the surface is transformed or joined.
  if (!surface->rational) {
    for (int32_t i = 0; i < count; i++) net->rows[0][i][3] = 1;
  }
  if (stateU == dnrbKnotState::Clamped && stateV == dnrbKnotState::Clamped) {
    assert(dnrbSurfaceCheck(surface) == 0);
    dnrbSurfaceSetClosure(surface, DNRB_CLOSURE_FACTOR);
    return surface;
  }
  // At least one direction isn't clamped, so the part over the domain is cut out as a new surface.
  // The old one is deleted whether or not this works, because the caller has given it up.
  dnrbSurface* part =
      dnrbSurfaceExtract(surface, domainStart(surface->knotsU), domainEnd(surface->knotsU),
                         domainStart(surface->knotsV), domainEnd(surface->knotsV));
  if (!part) dpgError(8017, 1, "Failed to clamp nurb surface\n");
  dnrbSurfaceDelete(surface);
  return part;
}

void dnrbSurfaceSetClosure(dnrbSurface* surface, double factor) {
  const dnrbControlNet* net = surface->net;
  const int32_t lastU = net->controlPointCountU - 1;
  const int32_t lastV = net->controlPointCountV - 1;
  const auto at = [&](int32_t u, int32_t v) { return dnrbCartesian(net->rows[u][v]); };

  // `first` lies on both start sides and `last` on both end sides, so these two corners serve as
  // reference for all four sides.
  const dmdVector first = at(0, 0);
  const dmdVector last = at(lastU, lastV);
  double size = length(last - first);
  // On a surface that is closed both ways the two corners coincide and would give the size 0, so
  // the way through a middle control point is used. If that point is 3 from one corner and 4 from
  // the other, the size is 5.
  if (lastU > 1 || lastV > 1) {
    const dmdVector middle = at(lastU / 2, lastV / 2);
    size = std::sqrt(squaredLength(first - middle) + squaredLength(middle - last));
  }
  const double tolerance = size * factor;
  // Compares each coordinate separately. The limit is inclusive, so equal points still match when
  // the tolerance is 0.
  const auto same = [&](const dmdVector& a, const dmdVector& b) {
    const dmdVector gap = a - b;
    return std::abs(gap.x) <= tolerance && std::abs(gap.y) <= tolerance &&
           std::abs(gap.z) <= tolerance;
  };

  // Begin with all flags for closed and collapsed sides, and clear those that some point on the
  // side contradicts.
  uint8_t sidesU = DNRB_COLLAPSED_U_START | DNRB_COLLAPSED_U_END | (lastU > 1 ? DNRB_CLOSED_U : 0);
  // Stops as soon as no flag is left to contradict.
  for (int32_t v = 0; v <= lastV && sidesU; v++) {
    const dmdVector start = at(0, v);
    const dmdVector end = at(lastU, v);
    if (!same(start, first)) sidesU &= ~DNRB_COLLAPSED_U_START;
    if (!same(end, last)) sidesU &= ~DNRB_COLLAPSED_U_END;
    if (!same(start, end)) sidesU &= ~DNRB_CLOSED_U;
  }
  uint8_t sidesV = DNRB_COLLAPSED_V_START | DNRB_COLLAPSED_V_END | (lastV > 1 ? DNRB_CLOSED_V : 0);
  for (int32_t u = 0; u <= lastU && sidesV; u++) {
    const dmdVector start = at(u, 0);
    const dmdVector end = at(u, lastV);
    if (!same(start, first)) sidesV &= ~DNRB_COLLAPSED_V_START;
    if (!same(end, last)) sidesV &= ~DNRB_COLLAPSED_V_END;
    if (!same(start, end)) sidesV &= ~DNRB_CLOSED_V;
  }
  // Replaces all earlier flags. A full sphere with u round the axis gets DNRB_CLOSED_U and both
  // collapsed sides of v, which is 0x61.
  surface->shape = sidesU | sidesV;
}

void dnrbSurfaceForgetSamples(dnrbSurface* surface) {
  dnrbSurfaceSampleGridDelete(surface->sampleGrid);
  // Without this, dnrbSurfaceDelete would delete the same grid again.
  surface->sampleGrid = nullptr;
}

// Either range may be null if it isn't wanted. The outermost knots are the limits of the domain
// only if the vector is clamped.
void dnrbSurfaceGetRange(const dnrbSurface* surface, double rangeU[2], double rangeV[2]) {
  const auto get = [](const dnrbKnotVector* vector, double* range) {
    if (!range) return;
    range[0] = vector->knots[0];
    range[1] = vector->knots[vector->knotCount - 1];
  };
  get(surface->knotsU, rangeU);
  get(surface->knotsV, rangeV);
}
