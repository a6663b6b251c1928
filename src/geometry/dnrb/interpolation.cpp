#include "geometry/dnrb/interpolation.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>

#include "geometry/dmd/solver.h"
#include "geometry/dnrb/basis.h"
#include "geometry/dnrb/knot_vector.h"

dnrbInterpolation::dnrbInterpolation(const dnrbKnotVector* vector, int32_t count,
                                     const double* parameters)
    : degree_(static_cast<int32_t>(vector->order) - 1), solvable_(false), pivots_(count) {
  assert(vector->knotCount - static_cast<int32_t>(vector->order) == count);
  const int32_t rows = 3 * degree_ + 1;
  matrix_ = dglMatrixAlloc(rows, count);
  for (int32_t i = 0; i < count; i++) std::fill_n(matrix_[i], rows, 0.0);

  double values[DNRB_MAX_ORDER];
  for (int32_t k = 0; k < count; k++) {
    const int32_t span = dnrbKnotVectorFindSpan(vector, parameters[k]);
    dnrbBasisFunctions(vector, parameters[k], span, values);
    for (int32_t j = 0; j <= degree_; j++) {
      const int32_t column = span - degree_ + j;
      // Each point of the curve depends on degree + 1 successive control points. The point at
      // parameters[k] depends on control point `column`, which is more than `degree` away from
      // control point k, so it doesn't depend on control point k. Then the system of equations has
      // no unique solution.
      if (std::abs(k - column) > degree_) return;
      matrix_[column][2 * degree_ + k - column] = values[j];
    }
  }
  solvable_ = dglBandLUFactor(matrix_, count, degree_, degree_, pivots_.data()) == 0;
}

dnrbInterpolation::~dnrbInterpolation() { dglMatrixFree(matrix_); }

void dnrbInterpolation::solve(double* coordinates) const {
  dglBandLUSolve(matrix_, static_cast<int32_t>(pivots_.size()), degree_, degree_, pivots_.data(),
                 coordinates);
}
