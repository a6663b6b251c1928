/*
 * Passes everything on to malloc and its kin; the pool functions use the same calls, so blocks of
 * both families can be mixed.
 */
#include "toolkit/core/heap.h"

#include <malloc.h>

#include <algorithm>
#include <cstdlib>

void* btk_heap_malloc(size_t size) { return malloc(std::max<size_t>(size, 1)); }
void* btk_heap_realloc(void* block, size_t size) {
  // With a size of 0, realloc may free the block and return null, which looks like a failure.
  return realloc(block, std::max<size_t>(size, 1));
}
void btk_heap_free(void* block) { free(block); }
size_t btk_heap_size(const void* block) { return malloc_usable_size(const_cast<void*>(block)); }

int32_t btk_heap_pool_index() { return 0; }
void* btk_heap_pool_alloc(int32_t, size_t size) { return btk_heap_malloc(size); }
void* btk_heap_pool_realloc(int32_t, void* block, size_t size) {
  return btk_heap_realloc(block, size);
}
void btk_heap_pool_free(void* block) { btk_heap_free(block); }
