#include "foundation/dpg/pool.h"

#include <cassert>
#include <cstring>

#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/string_table_private.h"

// Under the address sanitizer free blocks are poisoned, so a use after dpgPoolFree is found.
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)0)
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)0)
#endif

namespace {

struct Link {
  Link* next;
};

struct SizeClass {
  Link* chunks;
  Link* free;
  uint32_t live;
};

SizeClass classes[kPoolClasses];
bool bulk = false;

// Blocks above the largest class: each one has this in front of it.
struct alignas(16) LargeBlock {
  LargeBlock* previous;
  LargeBlock* next;
};

LargeBlock* largeBlocks = nullptr;
uint32_t largeLive = 0;

// Classes that few records use stay small, the others ask the heap seldom.
uint32_t chunkBlocks(uint32_t live) {
  if (live < 256) return 64;
  if (live <= 512) return 128;
  if (live <= 1024) return 256;
  return bulk ? 8192 : 512;
}

// Adds a chunk to the class and hands out its first block.
void* grow(SizeClass* pool, size_t size) {
  uint32_t count = chunkBlocks(pool->live);
  Link* chunk = static_cast<Link*>(dpgMalloc(sizeof(Link) + count * size));
  chunk->next = pool->chunks;
  pool->chunks = chunk;

  char* first = reinterpret_cast<char*>(chunk + 1);
  for (uint32_t i = 1; i < count; i++) {
    Link* block = reinterpret_cast<Link*>(first + i * size);
    block->next = pool->free;
    pool->free = block;
  }
  ASAN_POISON_MEMORY_REGION(first + size, (count - 1) * size);
  return first;
}

void* largeAlloc(size_t size, bool zero) {
  size += sizeof(LargeBlock);
  LargeBlock* block = static_cast<LargeBlock*>(zero ? dpgCalloc(1, size) : dpgMalloc(size));
  block->previous = nullptr;
  block->next = largeBlocks;
  if (largeBlocks) largeBlocks->previous = block;
  largeBlocks = block;
  largeLive++;
  return block + 1;
}

void largeFree(void* memory) {
  assert(largeLive > 0);
  LargeBlock* block = static_cast<LargeBlock*>(memory) - 1;
  (block->previous ? block->previous->next : largeBlocks) = block->next;
  if (block->next) block->next->previous = block->previous;
  largeLive--;
  free(block);
}

}  // namespace

void* dpgPoolAlloc(uint32_t words, bool zero) {
  size_t size = size_t{words} * 8;
  if (words == 0) return nullptr;
  if (words >= kPoolClasses) return largeAlloc(size, zero);

  SizeClass* pool = &classes[words];
  pool->live++;
  void* block = pool->free;
  if (block) {
    ASAN_UNPOISON_MEMORY_REGION(block, size);
    pool->free = pool->free->next;
    __builtin_prefetch(pool->free);  // the next caller's block, often long out of the cache
  } else {
    block = grow(pool, size);
  }
  if (zero) memset(block, 0, size);
  return block;
}

void dpgPoolFree(void* block, uint32_t words) {
  if (!block || words == 0) return;
  if (words >= kPoolClasses) return largeFree(block);

  SizeClass* pool = &classes[words];
  assert(pool->live > 0);  // else the block is of another class, or was freed before
  Link* link = static_cast<Link*>(block);
  link->next = pool->free;
  pool->free = link;
  pool->live--;
  ASAN_POISON_MEMORY_REGION(block, size_t{words} * 8);
}

uint32_t dpgPoolLiveCount(uint32_t words) {
  return words < kPoolClasses ? classes[words].live : largeLive;
}

void dpgPoolBulkSet(bool on) { bulk = on; }
bool dpgPoolBulkGet() { return bulk; }

void dpgPurge() {
  dpgStringTableFree();

  int freed = 0;
  for (SizeClass& pool : classes) {
    while (pool.chunks) {
      Link* chunk = pool.chunks;
      pool.chunks = chunk->next;
      free(chunk);
      freed++;
    }
    pool = {};
  }
  for (; largeBlocks; freed++) largeFree(largeBlocks + 1);

  dpgMonitor(dpgModule, DPG_MONITOR_PURGE, "dpgPurge called, %d blocks freed\n", freed);
  dpgStringTableInit();
}
