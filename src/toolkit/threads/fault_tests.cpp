#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "toolkit/core/abort.h"
#include "toolkit/processes/trace_log.h"
#include "toolkit/threads/thread.h"

namespace {

constexpr size_t kBlock = 0x100000, kMostMemory = 256 * kBlock;

void writeToNull() {
  volatile int* volatile nowhere = nullptr;
  *nowhere = 1;
}

// Allocates memory up to kMostMemory and then fails. It must not use up the whole memory of the
// system, which could end other programs then.
void takeAllMemory() {
  puts("Allocating memory...");
  fflush(stdout);
  for (size_t taken = 0;; taken += kBlock) {
    volatile char* const block = taken < kMostMemory ? static_cast<char*>(malloc(kBlock)) : nullptr;
    for (size_t i = 0; i < kBlock; i += 4096) block[i] = 1;
    std::this_thread::yield();
  }
}

// Calls itself until the stack is full. Using the buffer after the call keeps the compiler from
// turning the recursion into a loop.
__attribute__((noinline)) int fillStack(int depth) {
  volatile char text[1024];
  snprintf(const_cast<char*>(text), sizeof(text), "%d", depth);
  return depth < 0 ? 0 : fillStack(depth + 1) + text[0];
}

class FaultyThread : public thrThread {
 public:
  explicit FaultyThread(int32_t fault) : fault_(fault) {}
  void Run() override { btk_dbg_test_exceptions_this_thread(fault_); }

 private:
  const int32_t fault_;
};

}  // namespace

void btk_dbg_test_exceptions_this_thread(int32_t fault) {
  switch (fault) {
    case BTK_FAULT_NULL:
      return writeToNull();
    case BTK_FAULT_EXCEPTION:
      throw "dbg test exception";
    case BTK_FAULT_ABORT:
      return btk_abort("dbg test BTK_ABORT", __func__, "zaderiv/baselib/baselibsrc/btkaborttest",
                       __LINE__);
    case BTK_FAULT_HANG:
      for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
    case BTK_FAULT_MEMORY:
      return takeAllMemory();
    case BTK_FAULT_C_ABORT:
      abort();
    case BTK_FAULT_STACK:
      fillStack(0);
  }
}

void btkDbgTestExceptions(int32_t place, int32_t fault) {
  if (place == BTK_FAULT_HERE) btk_dbg_test_exceptions_this_thread(fault);
  if (place != BTK_FAULT_IN_A_THREAD) return;
  FaultyThread thread(fault);
  if (thread.Start(thrThread::JOINABLE)) thread.Wait();
}
