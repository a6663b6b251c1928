// Numbers given as ranges, such as "3,7-9" after "skip" in a recipe.
#pragma once

#include <cstdint>

struct dvfRangeList {
  int32_t (*ranges)[2];  // first and last
  int32_t count;
  bool inverted;  // all other numbers are meant
};

inline bool dvfRangeListContains(const dvfRangeList* list, int32_t value) {
  bool found = false;
  for (int32_t i = 0; i < list->count && !found; i++) {
    found = list->ranges[i][0] <= value && value <= list->ranges[i][1];
  }
  return found != list->inverted;
}
