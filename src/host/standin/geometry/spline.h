// B-splines: their functions, and curves through given points.
#pragma once

#include <array>
#include <vector>

#include "host/standin/geometry/matrix.h"

namespace host {

// Ascending knots, of which the first and the last degree + 1 need not be equal.
struct Knots {
  int degree = 1;
  std::vector<double> values;

  int count() const { return static_cast<int>(values.size()) - degree - 1; }  // of points
  double first() const { return values[degree]; }
  double last() const { return values[count()]; }
};

using Weighted = std::array<double, 4>;  // x, y and z times the weight, and the weight

Weighted weighted(const Point& point, double weight = 1);
Point pointOf(const Weighted& weighted);

// The weight of each point in a sum that gives the spline at `parameter`; all others are 0.
struct Blend {
  int first;                   // the point that the first value belongs to
  std::vector<double> values;  // degree + 1
};
Blend blendAt(const Knots& knots, double parameter);
Blend slopesAt(const Knots& knots, double parameter);  // of the first derivative

Weighted sumOf(const Blend& blend, const std::vector<Weighted>& points);
inline Weighted splineAt(const Knots& knots, const std::vector<Weighted>& points,
                         double parameter) {
  return sumOf(blendAt(knots, parameter), points);
}
// Of the point that a weighted one stands for, from both derivatives.
Point slopeOf(const Weighted& value, const Weighted& slope);

// As many parameters as the spline has points; values there make out the whole spline.
std::vector<double> supportsOf(const Knots& knots);

// Control points from what the spline passes at `parameters`, usually its supports. `rows` has one
// row for each of them; its columns are splines of their own.
using Columns = std::vector<Weighted>;
std::vector<Columns> interpolate(const Knots& knots, const std::vector<double>& parameters,
                                 std::vector<Columns> rows);

// The part of the knots from one parameter to a greater one.
Knots partOf(const Knots& knots, double from, double to);

}  // namespace host
