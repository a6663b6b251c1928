// Numbers given as ranges, such as "3,7-9" after "skip" in a recipe.
#pragma once

#include <cstdint>
#include <vector>

struct dvfRangeList {
  struct Range {
    int32_t first;
    int32_t last;
  };
  std::vector<Range> ranges;
  bool inverted;  // all other numbers are meant
};

inline bool dvfRangeListContains(const dvfRangeList* list, int32_t value) {
  for (const dvfRangeList::Range& range : list->ranges) {
    if (range.first <= value && value <= range.last) return !list->inverted;
  }
  return list->inverted;
}
