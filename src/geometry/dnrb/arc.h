// Inside the library: how an arc is cut into quadratic segments.
#pragma once

#include <algorithm>
#include <cstdint>
#include <numbers>

struct dnrbArc {
  double endAngle;   // of the turn after the start
  int32_t segments;  // of a quarter turn at most
  double halfAngle;  // of one segment

  dnrbArc(double startAngle, double end) {
    constexpr double kPi = std::numbers::pi;
    endAngle = startAngle > end ? end + 2 * kPi : end;
    const double sweep = std::min(endAngle - startAngle, 2 * kPi);
    segments = sweep <= kPi / 2 ? 1 : sweep <= kPi ? 2 : sweep <= 1.5 * kPi ? 3 : 4;
    halfAngle = sweep / segments / 2;
  }
};
