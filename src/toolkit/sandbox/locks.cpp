#include "toolkit/sandbox/locks.h"

#include <utility>

#include "toolkit/sandbox/controller.h"

// A thread that gets a lock takes its step after the steps that the previous owner took while
// holding the lock. So in a replay, no thread waits for a lock whose owner is waiting for its turn.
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
  // Takes the lock again even if the thread is ended during the wait, since the
  // caller will unlock it.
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

// Sends a signal and takes the step for it before other threads can take theirs. A replay also
// sends the signal, since a thread that isn't recorded may be waiting for it.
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
