// Inserts and removes elements in arrays of the caller, who stores their number in a variable of
// his own. Also swaps values. Only programs outside the repository use this header.
//
// The caller must make room in the array before elements are inserted. The process ends if a
// position lies outside the array, or if `source` or `saved` points to an element at `index` or
// behind it.
#pragma once

#include <cstdint>

// arr_insert inserts `n` elements of `size` bytes at `index`: copies of those at `source`, or zeros
// if `source` is null. arr_delete removes `n` elements and copies them to `saved`, which may be
// null. Both change `*count` and return the address of the element at `index`.
void* arr_insert(void* array, int32_t size, int32_t* count, int32_t index, int32_t n,
                 const void* source);
void* arr_delete(void* array, int32_t size, int32_t* count, int32_t index, int32_t n, void* saved);

void swap_memory(void* a, void* b, int64_t bytes);  // `a` and `b` must not overlap
void swap_pointers(void** a, void** b);
void swap_doubles(double* a, double* b);
void swap_ints(int32_t* a, int32_t* b);
