/*
 * Searches, merges and compares unsorted numbers, mostly by walking through them from the front.
 * The growing arrays are read through two helpers that turn null or a pointer that isn't an array
 * into an empty range, so the loops need no checks of their own. The comparisons share one routine
 * that collects indexes; the variant for numbers then replaces these indexes by the numbers.
 */
#include "toolkit/containers/int_arrays.h"

#include <algorithm>
#include <span>
#include <vector>

#include "toolkit/memory/array.h"
#include "toolkit/memory/base_status.h"
#include "toolkit/report/errors.h"

namespace {

constexpr int32_t kIntGrowth = 16;

// A negative count, which stands for a pointer that isn't an array, becomes 0.
int32_t countOf(btkXar xar) { return xar ? std::max(xar_count_quiet(xar), 0) : 0; }

std::span<int32_t> numbersOf(btkXar xar) {
  return xar_elements(xar ? static_cast<int32_t*>(xar.get()) : nullptr);
}

void store(btkXar xar, const std::vector<int32_t>& values) {
  if (!xar) return;
  const auto count = static_cast<int32_t>(values.size());
  xar.set(xar_alloc(count, sizeof(int32_t), kIntGrowth));
  if (xar.get()) std::copy(values.begin(), values.end(), static_cast<int32_t*>(xar.get()));
}

}  // namespace

// If the value occurs more than once, the first index is returned.
int32_t int_array_find(const int32_t* values, int32_t count, int32_t value) {
  const int32_t* found = std::find(values, values + count, value);
  return found == values + count ? -1 : static_cast<int32_t>(found - values);
}
// `value` comes before `count` here, unlike in int_array_find. Both have the same type, so the
// compiler doesn't notice a mix-up.
bool int_array_contains(const int32_t* values, int32_t value, int32_t count) {
  return int_array_find(values, count, value) >= 0;
}
bool int_array_equal(const int32_t* a, const int32_t* b, int32_t count) {
  return std::equal(a, a + count, b);
}
int32_t int_array_fill(int32_t* values, int32_t count, int32_t value) {
  std::fill(values, values + count, value);
  return count;
}

int32_t int_xar_find(const int32_t* array, int32_t value) {
  return int_array_find(array, countOf(&array), value);
}
bool int_xar_contains(btkXar xar, int32_t value) {
  const std::span<int32_t> numbers = numbersOf(xar);
  return std::find(numbers.begin(), numbers.end(), value) != numbers.end();
}

// Each appended number is seen by the next check, so repeats in `other` are added once: {1, 2} and
// {2, 3, 3} give {1, 2, 3}. The time grows with the product of both lengths.
void int_xar_union(btkXar xar, const int32_t* other) {
  for (const int32_t value : xar_elements(other)) {
    if (!int_xar_contains(xar, value))
      xar_alloc_or_append(xar, 1, sizeof(value), kIntGrowth, &value);
  }
}

void int_xar_sort_unique(btkXar xar) {
  const std::span<int32_t> numbers = numbersOf(xar);
  // Also keeps a null `xar` away from xar_resize.
  if (numbers.empty()) return;
  // `negative` marks the end of the numbers that stay; what lies behind it is left over and gets
  // cut off. For example, {3, -1, 3, 1} becomes {3, 3, 1}, then {1, 3, 3} and finally {1, 3}.
  const auto negative =
      std::remove_if(numbers.begin(), numbers.end(), [](int32_t n) { return n < 0; });
  std::sort(numbers.begin(), negative);
  const auto end = std::unique(numbers.begin(), negative);
  xar_resize(xar, static_cast<int32_t>(end - numbers.begin()));
}

// The first array that contains the number wins. `outer` is left unchanged if none does.
int32_t int_xars_find(int32_t* const* arrays, int32_t value, int32_t* outer) {
  const int32_t count = countOf(&arrays);
  for (int32_t i = 0; i < count; i++) {
    const int32_t index = int_xar_find(arrays[i], value);
    if (index < 0) continue;
    if (outer) *outer = i;
    return index;
  }
  return -1;
}

// The numbers must also agree in order. An empty `array` matches the first empty one.
int32_t int_xars_find_equal(int32_t* const* arrays, const int32_t* array) {
  const auto wanted = xar_elements(array);
  const int32_t count = countOf(&arrays);
  for (int32_t i = 0; i < count; i++) {
    if (std::ranges::equal(xar_elements(arrays[i]), wanted)) return i;
  }
  return -1;
}

int32_t check_xar_access(btkXar xar, int32_t index) {
  // A null `xar` counts as empty, so every index is refused.
  if (0 <= index && index < countOf(xar)) return 0;
  dbg_err_crash("check_xar_access", "array access out of bounds");
  return static_cast<int32_t>(btkBaseStatus::ZOK_E_ABORT);
}

bool int_equal(const void* a, const void* b) {
  return *static_cast<const int32_t*>(a) == *static_cast<const int32_t*>(b);
}

int32_t array_diff_indexes(const void* a, const void* b, int32_t size, btkEqual* isEqual,
                           int32_t countA, int32_t countB, btkXar onlyB, btkXar onlyA) {
  const auto elementOf = [size](const void* base, int32_t index) {
    // The offset is calculated in 64 bits, since size times index may exceed 32.
    return static_cast<const char*>(base) + int64_t{size} * index;
  };
  std::vector<int32_t> inA, inB;
  // Elements of `b` before this one are settled and never searched again, which is why common
  // elements must be in the same order. For a = {1, 2, 3} and b = {1, 4, 3}, index 1 is reported
  // on both sides and the result is 2.
  int32_t next = 0;  // the next element of b
  for (int32_t i = 0; i < countA; i++) {
    int32_t j = next;
    while (j < countB && !isEqual(elementOf(a, i), elementOf(b, j))) j++;
    if (j == countB) {
      // `next` stays where it is, so the following element of `a` searches the same part of `b`.
      inA.push_back(i);
      continue;
    }
    while (next < j) inB.push_back(next++);
    // Steps over the match, so that one element of `b` can't pair with two of `a`.
    next = j + 1;
  }
  while (next < countB) inB.push_back(next++);
  store(onlyB, inB);
  store(onlyA, inA);
  return static_cast<int32_t>(inA.size() + inB.size());
}

int32_t int_xar_diff_indexes(const int32_t* a, const int32_t* b, int32_t countA, int32_t countB,
                             btkXar onlyB, btkXar onlyA) {
  return array_diff_indexes(a, b, sizeof(int32_t), int_equal, countA == -1 ? countOf(&a) : countA,
                            countB == -1 ? countOf(&b) : countB, onlyB, onlyA);
}

int32_t int_xar_diff(const int32_t* a, const int32_t* b, int32_t countA, int32_t countB,
                     btkXar onlyB, btkXar onlyA) {
  const int32_t count = int_xar_diff_indexes(a, b, countA, countB, onlyB, onlyA);
  // Overwrites each index with its number, so `b` must still be readable here: in the example with
  // {1, 2, 3} and {1, 4, 3}, `onlyB` changes from {1} to {4}.
  for (int32_t& index : numbersOf(onlyB)) index = b[index];
  for (int32_t& index : numbersOf(onlyA)) index = a[index];
  return count;
}
