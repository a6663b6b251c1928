// The order in which threads get a mutex: a replay keeps it.
//
// It stands beside the lock, whose owner guards it. One that is made while nothing is recorded does nothing.
#pragma once

#include <cstdint>

#include "toolkit/core/lock.h"
#include "toolkit/sandbox/controller.h"

class btkSbThrMutexImpl {
 public:
  btkSbThrMutexImpl() {
    if (btkSbController* controller = btkSbController::Instance()) number(controller);
  }

  void Lock(btkThrMutex& lock) {
    if (btkSbController* controller = recordedBy()) {
      enter(controller, lock, true);
    } else {
      lock.Lock();
    }
  }
  // `wait` leaves the lock for a time and then has it again. It says how it ended, and a replay has that from the
  // recording.
  template <class Operation>
  bool Wait(btkThrMutex& lock, const Operation& wait) {
    btkSbController* const controller = recordedBy();
    return controller ? sleep(controller, lock, wait) : wait();
  }
  bool TryLock(btkThrMutex& lock) {
    btkSbController* const controller = recordedBy();
    return controller ? enter(controller, lock, false) : lock.TryLock();
  }

 private:
  btkSbController* recordedBy() const { return id_ >= 0 ? btkSbController::Instance() : nullptr; }
  void number(btkSbController* controller);
  bool enter(btkSbController* controller, btkThrMutex& lock, bool waits);

  static bool sleep(btkSbController* controller, btkThrMutex& lock,
                    const std::function<bool()>& wait);

  int32_t id_ = -1;
  int32_t count_ = 0;  // how often threads have got it
};
