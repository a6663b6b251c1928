/*
 * Takes one region through reserving, committing, decommitting and releasing, probing between the
 * steps which pages can be read, and then checks that a heap block keeps its size and bytes while
 * it grows.
 */
#include "platform/win/memory.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdint>
#include <cstring>

using namespace win;

namespace {

// The system says so where the process itself would end.
bool isReadable(const void* address) {
  int ends[2];
  if (pipe(ends) != 0) return false;
  // write() fails with EFAULT where the page can't be read, while loading the byte here would
  // raise a signal.
  const bool readable = write(ends[1], address, 1) == 1;
  close(ends[0]);
  close(ends[1]);
  return readable;
}

}  // namespace

TEST(Pages, AreReservedCommittedAndGivenBackApart) {
  constexpr size_t kPage = 4096;
  auto* const region = static_cast<char*>(VirtualReserve(REGION_STEP + 1));
  auto* const other = static_cast<char*>(VirtualReserve(1));
  ASSERT_NE(region, nullptr);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(region) % REGION_STEP, 0u);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(other) % REGION_STEP, 0u);
  EXPECT_FALSE(isReadable(region));

  // Opens pages 1 and 2 of the region; their neighbours 0 and 3 must stay closed.
  EXPECT_TRUE(VirtualCommit(region + kPage, 2 * kPage));
  EXPECT_FALSE(isReadable(region));
  EXPECT_FALSE(isReadable(region + 3 * kPage));
  memset(region + kPage, 'x', 2 * kPage);
  EXPECT_TRUE(VirtualDecommit(region + kPage, kPage));
  EXPECT_FALSE(isReadable(region + kPage));
  EXPECT_EQ(region[2 * kPage], 'x');
  // The range covers a decommitted page, which comes back as zeros, and a committed one, which
  // must keep its bytes.
  EXPECT_TRUE(VirtualCommit(region + kPage, 2 * kPage));
  EXPECT_EQ(region[kPage], 0);
  EXPECT_EQ(region[2 * kPage], 'x') << "what is committed stays";

  EXPECT_TRUE(VirtualRelease(region));
  EXPECT_FALSE(isReadable(region + 2 * kPage));
  EXPECT_FALSE(VirtualRelease(region));
  EXPECT_TRUE(VirtualRelease(other));
  EXPECT_EQ(VirtualReserve(SIZE_MAX), nullptr);
}

TEST(Heap, BlocksKnowTheirSize) {
  char* block = static_cast<char*>(HeapAlloc(5));
  EXPECT_EQ(HeapSize(block), 5u);
  memcpy(block, "abcde", 5);
  // With a head of 16 bytes the sum would wrap around to 7. The refusal must leave the block
  // intact, since the next call enlarges it.
  EXPECT_EQ(HeapReAlloc(block, SIZE_MAX - 8), nullptr);
  block = static_cast<char*>(HeapReAlloc(block, 100000));
  EXPECT_EQ(HeapSize(block), 100000u);
  EXPECT_EQ(memcmp(block, "abcde", 5), 0);
  HeapFree(block);
  HeapFree(nullptr);
}
