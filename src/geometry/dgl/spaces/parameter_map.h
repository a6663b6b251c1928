// Inside the library: linear maps of a parameter plane. dglPSCurveTransform (transform.h) applies a
// map to a curve.
//
// A map is a dmdMatrix that takes (u, v, 0) to (u', v', 0). Begin with dglMatrixSetIdentity; each
// further call adds a step that is applied after the previous ones.
#pragma once

void dglMatrixSetIdentity(double matrix[16]);

// `matrix` is a linear map that changes u and v. Adds a conversion of u that is applied after those
// already in the map: from[0] becomes to[0], and from[1] becomes to[1]. When one of the ranges is
// empty, every value becomes to[0]. The function for V does the same with v.
void dglSurfaceMapRangeU(double matrix[16], const double from[2], const double to[2]);
void dglSurfaceMapRangeV(double matrix[16], const double from[2], const double to[2]);

void dglMatrixSwapUV(double matrix[16]);

// Returns the value that has the same relative position in `to` as `t` has in `from`.
inline double dglMapToRange(double t, const double from[2], const double to[2]) {
  const double span = from[1] - from[0];
  return to[0] + (span == 0 ? 0 : (t - from[0]) / span * (to[1] - to[0]));
}
