/*
 * Builds surfaces by filling a control net and pairing it with a knot vector for each direction.
 * Except for one variant that lays them along v, curves become the columns of the net, so that u
 * follows the curves and v leads from one to the next. The parts are handed to
 * dnrbSurfaceAssemble, which owns them from then on and turns a missing part into a null result.
 * Curves have to pass the check for equal orders and numbers of points before their points are
 * gathered, because the net takes its size from the first curve alone.
 */
#include <algorithm>
#include <cassert>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/interpolation.h"
#include "geometry/dnrb/knot_vector_create.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_create.h"

namespace {

// Compares every curve with the first one and stops at the first mismatch, so one error is
// reported. A single curve passes. Knot values aren't compared.
bool compatible(int32_t count, const dnrbCurve* const* curves) {
  for (int32_t c = count - 1; c > 0; c--) {
    if (curves[c]->knotVector->order != curves[0]->knotVector->order) {
      dpgError(8050, 1, "Curves have inconsistent orders\n");
      return false;
    }
    if (curves[c]->polygon->controlPointCount != curves[0]->polygon->controlPointCount) {
      dpgError(8051, 1, "Curves have inconsistent numbers of control points\n");
      return false;
    }
  }
  return true;
}

// Only assertions call this, so it is unused when they are compiled out. It reads as many knots
// from the second curve as the first one has, so call it after compatible().
[[maybe_unused]] bool haveSameKnots(const dnrbCurve* const curves[2]) {
  const dnrbKnotVector *a = curves[0]->knotVector, *b = curves[1]->knotVector;
  return std::equal(a->knots, a->knots + a->knotCount, b->knots);
}

// One rational curve is enough to make the whole surface rational.
bool anyRational(int32_t count, const dnrbCurve* const* curves) {
  return std::any_of(curves, curves + count, [](const dnrbCurve* c) { return c->rational != 0; });
}

// Creates the control net of a surface through curves: column c holds the control points of curve
// c.
dnrbControlNet* createNet(int32_t count, const dnrbCurve* const* curves) {
  const int32_t rows = curves[0]->polygon->controlPointCount;
  dnrbControlNet* net = dnrbControlNetCreate(rows, count);
  for (int32_t i = 0; i < rows; i++) {
    for (int32_t c = 0; c < count; c++) {
      std::copy_n(curves[c]->polygon->controlPoints[i], 4, net->rows[i][c]);
    }
  }
  return net;
}

}  // namespace

dnrbSurface* dnrbSurfaceCreateBilinear(const double corners[12]) {
  dnrbControlNet* net = dnrbControlNetCreate(2, 2);
  // The lowest bit of i selects the end of u and the next one the end of v: corner 1 goes to
  // rows[1][0], and corner 2, which starts at corners[6], to rows[0][1].
  for (int i = 0; i < 4; i++) dnrbHomogeneous(corners + 3 * i, 1, net->rows[i % 2][i / 2]);
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateLine(), dnrbKnotVectorCreateLine(), net, false);
}

dnrbSurface* dnrbSurfaceCreateExtrusion(const dnrbCurve* curve, const double direction[3],
                                        double d0, double d1) {
  // The net starts with the same curve in both columns; the loop then moves each column by its own
  // distance.
  const dnrbCurve* both[] = {curve, curve};
  const double distances[] = {d0, d1};
  dnrbControlNet* net = createNet(2, both);
  for (int32_t i = 0; i < net->controlPointCountU; i++) {
    for (int j = 0; j < 2; j++) {
      double* point = net->rows[i][j];
      // The points are homogeneous, so the shift is multiplied by the weight. With the weight 0.5
      // and a shift of 4, the stored coordinate grows by 2, which is 4 after division by the
      // weight.
      for (int k = 0; k < 3; k++) point[k] += point[3] * distances[j] * direction[k];
    }
  }
  return dnrbSurfaceAssemble(dnrbKnotVectorCopy(curve->knotVector), dnrbKnotVectorCreateLine(), net,
                             curve->rational);
}

dnrbSurface* dnrbSurfaceCreateRuled(const dnrbCurve* const curves[2]) {
  if (!compatible(2, curves)) return nullptr;
  assert(haveSameKnots(curves));
  return dnrbSurfaceAssemble(dnrbKnotVectorCopy(curves[0]->knotVector), dnrbKnotVectorCreateLine(),
                             createNet(2, curves), anyRational(2, curves));
}

dnrbSurface* dnrbSurfaceCreateRuledAlongU(const dnrbCurve* const curves[2]) {
  if (!compatible(2, curves)) return nullptr;
  assert(haveSameKnots(curves));
  const int32_t count = curves[0]->polygon->controlPointCount;
  dnrbControlNet* net = dnrbControlNetCreate(2, count);
  for (int c = 0; c < 2; c++) {
    // A curve along v fills one row of the net, so all its points are copied as one block of 4 *
    // count numbers.
    std::copy_n(curves[c]->polygon->controlPoints[0], 4 * count, net->rows[c][0]);
  }
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateLine(), dnrbKnotVectorCopy(curves[0]->knotVector),
                             net, anyRational(2, curves));
}

