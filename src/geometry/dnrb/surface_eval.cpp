#include "geometry/dnrb/surface_eval.h"

#include <algorithm>

#include "geometry/dnrb/basis_inline.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/knot_edit.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/tangent_plane.h"

namespace {

// Calls `work` with everything that determines the surface between two neighbouring knots in u and
// two in v. `spans` has the index of the lower knot in each direction. The arguments of `work` are
// both degrees, pointers to these two knots, a pointer to the first row of control points that has
// an effect there, and the first such column.
template <class Work>
void atSpans(const dnrbSurface* surface, const int32_t spans[2], const Work& work) {
  dnrbWithDegree(surface->knotsU, [&](auto p) {
    dnrbWithDegree(surface->knotsV, [&](auto q) {
      work(p, q, surface->knotsU->knots + spans[0], surface->knotsV->knots + spans[1],
           surface->net->rows + (spans[0] - p), spans[1] - q);
    });
  });
}

// Limits u and v to the surface's ranges and calls `work` with everything that determines the
// surface there: the degrees, the knots, and the first row and column of control points that have
// an effect. atSpans describes these arguments.
template <class Work>
void atParameters(const dnrbSurface* surface, double* u, double* v, const Work& work) {
  *u = dnrbLimit(surface->knotsU, *u);
  *v = dnrbLimit(surface->knotsV, *v);
  const int32_t spans[2] = {dnrbKnotVectorFindSpan(surface->knotsU, *u),
                            dnrbKnotVectorFindSpan(surface->knotsV, *v)};
  atSpans(surface, spans, work);
}

// Computes the basis functions at `u` and their first derivatives. `span` is the knot interval of a
// nearby parameter, or 0, and is changed to that of `u`.
void findBasis(const dnrbKnotVector* vector, double u, int32_t* span,
               double (*values)[DNRB_MAX_ORDER]) {
  u = dnrbLimit(vector, u);
  const double* knots = vector->knots + *span;
  if (!(knots[0] <= u && u < knots[1])) *span = dnrbKnotVectorFindSpan(vector, u);
  dnrbWithDegree(vector, [&](auto degree) {
    dnrbBasisAndSlopes(degree, vector->knots + *span, u, values[0], values[1]);
  });
}

template <class Degree>
void sumPlane(int32_t p, Degree q, const double (*valuesU)[DNRB_MAX_ORDER],
              const double (*valuesV)[DNRB_MAX_ORDER], double (**rows)[4], int32_t column,
              double (*sums)[4]) {
  dnrbPointSum point, byU, byV, mixed;
  for (int32_t r = 0; r <= p; r++) {
    const double(*points)[4] = rows[r] + column;
    dnrbPointSum along, slope;
    for (int32_t s = 0; s <= q; s++) {
      along.add(valuesV[0][s], points[s]);
      slope.add(valuesV[1][s], points[s]);
    }
    point.add(valuesU[0][r], along);
    byU.add(valuesU[1][r], along);
    byV.add(valuesU[0][r], slope);
    mixed.add(valuesU[1][r], slope);
  }
  point.store(sums[0]);
  byU.store(sums[1]);
  byV.store(sums[2]);
  mixed.store(sums[3]);
}

// Computes derivatives[k][l], the derivative of the surface k times by u and l times by v. k runs
// from 0 to `order`, and l from 0 to lastL(k), a function of the caller.
template <class LastL>
void getDerivatives(const dnrbSurface* surface, double u, double v, int32_t order,
                    const LastL& lastL, double (*const derivatives[])[3]) {
  atParameters(
      surface, &u, &v,
      [&](auto p, auto q, const double* knotsU, const double* knotsV, double(**rows)[4],
          int32_t column) {
        constexpr int32_t sizeU = dnrbTableSize<decltype(p)>;
        constexpr int32_t sizeV = dnrbTableSize<decltype(q)>;
        // The homogeneous coordinates are polynomials between two knots, so their derivatives of an
        // order above the degree are zero and aren't computed.
        const int32_t topU = std::min<int32_t>(order, p);
        const int32_t topV = std::min<int32_t>(order, q);
        double valuesU[sizeU][sizeU];
        double valuesV[sizeV][sizeV];
        dnrbBasisDerivatives(p, knotsU, u, topU, valuesU);
        dnrbBasisDerivatives(q, knotsV, v, topV, valuesV);
        double sums[sizeU][sizeV][4];
        for (int32_t k = 0; k <= topU; k++) {
          for (int32_t l = 0; l <= std::min(topV, lastL(k)); l++) {
            dnrbPointSum total;
            for (int32_t r = 0; r <= p; r++) {
              dnrbPointSum along;
              for (int32_t s = 0; s <= q; s++) along.add(valuesV[l][s], rows[r][column + s]);
              total.add(valuesU[k][r], along);
            }
            total.store(sums[k][l]);
          }
        }

        for (int32_t k = 0; k <= order; k++) {
          for (int32_t l = 0; l <= lastL(k); l++) {
            dmdVector d = k <= topU && l <= topV ? dmdVector(sums[k][l]) : dmdVector(0, 0, 0);
            if (surface->rational) {  // the quotient rule, solved for the highest derivative
              double chooseK = 1;
              for (int32_t i = 0; i <= std::min(k, topU); i++) {
                double choose = chooseK;
                for (int32_t j = 0; j <= std::min(l, topV); j++) {
                  if (i + j > 0) {
                    d = d - choose * sums[i][j][3] * dmdVector(derivatives[k - i][l - j]);
                  }
                  choose = choose * (l - j) / (j + 1);
                }
                chooseK = chooseK * (k - i) / (i + 1);
              }
              d = 1 / sums[0][0][3] * d;
            }
            d.store(derivatives[k][l]);
          }
        }
      });
}

}  // namespace

