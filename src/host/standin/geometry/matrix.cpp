/*
 * Combines, applies and inverts placements stored row by row, with the axes in the first three
 * rows and the origin in the fourth. Points get the shift, directions don't.
 */
#include "host/standin/geometry/matrix.h"

#include <algorithm>
#include <cmath>

namespace host {

Matrix identity() { return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}; }

// Row vectors stand on the left, so transforming by the product equals transforming by `a` and
// then by `b`.
Matrix multiply(const Matrix& a, const Matrix& b) {
  Matrix result = {};
  for (int row = 0; row < 4; row++) {
    for (int column = 0; column < 4; column++) {
      for (int i = 0; i < 4; i++) {
        result[row * 4 + column] += a[row * 4 + i] * b[i * 4 + column];
      }
    }
  }
  return result;
}

Point transform(const Matrix& matrix, const Point& point) {
  Point result = turn(matrix, point);
  for (int i = 0; i < 3; i++) result[i] += matrix[12 + i];
  return result;
}

// Lengths change when the matrix scales.
Point turn(const Matrix& matrix, const Point& direction) {
  Point result;
  for (int i = 0; i < 3; i++) {
    result[i] =
        direction[0] * matrix[i] + direction[1] * matrix[4 + i] + direction[2] * matrix[8 + i];
  }
  return result;
}

void copyRows(const Matrix& matrix, double* x, double* y, double* z, double* origin) {
  const double* row = matrix.data();
  for (double* to : {x, y, z, origin}) {
    std::copy_n(row, 3, to);
    row += 4;
  }
}

// Returns false without touching `inverse`. It must not be `m` itself, which is still read after
// the first write.
bool invert(const Matrix& m, Matrix* inverse) {
  auto minor = [&](int row, int column) {
    // Counting on in a circle gives the minors their signs: minor(0, 1) is m[6] * m[8] - m[4] *
    // m[10].
    int r0 = (row + 1) % 3, r1 = (row + 2) % 3, c0 = (column + 1) % 3, c1 = (column + 2) % 3;
    return m[r0 * 4 + c0] * m[r1 * 4 + c1] - m[r0 * 4 + c1] * m[r1 * 4 + c0];
  };
  double determinant = m[0] * minor(0, 0) + m[1] * minor(0, 1) + m[2] * minor(0, 2);
  // When the axes lie in one plane, the determinant is a rounding error of about 1e-16 instead of
  // 0. A matrix that makes a model ten thousand times smaller still has 1e-12.
  if (std::fabs(determinant) < 1e-12) return false;
  *inverse = identity();
  for (int row = 0; row < 3; row++) {
    for (int column = 0; column < 3; column++) {
      (*inverse)[row * 4 + column] = minor(column, row) / determinant;
    }
  }
  // Undoing the shift comes first, so the inverse's own shift is the old one, turned back and
  // negated.
  Point back = turn(*inverse, {m[12], m[13], m[14]});
  for (int i = 0; i < 3; i++) (*inverse)[12 + i] = -back[i];
  return true;
}

}  // namespace host
