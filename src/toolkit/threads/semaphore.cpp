#include "toolkit/threads/semaphore.h"

#include "platform/win/handle.h"
#include "platform/win/wait.h"
#include "toolkit/sandbox/controller.h"

thrSemaphore::thrSemaphore() : handle_(win::CreateSemaphore(0, 65535)) {}
thrSemaphore::~thrSemaphore() { win::CloseHandle(handle_); }

// Increases the value, so that a waiting thread can go on. If the run of the program is being
// recorded (sandbox/controller.h), this call is recorded first, since it has to come before the
// calls of that thread. When a recorded run is replayed, nothing is increased: the recording
// decides when threads go on.
void thrSemaphore::Increment() {
  if (!thrThreadingEnabled()) return;
  btkSbSoftSync("SemIncrement");
  if (!btkSbController::Instance() || !btkSbIsReplay()) win::ReleaseSemaphore(handle_, 1);
}

bool thrSemaphore::TimedDecrement(const btkTimeVal& limit) {
  if (!thrThreadingEnabled()) return false;
  struct Waiter {
    explicit Waiter(std::atomic<uint32_t>& count) : count(count) { count++; }
    ~Waiter() { count--; }
    std::atomic<uint32_t>& count;
  };
  const Waiter waiter(waiters_);
  uint32_t result = win::WAIT_DONE;
  btkSbCall(
      "SemDecrement", [&] { result = win::WaitForSingleObject(handle_, limit.ToWait()); },
      [&](btkSbRecord& record) {
        record.number(result);
        record.errors();
      });
  return result != win::WAIT_TIMED_OUT;
}

uint32_t thrSemaphore::Waiters() const { return thrThreadingEnabled() ? waiters_.load() : 0; }
