// Condition variables: a thread releases a lock and waits until another thread notifies it. Only
// programs outside the repository use this header.
//
//   const btkLocker locker(lock);
//   const btkDeadline deadline(timeOut);
//   while (queue.empty()) {
//     if (!condition.TimedWait(lock, deadline)) return false;
//   }
//
// A wait may end without a reason, so the condition has to be checked in a loop. The loop
// may run many times, so limit the time by a btkDeadline. Destroying the condition wakes
// all waiting threads.
#pragma once

#include "toolkit/locks/lock.h"
#include "toolkit/time/time.h"

class btkCondVariable : public btkLockBase<win::ConditionVariable> {
 public:
  using btkLockBase::btkLockBase;

  // The functions below release the lock, wait until another thread notifies this condition, and
  // take the lock again. They return false if that didn't happen within the time limit, and at once
  // if the lock or the condition isn't initialised. Wait has no time limit. The caller must hold
  // the lock exactly once: a lock held twice isn't released during the wait.
  bool Wait(btkThrMutex& lock) { return TimedWait(lock, -1); }
  bool TimedWait(btkThrMutex& lock, const btkWaitLimit& limit);
  bool TryWait(btkThrMutex& lock) { return TimedWait(lock, 0); }

  void Notify();  // wakes one thread
  void NotifyAll();
};

// ---- The same operations for pointers. They fail for null

btkCondVariable* btk_cond_new(int32_t* status);
void btk_cond_free(btkCondVariable** condition);
bool btk_cond_wait(btkCondVariable* condition, btkThrMutex* lock);
bool btk_cond_timedwait(btkCondVariable* condition, btkThrMutex* lock, int32_t milliseconds);
bool btk_cond_trywait(btkCondVariable* condition, btkThrMutex* lock);
