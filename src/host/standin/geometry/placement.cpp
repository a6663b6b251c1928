/*
 * Reads places, sizes and points from JSON objects and checks them. readPlacement() builds a 4 x 4
 * matrix for row vectors: its first three rows start with the axes, and entries 12 to 14 hold the
 * origin. readFrame() begins with that matrix and straightens its axes, so it relies on this
 * layout. Bad values are reported through json.fail() under the key concerned.
 */
#include "host/standin/geometry/placement.h"

#include <algorithm>

#include "host/standin/geometry/vector.h"

namespace host {

Matrix readPlacement(JsonObject& json) {
  using Rows = std::array<Point, 3>;
  Rows axes = json.get<Rows>("axes", {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}});
  Point at = json.get<Point>("at", {0, 0, 0});
  Matrix matrix = identity();
  for (int column = 0; column < 3; column++) {
    for (int row = 0; row < 3; row++) matrix[row * 4 + column] = axes[row][column];
    matrix[12 + column] = at[column];
  }
  // The inverse itself isn't used; inverting only tests whether the axes span space.
  Matrix inverse;
  if (!invert(matrix, &inverse)) json.fail("axes", "lie in one plane");
  return matrix;
}

double readSize(JsonObject& json, const char* key) {
  const double size = json.get<double>(key);
  // Written with `!` so that NaN is rejected too.
  if (!(size > 0)) json.fail(key, "isn't above 0");
  return size;
}

Point readPoint(JsonObject& json, const char* key, const std::vector<double>& numbers) {
  if (numbers.size() < 2 || numbers.size() > 3) json.fail(key, "has points without x and y");
  return {numbers[0], numbers[1], numbers.size() > 2 ? numbers[2] : 0};
}

// Axes in a file are rounded, as in 0.7071, so they are corrected to length 1 and right angles.
Matrix readFrame(JsonObject& json) {
  // (0.707, 0.707, 0) has length 0.99985 and passes; (0.71, 0.71, 0) has length 1.0041 and fails.
  constexpr double kRounding = 1e-3;
  Matrix frame = readPlacement(json);
  Point axes[3];
  for (int i = 0; i < 3; i++) axes[i] = {frame[4 * i], frame[4 * i + 1], frame[4 * i + 2]};
  for (int i = 0; i < 3; i++) {
    const Point &a = axes[i], &b = axes[(i + 1) % 3];
    if (std::fabs(length(a) - 1) > kRounding || std::fabs(dot(a, b)) > kRounding) {
      json.fail("axes", "must have length 1 and stand at right angles");
    }
  }
  // x keeps its direction and y loses its part along x. z is made from both, with the sign that
  // keeps left-handed axes left-handed.
  const Point x = unit(axes[0]);
  const Point y = unit(axes[1] - dot(axes[1], x) * x);
  const Point z = (dot(cross(x, y), axes[2]) < 0 ? -1.0 : 1.0) * cross(x, y);
  int row = 0;
  for (const Point& axis : {x, y, z}) std::copy(axis.begin(), axis.end(), &frame[4 * row++]);
  return frame;
}

}  // namespace host
