#include "geometry/dmd/solver.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "foundation/dpg/memory.h"

namespace {

// Solves linear systems by Gaussian elimination with partial pivoting (G. Golub and C. Van Loan,
// Matrix Computations, 1983), for two layouts of a matrix: Dense and Band say where an element is
// stored and which rows of a column may differ from 0. Multipliers are stored negated, so that
// solving only adds.
template <class Column>
struct Dense {
  const Column* matrix;
  int32_t n;

  Column at(int32_t row, int32_t column) const { return matrix[column] + row; }
  int32_t below(int32_t k) const { return n - 1 - k; }  // rows under the diagonal
  int32_t above(int32_t k) const { return k; }
  int32_t columnsWith(int32_t) const { return n; }  // end of the columns that contain this row
};

template <class Column>
struct Band {
  const Column* matrix;
  int32_t n;
  int32_t ml;
  int32_t mu;

  Column at(int32_t row, int32_t column) const { return matrix[column] + ml + mu + row - column; }
  int32_t below(int32_t k) const { return std::min(ml, n - 1 - k); }
  int32_t above(int32_t k) const { return std::min(ml + mu, k); }
  int32_t columnsWith(int32_t row) const { return std::min(n, row + mu + 1); }
};

// Factors the matrix into a lower and an upper triangular matrix, which replace it. pivots[k] gets
// the number of the row, counted from 1, that was exchanged with row k. Returns false when the
// matrix is singular.
template <class Layout>
bool factor(const Layout& layout, int32_t* pivots) {
  const int32_t n = layout.n;
  assert(n > 0);
  int32_t end = 0;  // end of the columns that the elimination reaches
  for (int32_t k = 0; k < n - 1; k++) {
    double* diagonal = layout.at(k, k);
    const int32_t below = layout.below(k);
    int32_t pivot = 0;
    for (int32_t i = below; i > 0; i--) {
      if (std::abs(diagonal[i]) > std::abs(diagonal[pivot])) pivot = i;
    }
    pivots[k] = k + pivot + 1;
    if (diagonal[pivot] == 0) return false;
    std::swap(diagonal[pivot], diagonal[0]);
    const double scale = -1 / diagonal[0];
    for (int32_t i = 1; i <= below; i++) diagonal[i] *= scale;

    end = std::max(end, layout.columnsWith(k + pivot));
    for (int32_t j = k + 1; j < end; j++) {
      double* column = layout.at(k, j);
      std::swap(column[pivot], column[0]);
      const double t = column[0];
      if (t == 0) continue;
      for (int32_t i = 1; i <= below; i++) column[i] += t * diagonal[i];
    }
  }
  pivots[n - 1] = n;
  return *layout.at(n - 1, n - 1) != 0;
}

template <class Layout>
void solve(const Layout& layout, const int32_t* pivots, double* b) {
  const int32_t n = layout.n;
  for (int32_t k = 0; k < n - 1; k++) {
    std::swap(b[k], b[pivots[k] - 1]);
    const double* diagonal = layout.at(k, k);
    for (int32_t i = layout.below(k); i > 0; i--) b[k + i] += b[k] * diagonal[i];
  }
  for (int32_t k = n - 1; k >= 0; k--) {
    const double* diagonal = layout.at(k, k);
    b[k] /= diagonal[0];
    if (b[k] == 0) continue;
    for (int32_t i = layout.above(k); i > 0; i--) b[k - i] -= b[k] * diagonal[-i];
  }
}

template <class Layout>
void solveTransposed(const Layout& layout, const int32_t* pivots, double* b) {
  const int32_t n = layout.n;
  for (int32_t k = 0; k < n; k++) {
    const double* diagonal = layout.at(k, k);
    for (int32_t i = layout.above(k); i > 0; i--) b[k] -= b[k - i] * diagonal[-i];
    b[k] /= diagonal[0];
  }
  for (int32_t k = n - 2; k >= 0; k--) {
    const double* diagonal = layout.at(k, k);
    for (int32_t i = layout.below(k); i > 0; i--) b[k] += b[k + i] * diagonal[i];
    std::swap(b[k], b[pivots[k] - 1]);
  }
}

}  // namespace

double** dglMatrixAlloc(int32_t rows, int32_t columns) {
  if (columns < 1) return nullptr;
  auto** matrix = static_cast<double**>(dpgMalloc(columns * sizeof(double*)));
  auto* block = static_cast<double*>(dpgMalloc(sizeof(double) * rows * columns));
  for (int32_t j = 0; j < columns; j++) matrix[j] = block + static_cast<ptrdiff_t>(j) * rows;
  return matrix;
}

void dglMatrixFree(double** matrix) {
  if (matrix) free(matrix[0]);
  free(matrix);
}

int dglLUFactor(double** matrix, int32_t n, int32_t* pivots) {
  return factor(Dense<double*>{matrix, n}, pivots) ? 0 : -1;
}

void dglLUSolve(const double* const* matrix, int32_t n, const int32_t* pivots, double* b) {
  solve(Dense<const double*>{matrix, n}, pivots, b);
}

void dglLUSolveTransposed(const double* const* matrix, int32_t n, const int32_t* pivots,
                          double* b) {
  solveTransposed(Dense<const double*>{matrix, n}, pivots, b);
}

int dglBandLUFactor(double** matrix, int32_t n, int32_t ml, int32_t mu, int32_t* pivots) {
  for (int32_t j = 0; j < n; j++) std::fill_n(matrix[j], ml, 0.0);
  return factor(Band<double*>{matrix, n, ml, mu}, pivots) ? 0 : -1;
}

void dglBandLUSolve(const double* const* matrix, int32_t n, int32_t ml, int32_t mu,
                    const int32_t* pivots, double* b) {
  solve(Band<const double*>{matrix, n, ml, mu}, pivots, b);
}

void dglBandLUSolveTransposed(const double* const* matrix, int32_t n, int32_t ml, int32_t mu,
                              const int32_t* pivots, double* b) {
  solveTransposed(Band<const double*>{matrix, n, ml, mu}, pivots, b);
}

// Factors a symmetric matrix A into transpose(R) * R and stores R in the upper triangle. Returns 0,
// or -1 when A isn't positive definite.
int dglCholeskyFactor(double** matrix, int32_t n) {
  for (int32_t j = 0; j < n; j++) {
    double* column = matrix[j];
    for (int32_t k = 0; k < j; k++) {
      for (int32_t i = 0; i < k; i++) column[k] -= matrix[k][i] * column[i];
      column[k] /= matrix[k][k];
    }
    double rest = column[j];
    for (int32_t k = 0; k < j; k++) rest -= column[k] * column[k];
    if (rest <= 0) return -1;
    column[j] = std::sqrt(rest);
  }
  return 0;
}

void dglCholeskySolve(const double* const* matrix, int32_t n, double* b) {
  for (int32_t k = 0; k < n; k++) {
    for (int32_t i = 0; i < k; i++) b[k] -= matrix[k][i] * b[i];
    b[k] /= matrix[k][k];
  }
  for (int32_t k = n - 1; k >= 0; k--) {
    b[k] /= matrix[k][k];
    for (int32_t i = 0; i < k; i++) b[i] -= b[k] * matrix[k][i];
  }
}
