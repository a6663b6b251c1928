// Growing arrays of pointers that the array doesn't own, and tables of such arrays. A null pointer
// is an empty element.
//
// A pointer that isn't an array counts as an empty array. For arrays that own their elements see
// arrays.h.
#pragma once

#include <cstdint>

#include "toolkit/memory/memmgr.h"

int32_t ptr_xar_find(const void* pointer, void* const* array);  // returns the index + 1, or 0
void ptr_xar_add_unique(void* pointer, btkXar xar);
int32_t ptr_xar_remove(const void* pointer, btkXar xar);   // returns 0 or E_NOT_FOUND
int32_t ptr_xar_subtract(btkXar xar, void* const* other);  // returns the number of removed pointers
int32_t ptr_xar_count_set(void* const* array);
int32_t ptr_xar_first_set(void* const* array);  // -1 if there is none
// Sets all elements to null and returns the number of elements.
int32_t ptr_xar_clear(void** array);
void xar_free_if_set(btkXar xar);
int32_t xar_of_xars_free(btkXar xar);  // also frees the arrays in it; returns 0

// ---- Tables of arrays

using btkVisitPointer = void(void* pointer);

// Searches a pointer in all arrays of a table and returns true if it is found. `outer` becomes the
// index of the array and `inner` the index of the element in that array. If the pointer isn't
// found, `outer` becomes the number of arrays and `inner` -1.
bool ptr_har_find(void** const* table, const void* pointer, int32_t* outer, int32_t* inner);
bool ptr_har_remove(btkHar har, const void* pointer);  // returns false if not found
// Both functions call `visit` for each pointer in a table of several arrays, except null pointers.
// Then ptr_har_free_with frees the table, and ptr_har_clear_with empties it.
void ptr_har_free_with(btkHar har, btkVisitPointer* visit);
void ptr_har_clear_with(btkHar har, btkVisitPointer* visit);
