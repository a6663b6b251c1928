// Inside the library: access to the elements of a growing array, for loops.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

#include "toolkit/memory/array.h"

// Returns the elements of an array. The result is empty if the pointer is null or not an array;
// that isn't reported.
template <class T>
std::span<T> btkElementsOf(T* array) {
  return {array, static_cast<size_t>(std::max(xar_count_quiet(&array), 0))};
}
