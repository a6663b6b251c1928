#include "foundation/dpg/pool.h"

#include <array>
#include <atomic>
#include <cassert>
#include <cstring>
#include <mutex>
#include <vector>

#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/string_table_private.h"
#include "platform/plat/lasting.h"

// The address sanitizer treats free blocks as inaccessible, so it finds uses after dpgPoolFree.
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

struct List {
  Link* first;
  uint32_t count;
};

struct SizeClass {
  List free;
  List full;     // the previous `free`, set aside when it had become long
  int32_t live;  // blocks allocated minus blocks freed by this thread
};

// The free blocks of the current thread, by size class. The main thread uses these static lists.
// Every other thread gets lists of its own when it creates a dpgPoolThread.
SizeClass mainClasses[kPoolClasses];
constinit thread_local SizeClass* classes = mainClasses;

// A list of this many free blocks is set aside, and a new one begun. The list that was set aside
// before is then given to all threads: otherwise blocks that one thread allocates and another frees
// would never be used again.
constexpr uint32_t kLongList = 4096;

std::atomic<bool> bulk = false;

std::mutex lock;  // protects everything that the threads share
Link* chunks;
plat::Lasting<std::array<std::vector<List>, kPoolClasses>> passedOn;
int32_t endedLive[kPoolClasses];  // sum of SizeClass::live of threads that have ended
std::atomic<int> threads = 0;     // without the main thread

// Small blocks are cut from large chunks, but larger ones are allocated one by one. This is the
// header in front of each of these larger blocks.
struct alignas(16) LargeBlock {
  LargeBlock* previous;
  LargeBlock* next;
};

LargeBlock* largeBlocks = nullptr;
uint32_t largeLive = 0;

// Memory for small blocks is allocated in chunks of many blocks of the same size. Returns how many
// blocks the next chunk has when `live` blocks of this size are in use. While these are few, the
// chunk is small, so little memory is wasted.
uint32_t chunkBlocks(int32_t live) {
  if (live < 256) return 64;
  if (live <= 512) return 128;
  if (live <= 1024) return 256;
  return bulk ? 8192 : 512;
}

void addChunk(SizeClass* pool, size_t size) {
  const uint32_t count = chunkBlocks(pool->live);
  Link* chunk = static_cast<Link*>(dpgMalloc(sizeof(Link) + count * size));
  {
    const std::lock_guard held(lock);
    chunk->next = chunks;
    chunks = chunk;
  }
  char* first = reinterpret_cast<char*>(chunk + 1);
  for (uint32_t i = count; i-- > 0;) {
    Link* block = reinterpret_cast<Link*>(first + i * size);
    block->next = pool->free.first;
    pool->free.first = block;
  }
  pool->free.count = count;
  ASAN_POISON_MEMORY_REGION(first, count * size);
}

// Fills the list of free blocks of one size, which must be empty. Takes blocks that this thread has
// set aside because its list got too long, or blocks that other threads have freed, or else new
// ones.
void refill(SizeClass* pool, uint32_t words) {
  if (pool->full.first) {
    pool->free = pool->full;
    pool->full = {};
    return;
  }
  {
    const std::lock_guard held(lock);
    std::vector<List>& lists = passedOn->at(words);
    if (!lists.empty()) {
      pool->free = lists.back();
      lists.pop_back();
      return;
    }
  }
  addChunk(pool, size_t{words} * 8);
}

void setAside(SizeClass* pool, uint32_t words) {
  if (pool->full.first) {
    const std::lock_guard held(lock);
    passedOn->at(words).push_back(pool->full);
  }
  pool->full = pool->free;
  pool->free = {};
}

void* largeAlloc(size_t size, bool zero) {
  size += sizeof(LargeBlock);
  LargeBlock* block = static_cast<LargeBlock*>(zero ? dpgCalloc(1, size) : dpgMalloc(size));
  const std::lock_guard held(lock);
  block->previous = nullptr;
  block->next = largeBlocks;
  if (largeBlocks) largeBlocks->previous = block;
  largeBlocks = block;
  largeLive++;
  return block + 1;
}

void largeFree(void* memory) {
  LargeBlock* block = static_cast<LargeBlock*>(memory) - 1;
  {
    const std::lock_guard held(lock);
    assert(largeLive > 0);
    (block->previous ? block->previous->next : largeBlocks) = block->next;
    if (block->next) block->next->previous = block->previous;
    largeLive--;
  }
  free(block);
}

}  // namespace

void* dpgPoolAlloc(uint32_t words, bool zero) {
  size_t size = size_t{words} * 8;
  if (words == 0) return nullptr;
  if (words >= kPoolClasses) return largeAlloc(size, zero);

  SizeClass* pool = &classes[words];
  if (!pool->free.first) refill(pool, words);
  Link* block = pool->free.first;
  ASAN_UNPOISON_MEMORY_REGION(block, size);
  pool->free.first = block->next;
  pool->free.count--;
  pool->live++;
  __builtin_prefetch(pool->free.first);  // the next block to be allocated is rarely in the cache
  if (zero) memset(block, 0, size);
  return block;
}

void dpgPoolFree(void* block, uint32_t words) {
  if (!block || words == 0) return;
  if (words >= kPoolClasses) return largeFree(block);

  SizeClass* pool = &classes[words];
  // If this assertion fails, the block was allocated with another size or was already freed.
  assert(threads > 0 || pool->live + endedLive[words] > 0);
  Link* link = static_cast<Link*>(block);
  link->next = pool->free.first;
  pool->free.first = link;
  pool->live--;
  ASAN_POISON_MEMORY_REGION(block, size_t{words} * 8);
  if (++pool->free.count >= kLongList) setAside(pool, words);
}

uint32_t dpgPoolLiveCount(uint32_t words) {
  return words < kPoolClasses ? mainClasses[words].live + endedLive[words] : largeLive;
}

dpgPoolThread::dpgPoolThread() {
  classes = new SizeClass[kPoolClasses]();
  const std::lock_guard held(lock);
  threads++;
}

// Passes the free blocks of this thread on to the others.
dpgPoolThread::~dpgPoolThread() {
  const std::lock_guard held(lock);
  for (uint32_t words = 1; words < kPoolClasses; words++) {
    const SizeClass& own = classes[words];
    for (const List& list : {own.free, own.full}) {
      if (list.first) passedOn->at(words).push_back(list);
    }
    endedLive[words] += own.live;
  }
  threads--;
  delete[] classes;
  classes = mainClasses;
}

void dpgPoolBulkSet(bool on) { bulk = on; }
bool dpgPoolBulkGet() { return bulk; }

void dpgPurge() {
  dpgPurgeLast();
  dpgStringTableInit();
}

void dpgPurgeLast() {
  dpgStringTableFree();

  assert(threads == 0);
  int freed = 0;
  while (Link* chunk = chunks) {
    chunks = chunk->next;
    free(chunk);
    freed++;
  }
  for (uint32_t words = 0; words < kPoolClasses; words++) {
    mainClasses[words] = {};
    passedOn->at(words).clear();
    endedLive[words] = 0;
  }
  for (; largeBlocks; freed++) largeFree(largeBlocks + 1);

  dpgMonitor(dpgModule, DPG_MONITOR_PURGE, "dpgPurge called, %d blocks freed\n", freed);
}
