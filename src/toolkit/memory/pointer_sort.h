// The sort behind ptr_array_sort, for comparisons that the compiler sees. It decides in which order equal elements
// come, and results show that: its steps stay as they are.
#pragma once

#include <cstdint>
#include <utility>

// From `low` to `high`, both inclusive. Both scans end at the range: a comparison that contradicts itself would lead
// them out of the array.
template <class Less>
void btkSortPointers(void** array, int64_t low, int64_t high, const Less& less) {
  constexpr int64_t kFew = 9;
  while (high - low + 1 >= kFew) {
    void* const middle = array[(low + high) / 2];
    int64_t i = low, j = high;
    while (i <= j) {
      while (i < high && array[i] != middle && less(array[i], middle)) i++;
      while (j > low && array[j] != middle && less(middle, array[j])) j--;
      if (i <= j) std::swap(array[i++], array[j--]);
    }
    if (j - low < high - i) {  // the smaller part first, so that the depth stays small
      btkSortPointers(array, low, j, less);
      low = i;
    } else {
      btkSortPointers(array, i, high, less);
      high = j;
    }
  }
  for (int64_t i = low + 1; i <= high; i++) {
    void* const element = array[i];
    int64_t at = i;
    for (; at > low && less(element, array[at - 1]); at--) array[at] = array[at - 1];
    array[at] = element;
  }
}
