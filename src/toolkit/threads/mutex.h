// Mutexes that know their owner. They are empty until threads are switched on (library.h), so code that has them costs
// next to nothing in a process with one thread.
//
//   const thrLocker locker(&mutex);
//
// A second lock of one that isn't recursive, and unlocking somebody else's, stop the process. What a thread of this
// library still holds when it ends is unlocked. A forked child has what the thread that forked it had locked.
#pragma once

#include "toolkit/core/lock.h"
#include "toolkit/threads/library.h"

class thrMutex : public thrBaseObject {
 public:
  explicit thrMutex(int32_t isRecursive = 0);
  ~thrMutex() override;
  operator thrMutex*() override { return this; }

  void Lock() {
    if (isOn()) lock();
  }
  void Unlock() {
    if (isOn()) unlock();
  }
  bool TryLock() { return isOn() && tryLock(); }  // false while threads are off

 protected:
  // A mutex that has worked once goes on doing so, or switching threads off would leave it locked.
  bool isOn() {
    const State state = state_.load(std::memory_order_relaxed);
    return state == State::On || (state == State::Waiting && turnOn());
  }

  // All levels of the calling thread: how many there were.
  uint32_t unlockAll();
  void lockTimes(uint32_t levels);

  // For the owner: the same, with the inner lock as it is.
  uint32_t dropLevels();
  void takeLevels(uint32_t levels);

  btkThrMutex* const
      inner_;  // its owner has it once, however many levels there are; null without memory

 private:
  friend void thrReleaseThreadMutexes(uint32_t thread);
  friend void thrKeepMutexesInChild();
  enum class State : uint8_t { None, Waiting, On };  // None: not yet, or no longer there

  bool turnOn();
  void lock();
  void unlock();
  bool tryLock();
  bool isMine() const;

  thrMutex* previous_;  // all that there are
  thrMutex* next_ = nullptr;
  std::atomic<uint32_t> owner_{0};
  uint32_t levels_ = 0;
  const bool isRecursive_;
  std::atomic<State> state_{State::None};
};

// For static variables.
class MT_LIBRARY_GUARD : public thrMutex {
 public:
  MT_LIBRARY_GUARD() : thrMutex(1) {}
};

class thrLocker {
 public:
  explicit thrLocker(thrMutex* mutex) : mutex_(mutex) { mutex_->Lock(); }
  ~thrLocker() { mutex_->Unlock(); }
  thrLocker(const thrLocker&) = delete;

 private:
  thrMutex* const mutex_;
};

void thrReleaseMyMutexes();                     // however often they are locked
void thrReleaseThreadMutexes(uint32_t thread);  // misuse for another thread that holds any
void thrAbortBadMutexUse();

// ---- By pointer

inline thrMutex* thrMutexCreate() { return new thrMutex; }  // null without memory
inline thrMutex* thrMutexCreateRecursive() { return new thrMutex(1); }
inline thrMutex* thrMutexNewInto(thrMutex** mutex) { return *mutex = thrMutexCreate(); }
inline thrMutex* thrMutexNewRecursiveInto(thrMutex** mutex) {
  return *mutex = thrMutexCreateRecursive();
}
inline thrMutex* thrMutexInitRecursive(void* memory) { return new (memory) thrMutex(1); }
inline void thrMutexDelete(thrMutex** mutex) { btkDestroy(mutex); }
inline void thrMutexLock(thrMutex* mutex) { mutex->Lock(); }
inline void thrMutexUnlock(thrMutex* mutex) { mutex->Unlock(); }
inline bool thrMutexTryLock(thrMutex* mutex) { return mutex->TryLock(); }
