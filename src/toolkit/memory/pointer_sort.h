// The sort behind ptr_array_sort, for comparisons that the compiler sees. It decides in which order equal elements
// come, and results show that: its steps stay as they are.
#pragma once

#include <bit>
#include <cstdint>
#include <utility>

// Inside the sort. No scan leaves its range, not even for a comparison that contradicts itself.

template <class Less>
void btkSortPointersByHeap(void** array, int64_t count, const Less& less) {
  const auto sink = [&](int64_t at, int64_t end) {
    void* const element = array[at];
    for (int64_t child; (child = 2 * at + 1) < end; at = child) {
      if (child + 1 < end && less(array[child], array[child + 1])) child++;
      if (!less(element, array[child])) break;
      array[at] = array[child];
    }
    array[at] = element;
  };
  for (int64_t i = count / 2; i-- > 0;) sink(i, count);
  for (int64_t end = count; --end > 0;) {
    std::swap(array[0], array[end]);
    sink(0, end);
  }
}

// From `low` to `high`, both inclusive. Each round takes as many of the `steps` as it has elements.
template <class Less>
void btkSortPointersFrom(void** array, int64_t low, int64_t high, int64_t* steps,
                         const Less& less) {
  constexpr int64_t kFew = 9;
  while (high - low + 1 >= kFew) {
    *steps -= high - low + 1;
    if (*steps < 0) {
      btkSortPointersByHeap(array + low, high - low + 1, less);
      return;
    }
    void* const middle = array[(low + high) / 2];
    int64_t i = low, j = high;
    while (i <= j) {
      while (i < high && array[i] != middle && less(array[i], middle)) i++;
      while (j > low && array[j] != middle && less(middle, array[j])) j--;
      if (i <= j) std::swap(array[i++], array[j--]);
    }
    if (j - low < high - i) {  // the smaller part first, so that the depth stays small
      btkSortPointersFrom(array, low, j, steps, less);
      low = i;
    } else {
      btkSortPointersFrom(array, i, high, steps, less);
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

// Values that rise and then fall have their largest one in the middle, and each round would place little more than
// that. Random ones take about 1.4 n log n steps, so that those whose equals must stay where they are keep far below
// the limit.
template <class Less>
void btkSortPointers(void** array, int64_t count, const Less& less) {
  int64_t steps = 4 * count * std::bit_width(static_cast<uint64_t>(count));
  btkSortPointersFrom(array, 0, count - 1, &steps, less);
}
