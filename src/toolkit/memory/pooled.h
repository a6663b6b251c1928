// Inside the library: the pooled memory manager (memmgr.h). Pools are in pool.cpp, everything else
// in pooled.cpp.
//
// In front of each block and pool item are the number that the memory debugger has given to it (4
// bytes) and a mark that tells blocks from items (1 byte).
#pragma once

#include "toolkit/memory/arena.h"

namespace pooled {

enum Kind : uint8_t { ITEM_USED = 's', ITEM_FREE = 0x95, BLOCK = 2, BLOCK_BITS = 0xFA };

inline uint8_t kindOf(const void* data) { return static_cast<const uint8_t*>(data)[-4]; }
inline uint32_t* recordOf(void* data) { return static_cast<uint32_t*>(data) - 2; }

extern btkMemoryState* shared;  // set before the first allocation

class ArenaLock {
 public:
  ArenaLock() : lock_(&shared->lock) { win::EnterCriticalSection(lock_); }
  ~ArenaLock() { win::LeaveCriticalSection(lock_); }
  ArenaLock(const ArenaLock&) = delete;

 private:
  win::CriticalSection* lock_;
};

// Overwrites memory that is about to be freed, so that wrong uses of it are noticed early. Of a
// large block, only the beginning and the end are overwritten.
void overwrite(void* data, size_t size);

// ---- Blocks that aren't reported to hooks. `size` is a multiple of 8

void* takeBlock(btkArena* arena, uint32_t size);  // filled with zeros; null when memory is short
void giveBlock(void* block);

// ---- Pools

btkPool* makePool(uint32_t itemSize, uint32_t pageSize, uint32_t flags);
void* takeItem(btkPool* pool);  // null when memory is short
uint32_t itemSizeOf(const void* item);

template <class Use>
void forEachClump(const Use& use) {
  const auto useThose = [&use](std::atomic<btkPool*>* clumps, int32_t count) {
    for (int32_t i = 0; i < count; i++) {
      if (btkPool* pool = clumps[i].load()) use(pool);
    }
  };
  useThose(shared->clumps, kSmallClumps);
  if (std::atomic<btkPool*>* large = shared->largeClumps) useThose(large, kClumps - kSmallClumps);
}

// Corrects two totals in which each page of a pool was counted as one block: replaces the pages by
// the items in them. `blocks` is the number of blocks, `user` the sum of their sizes in bytes.
void countItems(uint32_t* blocks, uint32_t* user);

btkPool* pool_create(uint32_t itemSize, uint32_t pageSize, uint32_t flags);
void* pool_getmem(btkPool* pool);
void* pool_getmem_w_tag(btkPool* pool, uintptr_t tag);
void pool_freemem(void* item);
void pool_reset(btkPool* pool);
void pool_destroy(btkPool* pool);

// ---- Arenas

void memmgr_visit_arenas(btkArenaVisitor* visitor, void* argument, int32_t onlyOwn);

// ---- Hooks

void tellTaken(btkArena* arena, void* data);
void tellMoved(btkArena* arena, void* data);
void tellFreed(btkArena* arena, void* data);

}  // namespace pooled
