/*
 * Creates surfaces by knot insertion, which adds control points but leaves the geometry as it is.
 * Refinement treats u first and v second, with a buffer of rows between them. Extraction builds on
 * it: it inserts the knots that both cuts need, then copies a block of knots and control points
 * into a new surface.
 */
#include "geometry/dnrb/surface_edit.h"

#include <algorithm>
#include <vector>

#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/knot_edit.h"
#include "geometry/dnrb/owned.h"
#include "geometry/dnrb/surface.h"

dnrbSurface* dnrbSurfaceRefineKnots(const dnrbSurface* surface, int32_t countU,
                                    const double* valuesU, int32_t countV, const double* valuesV) {
  const dnrbControlNet* net = surface->net;
  const int32_t rowCount = net->controlPointCountU + countU;
  const int64_t rowLength = int64_t{4} * net->controlPointCountV;
  dnrbSurface* result = dnrbSurfaceCreate(
      surface->knotsU->order, surface->knotsU->knotCount + countU, nullptr, surface->knotsV->order,
      surface->knotsV->knotCount + countV, nullptr, rowCount, net->controlPointCountV + countV,
      nullptr, surface->rational, surface->shape);

  std::vector<double> rows(rowCount * rowLength);
  // Takes each whole row as one point with rowLength coordinates, 20 for 5 columns, so one call
  // refines u for the entire net. This needs the net's rows to be contiguous in memory.
  dnrbRefine(surface->knotsU, net->rows[0][0], rowLength, countU, valuesU, result->knotsU->knots,
             rows.data());
  for (int32_t i = 0; i < rowCount; i++) {
    dnrbRefine(surface->knotsV, rows.data() + i * rowLength, 4, countV, valuesV,
               result->knotsV->knots, result->net->rows[i][0]);
  }
  return result;
}

dnrbSurface* dnrbSurfaceExtract(const dnrbSurface* surface, double uStart, double uEnd,
                                double vStart, double vEnd) {
  dnrbKnotPart u, v;
  if (!dnrbKnotVectorCut(surface->knotsU, uStart, uEnd, &u)) return nullptr;
  if (!dnrbKnotVectorCut(surface->knotsV, vStart, vEnd, &v)) return nullptr;
  const dnrbOwned<dnrbSurface> refined(
      dnrbSurfaceRefineKnots(surface, static_cast<int32_t>(u.inserted.size()), u.inserted.data(),
                             static_cast<int32_t>(v.inserted.size()), v.inserted.data()));

  const auto cut = [](const dnrbKnotVector* vector, const dnrbKnotPart& part) {
    dnrbKnotVector* result = dnrbKnotVectorCreate(vector->order, part.knotCount);
    std::copy_n(vector->knots + part.first, part.knotCount, result->knots);
    return result;
  };
  dnrbKnotVector* knotsU = cut(refined->knotsU, u);
  dnrbKnotVector* knotsV = cut(refined->knotsV, v);
  dnrbControlNet* net = dnrbControlNetCreate(u.knotCount - static_cast<int32_t>(knotsU->order),
                                             v.knotCount - static_cast<int32_t>(knotsV->order));
  // Control point i depends on knots i to i + order, so the first point kept has the index of the
  // first knot kept. With order 3, 6 knots give 3 points.
  for (int32_t i = 0; i < net->controlPointCountU; i++) {
    std::copy_n(refined->net->rows[u.first + i][v.first], 4 * net->controlPointCountV,
                net->rows[i][0]);
  }
  // `shape` isn't handed on, since it describes the sides of the whole surface, and a part may end
  // before a pole.
  return dnrbSurfaceAssemble(knotsU, knotsV, net, surface->rational);
}
