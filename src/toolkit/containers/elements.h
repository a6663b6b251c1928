// Inside the library: the elements of a plain array, for loops.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

#include "toolkit/memory/array.h"

// Empty for null and, without a report, for what is no array.
template <class T>
std::span<T> btkElementsOf(T* array) {
  return {array, static_cast<size_t>(std::max(xar_count_quiet(&array), 0))};
}
