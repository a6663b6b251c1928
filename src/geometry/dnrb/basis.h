// B-spline basis functions: the weights of the `order` control points that influence a parameter.
#pragma once

#include <cstdint>

struct dnrbKnotVector;

// Computes the basis functions that aren't zero at `u`. `span` is the knot interval of `u`, from
// dnrbKnotVectorFindSpan, and values[j] belongs to control point span - degree + j.
void dnrbBasisFunctions(const dnrbKnotVector* vector, double u, int32_t span, double* values);

// Computes the derivatives of the basis functions up to the order `count`. values[k][j] is the k-th
// derivative, and zero when k is above the degree. Only the first degree + 1 numbers of each row
// are written. Returns the degree.
int32_t dnrbBasisFunctionDerivatives(const dnrbKnotVector* vector, double u, int32_t span,
                                     int32_t count, double (*values)[50]);
