// Double-precision transforms: placements, views, units.
//
// Sixteen doubles in row order for row vectors, p' = p * M: rows 0 to 2 are the images of the axes,
// row 3 (elements 12 to 14) is the translation, the fourth column is (0, 0, 0, 1). An output may be
// the same array as an input.
#pragma once

using dmdMatrix = double[16];

inline constexpr dmdMatrix dmdIdentity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
bool dmdMatrixIsIdentity(const double matrix[16]);  // exactly

void dmdMatrixTransformPoint(double out[3], const double point[3], const double matrix[16]);

// Without the translation.
void dmdMatrixTransformDirection(double out[3], const double vector[3], const double matrix[16]);

void dmdMatrixMultiply(double out[16], const double a[16], const double b[16]);  // a, then b

// The transform followed by a scaling about the origin.
void dmdMatrixScale(double matrix[16], double factor);
void dmdMatrixScaleAxes(double matrix[16], const double factors[3]);

// 1, or 0 for a singular matrix; `out` isn't written then.
int dmdMatrixInvert(double out[16], const double matrix[16]);

// All sixteen elements count: projections too.
int dmdMatrixInvertGeneral(double out[16], const double matrix[16]);
void dmdMatrixMultiplyGeneral(double out[16], const double a[16], const double b[16]);

// Translation, rotation as a quaternion (x, y, z, w) and scale along the axes; each may be null. A
// mirror gives a negative third scale. 0 when the matrix isn't rotation and scale: rotation and
// scale are then those of the identity.
int dmdMatrixDecompose(double translation[3], double rotation[4], double scale[3],
                       const double matrix[16]);

// Whether the transform turns right hands into left ones.
bool dmdMatrixIsMirror(const double matrix[16]);

// The nearest rotation of a matrix that is almost one already. The 4x4 form leaves the translation
// and the fourth column as they are.
void dmdMatrix3Orthonormalise(double matrix[9]);
void dmdMatrixOrthonormalise(double out[16], const double matrix[16]);

void dmdMatrixToQuaternion(double quaternion[4], const double matrix[16]);
