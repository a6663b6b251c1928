// Inside tests: converts between standard vectors and growing arrays.
#pragma once

#include <vector>

#include "toolkit/memory/array.h"

template <class T>
T* arrayOf(const std::vector<T>& values) {
  T* array = static_cast<T*>(xar_alloc(0, sizeof(T), 1));
  xar_append(&array, values.size(), values.data());
  return array;
}

template <class T>
std::vector<T> valuesOf(T* array) {
  const auto elements = xar_elements(array);
  return {elements.begin(), elements.end()};
}
