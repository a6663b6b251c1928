#include "toolkit/sandbox/locks.h"

#include <utility>

#include "toolkit/sandbox/controller.h"

// Takes a lock and records that. The call is recorded only when the thread has the lock, so in the
// recording it comes after all calls that the previous owner has made while holding the lock. A
// replay keeps this order. So no thread waits for a lock whose owner is itself waiting for its
// turn.
bool btkSbTakeInOrder(const btkSbAttempt& take, const btkSbAttempt& tryTake) {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return take();
  bool isTaken = false;
  controller->Call(
      "lock", nullptr, [&] { isTaken = take(); },
      [&](btkSbRecord& record) {
        record.tag(isTaken);
        if (record.isReading() && isTaken) controller->WaitForLock(tryTake);
      });
  return isTaken;
}

bool btkSbLeaveInOrder(const btkSbAttempt& wait, const std::function<void()>& leave,
                       const btkSbAttempt& tryTake) {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return wait();
  bool result = false;
  // Used while a thread waits for a signal and has unlocked its lock, in a replay: end() locks it
  // again after the wait. The destructor does that even if the thread is ended during the wait,
  // since the caller will unlock the lock.
  struct Away {
    void end() {
      if (std::exchange(isAway, false)) controller->WaitForLock(tryTake);
    }
    ~Away() { end(); }
    btkSbController* const controller;
    const btkSbAttempt& tryTake;
    bool isAway;
  } away{controller, tryTake, btkSbIsReplay()};
  if (away.isAway) leave();
  controller->Call(
      "lock_wait", nullptr, [&] { result = wait(); },
      [&](btkSbRecord& record) {
        record.tag(result);
        if (record.isReading()) away.end();
      });
  return result;
}

// Calls `signal`, which wakes threads that wait, for example by setting an event or releasing a
// mutex. Records that under the given name before other threads can complete a recorded call. A
// replay also calls `signal`, since a thread that isn't recorded may be waiting.
bool btkSbSignalInOrder(const char* name, const btkSbAttempt& signal) {
  bool result = false;
  const btkSbOrdered ordered(true);
  btkSbCall(
      name, [&] { result = signal(); },
      [&](btkSbRecord& record) {
        record.tag(result);
        record.errors();
        if (record.isReading()) signal();
      });
  return result;
}
