#include "toolkit/threads/semaphore.h"

#include "platform/win/handle.h"
#include "platform/win/wait.h"
#include "toolkit/sandbox/controller.h"

thrSemaphore::thrSemaphore() : handle_(win::CreateSemaphore(0, 65535)) {}
thrSemaphore::~thrSemaphore() { win::CloseHandle(handle_); }

// In a replay the recording says when threads go on.
void thrSemaphore::Increment() {
  if (!thrThreadingEnabled()) return;
  btkSbController* const controller = btkSbController::Instance();
  if (controller && btkSbFlags() & BTK_SB_REPLAY) {
    controller->EnterReplay("SemIncrement");
  } else {
    win::ReleaseSemaphore(handle_, 1);
  }
  if (controller && btkSbFlags() & BTK_SB_RECORD) controller->EndCall("SemIncrement", {});
}

bool thrSemaphore::TimedDecrement(const btkTimeVal& limit) {
  if (!thrThreadingEnabled()) return false;
  struct Waiter {
    explicit Waiter(std::atomic<uint32_t>& count) : count(count) { count++; }
    ~Waiter() { count--; }
    std::atomic<uint32_t>& count;
  };
  const Waiter waiter(waiters_);
  btkSbController* const controller = btkSbController::Instance();
  const btkSbNested nested;
  uint32_t result = win::WAIT_DONE;
  if (controller && btkSbFlags() & BTK_SB_REPLAY) {
    btkSbRecord record = controller->EnterReplay("SemDecrement");
    result = static_cast<uint32_t>(record.getNumber());
  } else {
    result = win::WaitForSingleObject(handle_, limit.ToWait());
  }
  if (controller && btkSbFlags() & BTK_SB_RECORD) {
    btkSbRecord record;
    record.putNumber(result);
    controller->EndCall("SemDecrement", record);
  }
  return result != win::WAIT_TIMED_OUT;
}

uint32_t thrSemaphore::Waiters() const { return thrThreadingEnabled() ? waiters_.load() : 0; }
