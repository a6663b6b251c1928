// Inside the library: divides an arc into quadratic segments.
#pragma once

#include <algorithm>
#include <cstdint>
#include <numbers>

struct dnrbArc {
  double endAngle;   // plus a whole turn when it is below the start
  int32_t segments;  // each is at most a quarter turn
  double halfAngle;  // half the angle of one segment

  dnrbArc(double startAngle, double end) {
    constexpr double kPi = std::numbers::pi;
    endAngle = startAngle > end ? end + 2 * kPi : end;
    const double sweep = std::min(endAngle - startAngle, 2 * kPi);
    segments = sweep <= kPi / 2 ? 1 : sweep <= kPi ? 2 : sweep <= 1.5 * kPi ? 3 : 4;
    halfAngle = sweep / segments / 2;
  }
};
