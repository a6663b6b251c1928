// Allocates memory for small objects, which is faster than the heap. Blocks of the same size,
// counted in words of 8 bytes, form a class.
//
// Blocks are cut from large chunks. A freed block goes to the free list of its class, never back to
// the heap. Between jobs, dpgPurge frees all blocks at once, together with all shared strings and
// attribute keys, so nothing that outlives a job may point to one of them.
//
// Each thread has its own free lists. A block may be freed by another thread than the
// one that allocated it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>

// Small blocks of memory of the same size form a class, which has its own list of free blocks. This
// is the number of classes. Larger blocks are allocated separately; dpgPurge frees them, too.
constexpr uint32_t kPoolClasses = 33;  // class n has blocks of 8 * n bytes; class 0 is unused

// Allocates 8 * `words` bytes, aligned to 8; `zero` fills them with zeros. Returns
// null only for 0 words.
void* dpgPoolAlloc(uint32_t words, bool zero);

// Frees a block. `words` must be the size with which the block was allocated. Null is ignored.
void dpgPoolFree(void* block, uint32_t words);

// Returns how many blocks of 8 * `words` bytes are in use. Call it in the main thread while no
// other thread uses the pools.
uint32_t dpgPoolLiveCount(uint32_t words);

// Gives a thread its own lists of free blocks. Each thread except the main one must have such an
// object while it uses the pools.
class dpgPoolThread {
 public:
  dpgPoolThread();
  ~dpgPoolThread();
  dpgPoolThread(const dpgPoolThread&) = delete;
};

// Memory for small blocks is allocated in chunks of many blocks of the same size. With `bulk`, the
// chunks are larger: when more than 1,024 blocks of a size are in use, 8,192 further ones are
// allocated at a time.
void dpgPoolBulkSet(bool bulk);
bool dpgPoolBulkGet();

// Frees all pooled blocks, shared strings and attribute keys of the process, then creates new empty
// tables. Everything that uses them must have been freed before, and other threads must have ended.
void dpgPurge();

// Frees all pooled blocks, shared strings and attribute keys like dpgPurge, but creates no new
// tables. Call it before the library is unloaded, so that loading it again and again doesn't leak
// memory.
void dpgPurgeLast();

template <class T>
constexpr uint32_t dpgPoolWords() {
  return (sizeof(T) + 7) / 8;
}

// Allocates an object of type T in the pools. Its fields are zero or have their default values.
template <class T>
T* dpgPoolNew() {
  static_assert(alignof(T) <= 8 && std::is_trivially_destructible_v<T>);
  return new (dpgPoolAlloc(dpgPoolWords<T>(), false)) T();  // the parentheses clear all fields
}

template <class T>
void dpgPoolDelete(T* record) {
  dpgPoolFree(record, dpgPoolWords<T>());
}
