// Unsorted arrays of 32-bit numbers: plain ones with their count, and growing ones. Sorted sets, and searches that
// take the array last: sorted_sets.h.
//
// Growing arrays are passed as what they hold, or as the variable that holds them (btkXar) where they change. What
// isn't an array counts as an empty one. Indexes are -1 for nothing.
#pragma once

#include <cstdint>

#include "toolkit/containers/sort.h"
#include "toolkit/memory/memmgr.h"

int32_t int_array_find(const int32_t* values, int32_t count, int32_t value);
bool int_array_contains(const int32_t* values, int32_t value, int32_t count);
bool int_array_equal(const int32_t* a, const int32_t* b, int32_t count);
int32_t int_array_fill(int32_t* values, int32_t count, int32_t value);  // answers the count

int32_t int_xar_find(const int32_t* array, int32_t value);
bool int_xar_contains(btkXar xar, int32_t value);
void int_xar_union(btkXar xar, const int32_t* other);  // appends what it doesn't have
void int_xar_sort_unique(btkXar xar);                  // without negative ones, too

// In an array of such arrays. `outer`, which may be null, gets the index of the array that has the value.
int32_t int_xars_find(int32_t* const* arrays, int32_t value, int32_t* outer);
int32_t int_xars_find_equal(int32_t* const* arrays, const int32_t* array);

// 0, or ZOK_E_ABORT after a report, when the array has no such element.
int32_t check_xar_access(btkXar xar, int32_t index);

// ---- What one array has and the other hasn't, when both are read in order
//
// `onlyB` and `onlyA` become arrays of indexes, or are null. The answer is how many there are in both.

using btkEqual = bool(const void* a, const void* b);
btkEqual int_equal;  // the numbers at both addresses

int32_t array_diff_indexes(const void* a, const void* b, int32_t size, btkEqual* isEqual,
                           int32_t countA, int32_t countB, btkXar onlyB, btkXar onlyA);
// Of numbers. A count of -1 is that of the growing array.
int32_t int_xar_diff_indexes(const int32_t* a, const int32_t* b, int32_t countA, int32_t countB,
                             btkXar onlyB, btkXar onlyA);
int32_t int_xar_diff(const int32_t* a, const int32_t* b, int32_t countA, int32_t countB,
                     btkXar onlyB, btkXar onlyA);  // the numbers in place of their indexes
