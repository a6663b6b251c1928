/*
 * Passes waits and wake-ups to the system's condition variable, the sleep inside the lock's Leave
 * and the wake-ups inside btkSbSignal. The pointer functions for waiting all end in TimedWait,
 * with -1 for no limit and 0 for a mere try.
 */
#include "toolkit/locks/condition.h"

bool btkCondVariable::TimedWait(btkThrMutex& lock, const btkWaitLimit& limit) {
  win::ConditionVariable* condition = NativeHandle();
  win::CriticalSection* section = lock.NativeHandle();
  // A virtual lock has no native section, so waiting with it returns false at once and leaves it
  // locked.
  return condition && section && lock.Leave([&] {
    return win::SleepConditionVariableCS(condition, section, limit.milliseconds);
  });
}

void btkCondVariable::Notify() {
  win::ConditionVariable* const condition = NativeHandle();
  if (condition) btkSbSignal("notify", [=] { return win::WakeConditionVariable(condition), true; });
}

void btkCondVariable::NotifyAll() {
  win::ConditionVariable* const condition = NativeHandle();
  if (condition)
    btkSbSignal("notify", [=] { return win::WakeAllConditionVariable(condition), true; });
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
