/*
 * Condition variables built on the system's own, which sleep on the critical section behind the
 * caller's lock. The functions by pointer all wait through btk_cond_timedwait, which checks both
 * pointers before it calls TimedWait. Waking without a native object does nothing.
 */
#include "toolkit/core/condition.h"

bool btkCondVariable::TimedWait(btkThrMutex& lock, const btkWaitLimit& limit) {
  win::ConditionVariable* condition = NativeHandle();
  win::CriticalSection* section = lock.NativeHandle();
  // A missing handle on either side gives false without sleeping, so false alone doesn't prove
  // that time has passed.
  return condition && section &&
         win::SleepConditionVariableCS(condition, section, limit.milliseconds);
}

void btkCondVariable::Notify() {
  if (win::ConditionVariable* condition = NativeHandle()) win::WakeConditionVariable(condition);
}

void btkCondVariable::NotifyAll() {
  if (win::ConditionVariable* condition = NativeHandle()) win::WakeAllConditionVariable(condition);
}

btkCondVariable* btk_cond_new(int32_t* status) { return btkMake<btkCondVariable>(status); }
void btk_cond_free(btkCondVariable** condition) { btkDestroy(condition); }

bool btk_cond_wait(btkCondVariable* condition, btkThrMutex* lock) {
  return btk_cond_timedwait(condition, lock, -1);
}

bool btk_cond_timedwait(btkCondVariable* condition, btkThrMutex* lock, int32_t milliseconds) {
  return condition && lock && condition->TimedWait(*lock, milliseconds);
}

bool btk_cond_trywait(btkCondVariable* condition, btkThrMutex* lock) {
  return btk_cond_timedwait(condition, lock, 0);
}
