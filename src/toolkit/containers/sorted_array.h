// A growing array kept in order by a caller's comparison, each element once.
//
// The comparison gets the element that is sought first. Where there is no array yet, nothing is found or inserted.
#pragma once

#include <cstdint>

#include "toolkit/containers/sort.h"

inline constexpr int32_t BTK_ARRAY_FULL = -2;

// Where the element is; -1: it isn't there, and wasn't to be inserted. `found` may be null.
int32_t sorted_xar_search(btkXar xar, const void* element, btkCompare* compare, bool inserts,
                          bool* found);
int32_t sorted_xar_insert(btkXar xar, const void* element, btkCompare* compare);
bool sorted_xar_add(btkXar xar, const void* element, btkCompare* compare);  // whether it was there
int32_t sorted_xar_index(btkXar xar, const void* element, btkCompare* compare);
bool sorted_xar_contains(btkXar xar, const void* element, btkCompare* compare);
bool sorted_xar_remove(btkXar xar, const void* element, btkCompare* compare);
