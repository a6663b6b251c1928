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

// Transforms a direction, which the translation doesn't affect.
void dmdMatrixTransformDirection(double out[3], const double vector[3], const double matrix[16]);

// Sets `out` to the transform that applies `a` first, then `b`.
void dmdMatrixMultiply(double out[16], const double a[16], const double b[16]);

// Each of these functions adds a scaling about the origin that is applied after the given
// transform.
void dmdMatrixScale(double matrix[16], double factor);
void dmdMatrixScaleAxes(double matrix[16], const double factors[3]);

// Inverts a transform. Returns 1, or 0 with `out` unchanged when the matrix has no inverse.
int dmdMatrixInvert(double out[16], const double matrix[16]);

// Invert and multiply matrices whose fourth column may have any values, as in projections.
// dmdMatrixInvertGeneral returns 1, or 0 when the matrix has no inverse.
int dmdMatrixInvertGeneral(double out[16], const double matrix[16]);
void dmdMatrixMultiplyGeneral(double out[16], const double a[16], const double b[16]);

// Splits a transform into translation, rotation as a quaternion (x, y, z, w) and scale along the
// axes; each output may be null. A mirroring matrix gives a negative third scale. Returns 1.
// Returns 0 for a matrix that also shears or that has an axis of length 0; rotation and scale are
// then those of the identity.
int dmdMatrixDecompose(double translation[3], double rotation[4], double scale[3],
                       const double matrix[16]);

// Whether the transform turns a right-handed frame into a left-handed one.
bool dmdMatrixIsMirror(const double matrix[16]);

// Replaces a matrix that is almost a rotation by the nearest rotation. The 4x4 version leaves the
// translation and the fourth column unchanged.
void dmdMatrix3Orthonormalise(double matrix[9]);
void dmdMatrixOrthonormalise(double out[16], const double matrix[16]);

void dmdMatrixToQuaternion(double quaternion[4], const double matrix[16]);
