// B-spline basis functions: the weights of the `order` control points that count at a parameter.
#pragma once

#include <cstdint>

struct dnrbKnotVector;

// `span` is that of `u` (dnrbKnotVectorFindSpan). values[j] belongs to control point
// span - degree + j.
void dnrbBasisFunctions(const dnrbKnotVector* vector, double u, int32_t span, double* values);

// values[k][j] is the k-th derivative, zero above the degree. Only the first `order` numbers of
// rows 0 to `count` are written. Returns the degree.
int32_t dnrbBasisFunctionDerivatives(const dnrbKnotVector* vector, double u, int32_t span,
                                     int32_t count, double (*values)[50]);
