/*
 * Provides 4x4 matrix arithmetic for row vectors, with the translation in elements 12 to 14. The
 * plain functions take the last column as 0, 0, 0, 1 and write it so, which lets multiplication
 * and inversion work on the 3x3 part and the translation separately. The general variants use all
 * sixteen elements. Products and inverses are built in local arrays and copied at the end, so the
 * output may be an input. Decomposition, quaternions and orthonormalising are left to the
 * templates shared with single precision.
 */
#include "geometry/dmd/matrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "geometry/dm/rotation.h"
#include "geometry/dmd/vector.h"

namespace {

// Rounding errors of four steps of elimination, relative to the largest element of a row. A smaller
// pivot counts as 0.
constexpr double kTiny = 4 * std::numeric_limits<double>::epsilon();

void setLastColumn(double m[16]) {
  for (const int i : {3, 7, 11}) m[i] = 0;
  m[15] = 1;
}

}  // namespace

bool dmdMatrixIsIdentity(const double matrix[16]) {
  // The comparison is exact, so a matrix with the slightest rounding error is no identity.
  return std::equal(matrix, matrix + 16, dmdIdentity);
}

void dmdMatrixTransformPoint(double out[3], const double point[3], const double m[16]) {
  const double x = point[0], y = point[1], z = point[2];
  for (int k = 0; k < 3; k++) out[k] = x * m[k] + y * m[4 + k] + z * m[8 + k] + m[12 + k];
}

void dmdMatrixTransformDirection(double out[3], const double vector[3], const double m[16]) {
  const double x = vector[0], y = vector[1], z = vector[2];
  for (int k = 0; k < 3; k++) out[k] = x * m[k] + y * m[4 + k] + z * m[8 + k];
}

void dmdMatrixMultiply(double out[16], const double a[16], const double b[16]) {
  double product[16];
  // The first three rows of a are turned as directions, and its fourth as a point, which also adds
  // the translation of b.
  for (int row = 0; row < 12; row += 4) dmdMatrixTransformDirection(product + row, a + row, b);
  dmdMatrixTransformPoint(product + 12, a + 12, b);
  setLastColumn(product);
  std::copy_n(product, 16, out);
}

void dmdMatrixScale(double matrix[16], double factor) {
  const double factors[3] = {factor, factor, factor};
  dmdMatrixScaleAxes(matrix, factors);
}

void dmdMatrixScaleAxes(double matrix[16], const double factors[3]) {
  for (int row = 0; row < 16; row += 4) {
    // Scaling columns applies the factors after the matrix, so the translation is scaled too: (1,
    // 2, 3) becomes (2, 4, 6) with a factor of 2.
    for (int k = 0; k < 3; k++) matrix[row + k] *= factors[k];
  }
}

int dmdMatrixInvert(double out[16], const double m[16]) {
  const auto at = [m](int row, int column) { return m[4 * row + column]; };
  // Cofactor of an element. The indices run cyclically, so it already has the right sign.
  const auto cofactor = [&](int row, int column) {
    // For row 0 and column 1, the columns are 2 and 0 in this order, which swaps the two products
    // and so gives the minus sign of that cofactor.
    const int r1 = (row + 1) % 3, r2 = (row + 2) % 3;
    const int c1 = (column + 1) % 3, c2 = (column + 2) % 3;
    return at(r1, c1) * at(r2, c2) - at(r1, c2) * at(r2, c1);
  };
  double determinant = 0;
  for (int column = 0; column < 3; column++) determinant += at(0, column) * cofactor(0, column);
  // Only a determinant of exactly 0 is refused, and the output isn't written then.
  if (determinant == 0) return 0;

  double inverse[16];
  for (int row = 0; row < 3; row++) {
    for (int column = 0; column < 3; column++) {
      // Row and column are swapped because the inverse is the transposed matrix of cofactors
      // divided by the determinant.
      inverse[4 * row + column] = cofactor(column, row) / determinant;
    }
  }
  // From q = p A + t follows p = q A⁻¹ - t A⁻¹, so the new translation is -t turned by the inverse
  // 3x3 part, which must be complete by now.
  const double back[3] = {-m[12], -m[13], -m[14]};
  dmdMatrixTransformDirection(inverse + 12, back, inverse);
  setLastColumn(inverse);
  std::copy_n(inverse, 16, out);
  return 1;
}

