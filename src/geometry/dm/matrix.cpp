/*
 * Implements the 4x4 transforms in single precision. The rotation, scaling and translation
 * functions work directly on the columns, which equals multiplying by the step's matrix on the
 * right. Finding the nearest rotation and decomposing are left to the rotation functions; the code
 * here moves the 3x3 part out and back and keeps the rest.
 */
#include "geometry/dm/matrix.h"

#include <algorithm>
#include <cmath>

#include "geometry/dm/rotation.h"

namespace {

// Rotates two columns p and q of the matrix by an angle in radians: in every row, (p, q) becomes (p
// cos - q sin, p sin + q cos).
void rotateColumns(float matrix[16], int first, int second, float angle) {
  const float c = std::cos(angle);
  const float s = std::sin(angle);
  for (int row = 0; row < 16; row += 4) {
    const float p = matrix[row + first];
    const float q = matrix[row + second];
    matrix[row + first] = p * c - q * s;
    matrix[row + second] = p * s + q * c;
  }
}

// Copies the fourth column and the translation, the elements outside the 3x3 part.
void copyRest(float out[16], const float matrix[16]) {
  for (const int i : {3, 7, 11, 12, 13, 14, 15}) out[i] = matrix[i];
}

}  // namespace

void dmMatrixMultiply(float out[16], const float a[16], const float b[16]) {
  // Collects the result apart, so `out` may be `a` or `b`.
  float product[16];
  for (int i = 0; i < 4; i++) {
    for (int j = 0; j < 4; j++) {
      float sum = 0;
      for (int k = 0; k < 4; k++) sum += a[4 * i + k] * b[4 * k + j];
      product[4 * i + j] = sum;
    }
  }
  std::copy_n(product, 16, out);
}

void dmMatrixRotateX(float matrix[16], float angle) { rotateColumns(matrix, 1, 2, angle); }
// The order is 2, 0 and not 0, 2, since a positive turn about y takes z towards x.
void dmMatrixRotateY(float matrix[16], float angle) { rotateColumns(matrix, 2, 0, angle); }
void dmMatrixRotateZ(float matrix[16], float angle) { rotateColumns(matrix, 0, 1, angle); }

void dmMatrixScale(float matrix[16], const float scale[3]) {
  for (int row = 0; row < 16; row += 4) {
    for (int k = 0; k < 3; k++) matrix[row + k] *= scale[k];
  }
}

void dmMatrixTranslate(float matrix[16], const float translation[3]) {
  for (int row = 0; row < 16; row += 4) {
    // The fourth element weights the step: in an affine matrix it is 0 in the axis rows and 1 in
    // the last, so only the translation changes.
    for (int k = 0; k < 3; k++) matrix[row + k] += matrix[row + 3] * translation[k];
  }
}

void dmMatrix3Orthonormalise(float matrix[9]) { dmRotationOrthonormalise(matrix); }

void dmMatrixOrthonormalise(float out[16], const float matrix[16]) {
  float rotation[9];
  // Skips the fourth column: i = 5 reads element 1 * 4 + 2 = 6.
  for (int i = 0; i < 9; i++) rotation[i] = matrix[i / 3 * 4 + i % 3];
  dmMatrix3Orthonormalise(rotation);
  copyRest(out, matrix);
  for (int i = 0; i < 9; i++) out[i / 3 * 4 + i % 3] = rotation[i];
}

int dmMatrixOrthonormaliseScaled(float out[16], const float matrix[16]) {
  float rotation[9];
  float lengths[3];
  for (int row = 0; row < 3; row++) {
    const float* r = matrix + 4 * row;
    lengths[row] = std::sqrt(r[0] * r[0] + r[1] * r[1] + r[2] * r[2]);
    // Nothing has been written to `out` yet, so it stays unchanged on failure.
    if (lengths[row] == 0) return 0;
    for (int k = 0; k < 3; k++) rotation[3 * row + k] = r[k] / lengths[row];
  }
  dmMatrix3Orthonormalise(rotation);
  copyRest(out, matrix);
  // Gives each row its former length back.
  for (int i = 0; i < 9; i++) out[i / 3 * 4 + i % 3] = rotation[i] * lengths[i / 3];
  return 1;
}

int dmMatrixInvert(float out[16], const float m[16]) {
  // Compute the cofactors. The indices run cyclically, so they already have the right signs.
  double cofactors[3][3];
  for (int row = 0; row < 3; row++) {
    const float *a = m + 4 * ((row + 1) % 3), *b = m + 4 * ((row + 2) % 3);
    for (int k = 0; k < 3; k++) {
      const int i = (k + 1) % 3, j = (k + 2) % 3;
      // The product of two floats is exact in double, so rounding begins only with the
      // subtraction.
      cofactors[row][k] = double{a[i]} * b[j] - double{a[j]} * b[i];
    }
  }
  double determinant = 0;
  for (int k = 0; k < 3; k++) determinant += m[k] * cofactors[0][k];

  float inverse[16] = {};
  for (int row = 0; row < 3; row++) {
    for (int k = 0; k < 3; k++) {
      // Swaps row and column, since the inverse is the transposed cofactor matrix divided by the
      // determinant.
      inverse[4 * row + k] = static_cast<float>(cofactors[k][row] / determinant);
    }
  }
  // Undoing p * A + t takes (p - t) * inverse(A), so the new translation is -t * inverse(A). With
  // scale 2 and translation 6 it is -6 * 0.5 = -3.
  const float back[3] = {-m[12], -m[13], -m[14]};
  dmMatrixTransformDirection(inverse + 12, back, inverse);
  inverse[15] = 1;
  // Copied last because `out` may be `m`, which is read until here.
  std::copy_n(inverse, 16, out);
  return 0;
}

int dmMatrixDecompose(float translation[3], float rotation[4], float scale[3],
                      const float matrix[16]) {
  return dmRotationDecompose(translation, rotation, scale, matrix);
}
