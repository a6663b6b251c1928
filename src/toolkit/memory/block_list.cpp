/*
 * Cuts pieces from large blocks by moving a fill mark; the blocks' records are in an array behind
 * the caller's pointer. New pieces and block_truncate use the last block alone, so room left in
 * earlier ones stays unused until block_free_all. Apart from that, a process-wide switch turns two
 * store functions on and off.
 */
#include "toolkit/memory/block_list.h"

#include <atomic>

#include "toolkit/memory/array.h"
#include "toolkit/memory/report.h"
#include "toolkit/runtime/print.h"

namespace {

constexpr uint32_t kUsualBlock = 65435;

uint64_t roundUp(uint64_t size) { return (size + 7) / 8 * 8; }

struct Block {
  char* base;
  uint32_t used;
};

Block* lastBlock(btkXar list) { return static_cast<Block*>(list.get() ? xar_last(list) : nullptr); }

void reportTooLarge(const char* name) {
  btk_printf("%s: requested size larger than block!\n", name);
  if (memmgr_strict()) memmgr_break();
}

}  // namespace

void* block_getmem(btkXar list, uint32_t size, uint32_t blockSize, uint32_t reserve) {
  if (blockSize == 0) blockSize = kUsualBlock;
  // In 64 bits a size just below 4 GB can't wrap to a small one and pass the check.
  const uint64_t rounded = roundUp(size);
  const uint64_t wanted = rounded + reserve;
  if (wanted > blockSize) {
    reportTooLarge("block_getmem");
    return nullptr;
  }
  Block* block = lastBlock(list);
  if (!block || block->used + wanted > blockSize) {
    const Block added = {static_cast<char*>(getmem(blockSize)), 0};
    if (!added.base) return nullptr;
    block = static_cast<Block*>(xar_alloc_or_append(list, 1, sizeof(Block), 10, &added));
    if (!block) {
      // The list has no record of this block, so block_free_all wouldn't find it.
      freemem(added.base);
      return nullptr;
    }
  }
  char* piece = block->base + block->used;
  // The reserve isn't counted, so later pieces can use it.
  block->used += rounded;
  return piece;
}

uint32_t block_truncate(btkXar list, uint32_t size) {
  if (!list.get()) return 0;
  Block* block = lastBlock(list);
  if (!block || block->used < size) {
    reportTooLarge("block_truncate");
    return 0;
  }
  // With 48 bytes in use, freeing 20 leaves 28, which becomes 32.
  return block->used = roundUp(block->used - size);  // keeps the next piece aligned to 8 bytes
}

void block_free_all(btkXar list, uint32_t) {
  if (!list.get()) return;
  for (const Block& block : xar_elements(static_cast<Block*>(list.get()))) freemem(block.base);
  xar_free(list);
}

// ---- Stores that a switch suppresses

namespace {
constinit std::atomic<int32_t> suppressed{0};
}

int32_t store_suppress_set(int32_t suppress) { return suppressed.exchange(suppress); }
int32_t store_suppress_get() { return suppressed; }

int32_t store_u32_unless_suppressed(uint32_t* address, uint32_t value) {
  if (address && !suppressed) *address = value;
  return 0;
}

int32_t store_u64_unless_suppressed(uint64_t* address, uint64_t value) {
  if (address && !suppressed) *address = value;
  return 0;
}
