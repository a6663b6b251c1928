// Inside the library: maps of a parameter plane. The curves in it: dglPSCurveTransform
// (transform.h).
//
// A map is a dmdMatrix that takes (u, v, 0) to (u', v', 0). Begin with dglMatrixSetIdentity; each
// further call adds a step behind those before.
#pragma once

void dglMatrixSetIdentity(double matrix[16]);

// from[0] to to[0], from[1] to to[1]; everything to to[0] when one of the ranges is empty.
void dglSurfaceMapRangeU(double matrix[16], const double from[2], const double to[2]);
void dglSurfaceMapRangeV(double matrix[16], const double from[2], const double to[2]);

void dglMatrixSwapUV(double matrix[16]);

// The place in `to` of a parameter that keeps its share of the range.
inline double dglMapToRange(double t, const double from[2], const double to[2]) {
  const double span = from[1] - from[0];
  return to[0] + (span == 0 ? 0 : (t - from[0]) / span * (to[1] - to[0]));
}
