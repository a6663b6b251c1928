// Arrays in a caller's memory, with their count beside them, and the exchange of values.
//
// The caller has room for what is inserted. A place outside the array, or a source or save area inside it, ends the
// process.
#pragma once

#include <cstdint>

// Both answer the element at `index`. Without `source` the new elements are zeros; `saved` may be null.
void* arr_insert(void* array, int32_t size, int32_t* count, int32_t index, int32_t n,
                 const void* source);
void* arr_delete(void* array, int32_t size, int32_t* count, int32_t index, int32_t n, void* saved);

void swap_memory(void* a, void* b, int64_t bytes);  // the two don't overlap
void swap_pointers(void** a, void** b);
void swap_doubles(double* a, double* b);
void swap_ints(int32_t* a, int32_t* b);
