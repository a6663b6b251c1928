// Inserting and removing elements in arrays of the caller, whose element count is a separate
// variable, and swapping of values.
//
// The array must have room for inserted elements. The process ends if a position lies outside the
// array, or if `source` or `saved` overlaps it.
#pragma once

#include <cstdint>

// The following two functions return the address of the element at `index`. If `source` is null,
// the new elements are zeros. `saved` receives the removed elements and may be null.
void* arr_insert(void* array, int32_t size, int32_t* count, int32_t index, int32_t n,
                 const void* source);
void* arr_delete(void* array, int32_t size, int32_t* count, int32_t index, int32_t n, void* saved);

void swap_memory(void* a, void* b, int64_t bytes);  // `a` and `b` must not overlap
void swap_pointers(void** a, void** b);
void swap_doubles(double* a, double* b);
void swap_ints(int32_t* a, int32_t* b);
