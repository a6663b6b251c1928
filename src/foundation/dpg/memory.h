// Heap memory that is never null: a request that fails is reported and throws std::bad_alloc, so
// the job fails (guard.h).
//
// Blocks are allocated with malloc and released with free(). For many small objects of fixed size
// use pool.h.
#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>

void* dpgMalloc(size_t size);                // returns null for size 0
void* dpgCalloc(size_t count, size_t size);  // filled with zeros; returns null when both are 0
void* dpgRealloc(void* block, size_t size);  // size 0: frees the block and returns null
char* dpgStrdup(const char* text);           // returns null for null
char16_t* dpgWcsdup(const char16_t* text);   // returns null for null

// Replaces the text in `*field`, which is freed, by a copy of `text`. `text` may be a
// part of the old text.
void dpgReplaceText(char** field, const char* text);

struct dpgFree {
  void operator()(void* block) const { free(block); }
};

// Owns a block of memory and frees it at the end of a scope: dpgOwned<char>
// name(dpgFileNameBuild(...)).
template <class T>
using dpgOwned = std::unique_ptr<T, dpgFree>;
