// Growing arrays of pointers that the array doesn't own, and tables of such arrays. Null is an empty element.
//
// What isn't an array counts as an empty one. Owned elements: arrays.h.
#pragma once

#include <cstdint>

#include "toolkit/memory/memmgr.h"

int32_t ptr_xar_find(const void* pointer, void* const* array);  // index + 1, or 0
void ptr_xar_add_unique(void* pointer, btkXar xar);
int32_t ptr_xar_remove(const void* pointer, btkXar xar);   // 0, or E_NOT_FOUND
int32_t ptr_xar_subtract(btkXar xar, void* const* other);  // answers how many went
int32_t ptr_xar_count_set(void* const* array);
int32_t ptr_xar_first_set(void* const* array);  // or -1
int32_t ptr_xar_clear(void** array);            // all null; answers how many there are
void xar_free_if_set(btkXar xar);
int32_t xar_of_xars_free(btkXar xar);  // with the arrays in it; 0

// ---- Tables. Indexes count across their arrays

using btkVisitPointer = void(void* pointer);

// Without it, `outer` gets how many arrays there are, and `inner` -1.
bool ptr_har_find(void** const* table, const void* pointer, int32_t* outer, int32_t* inner);
bool ptr_har_remove(btkHar har, const void* pointer);  // false when it isn't there
// Both call `visit` for each pointer that isn't null.
void ptr_har_free_with(btkHar har, btkVisitPointer* visit);
void ptr_har_clear_with(btkHar har, btkVisitPointer* visit);
