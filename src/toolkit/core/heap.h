// The C heap, for memory that the host program or another module keeps, and for the records that
// the toolkit needs before its memory manager has started. Everything else uses memory/alloc.h.
#pragma once

#include <cstddef>
#include <cstdint>

// These functions treat a size of 0 as 1, and do nothing when they free null.
void* btk_heap_malloc(size_t size);  // not filled with zeros
void* btk_heap_realloc(void* block, size_t size);
void btk_heap_free(void* block);
size_t btk_heap_size(const void* block);  // at least the size that was requested

// Returns the index of the calling thread's heap, for code that uses a heap for each thread. It is
// always 0: all blocks come from malloc, which has such heaps built in, so the functions below
// ignore the index.
int32_t btk_heap_pool_index();
void* btk_heap_pool_alloc(int32_t index, size_t size);
void* btk_heap_pool_realloc(int32_t index, void* block, size_t size);
void btk_heap_pool_free(void* block);
