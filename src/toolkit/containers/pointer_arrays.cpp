/*
 * Searches and edits arrays of pointers and tables of such arrays by viewing them as spans and
 * leaving changes of length to the array library. Functions that may move or free an array take
 * the address of the caller's pointer as btkXar or btkHar. ptr_xar_find is the base for adding,
 * removing and searching tables. The pointers are compared but not followed, so freeing what they
 * point to is left to the caller or to a visitor.
 */
#include "toolkit/containers/pointer_arrays.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "toolkit/memory/array.h"
#include "toolkit/memory/base_status.h"

namespace {

constexpr int32_t kPointerGrowth = 16;

// Either the address or the array pointer behind it may be null, and both give an empty span.
std::span<void*> pointersOf(btkXar xar) {
  return xar_elements(xar ? static_cast<void**>(xar.get()) : nullptr);
}

// The visitor must not add or remove elements of the table, because the loops run over its memory.
void visitAll(btkHar har, btkVisitPointer* visit) {
  for (void* array : pointersOf(har)) {
    for (void* pointer : xar_elements(static_cast<void**>(array))) {
      if (pointer) visit(pointer);
    }
  }
}

}  // namespace

int32_t ptr_xar_find(const void* pointer, void* const* array) {
  const auto pointers = xar_elements(array);
  const auto found = std::find(pointers.begin(), pointers.end(), pointer);
  return found == pointers.end() ? 0 : static_cast<int32_t>(found - pointers.begin()) + 1;
}

void ptr_xar_add_unique(void* pointer, btkXar xar) {
  // A null pointer is searched like any other, so at most one is added by this function.
  if (!xar || ptr_xar_find(pointer, static_cast<void**>(xar.get()))) return;
  xar_alloc_or_append(xar, 1, sizeof(pointer), kPointerGrowth, &pointer);
}

int32_t ptr_xar_remove(const void* pointer, btkXar xar) {
  const int32_t place = xar ? ptr_xar_find(pointer, static_cast<void**>(xar.get())) : 0;
  if (place == 0) return static_cast<int32_t>(btkBaseStatus::E_NOT_FOUND);
  // Only the first occurrence is removed. The place counts from one, the index from zero.
  xar_remove(xar, place - 1, 1);
  return 0;
}

int32_t ptr_xar_subtract(btkXar xar, void* const* other) {
  const std::span<void*> pointers = pointersOf(xar);
  const auto others = xar_elements(other);
  // The set is a copy, so other may even be the same array, and each lookup takes constant time on
  // average.
  const std::unordered_set<const void*> unwanted(others.begin(), others.end());
  const auto end = std::remove_if(pointers.begin(), pointers.end(),
                                  [&](void* pointer) { return unwanted.contains(pointer); });
  // Removing x from {x, y, x, z} moves y and z to the front and gives 2, the number of elements to
  // cut off. The order of the rest is kept.
  const auto removed = static_cast<int32_t>(pointers.end() - end);
  if (removed > 0) xar_shrink(xar, removed);
  return removed;
}

int32_t ptr_xar_count_set(void* const* array) {
  const auto pointers = xar_elements(array);
  return static_cast<int32_t>(pointers.size() -
                              std::count(pointers.begin(), pointers.end(), nullptr));
}

int32_t ptr_xar_first_set(void* const* array) {
  const auto pointers = xar_elements(array);
  const auto found =
      std::find_if(pointers.begin(), pointers.end(), [](const void* pointer) { return pointer; });
  return found == pointers.end() ? -1 : static_cast<int32_t>(found - pointers.begin());
}

int32_t ptr_xar_clear(void** array) {
  const auto pointers = xar_elements(array);
  std::fill(pointers.begin(), pointers.end(), nullptr);
  return static_cast<int32_t>(pointers.size());
}

void xar_free_if_set(btkXar xar) {
  if (xar && xar.get()) xar_free(xar);
}

int32_t xar_of_xars_free(btkXar xar) {
  if (xar && xar.get()) xar_free_nested(xar);
  return 0;
}

bool ptr_har_find(void** const* table, const void* pointer, int32_t* outer, int32_t* inner) {
  const auto arrays = xar_elements(table);
  *inner = -1;
  // The outputs are also the loop's variables: after a vain search outer equals the number of
  // arrays and inner is 0 - 1. Neither may be null.
  for (*outer = 0; *outer < static_cast<int32_t>(arrays.size()); ++*outer) {
    *inner = ptr_xar_find(pointer, arrays[*outer]) - 1;
    if (*inner >= 0) return true;
  }
  return false;
}

bool ptr_har_remove(btkHar har, const void* pointer) {
  int32_t outer, inner, before = 0;
  const auto* table = static_cast<void** const*>(har.get());
  if (!ptr_har_find(table, pointer, &outer, &inner)) return false;
  // har_remove counts across all arrays. For element 2 of the second array, after a first one with
  // 4 elements, the index is 4 + 2 = 6.
  for (int32_t i = 0; i < outer; i++) before += xar_count(&table[i]);
  har_remove(har, before + inner, 1);
  return true;
}

void ptr_har_free_with(btkHar har, btkVisitPointer* visit) {
  // The visits come first because freeing the table makes its pointers unreachable.
  visitAll(har, visit);
  har_free(har);
}

void ptr_har_clear_with(btkHar har, btkVisitPointer* visit) {
  visitAll(har, visit);
  har_resize(har, 0);
}
