// Random allocations, compared with a simple model. The tests run with both memory sets.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <random>
#include <thread>
#include <vector>

#include "toolkit/memory/alloc.h"
#include "toolkit/memory/arena.h"
#include "toolkit/memory/pages.h"
#include "toolkit/memory/pool.h"
#include "toolkit/memory/pooled.h"
#include "toolkit/test_child.h"

namespace {

struct Block {
  unsigned char* data;
  uint32_t size;
  unsigned char number;  // the value of all its bytes
};

// Records which block owns which bytes. A block is added just after it was allocated, and removed
// just before it is freed.
class Model {
 public:
  // Fills the whole usable size, which may be more than was asked for. This needs no lock, as the
  // block still belongs to the calling thread alone.
  void add(void* made, unsigned char number) {
    auto* data = static_cast<unsigned char*>(made);
    const Block block = {data, getmem_size(data), number};
    memset(data, number, block.size);
    const std::lock_guard lock(lock_);
    const auto next = blocks_.lower_bound(data);
    // The map is sorted by address, so a comparison with the two neighbours finds an overlap with
    // any block. Blocks may touch.
    if (next != blocks_.end()) { EXPECT_LE(data + block.size, next->first); }
    if (next != blocks_.begin()) {
      const Block& before = std::prev(next)->second;
      EXPECT_LE(before.data + before.size, data);
    }
    blocks_.emplace_hint(next, data, block);
  }

  // Removes and returns a random block, of any thread. Without `data` when there is none.
  Block remove(std::mt19937& random) {
    const std::lock_guard lock(lock_);
    if (blocks_.empty()) return {};
    const auto first = blocks_.begin()->first, last = blocks_.rbegin()->first;
    // Draws an address between the first and the last start and takes the block that starts there
    // or next after it. The draw can't go beyond the last start, so there is a block to find.
    const auto found = blocks_.lower_bound(first + random() % (last - first + 1));
    const Block block = found->second;
    blocks_.erase(found);
    EXPECT_EQ(std::count(block.data, block.data + block.size, block.number), block.size);
    return block;
  }

  // This and bytes() don't lock: runTraces calls them after its threads have ended.
  uint32_t count() const { return blocks_.size(); }
  uint32_t bytes() const {
    uint32_t sum = 0;
    for (const auto& [data, block] : blocks_) sum += block.size;
    return sum;
  }

