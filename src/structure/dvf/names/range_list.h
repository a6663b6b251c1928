// A list of numbers and ranges, such as "3,7-9" in the recipe's setting "skip".
#pragma once

#include <cstdint>
#include <vector>

struct dvfRangeList {
  struct Range {
    int32_t first;
    int32_t last;
  };
  std::vector<Range> ranges;
  bool inverted;  // true: the list means all other numbers
};

inline bool dvfRangeListContains(const dvfRangeList* list, int32_t value) {
  for (const dvfRangeList::Range& range : list->ranges) {
    if (range.first <= value && value <= range.last) return !list->inverted;
  }
  return list->inverted;
}
