// For tests: a thread that runs a function as soon as it is constructed.
#pragma once

#include <functional>

#include "toolkit/threads/thread.h"

class TestThread : public thrThread {
 public:
  explicit TestThread(std::function<void()> function, uint32_t stackSize = 0)
      : function_(std::move(function)) {
    if (!StartThread(JOINABLE, stackSize, THR_PRIORITY_DEFAULT)) abort();
  }
  ~TestThread() override { Wait(); }
  void Run() override { function_(); }

 private:
  const std::function<void()> function_;
};

// False if tests with forks have to be left out: the thread sanitizer confuses locks and threads of
// a forked child with those of its parent.
#ifdef __SANITIZE_THREAD__
inline constexpr bool kKnowsForks = false;
#else
inline constexpr bool kKnowsForks = true;
#endif
