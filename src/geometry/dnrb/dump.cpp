/*
 * Writes the degree, the control points and the knots of a curve or surface as indented text
 * through dpgPrint. Both functions only read their argument, and they share one helper for the
 * knots.
 */
#include "geometry/dnrb/dump.h"

#include "foundation/dpg/message.h"
#include "geometry/dnrb/surface.h"

namespace {

// Puts a space before each knot and doesn't end the line, so the caller does. Sixteen digits can
// print two neighbouring doubles alike.
void printKnots(const dnrbKnotVector* vector) {
  for (int32_t i = 0; i < vector->knotCount; i++) dpgPrint(" %0.16g", vector->knots[i]);
}

}  // namespace

void dnrbCurveDump(const dnrbCurve* curve, int32_t indent) {
  const dnrbKnotVector* vector = curve->knotVector;
  const dnrbControlPolygon* polygon = curve->polygon;
  // "%*c" pads one space to the width `indent`, so an indent of 0 still prints one space.
  dpgPrint("%*cdegree     : %d\n", indent, ' ', static_cast<int32_t>(vector->order) - 1);
  dpgPrint("%*ccontrolPointCount : %d\n", indent, ' ', polygon->controlPointCount);
  for (int32_t i = 0; i < polygon->controlPointCount; i++) {
    // Printed as stored, not divided by the weight: (2, 4, 6) with weight 2 appears as 4, 8, 12,
    // 2.
    const double* p = polygon->controlPoints[i];
    dpgPrint("%*c  [%d] { %0.16g, %0.16g, %0.16g, %0.16g }\n", indent, ' ', i, p[0], p[1], p[2],
             p[3]);
  }
  dpgPrint("%*cknotCount  : %d\n%*c ", indent, ' ', vector->knotCount, indent, ' ');
  printKnots(vector);
  dpgPrint("\n");
}

void dnrbSurfaceDump(const dnrbSurface* surface, int32_t indent) {
  const dnrbControlNet* net = surface->net;
  dpgPrint("%*cdegreeU    : %d\n", indent, ' ', static_cast<int32_t>(surface->knotsU->order) - 1);
  dpgPrint("%*cdegreeV    : %d\n", indent, ' ', static_cast<int32_t>(surface->knotsV->order) - 1);
  dpgPrint("%*ccontrolPointCountU : %d\n", indent, ' ', net->controlPointCountU);
  dpgPrint("%*ccontrolPointCountV : %d\n", indent, ' ', net->controlPointCountV);
  // U runs fastest in the output, though rows are indexed by U first.
  for (int32_t j = 0; j < net->controlPointCountV; j++) {
    for (int32_t i = 0; i < net->controlPointCountU; i++) {
      const double* p = net->rows[i][j];
      dpgPrint("%*c  [%d, %d] { %0.16g, %0.16g, %0.16g, %0.16g }\n", indent, ' ', i, j, p[0], p[1],
               p[2], p[3]);
    }
  }
  dpgPrint("%*cknotCountU : %d\n%*c ", indent, ' ', surface->knotsU->knotCount, indent, ' ');
  printKnots(surface->knotsU);
  // The leading line break ends the line of U knots.
  dpgPrint("\n%*cknotCountV : %d\n%*c ", indent, ' ', surface->knotsV->knotCount, indent, ' ');
  printKnots(surface->knotsV);
  dpgPrint("\n");
}
