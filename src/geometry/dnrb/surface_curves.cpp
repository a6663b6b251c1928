#include "geometry/dnrb/surface_curves.h"

#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/basis.h"
#include "geometry/dnrb/surface.h"

namespace {

dnrbCurve* create(const dnrbSurface* surface, const dnrbKnotVector* vector,
                  dnrbControlPolygon* polygon) {
  return dnrbCurveAssemble(dnrbKnotVectorCopy(vector), polygon, surface->rational);
}

// Returns the control points of a curve on the surface along which u or v is constant. `vector` has
// the knots of the constant direction, and `parameter` is the constant value. point(i, j) returns a
// control point of the surface: number i in that direction, number j along the curve.
template <class Point>
dnrbControlPolygon* blend(const dnrbKnotVector* vector, double parameter, int32_t count,
                          const Point& point) {
  const int32_t span = dnrbKnotVectorFindSpan(vector, parameter);
  const int32_t degree = static_cast<int32_t>(vector->order) - 1;
  double values[DNRB_MAX_ORDER];
  dnrbBasisFunctions(vector, parameter, span, values);
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(count);
  for (int32_t j = 0; j < count; j++) {
    for (int k = 0; k < 4; k++) {
      double sum = 0;
      for (int32_t i = 0; i <= degree; i++) sum += values[i] * point(span - degree + i, j)[k];
      polygon->controlPoints[j][k] = sum;
    }
  }
  return polygon;
}

}  // namespace

dnrbCurve* dnrbSurfaceCreateCurveUMin(const dnrbSurface* surface) {
  return create(surface, surface->knotsV, dnrbControlNetGetRow(surface->net, 0));
}

dnrbCurve* dnrbSurfaceCreateCurveUMax(const dnrbSurface* surface) {
  const int32_t last = surface->net->controlPointCountU - 1;
  return create(surface, surface->knotsV, dnrbControlNetGetRow(surface->net, last));
}

dnrbCurve* dnrbSurfaceCreateCurveVMin(const dnrbSurface* surface) {
  return create(surface, surface->knotsU, dnrbControlNetGetColumn(surface->net, 0));
}

dnrbCurve* dnrbSurfaceCreateCurveVMax(const dnrbSurface* surface) {
  const int32_t last = surface->net->controlPointCountV - 1;
  return create(surface, surface->knotsU, dnrbControlNetGetColumn(surface->net, last));
}

dnrbCurve* dnrbSurfaceCreateCurveAtU(const dnrbSurface* surface, double u) {
  const dnrbControlNet* net = surface->net;
  return create(surface, surface->knotsV,
                blend(surface->knotsU, u, net->controlPointCountV,
                      [&](int32_t i, int32_t j) { return net->rows[i][j]; }));
}

dnrbCurve* dnrbSurfaceCreateCurveAtV(const dnrbSurface* surface, double v) {
  const dnrbControlNet* net = surface->net;
  return create(surface, surface->knotsU,
                blend(surface->knotsV, v, net->controlPointCountU,
                      [&](int32_t i, int32_t j) { return net->rows[j][i]; }));
}
