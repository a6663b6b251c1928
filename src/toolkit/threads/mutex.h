// Mutexes that know their owner. Until threads are switched on (library.h) they have no effect, so
// they cost almost nothing in a process with a single thread.
//
//   const thrLocker locker(&mutex);
//
// Locking a non-recursive mutex twice, or unlocking a mutex of another thread, aborts the process.
// When a thread of this library ends, its mutexes are unlocked. After a fork, the child holds the
// mutexes that the forking thread had locked.
#pragma once

#include "toolkit/locks/lock.h"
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
  bool TryLock() { return isOn() && tryLock(); }  // false while threads are switched off

 protected:
  // Returns whether the mutex has an effect. Before threads are switched on, it has none. Once it
  // was used with threads switched on, it always has; otherwise switching threads off would leave
  // it locked for ever.
  bool isOn() {
    const State state = state_.load(std::memory_order_relaxed);
    return state == State::On || (state == State::Waiting && turnOn());
  }

  // unlockAll unlocks the mutex completely and returns how often it was locked. lockTimes locks it
  // that often again.
  uint32_t unlockAll();
  void lockTimes(uint32_t levels);

  // These functions are for a thread that waits for a condition (condition.h); meanwhile another
  // thread may own the mutex. dropLevels notes that the caller doesn't own it any more, and returns
  // how often the caller had locked it. takeLevels makes the caller the owner again. Neither
  // unlocks the system's mutex. Only the thread that has locked that may call these functions.
  uint32_t dropLevels();
  void takeLevels(uint32_t levels);

  // The system's mutex on which this one is built. If a thread locks this mutex several times, it
  // locks the system's mutex only once. Null if there was no memory for it.
  btkThrMutex* const inner_;

 private:
  friend void thrReleaseThreadMutexes(uint32_t thread);
  friend void thrKeepMutexesInChild();
  // Whether the mutex has an effect. None: it isn't constructed yet, or already destroyed. Waiting:
  // threads haven't been switched on yet.
  enum class State : uint8_t { None, Waiting, On };

  bool turnOn();
  void lock();
  void unlock();
  bool tryLock();
  bool isMine() const;

  thrMutex* previous_;  // previous_ and next_ link all existing mutexes
  thrMutex* next_ = nullptr;
  std::atomic<uint32_t> owner_{0};
  uint32_t levels_ = 0;
  const bool isRecursive_;
  std::atomic<State> state_{State::None};
};

// A mutex that a thread may lock several times. It needs no arguments, so it can simply be declared
// as a static variable.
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

void thrReleaseMyMutexes();  // unlocks them even if they are locked several times
void thrReleaseThreadMutexes(uint32_t thread);  // wrong use if another thread holds any mutex
void thrAbortBadMutexUse();

// ---- Functions that take pointers to mutexes

inline thrMutex* thrMutexCreate() { return new thrMutex; }  // null when out of memory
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
