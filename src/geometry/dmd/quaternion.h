// Double-precision quaternions (x, y, z, w) with w >= 0. Angles are radians. Only programs outside
// the repository use this header.
#pragma once

void dmdQuaternionInverse(double out[4], const double quaternion[4]);
void dmdQuaternionMultiply(double out[4], const double a[4], const double b[4]);

void dmdQuaternionFromAxisAngle(double out[4], const double axis[3], double angle);  // unit axis
// Computes the rotation by `angle` about `axis`, which may have any length. An axis of length 0
// gives no rotation.
void dmdQuaternionFromVector(double out[4], const double axis[3], double angle);
void dmdQuaternionRotatePoint(double out[3], const double point[3], const double quaternion[4]);
