// Heap memory that is never null: a request that fails is reported and throws std::bad_alloc, which
// fails the job (guard.h).
//
// Blocks come from the C heap and are released with free(). Small records: pool.h.
#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>

void* dpgMalloc(size_t size);                // size 0 gives null
void* dpgCalloc(size_t count, size_t size);  // zero-filled; null when both are 0
void* dpgRealloc(void* block, size_t size);  // size 0 frees the block and gives null
char* dpgStrdup(const char* text);           // null gives null
char16_t* dpgWcsdup(const char16_t* text);   // null gives null

// A copy of `text` takes the place of an owned text. `text` may lie inside the old one.
void dpgReplaceText(char** field, const char* text);

struct dpgFree {
  void operator()(void* block) const { free(block); }
};

// Holds a block for the length of a scope: dpgOwned<char> name(dpgFileNameBuild(...)).
template <class T>
using dpgOwned = std::unique_ptr<T, dpgFree>;
