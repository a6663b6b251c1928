// Pooled allocator for small records, by size class of 8-byte words.
//
// Blocks come from large chunks and go back to the free list of their class, never to the heap.
// dpgPurge throws all of them away at once between jobs, with every shared string and attribute
// key: nothing that a job leaves behind may point at one.
//
// Each thread has free lists of its own. A block may be freed by another thread than the one that
// took it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>

// Larger blocks are taken from the heap one by one; dpgPurge frees them too.
constexpr uint32_t kPoolClasses = 33;  // class n holds blocks of 8 * n bytes, class 0 is unused

// A block of 8 * `words` bytes, aligned to 8. Null for 0 words only.
void* dpgPoolAlloc(uint32_t words, bool zero);

// `words` must be what the block was taken with. Null is ignored.
void dpgPoolFree(void* block, uint32_t words);

// The blocks of one class that are in use. For the main thread while it is the only one.
uint32_t dpgPoolLiveCount(uint32_t words);

// Lives as long as a thread beside the main one that uses the pools.
class dpgPoolThread {
 public:
  dpgPoolThread();
  ~dpgPoolThread();
  dpgPoolThread(const dpgPoolThread&) = delete;
};

// With bulk on, a class with more than 1,024 live blocks grows by 8,192 blocks at a time.
void dpgPoolBulkSet(bool bulk);
bool dpgPoolBulkGet();

// Frees every pooled block, shared string and attribute key of the process, then makes new empty
// tables. The owners must have been torn down before, and other threads have ended.
void dpgPurge();

// The same without new tables, before the library is unloaded. Whoever loads it again and again would
// collect them.
void dpgPurgeLast();

template <class T>
constexpr uint32_t dpgPoolWords() {
  return (sizeof(T) + 7) / 8;
}

// A record with all fields zero (or their default initialisers).
template <class T>
T* dpgPoolNew() {
  static_assert(alignof(T) <= 8 && std::is_trivially_destructible_v<T>);
  return new (dpgPoolAlloc(dpgPoolWords<T>(), false)) T();  // T() clears all fields
}

template <class T>
void dpgPoolDelete(T* record) {
  dpgPoolFree(record, dpgPoolWords<T>());
}
