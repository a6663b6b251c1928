#include "toolkit/threads/mutex.h"

#include <pthread.h>

#include <mutex>
#include <utility>
#include <vector>

#include "platform/win/thread.h"

namespace {

// `newest` is the mutex that was constructed last. All mutexes are linked to it in the order of
// their construction. `listLock` protects this list.
constinit std::mutex listLock;
constinit thrMutex* newest = nullptr;

}  // namespace

thrMutex::thrMutex(int32_t isRecursive) : inner_(new btkThrMutex), isRecursive_(isRecursive == 1) {
  const std::lock_guard lock(listLock);
  previous_ = newest;
  if (previous_) previous_->next_ = this;
  newest = this;
  state_ = State::Waiting;
}

// While the process exits, destructors may still lock static mutexes, and running threads may hold
// them. So the inner lock is only deleted if it is free.
thrMutex::~thrMutex() {
  state_ = State::None;
  {
    const std::lock_guard lock(listLock);
    if (previous_) previous_->next_ = next_;
    (next_ ? next_->previous_ : newest) = previous_;
  }
  // Call the system directly. btkThrMutex would record these calls for a later replay
  // (sandbox/controller.h), but a forked child, which isn't recorded, also gets here.
  win::CriticalSection* const section = inner_ ? inner_->NativeHandle() : nullptr;
  if (!section || !win::TryEnterCriticalSection(section)) return;
  win::LeaveCriticalSection(section);
  delete inner_;
}

// ---- Forks

// Called in the child after a fork. The child's only thread keeps the mutexes it had locked. It has
// a new id there, so the system would refuse to unlock them; therefore they are initialised and
// locked again.
void thrKeepMutexesInChild() {
  for (thrMutex* mutex = newest; mutex; mutex = mutex->previous_) {
    win::CriticalSection* const section =
        mutex->isMine() && mutex->inner_ ? mutex->inner_->NativeHandle() : nullptr;
    if (!section) continue;
    win::InitializeCriticalSection(section);
    win::EnterCriticalSection(section);
  }
  listLock.unlock();
}

namespace {

__attribute__((constructor)) void watchForksOfMutexes() {
  pthread_atfork([] { listLock.lock(); }, [] { listLock.unlock(); }, thrKeepMutexesInChild);
}

}  // namespace

// ---- Locking and unlocking

bool thrMutex::turnOn() {
  if (!thrThreadingEnabled()) return false;
  state_.store(State::On, std::memory_order_relaxed);
  return true;
}

bool thrMutex::isMine() const {
  return owner_.load(std::memory_order_relaxed) == win::GetCurrentThreadId();
}

void thrMutex::lock() {
  const uint32_t thread = win::GetCurrentThreadId();
  if (owner_.load(std::memory_order_relaxed) == thread) {
    if (!isRecursive_) return thrAbortBadMutexUse();
    levels_++;
    return;
  }
  if (inner_) inner_->Lock();
  owner_.store(thread, std::memory_order_relaxed);
  levels_ = 1;
}

bool thrMutex::tryLock() {
  if (isMine()) {
    if (isRecursive_) {
      levels_++;
    } else {
      thrAbortBadMutexUse();
    }
    return isRecursive_;
  }
  if (!inner_ || !inner_->TryLock()) return false;
  takeLevels(1);
  return true;
}

void thrMutex::unlock() {
  if (!isMine()) return thrAbortBadMutexUse();
  if (levels_ > 1) {
    levels_--;
    return;
  }
  dropLevels();
  if (inner_) inner_->Unlock();
}

uint32_t thrMutex::dropLevels() {
  owner_.store(0, std::memory_order_relaxed);
  return std::exchange(levels_, 0);
}

void thrMutex::takeLevels(uint32_t levels) {
  owner_.store(win::GetCurrentThreadId(), std::memory_order_relaxed);
  levels_ = levels;
}

uint32_t thrMutex::unlockAll() {
  if (!isMine()) return 0;
  const uint32_t levels = dropLevels();
  if (inner_) inner_->Unlock();
  return levels;
}

void thrMutex::lockTimes(uint32_t levels) {
  if (levels == 0) return;
  if (inner_) inner_->Lock();
  takeLevels(levels);
}

void thrReleaseMyMutexes() { thrReleaseThreadMutexes(win::GetCurrentThreadId()); }

void thrReleaseThreadMutexes(uint32_t thread) {
  std::vector<thrMutex*> held;
  {
    const std::lock_guard lock(listLock);
    for (thrMutex* mutex = newest; mutex; mutex = mutex->previous_) {
      if (mutex->owner_.load(std::memory_order_relaxed) == thread) held.push_back(mutex);
    }
  }
  if (!held.empty() && thread != win::GetCurrentThreadId()) return thrAbortBadMutexUse();
  for (auto mutex = held.rbegin(); mutex != held.rend(); ++mutex) (*mutex)->unlockAll();
}

void thrAbortBadMutexUse() {
  thrAbortMsg("Thread can't lock non-recursive mutex twice or unlock non-locked mutex");
}
