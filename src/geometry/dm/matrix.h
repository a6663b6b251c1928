// Single-precision transforms: sixteen floats in row order.
//
// Points are row vectors, p' = p * M: rows 0 to 2 are the images of the axes, elements 12 to 14 the
// translation. Angles are radians. An output may be the same array as an input.
#pragma once

// Transforms a point. The fourth column of the matrix is ignored.
inline void dmMatrixTransformPoint(float out[3], const float point[3], const float m[16]) {
  const float x = point[0], y = point[1], z = point[2];
  for (int k = 0; k < 3; k++) out[k] = x * m[k] + y * m[4 + k] + z * m[8 + k] + m[12 + k];
}

// Transforms a direction, which the translation doesn't affect.
inline void dmMatrixTransformDirection(float out[3], const float vector[3], const float m[16]) {
  const float x = vector[0], y = vector[1], z = vector[2];
  for (int k = 0; k < 3; k++) out[k] = x * m[k] + y * m[4 + k] + z * m[8 + k];
}

void dmMatrixMultiply(float out[16], const float a[16], const float b[16]);  // applies a, then b

// Each of these functions adds a rotation, scaling or translation that is applied after the given
// transform.
void dmMatrixRotateX(float matrix[16], float angle);
void dmMatrixRotateY(float matrix[16], float angle);
void dmMatrixRotateZ(float matrix[16], float angle);
void dmMatrixScale(float matrix[16], const float scale[3]);
void dmMatrixTranslate(float matrix[16], const float translation[3]);

// Replaces a matrix that is almost a rotation by the nearest rotation. The 4x4 versions leave the
// translation and the fourth column unchanged.
void dmMatrix3Orthonormalise(float matrix[9]);
void dmMatrixOrthonormalise(float out[16], const float matrix[16]);

// Makes the three axes (rows) of a transform perpendicular without changing their lengths.
// dmMatrixOrthonormalise also gives them the length 1. Returns 1, or 0 with `out` unchanged when a
// row has length 0.
int dmMatrixOrthonormaliseScaled(float out[16], const float matrix[16]);

// Inverts an affine transform. Always returns 0; a matrix without an inverse gives infinite
// elements.
int dmMatrixInvert(float out[16], const float matrix[16]);

// Splits a transform into translation, rotation as a quaternion (x, y, z, w) and scale along the
// axes; each output may be null. A mirroring matrix gives a negative third scale. Returns 1.
// Returns 0 for a matrix that also shears or that has an axis of length 0; rotation and scale are
// then those of the identity.
int dmMatrixDecompose(float translation[3], float rotation[4], float scale[3],
                      const float matrix[16]);
