/*
 * Shifts the tail of a caller's array to open or close a gap, and updates the caller's element
 * count. Both functions check their arguments before they write anything, because the array may
 * hold no more than the caller made room for. A few plain swaps complete the set.
 */
#include "toolkit/containers/counted_array.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <utility>

#include "toolkit/memory/report.h"

namespace {

bool isWithin(const void* address, const char* begin, const char* end) {
  // std::less also orders pointers into unrelated memory, for which the built-in `<` promises no
  // result.
  const std::less<const char*> isBefore;
  const auto* byte = static_cast<const char*>(address);
  return byte && !isBefore(byte, begin) && isBefore(byte, end);
}

}  // namespace

void* arr_insert(void* array, int32_t size, int32_t* count, int32_t index, int32_t n,
                 const void* source) {
  if (*count < 0 || n < 0 || index < 0 || index > *count) {
    memmgr_fatal_error("arr_insert", "wrong call.");
  }
  char* const place = static_cast<char*>(array) + int64_t{size} * index;
  if (n == 0) return place;
  const int64_t added = int64_t{size} * n;
  const int64_t behind = int64_t{size} * (*count - index);
  if (isWithin(source, place, place + behind + added)) {
    memmgr_fatal_error("arr_insert", "bad data pointer.");
  }
  memmove(place + added, place, behind);
  *count += n;
  if (!source) return memset(place, 0, added);
  // If `source` is a part of the array that begins before `index`, its rest has just been moved.
  const auto* const from = static_cast<const char*>(source);
  // For example, with 4-byte elements, `index` 2, `n` 3 and `source` at element 1, only 4 of the
  // 12 bytes lie before the gap. The other 8 were shifted by 12 bytes and are read from behind the
  // gap.
  const int64_t kept =
      isWithin(from, static_cast<char*>(array), place) ? std::min(added, place - from) : added;
  memcpy(place, from, kept);
  memcpy(place + kept, place + added, added - kept);
  return place;
}

void* arr_delete(void* array, int32_t size, int32_t* count, int32_t index, int32_t n, void* saved) {
  if (*count < 0 || n < 0 || index < 0 || int64_t{index} + n > *count) {
    memmgr_fatal_error("arr_delete", "wrong call.");
  }
  char* const place = static_cast<char*>(array) + int64_t{size} * index;
  if (n == 0) return place;
  const int64_t removed = int64_t{size} * n;
  const int64_t behind = int64_t{size} * (*count - index);
  if (isWithin(saved, place, place + behind)) {
    memmgr_fatal_error("arr_delete", " bad data pointer.");
  }
  // The removed elements must be saved first, since the next line overwrites them.
  if (saved) memcpy(saved, place, removed);
  memmove(place, place + removed, behind - removed);
  *count -= n;
  return place;
}

void swap_memory(void* a, void* b, int64_t bytes) {
  auto* first = static_cast<char*>(a);
  std::swap_ranges(first, first + bytes, static_cast<char*>(b));
}
void swap_pointers(void** a, void** b) { std::swap(*a, *b); }
void swap_doubles(double* a, double* b) { std::swap(*a, *b); }
void swap_ints(int32_t* a, int32_t* b) { std::swap(*a, *b); }
