/*
 * Tests that variables set through PutEnv hide those of the host without changing them, and that
 * threads can read while others write or while the process exits. The exit test runs in a child
 * process, so its variables don't reach the other tests.
 */
#include "platform/plat/env.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <thread>

namespace {

size_t Count(const std::string& entry) {
  const std::vector<std::string> all = plat::Environment();
  return static_cast<size_t>(std::count(all.begin(), all.end(), entry));
}

TEST(Environment, WhatIsSetHidesTheHostsAndLeavesItAlone) {
  setenv("PLAT_TEST", "host", 1);
  EXPECT_STREQ(plat::GetEnv("PLAT_TEST"), "host");
  EXPECT_TRUE(plat::PutEnv("PLAT_TEST=1=2"));
  const char* held = plat::GetEnv("PLAT_TEST");
  EXPECT_EQ(Count("PLAT_TEST=1=2"), 1U);
  EXPECT_EQ(Count("PLAT_TEST=host"), 0U);
  EXPECT_TRUE(plat::PutEnv("PLAT_TEST="));
  EXPECT_EQ(plat::GetEnv("PLAT_TEST"), nullptr);
  EXPECT_EQ(Count("PLAT_TEST="), 0U);
  EXPECT_EQ(Count("PLAT_TEST=host"), 0U);
  // The pointer was fetched before the variable was removed, and its text must still be readable.
  EXPECT_STREQ(held, "1=2");
  EXPECT_STREQ(getenv("PLAT_TEST"), "host");
  EXPECT_FALSE(plat::PutEnv("=x"));
  EXPECT_FALSE(plat::PutEnv("x"));
  unsetenv("PLAT_TEST");
}

// This object is made before any variable is set, so its destructor runs after
// those of the variables.
struct LastToEnd {
  ~LastToEnd() {
    // Keeps the exiting process alive for 20 ms, so that the detached thread goes on reading after
    // earlier destructors have run.
    if (isWanted) usleep(20000);
  }
  bool isWanted = false;
} lastToEnd;

TEST(Environment, ThreadsReadItWhileTheProcessExits) {
  const auto exitAtWork = [] {
    lastToEnd.isWanted = true;
    for (int i = 0; i < 50; i++) plat::PutEnv(("PLAT_TEST_" + std::to_string(i) + "=1").c_str());
    std::thread([] {
      while (plat::GetEnv("PLAT_TEST_7")) continue;
      // Reached only if the variable disappears during the exit. The process then ends by a signal
      // instead of with code 0, and the test fails.
      abort();
    }).detach();
    exit(0);
  };
  EXPECT_EXIT(exitAtWork(), testing::ExitedWithCode(0), "");
}

// If PutEnv changed the process's own environment, the reading thread would crash this test.
TEST(Environment, TheHostReadsWhileVariablesAreSet) {
  std::atomic<bool> done = false;
  std::atomic<int> wrong = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; i++) {
    threads.emplace_back([&] {
      while (!done) wrong += getenv("PLAT_TEST_0") != nullptr;
    });
  }
  for (int i = 0; i < 4; i++) {
    threads.emplace_back([&wrong, i] {
      const std::string name = "PLAT_TEST_" + std::to_string(i);
      for (int value = 1; value <= 1000; value++) {
        const std::string text = std::to_string(value);
        plat::PutEnv((name + "=" + text).c_str());
        // Each writer has a name of its own, so it must read back exactly what it has just set.
        wrong += plat::GetEnv(name.c_str()) != text;
      }
    });
  }
  // Threads 8 to 11 are the writers. They are joined before `done` is set, so the readers keep
  // running until the last write.
  for (size_t i = 8; i < threads.size(); i++) threads[i].join();
  done = true;
  for (size_t i = 0; i < 8; i++) threads[i].join();
  EXPECT_EQ(wrong, 0);
}

}  // namespace
