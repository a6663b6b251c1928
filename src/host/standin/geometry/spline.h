// B-splines: their functions, and curves through given points.
#pragma once

#include <array>
#include <vector>

#include "host/standin/geometry/matrix.h"

namespace host {

// The knots of a spline, in ascending order. The first degree + 1 knots needn't be equal, and
// neither need the last.
struct Knots {
  int degree = 1;
  std::vector<double> values;

  // Number of the spline's control points.
  int count() const { return static_cast<int>(values.size()) - degree - 1; }
  double first() const { return values[degree]; }
  double last() const { return values[count()]; }
};

using Weighted = std::array<double, 4>;  // x, y and z times the weight, and the weight

Weighted weighted(const Point& point, double weight = 1);
Point pointOf(const Weighted& weighted);

// The factors with which control points are added up to get the spline at one parameter. Points
// that aren't in `values` have the factor 0.
struct Blend {
  int first;                   // the control point that the first factor belongs to
  std::vector<double> values;  // degree + 1 factors
};
Blend blendAt(const Knots& knots, double parameter);
Blend slopesAt(const Knots& knots, double parameter);  // for the first derivative

Weighted sumOf(const Blend& blend, const std::vector<Weighted>& points);
inline Weighted splineAt(const Knots& knots, const std::vector<Weighted>& points,
                         double parameter) {
  return sumOf(blendAt(knots, parameter), points);
}
// Returns the derivative of the point (x, y, z) that is stored as `value`, with its coordinates
// multiplied by its weight. `slope` is the derivative of `value`.
Point slopeOf(const Weighted& value, const Weighted& slope);

// Returns as many parameters as the spline has control points. The points of the spline at these
// parameters determine it completely.
std::vector<double> supportsOf(const Knots& knots);

// `Columns` holds one weighted point for each of several splines with the same knots. interpolate()
// computes the control points of all these splines. At the parameter parameters[i], the splines
// pass through the points in rows[i]. There must be as many parameters as control points;
// supportsOf(knots) returns suitable ones.
using Columns = std::vector<Weighted>;
std::vector<Columns> interpolate(const Knots& knots, const std::vector<double>& parameters,
                                 std::vector<Columns> rows);

// Returns the knots for the part of a spline from one parameter to a greater one.
Knots partOf(const Knots& knots, double from, double to);

}  // namespace host
