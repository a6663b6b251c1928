// A shared library that uses threads. threads_test.cpp loads and unloads it.
#include <atomic>
#include <memory>
#include <vector>

#include "toolkit/processes/commands.h"
#include "toolkit/threads/local.h"
#include "toolkit/threads/mutex.h"
#include "toolkit/threads/test_thread.h"

extern "C" __attribute__((visibility("default"))) int runThreads() {
  thrEnableThreading();
  static thrMutex mutex;
  static thrLocalObject local;
  std::atomic<int> runs{0};
  std::vector<std::unique_ptr<TestThread>> threads;
  for (int i = 0; i < 8; i++) {
    const uint32_t stack = i % 2 == 0 ? 0 : 1 << 20;
    threads.push_back(std::make_unique<TestThread>(
        [&] {
          mutex.Lock();
          local.SetValue(&runs);
          runs++;
        },
        stack));
  }
  threads.clear();
  // Start a program in the background. When this shared library is unloaded, that has to wait until
  // the program has ended.
  btk_run_detached("sleep 0.1", false, false);
  return runs;
}
