#include "toolkit/sandbox/mutex.h"

#include "toolkit/sandbox/recording.h"

void btkSbThrMutexImpl::number(btkSbController* controller) {
  controller->Call(
      "MutexID", nullptr, [this] { id_ = btkSbNow->mutexes++; },
      [this](btkSbRecord& record) {
        record.number(id_);
        record.errors();
      });
}

// The step of a thread that gets the lock comes after the steps that its last owner took with it. So in a replay
// nobody waits for a lock whose owner waits for his turn.
bool btkSbThrMutexImpl::enter(btkSbController* controller, btkThrMutex& lock, bool waits) {
  constexpr int32_t kRefused = -1;
  int32_t count = kRefused;
  const auto take = [&] {
    if (waits) lock.Lock();
    if (waits || lock.TryLock()) count = count_;
  };
  controller->Call("mutex_lock", nullptr, take, [&](btkSbRecord& record) {
    record.number(count);
    record.same("mutex", id_);
    if (!record.isReading() || count == kRefused) return;
    lock.Lock();
    if (count != count_) record.fail("other threads have locked the mutex");
  });
  if (count == kRefused) return false;
  count_++;
  return true;
}

bool btkSbThrMutexImpl::sleep(btkSbController* controller, btkThrMutex& lock,
                              const std::function<bool()>& wait) {
  bool result = false;
  if (btkSbIsReplay()) lock.Unlock();
  controller->Call(
      "mutex_wait", nullptr, [&] { result = wait(); },
      [&](btkSbRecord& record) {
        if (record.isReading()) lock.Lock();
        record.tag(result);
      });
  return result;
}
