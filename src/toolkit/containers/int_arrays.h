// Unsorted arrays of 32-bit numbers: arrays of the caller with a count, and growing arrays
// (memory/array.h). For sorted sets see sorted_sets.h, which also has similar functions that take
// the array last. Only programs outside the repository use this header.
//
// Functions that change a growing array take the address of its variable (btkXar), others take the
// array itself. A pointer that isn't an array counts as an empty array. Searches return -1 if
// nothing is found.
#pragma once

#include <cstdint>

#include "toolkit/containers/sort.h"
#include "toolkit/memory/memmgr.h"

int32_t int_array_find(const int32_t* values, int32_t count, int32_t value);
bool int_array_contains(const int32_t* values, int32_t value, int32_t count);
bool int_array_equal(const int32_t* a, const int32_t* b, int32_t count);
int32_t int_array_fill(int32_t* values, int32_t count, int32_t value);  // returns `count`

int32_t int_xar_find(const int32_t* array, int32_t value);
bool int_xar_contains(btkXar xar, int32_t value);
void int_xar_union(btkXar xar, const int32_t* other);  // appends the numbers that it lacks
void int_xar_sort_unique(btkXar xar);                  // also removes negative numbers

// Searches a number in an array of arrays. Returns its index in the array that contains it, or -1.
// `outer` may be null; it receives the index of that array.
int32_t int_xars_find(int32_t* const* arrays, int32_t value, int32_t* outer);
int32_t int_xars_find_equal(int32_t* const* arrays, const int32_t* array);

// Returns 0 if the array has an element `index`. Otherwise reports an error and returns
// ZOK_E_ABORT.
int32_t check_xar_access(btkXar xar, int32_t index);

// ---- Differences between two arrays whose common elements are in the same order
//
// The functions below compare two arrays. `onlyB` receives the indexes of elements that only `b`
// has, `onlyA` those of elements that only `a` has; each may be null. The result is the number of
// such elements in both arrays together.

using btkEqual = bool(const void* a, const void* b);
btkEqual int_equal;  // compares the numbers at two addresses

int32_t array_diff_indexes(const void* a, const void* b, int32_t size, btkEqual* isEqual,
                           int32_t countA, int32_t countB, btkXar onlyB, btkXar onlyA);
// Compares two arrays of numbers. `onlyB` receives the indexes of numbers that only `b` has,
// `onlyA` those of numbers that only `a` has; each may be null. Returns how many such numbers there
// are in both arrays together. `countA` and `countB` are the lengths of the arrays; -1 means that
// the array is a growing array, whose own length is used.
int32_t int_xar_diff_indexes(const int32_t* a, const int32_t* b, int32_t countA, int32_t countB,
                             btkXar onlyB, btkXar onlyA);
int32_t int_xar_diff(const int32_t* a, const int32_t* b, int32_t countA, int32_t countB,
                     btkXar onlyB, btkXar onlyA);  // returns the numbers instead of their indexes
