/*
 * Checks the solvers against systems built from a known solution. Each random matrix is stored in
 * both the dense and the band layout, so the two LU versions must agree on status and pivots, and
 * their solutions are multiplied by an untouched copy of the matrix. Further tests cover the
 * Cholesky pair and matrices that factoring must refuse.
 */
#include "geometry/dmd/solver.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

namespace {

using Vector = std::vector<double>;

// Owns the columns from dglMatrixAlloc. Filling through columns[0] needs them to lie one after the
// other in one block, and a copy would free that block twice.
struct Matrix {
  double** columns;
  Matrix(int32_t rows, int32_t count) : columns(dglMatrixAlloc(rows, count)) {
    std::fill_n(columns[0], rows * count, 0.0);
  }
  Matrix(const Matrix&) = delete;
  ~Matrix() { dglMatrixFree(columns); }
};

// a[row][column] * x, the slow way.
Vector times(const std::vector<Vector>& a, const Vector& x, bool transposed) {
  Vector b(x.size());
  for (size_t i = 0; i < x.size(); i++) {
    for (size_t j = 0; j < x.size(); j++) b[i] += (transposed ? a[j][i] : a[i][j]) * x[j];
  }
  return b;
}

void expectNear(const Vector& found, const Vector& expected) {
  for (size_t i = 0; i < found.size(); i++) EXPECT_NEAR(found[i], expected[i], 1e-9) << i;
}

// Every solver gets systems that it can handle and whose solution is known.
TEST(dglSolvers, FindTheSolution) {
  std::mt19937 generator(3);
  std::uniform_real_distribution<double> number(-1, 1);
  // The argument is ignored; std::transform needs a function of one value.
  const auto random = [&](double) { return number(generator); };
  const struct {
    int32_t n, ml, mu;
  } shapes[] = {{1, 0, 0}, {2, 1, 1}, {7, 1, 2}, {9, 3, 0}, {12, 3, 3}, {5, 4, 4}, {30, 2, 5}};
  for (const auto& [n, ml, mu] : shapes) {
    for (int repeat = 0; repeat < 20; repeat++) {
      SCOPED_TRACE(testing::Message() << "n " << n << " ml " << ml << " mu " << mu);
      // Small diagonals make the pivots change rows. A dominant outer diagonal keeps it solvable.
      std::vector<Vector> a(n, Vector(n));
      for (int32_t i = 0; i < n; i++) {
        for (int32_t j = std::max(0, i - ml); j <= std::min(n - 1, i + mu); j++) {
          a[i][j] = number(generator) + (i == j ? (repeat % 2 ? 0.01 : 4.0) : 0);
        }
      }
      Vector x(n);
      std::transform(x.begin(), x.end(), x.begin(), random);

      Matrix dense(n, n);
      Matrix band(2 * ml + mu + 1, n);
      std::fill_n(band.columns[0], (2 * ml + mu + 1) * n, 777.0);  // fill-in rows need no care
      for (int32_t i = 0; i < n; i++) {
        for (int32_t j = 0; j < n; j++) {
          dense.columns[j][i] = a[i][j];
          // With ml 1 and mu 2 a column has 5 places, and row 3 of column 2 goes to 1 + 2 + 3 - 2
          // = 4, the last.
          if (j >= i - ml && j <= i + mu) band.columns[j][ml + mu + i - j] = a[i][j];
        }
      }
      std::vector<int32_t> pivots(n), bandPivots(n);
      const int status = dglLUFactor(dense.columns, n, pivots.data());
      ASSERT_EQ(dglBandLUFactor(band.columns, n, ml, mu, bandPivots.data()), status);
      ASSERT_EQ(status, 0);
      // Below the band the dense columns hold zeros, which can't replace a pivot candidate, so
      // both layouts exchange the same rows.
      EXPECT_EQ(pivots, bandPivots);

      Vector b = times(a, x, false);
      Vector c = b;
      const Vector right = b;
      dglLUSolve(dense.columns, n, pivots.data(), b.data());
      dglBandLUSolve(band.columns, n, ml, mu, bandPivots.data(), c.data());
      for (const Vector& found : {b, c}) {
        // Compares right-hand sides, not x: for a nearly singular matrix, rounding can move the
        // solution far while the product still fits.
        const Vector product = times(a, found, false);
        expectNear(product, right);
      }
      b = c = times(a, x, true);
      const Vector transposedRight = b;
      dglLUSolveTransposed(dense.columns, n, pivots.data(), b.data());
      dglBandLUSolveTransposed(band.columns, n, ml, mu, bandPivots.data(), c.data());
      for (const Vector& found : {b, c}) expectNear(times(a, found, true), transposedRight);
    }
  }
}

TEST(dglSolvers, CholeskyReadsTheUpperTriangleOnly) {
  // transpose(M) * M of a regular M is positive definite.
  const double m[3][3] = {{2, 1, 0}, {0, 3, -1}, {1, 0, 2}};
  std::vector<Vector> a(3, Vector(3));
  Matrix matrix(3, 3);
  for (int i = 0; i < 3; i++) {
    for (int j = 0; j < 3; j++) {
      for (int k = 0; k < 3; k++) a[i][j] += m[k][i] * m[k][j];
      // The lower triangle gets a number that would spoil the result if it were read.
      matrix.columns[j][i] = i <= j ? a[i][j] : 1e9;
    }
  }
  const Vector x = {1, -2, 3};
  Vector b = times(a, x, false);
  ASSERT_EQ(dglCholeskyFactor(matrix.columns, 3), 0);
  dglCholeskySolve(matrix.columns, 3, b.data());
  expectNear(b, x);
}

TEST(dglSolvers, RefuseWhatHasNoSolution) {
  Matrix matrix(2, 2);
  int32_t pivots[2];
  const struct {
    const char* name;
    double a, b, c, d;  // rows (a b) (c d)
    // Expected statuses. For the rows (1 2) (2 1) LU finds its pivots, but Cholesky is left with 1
    // - 2 * 2 = -3 under the second root.
    int lu, cholesky;
  } cases[] = {
      {"first column empty", 0, 1, 0, 1, -1, -1},
      {"rows alike", 1, 2, 1, 2, -1, -1},
      {"zero first pivot only", 0, 1, 1, 0, 0, -1},
      {"indefinite", 1, 2, 2, 1, 0, -1},
      {"definite", 2, 1, 1, 2, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Factoring overwrites the matrix, so each solver needs a fresh one.
    const auto fill = [&] {
      const double columns[] = {c.a, c.c, c.b, c.d};
      std::copy_n(columns, 4, matrix.columns[0]);
    };
    fill();
    EXPECT_EQ(dglLUFactor(matrix.columns, 2, pivots), c.lu);
    fill();
    EXPECT_EQ(dglCholeskyFactor(matrix.columns, 2), c.cholesky);
  }
  // With n = 1 no elimination step runs, so only the check of the last diagonal element can find
  // the 0.
  matrix.columns[0][0] = 0;
  EXPECT_EQ(dglLUFactor(matrix.columns, 1, pivots), -1);
}

}  // namespace
