/*
 * Tests the hand-over between the thread that adds work items and the threads that carry them out.
 * The functions passed to add() leave their traces in local variables, which the tests read once
 * finish() has returned or the pipeline is gone. Order, messages, pool blocks, an exception and
 * the locale are followed this way.
 */
#include "foundation/dpg/pipeline.h"

#include <gtest/gtest.h>
#include <locale.h>

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/pool.h"

namespace {

// Worker threads allocate blocks that the main thread frees, and the other way round.
TEST(dpgPipeline, ResultsAndMessagesComeInOrder) {
  constexpr int kItems = 200, kBlocks = 3000;
  const uint32_t live = dpgPoolLiveCount(3);
  std::vector<int> order;
  testing::internal::CaptureStderr();
  {
    // The inner block ends the pipeline before the pool count is read, because a worker's count
    // joins the total only when its dpgPoolThread is destroyed.
    dpgPipeline pipeline(8, 50);
    for (int i = 0; i < kItems; i++) {
      auto blocks = std::make_shared<std::vector<void*>>();
      for (int k = 0; k < kBlocks; k++) blocks->push_back(dpgPoolAlloc(3, false));
      const auto work = [=] {
        for (void*& block : *blocks) {
          dpgPoolFree(block, 3);
          block = dpgPoolAlloc(3, true);
          static_cast<int*>(block)[0] = i;
        }
        dpgWarning(1, "item %d\n", i);
      };
      // Sizes run from 0 to 59. Those from 51 on exceed the limit of 50, so they rely on the rule
      // that one item is always accepted.
      pipeline.add(i % 60, work, [&order, blocks, i] {
        order.push_back(i);
        for (void* block : *blocks) {
          EXPECT_EQ(static_cast<int*>(block)[0], i);
          dpgPoolFree(block, 3);
        }
      });
    }
    pipeline.finish();
  }
  std::string expected;
  for (int i = 0; i < kItems; i++) {
    expected += std::string(dpgProgramNameGet()) + " Warning: item " + std::to_string(i) + "\n";
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), expected);
  ASSERT_EQ(order.size(), size_t{kItems});
  EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
  EXPECT_EQ(dpgPoolLiveCount(3), live);
}

TEST(dpgPipeline, AFailureComesOutAndTheRestIsDropped) {
  int done = 0;
  const auto countDone = [&done] { done++; };
  const auto addAll = [&](dpgPipeline* pipeline) {
    const auto fail = [] { throw std::runtime_error("lost"); };
    const auto succeed = [] {};
    pipeline->add(1, fail, countDone);  // throws here if there is only one core
    for (int i = 0; i < 5; i++) pipeline->add(1, succeed, countDone);
    pipeline->finish();
  };
  {
    dpgPipeline pipeline(2, 1000);
    EXPECT_THROW(addAll(&pipeline), std::runtime_error);
  }
  // Later items may have done their work, but their turn comes after the failed one. Checking
  // after the destructor covers the dropped items too.
  EXPECT_EQ(done, 0);
}

// The host may use a locale with a decimal comma, and its other threads keep it
// while the pipeline works.
TEST(dpgPipeline, TheHostsLocaleStaysOutsideOfTheWork) {
  // With a null argument, uselocale changes nothing. LC_GLOBAL_LOCALE means that the thread has no
  // locale of its own.
  const auto isPlain = [] { return uselocale(nullptr) != LC_GLOBAL_LOCALE; };
  bool here = false;
  bool there = false;
  dpgGuard(false, [&] {
    here = isPlain();
    dpgPipeline pipeline(1, 1000);
    pipeline.add(
        1, [&] { there = isPlain(); }, [] {});
    pipeline.finish();
    return true;
  });
  EXPECT_TRUE(here);
  EXPECT_TRUE(there);
  EXPECT_FALSE(isPlain());
}

}  // namespace
