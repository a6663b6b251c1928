#include "toolkit/report/fork_lock.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <mutex>
#include <thread>
#include <vector>

namespace {

constinit btkForkLock lock;

TEST(ForkLock, IsHeldByOneThread) {
  int count = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; i++) {
    threads.emplace_back([&] {
      for (int k = 0; k < 1000; k++) {
        const std::lock_guard outer(lock), inner(lock);
        count++;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count, 4000);

  const std::lock_guard guard(lock);
  std::thread([] { EXPECT_FALSE(lock.try_lock()); }).join();
}

TEST(ForkLock, IsFreeInAForkedChild) {
  const std::lock_guard guard(lock);
  std::thread([] {
    const pid_t child = fork();
    if (child == 0) {
      alarm(10);
      const std::lock_guard own(lock);
      _exit(0);
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_FALSE(lock.try_lock()) << "the parent's was taken";
  }).join();
}

}  // namespace
