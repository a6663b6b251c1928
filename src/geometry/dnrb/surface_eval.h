// What a NURB surface is at (u, v): points, derivatives, normals.
//
// Parameters outside the surface count as its edges. Nothing is allocated.
#pragma once

#include <cstdint>

struct dnrbSurface;

void dnrbSurfaceGetPoint(const dnrbSurface* surface, double u, double v, double point[3]);

// derivatives[k][l] becomes the derivative k times by u and l times by v:
//   double values[2][2][3];
//   double(*const rows[2])[3] = {values[0], values[1]};
//   dnrbSurfaceGetDerivatives(surface, u, v, 1, rows);  // rows[1][0]: by u, rows[0][1]: by v
// The first fills k + l <= order, the second, for the mixed ones, k <= order and l <= order.
void dnrbSurfaceGetDerivatives(const dnrbSurface* surface, double u, double v, int32_t order,
                               double (*const derivatives[])[3]);
void dnrbSurfaceGetDerivativeGrid(const dnrbSurface* surface, double u, double v, int32_t order,
                                  double (*const derivatives[])[3]);

// Unit length, along (by u) x (by v), at poles too. 0, or -1 where there is none.
int dnrbSurfaceGetNormal(const dnrbSurface* surface, double u, double v, double normal[3]);

// Unit length. Not written where the surface stands still in that direction.
void dnrbSurfaceGetTangentU(const dnrbSurface* surface, double u, double v, double tangent[3]);
void dnrbSurfaceGetTangentV(const dnrbSurface* surface, double u, double v, double tangent[3]);

void dnrbSurfaceGetSecondDerivativeLengths(const dnrbSurface* surface, double u, double v,
                                           double* lengthU, double* lengthV);

// The knots where the surface may have a crease, its edges among them, in arrays for free().
void dnrbSurfaceGetBreakpoints(const dnrbSurface* surface, uint32_t* countU, double** valuesU,
                               uint32_t* countV, double** valuesV);
