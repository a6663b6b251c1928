// Conditions: a thread waits, with its lock left meanwhile, until another one tells it to look again.
//
//   const btkLocker locker(lock);
//   const btkDeadline deadline(timeOut);
//   while (queue.empty()) {
//     if (!condition.TimedWait(lock, deadline)) return false;
//   }
//
// A wait may end without a reason, hence the loop; and as the loop can turn often, a limit is a deadline. The end
// of a condition wakes all.
#pragma once

#include "toolkit/core/lock.h"
#include "toolkit/core/time.h"

class btkCondVariable : public btkLockBase<win::ConditionVariable> {
 public:
  using btkLockBase::btkLockBase;

  // The caller has the lock, once: locked twice it stays locked. False when the time is over, and at once when
  // there is nothing to wait with.
  bool Wait(btkThrMutex& lock) { return TimedWait(lock, -1); }
  bool TimedWait(btkThrMutex& lock, const btkWaitLimit& limit);
  bool TryWait(btkThrMutex& lock) { return TimedWait(lock, 0); }

  void Notify();  // one of them
  void NotifyAll();
};

// ---- By pointer. A null one fails

btkCondVariable* btk_cond_new(int32_t* status);
void btk_cond_free(btkCondVariable** condition);
bool btk_cond_wait(btkCondVariable* condition, btkThrMutex* lock);
bool btk_cond_timedwait(btkCondVariable* condition, btkThrMutex* lock, int32_t milliseconds);
bool btk_cond_trywait(btkCondVariable* condition, btkThrMutex* lock);
