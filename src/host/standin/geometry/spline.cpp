#include "host/standin/geometry/spline.h"

#include <algorithm>
#include <cmath>

namespace host {

Weighted weighted(const Point& point, double weight) {
  return {weight * point[0], weight * point[1], weight * point[2], weight};
}

Point pointOf(const Weighted& w) { return {w[0] / w[3], w[1] / w[3], w[2] / w[3]}; }

// Returns the factors with which the control points are added up to get the spline's point at a
// parameter. They are computed step by step from those for lower degrees (Cox and de Boor).
Blend blendAt(const Knots& knots, double parameter) {
  const std::vector<double>& t = knots.values;
  const int degree = knots.degree;
  const auto begin = t.begin() + degree, end = t.begin() + knots.count();
  const auto span = std::upper_bound(begin + 1, end, parameter) - 1;
  const int at = static_cast<int>(span - t.begin());
  Blend blend = {at - degree, std::vector<double>(degree + 1, 0.0)};
  blend.values[0] = 1;
  for (int d = 1; d <= degree; d++) {
    double carried = 0;
    for (int i = 0; i < d; i++) {
      const double low = t[at + 1 + i - d], high = t[at + 1 + i];
      const double share = high > low ? blend.values[i] / (high - low) : 0;
      blend.values[i] = carried + (high - parameter) * share;
      carried = (parameter - low) * share;
    }
    blend.values[d] = carried;
  }
  return blend;
}

// Returns the factors with which control points are added up to get the derivative of a spline. The
// derivative is a spline of one degree less, whose control points are the scaled differences of the
// old ones.
Blend slopesAt(const Knots& knots, double parameter) {
  const std::vector<double>& t = knots.values;
  const int degree = knots.degree;
  const Blend lower = blendAt({degree - 1, {t.begin() + 1, t.end() - 1}}, parameter);
  Blend slopes = {lower.first, std::vector<double>(degree + 1, 0.0)};
  for (int i = 0; i < degree; i++) {
    const int at = lower.first + i;
    const double slope = degree * lower.values[i] / (t[at + degree + 1] - t[at + 1]);
    slopes.values[i] -= slope;
    slopes.values[i + 1] += slope;
  }
  return slopes;
}

Weighted sumOf(const Blend& blend, const std::vector<Weighted>& points) {
  Weighted sum = {};
  for (size_t i = 0; i < blend.values.size(); i++) {
    for (int k = 0; k < 4; k++) sum[k] += blend.values[i] * points[blend.first + i][k];
  }
  return sum;
}

Point slopeOf(const Weighted& value, const Weighted& slope) {
  Point result;
  for (int k = 0; k < 3; k++) result[k] = (slope[k] - slope[3] * value[k] / value[3]) / value[3];
  return result;
}

// Returns one parameter for each control point, the mean of `degree` successive knots (Greville).
// Interpolation at these parameters always has a unique solution.
std::vector<double> supportsOf(const Knots& knots) {
  std::vector<double> supports;
  for (int i = 0; i < knots.count(); i++) {
    double sum = 0;
    for (int k = 1; k <= knots.degree; k++) sum += knots.values[i + k];
    supports.push_back(std::clamp(sum / knots.degree, knots.first(), knots.last()));
  }
  return supports;
}

// Returns the control points of splines through the given points. The linear equations are solved
// by Gaussian elimination with the largest pivot, which only has to look near the diagonal.
std::vector<Columns> interpolate(const Knots& knots, const std::vector<double>& parameters,
                                 std::vector<Columns> rows) {
  const int count = knots.count();
  std::vector<std::vector<double>> matrix(count, std::vector<double>(count, 0.0));
  for (int i = 0; i < count; i++) {
    const Blend blend = blendAt(knots, parameters[i]);
    std::copy(blend.values.begin(), blend.values.end(), matrix[i].begin() + blend.first);
  }
  const auto subtract = [&](int from, int what, double factor) {
    if (factor == 0) return;
    for (int k = 0; k < count; k++) matrix[from][k] -= factor * matrix[what][k];
    for (size_t column = 0; column < rows[what].size(); column++) {
      for (int k = 0; k < 4; k++) rows[from][column][k] -= factor * rows[what][column][k];
    }
  };
  for (int i = 0; i < count; i++) {
    const int last = std::min(count, i + knots.degree + 1);
    int best = i;
    for (int row = i + 1; row < last; row++) {
      if (std::fabs(matrix[row][i]) > std::fabs(matrix[best][i])) best = row;
    }
    std::swap(matrix[i], matrix[best]);
    std::swap(rows[i], rows[best]);
    for (int row = i + 1; row < last; row++) subtract(row, i, matrix[row][i] / matrix[i][i]);
  }
  for (int i = count - 1; i >= 0; i--) {
    for (Weighted& value : rows[i]) {
      for (double& part : value) part /= matrix[i][i];
    }
    matrix[i][i] = 1;
    for (int row = 0; row < i; row++) subtract(row, i, matrix[row][i]);
  }
  return rows;
}

Knots partOf(const Knots& knots, double from, double to) {
  const double rounding = 1e-12 * (to - from);
  Knots part = {knots.degree, std::vector<double>(knots.degree + 1, from)};
  for (double knot : knots.values) {
    if (knot > from + rounding && knot < to - rounding) part.values.push_back(knot);
  }
  part.values.insert(part.values.end(), knots.degree + 1, to);
  return part;
}

}  // namespace host
