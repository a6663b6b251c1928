/*
 * Evaluates B-spline basis functions and their derivatives by handing the inline templates a
 * pointer to the first knot of the parameter's interval.
 */
#include "geometry/dnrb/basis.h"

#include <algorithm>
#include <cassert>

#include "geometry/dnrb/basis_inline.h"

void dnrbBasisFunctions(const dnrbKnotVector* vector, double u, int32_t span, double* values) {
  assert(span == dnrbKnotVectorFindSpan(vector, u));
  dnrbWithDegree(vector, [&](auto degree) { dnrbBasis(degree, vector->knots + span, u, values); });
}

int32_t dnrbBasisFunctionDerivatives(const dnrbKnotVector* vector, double u, int32_t span,
                                     int32_t count, double (*values)[50]) {
  assert(span == dnrbKnotVectorFindSpan(vector, u));
  const int32_t degree = static_cast<int32_t>(vector->order) - 1;
  // dnrbBasisDerivatives takes no count above the degree. For degree 2 and count 4 it fills rows 0
  // to 2, and the loop below clears rows 3 and 4.
  dnrbBasisDerivatives(degree, vector->knots + span, u, std::min(count, degree), values);
  for (int32_t k = degree + 1; k <= count; k++) std::fill_n(values[k], degree + 1, 0.0);
  return degree;
}