 private:
  std::map<unsigned char*, Block> blocks_;
  std::mutex lock_;
};

struct Sources {
  btkArena* arena;
  btkPool* pool;  // null: blocks only
};

// Cases 4 to 7 and a case 3 that doesn't suit the pool end in getmem. 20 is the item size of the
// pools that the tests create.
void* takeAnyWay(const Sources& from, uint32_t size, unsigned way) {
  switch (way % 8) {
    case 0:
      return getmem_null(size);
    case 1:
      return memmgr_getmem(from.arena, size);
    case 2:
      return getmem_null_align16(size);
    case 3:
      if (from.pool && size <= 20) return pool_getmem(from.pool);
      [[fallthrough]];
    default:
      return getmem(size);
  }
}

// The seed fixes the draws of a thread, but not how the threads interleave, nor which blocks they
// get from the model.
void trace(Model* model, const Sources& from, unsigned seed) {
  std::mt19937 random(seed);
  for (int step = 0; step < 3000; step++) {
    // Drawing a limit first keeps small sizes frequent. With one even draw up to 100,000, hardly
    // any request would fit into a pool item.
    const uint32_t limits[] = {8, 20, 20, 64, 300, 1100, 5000, 100000};
    const uint32_t size = 1 + random() % limits[random() % std::size(limits)];
    // Not 0, so that a block's contents differ from the zeros that new memory must hold.
    const auto number = static_cast<unsigned char>(1 + random() % 250);
    if (random() % 2) {
      auto* data = static_cast<unsigned char*>(takeAnyWay(from, size, random()));
      ASSERT_GE(getmem_size(data), size);
      ASSERT_EQ(std::count(data, data + getmem_size(data), 0), getmem_size(data));
      model->add(data, number);
      continue;
    }
    const Block block = model->remove(random);
    // With an empty model the block is null, and freemem accepts that.
    if (random() % 2 || !block.data) {
      freemem(block.data);
      continue;
    }
    auto* data = static_cast<unsigned char*>(relocmem(block.data, size));
    // When a block of 24 bytes grows to 100, the first 24 must keep the old number and the other
    // 76 must be 0. A smaller size keeps just what fits.
    const uint32_t kept = std::min(size, block.size);
    ASSERT_EQ(std::count(data, data + kept, block.number), kept);
    ASSERT_EQ(std::count(data + kept, data + size, 0), size - kept);
    model->add(data, number);
  }
}

struct Statistics {
  Statistics() { isKnown = memmgr_statistics(&blocks, &user, &system, nullptr) == 0; }
  uint32_t blocks, user, system;
  bool isKnown;
};

// Several threads allocate, resize and free blocks, also those of other threads.
void runTraces(int threadCount, btkPool* pool) {
  const Statistics before;
  const Sources from = {memmgr_arena_create(0, 0), pool};
  Model model;
  std::vector<std::thread> threads;
  for (int i = 0; i < threadCount; i++) threads.emplace_back(trace, &model, from, i);
  for (std::thread& thread : threads) thread.join();

  EXPECT_EQ(memmgr_check_pools(), 0);
  const Statistics meanwhile;
  // The model doesn't tell pool items from blocks, so its sums are compared only when there is no
  // pool. The differences leave out what the process had allocated before.
  if (meanwhile.isKnown && !pool) {
    EXPECT_EQ(meanwhile.blocks - before.blocks, model.count());
    EXPECT_EQ(meanwhile.user - before.user, model.bytes());
  }
  std::mt19937 random(1);
  while (void* data = model.remove(random).data) freemem(data);
  // The loop above has given back every item, so none is in use when its pool goes. freemem takes
  // items and blocks alike.
  pool_destroy(pool);
  const Statistics after;
  EXPECT_EQ(after.blocks, before.blocks);
  EXPECT_EQ(after.user, before.user);
}

TEST(Blocks, KeepWhatTheyHold) { runTraces(1, nullptr); }
TEST(Blocks, PassBetweenThreads) { runTraces(8, nullptr); }
TEST(Blocks, AndPoolItems) { runTraces(8, pool_create(20, 1000, 0)); }

TEST(Pooled, SmallBlocksFromPools) {
  // The result is set again at the end, so that later tests run with the setting they would have
  // had.
  const int32_t clumps = memmgr_set_clumps(1, 1);
  runTraces(8, nullptr);
  memmgr_set_clumps(clumps, 1);
}

TEST(Pooled, BlocksOfARegisteredSizeFromAPool) {
  memmgr_register_clump(5000);
  // 4,993 is the smallest size that rounds up to 5,000 in steps of 8, so it must get an item of
  // the registered size. 5,001 doesn't fit into one, and the block has to leave the pool.
  void* const block = getmem(4993);
  EXPECT_EQ(getmem_size(block), 5000u);
  EXPECT_EQ(static_cast<uint8_t*>(block)[-4], 's');  // 's' marks a pool item
  void* const larger = relocmem(block, 5001);
  EXPECT_NE(static_cast<uint8_t*>(larger)[-4], 's');
  freemem(larger);
  runTraces(8, nullptr);
}

TEST(Pooled, ArenasAreCountedOneByOne) {
  btkArena* const arena = memmgr_arena_create(0, 0);
  btkArenaStatistics master = {}, own = {};
  memmgr_visit_arenas(memmgr_arena_statistics, &master, 0);
  // The resized block must stay in its arena: one block of 200 bytes, and 216 with the 16 that the
  // manager adds. The sums of the visit before and after must not show it.
  void* const block = relocmem(memmgr_getmem(arena, 100), 200);
  memmgr_arena_statistics(arena, -1, &own);
  EXPECT_EQ(own.blocks, 1u);
  EXPECT_EQ(own.userBytes, 200u);
  EXPECT_EQ(own.systemBytes, 216u);
  btkArenaStatistics after = {};
  memmgr_visit_arenas(memmgr_arena_statistics, &after, 0);
  EXPECT_EQ(after.userBytes, master.userBytes);
  freemem(block);
  memmgr_arena_statistics(arena, -1, &own);  // the arena has no blocks any more
  // This is the 1 from the earlier call: asking about the empty arena doesn't reset the record.
  EXPECT_EQ(own.blocks, 1u);
}

btkMemoryHooks countingHooks = {};
// A plain int, so the count is right only if the hooks run one at a time.
int watched = 0;

void countBlocks(btkArena* arena, int32_t, void*) {
  btkMemoryHooks** hooks = nullptr;
  if (memmgr_debug_hooks(arena, &hooks)) *hooks = &countingHooks;
}

TEST(Pooled, HooksSeeEachBlockOfEightThreads) {
  countingHooks.attach = countBlocks;
  countingHooks.taken = [](btkArena*, btkMemoryHooks*, void*, const char*) -> uint32_t {
    watched++;
    return 1;
  };
  countingHooks.freed = [](btkArena*, btkMemoryHooks*, uint32_t) { watched--; };
  countBlocks(memmgr_master_arena(), 0, nullptr);
  void* block = getmem(8);
  EXPECT_EQ(watched, 1);
  runTraces(8, pool_create(20, 1000, 0));
  // Each block of the traces that was counted when taken must have been counted down when freed,
  // which leaves the one from above.
  EXPECT_EQ(watched, 1);
  freemem(block);

  // The master arena outlives this test, so its hooks are removed, but after the block is freed,
  // while they can still see it.
  btkMemoryHooks** hooks = nullptr;
  memmgr_debug_hooks(memmgr_master_arena(), &hooks);
  *hooks = nullptr;
}

TEST(Blocks, SizesAtTheLimits) {
  EXPECT_EQ(getmem(0), nullptr);
  EXPECT_EQ(getmem_size(nullptr), 0u);
  freemem(nullptr);
  pool_freemem(nullptr);
  void* block = relocmem(nullptr, 33);
  // A block that already has the room stays where it is, so the pointer is still valid for the
  // next call.
  EXPECT_EQ(relocmem(block, getmem_size(block)), block);
  EXPECT_EQ(relocmem(block, 0), nullptr);
}

TEST(Blocks, ThroughTheAllocationTable) {
  const btkAllocTable& table = *btk_alloc_table();
  const struct {
    const char* name;
    void* (*allocate)(size_t size);
    void* (*resize)(void* block, size_t size);
    void (*free)(void* block);
  } cases[] = {{"memory manager", table.allocate, table.resize, table.free},
               {"heap", table.heapAllocate, table.heapResize, table.heapFree}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Unlike getmem, the functions of the table must return a block for size 0, with at least one
    // byte to write to. The same holds for resizing to 0.
    void* block = c.allocate(0);
    ASSERT_NE(block, nullptr);
    memset(block, 'a', 1);
    block = c.resize(block, 100);
    EXPECT_EQ(*static_cast<char*>(block), 'a');
    block = c.resize(block, 0);
    ASSERT_NE(block, nullptr);
    c.free(block);
    c.free(nullptr);
    c.free(c.resize(nullptr, 8));
  }
}

TEST(Blocks, RefuseWhatDoesntFit32Bits) {
  // The lower 32 bits of this size are 8. If it were cut to them, both calls would succeed with a
  // block that is far too small.
  constexpr size_t kCut = (size_t{1} << 32) + 8;
  void* block = btk_malloc(8);
  EXPECT_EQ(btk_malloc(kCut), nullptr);
  EXPECT_EQ(btk_realloc(block, kCut), nullptr);
  // A resize that fails leaves the old block to its owner, so it still has to be freed.
  btk_free(block);
}

TEST(Blocks, DISABLED_LargeItems) {
  // The largest size that is accepted. The second call ends the process, so this runs in a child,
  // whose output must be that one message.
  pool_destroy(pool_create(262140, 0, 0));
  pool_create(262141, 0, 0);
}
TEST(Blocks, PoolItemsHaveALimit) {
  EXPECT_EQ(runChild("Blocks.DISABLED_LargeItems").output, "pool_create:  wrong item size");
}

// ---- Pages

TEST(Pages, TakeTheirSizes) {
  const struct {
    uint32_t asked, room;  // `room` 0: the request is refused
  } cases[] = {{0, 0},    {1, 16},    {100, 128},     {4096, 4096},
               {4097, 0}, {65535, 0}, {65536, 65536}, {65537, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.asked);
    auto* data = static_cast<char*>(pvtpgm_alloc(c.asked));
    ASSERT_EQ(data != nullptr, c.room > 0);
    if (!data) continue;
    EXPECT_EQ(reinterpret_cast<uintptr_t>(data) % c.room, 0u);
    EXPECT_EQ(std::count(data, data + c.room, 0), c.room);
    // Refused, as the size belongs to another kind of piece. The next call is refused for its
    // address, since a size of 0 stands for any.
    EXPECT_EQ(pvtpgm_free(data, 2 * c.room), 0);
    EXPECT_EQ(pvtpgm_free(data + 8, 0), 0);
    // The size that was asked for is enough: 100 frees the piece of 128.
    EXPECT_EQ(pvtpgm_free(data, c.asked), 1);
    EXPECT_EQ(pvtpgm_free(data, c.asked), 0);  // already freed
  }
}

// Allocates more than one region for most sizes, so that regions are created and freed.
TEST(Pages, ManyInAnyOrder) {
  std::mt19937 random(1);
  std::map<char*, uint32_t> pieces;
  for (int round = 0; round < 4; round++) {
    for (int i = 0; i < 3000; i++) {
      const uint32_t size = i % 30 == 0 ? 65536 : 1 + random() % 4096;
      auto* piece = static_cast<char*>(pvtpgm_alloc(size));
      memset(piece, 1, size);
      ASSERT_TRUE(pieces.emplace(piece, size).second);
    }
    for (auto at = pieces.begin(); at != pieces.end();) {
      // Taken before the erase, which makes `at` invalid.
      const auto next = std::next(at);
      ASSERT_TRUE(next == pieces.end() || at->first + at->second <= next->first);
      // Three rounds free about three quarters of the pieces, so that new ones fill the gaps. The
      // last round frees all.
      if (random() % 4 || round == 3) {
        EXPECT_EQ(pvtpgm_free(at->first, random() % 2 ? at->second : 0), 1);
        pieces.erase(at);
      }
      at = next;
    }
  }
  // The nine powers of two from 16 to 4,096, and 65,536. With every piece freed, no more than one
  // region for each size may be left.
  constexpr int32_t kSizes = 10;  // 16 to 4096 and 65536
  EXPECT_LE(pooled::shared->regions.count, kSizes) << "empty regions go back to the system";
}

}  // namespace