dnrbSurface* dnrbSurfaceCreateFromCurves(int32_t orderV, int32_t curveCount,
                                         const dnrbCurve* const* curves, double* vParameters) {
  constexpr char kInvalid[] = "Invalid input to dnrbSurfaceCreateFromCurves\n";
  // The surface gets one control point in v for each curve, and a knot vector needs at least as
  // many of them as its order.
  if (orderV < static_cast<int32_t>(DNRB_MIN_ORDER) ||
      orderV > static_cast<int32_t>(DNRB_MAX_ORDER) || curveCount < orderV) {
    dpgError(8048, 1, kInvalid);
    return nullptr;
  }
  if (!compatible(curveCount, curves)) return nullptr;
  // This also fills vParameters, which the system of equations below needs.
  dnrbKnotVector* knotsV =
      dnrbKnotVectorCreateAcrossCurves(orderV, curveCount, curves, vParameters);
  if (!knotsV) {
    dpgError(8048, 1, kInvalid);
    return nullptr;
  }

  const bool rational = anyRational(curveCount, curves);
  dnrbControlNet* net = nullptr;
  // The equations depend only on the knots and parameters in v, so one system serves all rows and
  // coordinates. If it can't be solved, `net` stays null and dnrbSurfaceAssemble releases the
  // knots and returns null.
  const dnrbInterpolation system(knotsV, curveCount, vParameters);
  if (system.solvable()) {
    net = createNet(curveCount, curves);
    std::vector<double> coordinates(curveCount);
    for (int32_t i = 0; i < net->controlPointCountU; i++) {
      double(*row)[4] = net->rows[i];
      // Turns points on the curves into control points, one coordinate at a time; solve() replaces
      // the values in place. Four curves with five points each that aren't rational take 5 * 3 =
      // 15 solutions with 4 unknowns. Their weights stay as createNet copied them.
      for (int k = 0; k < (rational ? 4 : 3); k++) {
        for (int32_t c = 0; c < curveCount; c++) coordinates[c] = row[c][k];
        system.solve(coordinates.data());
        for (int32_t c = 0; c < curveCount; c++) row[c][k] = coordinates[c];
      }
    }
  }
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateAlongCurves(curveCount, curves), knotsV, net,
                             rational);
}

dnrbSurface* dnrbSurfaceCreateFromDNM(int32_t rationalMode, const int32_t degrees[2],
                                      const int32_t counts[2], const double (*points)[4],
                                      const int32_t knotTypes[2], const int32_t knotValueCounts[2],
                                      const int32_t* multiplicitiesU,
                                      const int32_t* multiplicitiesV, const double* knotValuesU,
                                      const double* knotValuesV) {
  // Counts below 1 must be refused here, because counts[1] is a divisor further down.
  if (degrees[0] < 0 || degrees[1] < 0 || counts[0] < 1 || counts[1] < 1 || !points) {
    dpgError(8011, 1, "Invalid input to dnrbSurfaceCreateFromDNM\n");
    return nullptr;
  }
  dnrbKnotVector* knotsU = dnrbKnotVectorCreateFromDNM(
      counts[0], degrees[0], knotTypes[0], knotValueCounts[0], multiplicitiesU, knotValuesU);
  dnrbKnotVector* knotsV = dnrbKnotVectorCreateFromDNM(
      counts[1], degrees[1], knotTypes[1], knotValueCounts[1], multiplicitiesV, knotValuesV);
  // Both vectors have been requested by now, so one may exist although the other failed, and both
  // are released. The division keeps the number of control points within int32_t.
  if (!knotsU || !knotsV || counts[0] > INT32_MAX / counts[1]) {
    dnrbKnotVectorDelete(knotsU);
    dnrbKnotVectorDelete(knotsV);
    dpgError(8011, 1, "Invalid knot definition given to dnrbSurfaceCreateFromDNM\n");
    return nullptr;
  }
  const bool rational =
      rationalMode == -1 ? dnrbControlNetIsRational(counts, points) : rationalMode != 0;
  dnrbControlNet* net = dnrbControlNetCreate(counts[0], counts[1]);
  for (int32_t j = 0; j < counts[1]; j++) {
    for (int32_t i = 0; i < counts[0]; i++, points++) {
      dnrbHomogeneous(*points, (*points)[3], net->rows[i][j]);
    }
  }
  // Given knots needn't be clamped, so the surface may be replaced by its clamped part.
  // dnrbSurfaceClamp reads its argument at once, which is why missing knots had to be turned away
  // above.
  return dnrbSurfaceClamp(dnrbSurfaceAssemble(knotsU, knotsV, net, rational));
}
