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
// Copies the three axes and the origin into a record of the plug-in.
void copyRows(const Matrix& matrix, double* x, double* y, double* z, double* origin);

}  // namespace host
