// The sorting algorithm of ptr_array_sort, as a template so that the comparison can be inlined. The
// order of equal elements is visible in results, so the steps of the algorithm must not change.
#pragma once

#include <bit>
#include <cstdint>
#include <utility>

// The functions btkSortPointersByHeap and btkSortPointersFrom are only used in this file. They
// never access elements outside their range, even if the comparison is inconsistent.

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

// Sorts the elements from index `low` to `high`, both included, by quicksort. `steps` limits the
// work: each round subtracts its number of elements from it. When it gets negative, the rest is
// sorted by heapsort.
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
    if (j - low < high - i) {  // recursion for the smaller part limits the depth of the stack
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

// Sorts by quicksort, but switches to heapsort after a limit of steps. Otherwise some inputs would
// take very long, for instance values that rise and then fall. Random values need about 1.4 n log n
// steps, far below the limit, so their order never depends on heapsort.
template <class Less>
void btkSortPointers(void** array, int64_t count, const Less& less) {
  int64_t steps = 4 * count * std::bit_width(static_cast<uint64_t>(count));
  btkSortPointersFrom(array, 0, count - 1, &steps, less);
}
