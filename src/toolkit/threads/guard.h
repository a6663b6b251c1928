// A monitor: threads enter it as often as they like, and wait within it to be notified.
//
//   const thrGuardLocker locker(guard);
//   while (!isReady) guard.Wait();
//
// Only those that wait already are notified.
#pragma once

#include "toolkit/threads/condition.h"

class thrGuard : private thrCondition {
 public:
  using thrCondition::operator new;
  using thrCondition::operator delete;

  void Enter(uint32_t times = 1);
  bool TryEnter() { return TryLock(); }  // false while threads are off
  void Leave() { Unlock(); }
  uint32_t LeaveAll() { return unlockAll(); }  // how often it was entered

  void Wait();  // leaves the guard completely, and has it again as often
  void NotifyAll();

  // Each time that a wait has lasted so long OnTimeout is called, outside the guard, and the wait goes on.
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