void dnrbSurfaceGetPoint(const dnrbSurface* surface, double u, double v, double point[3]) {
  atParameters(surface, &u, &v,
               [&](auto p, auto q, const double* knotsU, const double* knotsV, double(**rows)[4],
                   int32_t column) {
                 double valuesU[dnrbTableSize<decltype(p)>];
                 double valuesV[dnrbTableSize<decltype(q)>];
                 dnrbBasis(p, knotsU, u, valuesU);
                 dnrbBasis(q, knotsV, v, valuesV);
                 dnrbPointSum sum;
                 for (int32_t r = 0; r <= p; r++) {
                   dnrbPointSum along;
                   for (int32_t s = 0; s <= q; s++) along.add(valuesV[s], rows[r][column + s]);
                   sum.add(valuesU[r], along);
                 }
                 double total[4];
                 sum.store(total);
                 const double weight = surface->rational ? total[3] : 1;
                 for (int k = 0; k < 3; k++) point[k] = total[k] / weight;
               });
}

dnrbTangentPlane dnrbSurfaceGetTangentPlane(const dnrbSurface* surface, double u, double v) {
  int32_t spans[2] = {0, 0};
  return dnrbSurfaceGetTangentPlane(surface, u, v, spans);
}

dnrbTangentPlane dnrbSurfaceGetTangentPlane(const dnrbSurface* surface, double u, double v,
                                            int32_t spans[2]) {
  double valuesU[2][DNRB_MAX_ORDER], valuesV[2][DNRB_MAX_ORDER];
  findBasis(surface->knotsU, u, &spans[0], valuesU);
  findBasis(surface->knotsV, v, &spans[1], valuesV);
  double sums[4][4];  // point, by u, by v, mixed
  const int32_t p = static_cast<int32_t>(surface->knotsU->order) - 1;
  dnrbWithDegree(surface->knotsV, [&](auto q) {
    sumPlane(p, q, valuesU, valuesV, surface->net->rows + (spans[0] - p), spans[1] - q, sums);
  });
  if (!surface->rational) return {sums[0], sums[1], sums[2], sums[3]};
  const double inverse = 1 / sums[0][3];
  const double weightU = inverse * sums[1][3];
  const double weightV = inverse * sums[2][3];
  dnrbTangentPlane plane;
  plane.point = inverse * dmdVector(sums[0]);
  plane.byU = inverse * dmdVector(sums[1]) - weightU * plane.point;
  plane.byV = inverse * dmdVector(sums[2]) - weightV * plane.point;
  plane.mixed = inverse * dmdVector(sums[3]) - inverse * sums[3][3] * plane.point -
                weightU * plane.byV - weightV * plane.byU;
  return plane;
}

void dnrbSurfaceGetDerivatives(const dnrbSurface* surface, double u, double v, int32_t order,
                               double (*const derivatives[])[3]) {
  getDerivatives(
      surface, u, v, order, [order](int32_t k) { return order - k; }, derivatives);
}

void dnrbSurfaceGetDerivativeGrid(const dnrbSurface* surface, double u, double v, int32_t order,
                                  double (*const derivatives[])[3]) {
  getDerivatives(
      surface, u, v, order, [order](int32_t) { return order; }, derivatives);
}

void dnrbSurfaceGetTangentU(const dnrbSurface* surface, double u, double v, double tangent[3]) {
  const dmdVector byU = dnrbSurfaceGetTangentPlane(surface, u, v).byU;
  if (length(byU) != 0) (1 / length(byU) * byU).store(tangent);
}

void dnrbSurfaceGetTangentV(const dnrbSurface* surface, double u, double v, double tangent[3]) {
  const dmdVector byV = dnrbSurfaceGetTangentPlane(surface, u, v).byV;
  if (length(byV) != 0) (1 / length(byV) * byV).store(tangent);
}

void dnrbSurfaceGetSecondDerivativeLengths(const dnrbSurface* surface, double u, double v,
                                           double* lengthU, double* lengthV) {
  double values[3][3][3];
  double(*const rows[])[3] = {values[0], values[1], values[2]};
  dnrbSurfaceGetDerivatives(surface, u, v, 2, rows);
  *lengthU = length(values[2][0]);
  *lengthV = length(values[0][2]);
}

void dnrbSurfaceGetBreakpoints(const dnrbSurface* surface, uint32_t* countU, double** valuesU,
                               uint32_t* countV, double** valuesV) {
  dnrbKnotVectorGetBreakpoints(surface->knotsU, countU, valuesU);
  dnrbKnotVectorGetBreakpoints(surface->knotsV, countV, valuesV);
}
