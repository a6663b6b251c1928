/*
 * Tests zones, the zones of threads, block lists and stores that can be suppressed. Many checks
 * compare addresses: a piece that comes back at an earlier address shows that its memory was
 * released and used again. Others compare byte counts, in which each piece is rounded up to a
 * multiple of 8.
 */
#include "toolkit/memory/zone.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <csignal>
#include <random>
#include <thread>
#include <vector>

#include "toolkit/memory/block_list.h"
#include "toolkit/test_child.h"

namespace {

struct Piece {
  char* data;
  int size;
  char fill;
};

bool isWhole(const Piece& piece) {
  return std::count(piece.data, piece.data + piece.size, piece.fill) == piece.size;
}

// Each piece is filled with its own value, which changes if pieces overlap or
// are released too early.
TEST(Zones, KeepEachPieceUntilItIsReleased) {
  // Large pages are allowed in each round, because pieces of up to 600 bytes don't fit into pages
  // of 200. The flags also seed the random numbers, so a failure can be repeated.
  for (const uint32_t flags : {0U, uint32_t{BTK_ZONE_MARKS}, uint32_t{BTK_ZONE_OWNED}}) {
    std::mt19937 random(flags);
    btkZone* zone = zone_create(nullptr, 200, flags | BTK_ZONE_LARGE_PAGES);
    std::vector<Piece> pieces;
    for (int step = 0; step < 5000; step++) {
      if (flags & BTK_ZONE_MARKS && !pieces.empty() && random() % 20 == 0) {
        const size_t kept = random() % pieces.size();
        zone_release_to(zone, pieces[kept].data);
        // The piece at the mark is released too, so only the pieces before it remain.
        pieces.resize(kept);
      } else if (random() % 500 == 0) {
        zone_reset(zone);
        pieces.clear();
      } else {
        const int size = random() % 10 ? 1 + random() % 60 : 1 + random() % 600;
        auto* data = static_cast<char*>(zone_getmem(zone, size));
        // Released memory is overwritten with 0xFF, so this fails if a piece is reused without
        // being cleared.
        ASSERT_EQ(std::count(data, data + size, 0), size);
        // The value is between 1 and 100, never 0, so it differs from fresh memory.
        pieces.push_back({data, size, static_cast<char>(step % 100 + 1)});
        memset(data, pieces.back().fill, size);
      }
      uint32_t used = 0;
      for (const Piece& piece : pieces) used += (piece.size + 7) / 8 * 8;
      ASSERT_EQ(zone_used(zone), used) << "after step " << step;
      // Looks at the contents only in every 50th step, as that reads all pieces. In other steps
      // the range is empty and the check passes.
      const size_t checked = step % 50 ? 0 : pieces.size();
      ASSERT_TRUE(std::all_of(pieces.begin(), pieces.begin() + checked, isWhole));
    }
    zone_destroy(zone);
  }
}

TEST(Zones, ReleaseWhatCameAfterAMark) {
  btkZone* zone = zone_create(nullptr, 100, BTK_ZONE_MARKS);
  void* first = zone_getmem(zone, 60);
  void* second = zone_getmem(zone, 90);  // doesn't fit into the first page
  zone_getmem(zone, 30);                 // fills the first page
  // With marks, new pieces come only from the newest page, so these three lie on three pages.
  EXPECT_EQ(zone_used(zone), 64u + 96u + 32u);
  zone_release_to(zone, second);
  EXPECT_EQ(zone_getmem(zone, 90), second);
  zone_release_to(zone, first);
  EXPECT_EQ(zone_used(zone), 0u);
  EXPECT_EQ(zone_getmem(zone, 60), first);
  zone_destroy(zone);
}

TEST(Zones, FillTheirPages) {
  btkZone* zone = zone_create(nullptr, 100, 0);
  // Each piece takes 8 bytes. Twelve fill 96 of the first 100, and the thirteenth needs a second
  // page, which leaves 4 + 92 = 96 bytes free.
  for (int i = 0; i < 13; i++) zone_getmem(zone, 1);
  uint32_t pages = 0, used = 0, free = 0;
  zone_report(zone, &pages, &used, &free, 0);
  EXPECT_EQ(pages, 2u);
  EXPECT_EQ(used, 104u);
  EXPECT_EQ(free, 96u);
  EXPECT_EQ(zone_arena(zone), memmgr_current_arena());
  zone_destroy(zone);
}

// ---- A zone for each thread

TEST(ThreadZones, BelongToTheirThread) {
  create_w_zone();
  void* mine = w_getmem(8);
  std::thread([mine] {
    init_w_getmem();
    create_w_zone();
    EXPECT_NE(w_getmem(8), mine);
    delete_w_zone();
  }).join();
  init_w_getmem();  // the zone exists already
  EXPECT_EQ(static_cast<char*>(w_getmem(3)), static_cast<char*>(mine) + 8);
  EXPECT_EQ(w_getmem(0), nullptr);
  EXPECT_EQ(w_getmem(1), mine);
  delete_w_zone();
  // Called once despite several calls of init_w_getmem, which sets a flag and doesn't count.
  destroy_w_getmem();
}

// Aborts the process, so it is disabled here and run by name from EndOnce.
TEST(ThreadZones, DISABLED_EndTwice) {
  init_w_getmem();
  destroy_w_getmem();
  destroy_w_getmem();
}
TEST(ThreadZones, EndOnce) {
  const ChildResult child = runChild("ThreadZones.DISABLED_EndTwice");
  EXPECT_NE(child.output.find("Attempt to delete w_zone_key twice"), child.output.npos);
  EXPECT_EQ(child.status, 128 + SIGABRT);
}

// ---- Block lists

TEST(BlockList, CutsItsBlocks) {
  void* list = nullptr;
  auto* first = static_cast<char*>(block_getmem(&list, 1, 64, 0));
  for (int i = 1; i < 8; i++) EXPECT_EQ(block_getmem(&list, 8, 64, 0), first + 8 * i);
  auto* second = static_cast<char*>(block_getmem(&list, 8, 64, 0));
  EXPECT_FALSE(second >= first && second < first + 64);

  void* piece = block_getmem(&list, 24, 64, 32);  // the rest of the block is reserved
  EXPECT_EQ(piece, second + 8);
  // The expected results are the bytes in use in the second block: 8 + 24 - 24 = 8, then 8 + 16 -
  // 3 = 21, which becomes 24.
  EXPECT_EQ(block_truncate(&list, 24), 8u);
  EXPECT_EQ(block_getmem(&list, 16, 64, 0), piece);
  EXPECT_EQ(block_truncate(&list, 3), 24u);  // rounded up, so that the next piece is aligned
  block_free_all(&list, 64);
  EXPECT_EQ(list, nullptr);
}

TEST(BlockList, RefusesWhatNoBlockHolds) {
  void* list = nullptr;
  testing::internal::CaptureStdout();
  EXPECT_EQ(block_getmem(&list, 70000, 0, 0), nullptr);
  // In 32 bits, 8 + UINT32_MAX would wrap around to 7 and seem to fit.
  EXPECT_EQ(block_getmem(&list, 8, 64, UINT32_MAX), nullptr);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "block_getmem: requested size larger than block!\n"
            "block_getmem: requested size larger than block!\n");
  EXPECT_EQ(list, nullptr);
  EXPECT_EQ(block_truncate(&list, 8), 0u);
}

TEST(Stores, CanBeSuppressed) {
  uint32_t small = 1;
  uint64_t large = 1;
  EXPECT_EQ(store_suppress_set(1), 0);
  store_u32_unless_suppressed(&small, 2);
  store_u64_unless_suppressed(&large, 2);
  EXPECT_EQ(small + large, 2u);
  // Returns the previous setting and ends the suppression, which would otherwise still apply to
  // the stores below.
  EXPECT_EQ(store_suppress_set(0), 1);
  store_u32_unless_suppressed(&small, 2);
  store_u64_unless_suppressed(&large, 2);
  EXPECT_EQ(small + large, 4u);
  EXPECT_EQ(store_u32_unless_suppressed(nullptr, 2), 0);
}

}  // namespace
