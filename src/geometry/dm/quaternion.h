// Quaternions (x, y, z, w) and Euler angles.
//
// Rotations have w >= 0. Angles are radians; rotation matrices are sixteen numbers for row vectors.
// The double-precision product and inverse are in geometry/dmd/quaternion.h.
#pragma once

int dmQuaternionIdentity(float quaternion[4]);  // returns 0
void dmScaleIdentity(float scale[3]);

void dmQuaternionInverse(float out[4], const float quaternion[4]);
void dmQuaternionMultiply(float out[4], const float a[4], const float b[4]);
void dmMatrixToQuaternion(float quaternion[4], const float matrix[16]);
void dmQuaternionRotatePoint(float out[3], const float point[3], const float quaternion[4]);

void dmQuaternionToMatrix(double matrix[16], const double quaternion[4]);

// Computes the axis and the angle of a rotation. When there is no rotation, the axis is (1, 0, 0).
void dmQuaternionToAxisAngle(double axis[3], double* angle, const double quaternion[4]);

// Compute the Euler angles about x, y and z, which are always stored in this order. For XYZ, the
// rotation is first about x, then y, then z; for ZXY, it is first about z, then x, then y.
void dmMatrixToEulerXYZ(double angles[3], const double matrix[16]);
void dmMatrixToEulerZXY(double angles[3], const double matrix[16]);
void dmQuaternionToEulerXYZ(double angles[3], const double quaternion[4]);
void dmQuaternionToEulerZXY(double angles[3], const double quaternion[4]);
