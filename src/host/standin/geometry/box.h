// Boxes along the axes.
#pragma once

#include <algorithm>
#include <cmath>

#include "host/standin/geometry/matrix.h"

namespace host {

// A box along the axes, which is empty at first: its low corner is above the high one.
struct Box {
  Point low = {HUGE_VAL, HUGE_VAL, HUGE_VAL};
  Point high = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};

  bool isEmpty() const { return low[0] > high[0]; }
  void add(const Point& point) {
    for (int i = 0; i < 3; i++) {
      low[i] = std::min(low[i], point[i]);
      high[i] = std::max(high[i], point[i]);
    }
  }
  void add(const Box& box) {
    if (box.isEmpty()) return;
    add(box.low);
    add(box.high);
  }
};

}  // namespace host
