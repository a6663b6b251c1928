// A monitor: a recursive lock in which threads can wait for a notification. Only programs outside
// the repository use this header.
//
//   const thrGuardLocker locker(guard);
//   while (!isReady) guard.Wait();
//
// A notification reaches only threads that are already waiting.
#pragma once

#include "toolkit/threads/condition.h"

class thrGuard : private thrCondition {
 public:
  using thrCondition::operator new;
  using thrCondition::operator delete;

  void Enter(uint32_t times = 1);
  bool TryEnter() { return TryLock(); }  // false while threads are switched off
  void Leave() { Unlock(); }
  uint32_t LeaveAll() { return unlockAll(); }  // returns how often it was entered

  void Wait();  // releases the guard while waiting, and enters it again as many times
  void NotifyAll();

  // Sets how long a thread waits for a notification in Wait() before OnTimeout is called. This lock
  // is released during that call, and the wait continues afterwards.
  void SetTimeout(int32_t seconds, int32_t microseconds) { timeOut_ = {seconds, microseconds}; }
  virtual void OnTimeout() {}

 private:
  uint64_t notifications_ = 0;
  btkTimeVal timeOut_ = btkTimeVal::Infinite();
};

class thrGuardLocker {
 public:
  explicit thrGuardLocker(thrGuard& guard) : guard_(guard) { guard_.Enter(); }
  ~thrGuardLocker() { guard_.Leave(); }
  thrGuardLocker(const thrGuardLocker&) = delete;

 private:
  thrGuard& guard_;
};
