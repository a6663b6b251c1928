// Direct solvers for the kernel's small linear systems: dense, banded and symmetric.
//
// A matrix is an array of columns: element (row i, column j) is matrix[j][i]. Factoring overwrites
// the matrix and returns 0, or -1 for a singular system. Solving replaces the right-hand side `b`
// by the solution. Pivots are row numbers counted from 1.
//
// A band matrix with `ml` diagonals below and `mu` above the main one has columns of 2 * ml + mu +
// 1 doubles: element (i, j) is matrix[j][ml + mu + i - j]. The first `ml` numbers of each column
// are working space for factoring.
#pragma once

#include <cstdint>

double** dglMatrixAlloc(int32_t rows, int32_t columns);  // values not set
void dglMatrixFree(double** matrix);                     // null is ignored

int dglLUFactor(double** matrix, int32_t n, int32_t* pivots);
void dglLUSolve(const double* const* matrix, int32_t n, const int32_t* pivots, double* b);
void dglLUSolveTransposed(const double* const* matrix, int32_t n, const int32_t* pivots, double* b);

int dglBandLUFactor(double** matrix, int32_t n, int32_t ml, int32_t mu, int32_t* pivots);
void dglBandLUSolve(const double* const* matrix, int32_t n, int32_t ml, int32_t mu,
                    const int32_t* pivots, double* b);
void dglBandLUSolveTransposed(const double* const* matrix, int32_t n, int32_t ml, int32_t mu,
                              const int32_t* pivots, double* b);

// These two functions factor and solve systems whose matrix is symmetric and positive definite.
// Only the upper triangle of the matrix is read and written.
int dglCholeskyFactor(double** matrix, int32_t n);
void dglCholeskySolve(const double* const* matrix, int32_t n, double* b);
