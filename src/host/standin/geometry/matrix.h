// Points and placements.
#pragma once

#include <array>

namespace host {

using Point = std::array<double, 3>;
using Matrix = std::array<double, 16>;  // for row vectors, the translation in row 4

Matrix identity();
Matrix multiply(const Matrix& a, const Matrix& b);  // first a, then b
bool invert(const Matrix& matrix, Matrix* inverse);
Point transform(const Matrix& matrix, const Point& point);
Point turn(const Matrix& matrix, const Point& direction);
// Into the plug-in's records.
void copyRows(const Matrix& matrix, double* x, double* y, double* z, double* origin);

}  // namespace host