// Inverts the matrix by Gaussian elimination on [M | 1]. Pivots are chosen relative to the size of
// their rows.
int dmdMatrixInvertGeneral(double out[16], const double matrix[16]) {
  double rows[4][8] = {};
  double scale[4];
  for (int i = 0; i < 4; i++) {
    std::copy_n(matrix + 4 * i, 4, rows[i]);
    rows[i][4 + i] = 1;
    scale[i] = kTiny;
    for (int k = 0; k < 4; k++) scale[i] = std::max(scale[i], std::abs(rows[i][k]));
    if (scale[i] == kTiny) return 0;
  }

  int order[4] = {0, 1, 2, 3};
  for (int step = 0; step < 4; step++) {
    int best = -1;
    double largest = kTiny;
    for (int i = step; i < 4; i++) {
      // A first element of 1 in a row whose largest is 1000 counts as 0.001 and loses to 0.5 in a
      // row whose largest is 0.5. The scales are those of the original rows and aren't updated
      // during elimination.
      const double size = std::abs(rows[order[i]][step]) / scale[order[i]];
      if (size > largest) {
        largest = size;
        best = i;
      }
    }
    if (best < 0) return 0;
    // Move the row with the best pivot to the front of the unused rows. The others keep their
    // order, because the first of several equally good pivots is chosen.
    std::rotate(order + step, order + best, order + best + 1);
    const double* pivot = rows[order[step]];
    for (int i = step + 1; i < 4; i++) {
      double* row = rows[order[i]];
      const double factor = row[step] / pivot[step];
      row[step] = 0;
      for (int k = step + 1; k < 8; k++) row[k] -= factor * pivot[k];
    }
  }

  if (std::abs(rows[order[3]][3]) < kTiny) return 0;
  // Back substitution goes from the last pivot to the first, since each row needs the finished
  // right halves of the rows below it in the order.
  for (int step = 3; step >= 0; step--) {
    double* row = rows[order[step]];
    for (int k = 4; k < 8; k++) {
      for (int j = step + 1; j < 4; j++) row[k] -= row[j] * rows[order[j]][k];
      row[k] /= row[step];
    }
  }
  // Rows were never moved, only their indices, so row i of the inverse is in the row that was the
  // pivot of step i.
  for (int i = 0; i < 4; i++) std::copy_n(rows[order[i]] + 4, 4, out + 4 * i);
  return 1;
}

void dmdMatrixMultiplyGeneral(double out[16], const double a[16], const double b[16]) {
  double product[16] = {};
  for (int i = 0; i < 4; i++) {
    for (int j = 0; j < 4; j++) {
      for (int k = 0; k < 4; k++) product[4 * i + j] += a[4 * i + k] * b[4 * k + j];
    }
  }
  std::copy_n(product, 16, out);
}

int dmdMatrixDecompose(double translation[3], double rotation[4], double scale[3],
                       const double matrix[16]) {
  return dmRotationDecompose(translation, rotation, scale, matrix);
}

bool dmdMatrixIsMirror(const double matrix[16]) {
  // The triple product of the rows has the sign of the determinant: for the rows x, y and -z it is
  // -1.
  return dot(cross(dmdVector(matrix), dmdVector(matrix + 4)), dmdVector(matrix + 8)) < 0;
}

void dmdMatrix3Orthonormalise(double matrix[9]) { dmRotationOrthonormalise(matrix); }

void dmdMatrixOrthonormalise(double out[16], const double matrix[16]) {
  double rotation[9];
  // Index 5 is row 1, column 2 of the 3x3 matrix and so element 1 * 4 + 2 = 6 of the 4x4 one.
  for (int i = 0; i < 9; i++) rotation[i] = matrix[i / 3 * 4 + i % 3];
  dmdMatrix3Orthonormalise(rotation);
  // The whole matrix is copied first to keep the translation and the last column; the loop then
  // replaces just the 3x3 part.
  std::copy_n(matrix, 16, out);
  for (int i = 0; i < 9; i++) out[i / 3 * 4 + i % 3] = rotation[i];
}

void dmdMatrixToQuaternion(double quaternion[4], const double matrix[16]) {
  dmRotationToQuaternion(quaternion, matrix);
}
