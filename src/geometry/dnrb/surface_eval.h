// Points, derivatives and normals of NURB surfaces.
//
// Parameters outside the surface's ranges give points on its edges. Nothing is allocated.
#pragma once

#include <cstdint>

struct dnrbSurface;

void dnrbSurfaceGetPoint(const dnrbSurface* surface, double u, double v, double point[3]);

// Computes derivatives[k][l], the derivative k times by u and l times by v:
//   double values[2][2][3];
//   double(*const rows[2])[3] = {values[0], values[1]};
//   dnrbSurfaceGetDerivatives(surface, u, v, 1, rows);  // rows[1][0]: by u, rows[0][1]: by v
// dnrbSurfaceGetDerivatives fills those with k + l <= order, dnrbSurfaceGetDerivativeGrid all with
// k <= order and l <= order.
void dnrbSurfaceGetDerivatives(const dnrbSurface* surface, double u, double v, int32_t order,
                               double (*const derivatives[])[3]);
void dnrbSurfaceGetDerivativeGrid(const dnrbSurface* surface, double u, double v, int32_t order,
                                  double (*const derivatives[])[3]);

// Computes the unit normal in the direction of (derivative by u) x (derivative by v), also at
// poles. Returns 0, or -1 where there is none.
int dnrbSurfaceGetNormal(const dnrbSurface* surface, double u, double v, double normal[3]);

// Compute the unit tangent in u or v. `tangent` is unchanged where that derivative is zero.
void dnrbSurfaceGetTangentU(const dnrbSurface* surface, double u, double v, double tangent[3]);
void dnrbSurfaceGetTangentV(const dnrbSurface* surface, double u, double v, double tangent[3]);

void dnrbSurfaceGetSecondDerivativeLengths(const dnrbSurface* surface, double u, double v,
                                           double* lengthU, double* lengthV);

// Returns the knots at which the surface may have a crease, including its edges. The caller
// releases the arrays with free().
void dnrbSurfaceGetBreakpoints(const dnrbSurface* surface, uint32_t* countU, double** valuesU,
                               uint32_t* countV, double** valuesV);
