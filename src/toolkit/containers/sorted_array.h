// A growing array (memory/array.h) that is kept sorted by a comparison of the caller and contains
// each element once. Only programs outside the repository use this header.
//
// The comparison gets the searched element first. If the array doesn't exist yet, nothing is found
// or inserted.
#pragma once

#include <cstdint>

#include "toolkit/containers/sort.h"

inline constexpr int32_t BTK_ARRAY_FULL = -2;

// Returns the index of an element that is equal to `element`. If there is none and `inserts` is
// set, the element is inserted first. Otherwise the result is -1, or BTK_ARRAY_FULL if there is no
// room for the new element. `found` may be null; it tells whether the element existed before.
int32_t sorted_xar_search(btkXar xar, const void* element, btkCompare* compare, bool inserts,
                          bool* found);
int32_t sorted_xar_insert(btkXar xar, const void* element, btkCompare* compare);
// Adds an element unless the array contains an equal one. Returns true if it contained one.
bool sorted_xar_add(btkXar xar, const void* element, btkCompare* compare);
int32_t sorted_xar_index(btkXar xar, const void* element, btkCompare* compare);
bool sorted_xar_contains(btkXar xar, const void* element, btkCompare* compare);
bool sorted_xar_remove(btkXar xar, const void* element, btkCompare* compare);
