#include "toolkit/sandbox/locks.h"

#include <utility>

#include "toolkit/sandbox/controller.h"

// The step of a thread that gets a lock comes after the steps that its last owner took with it. So in a replay nobody
// waits for a lock whose owner waits for his turn.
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
  // Also a thread that is ended while it waits has the lock again, and unlocks it.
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

// With its step before others can take theirs. A replay gives the signal, too: somebody may wait who isn't recorded.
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
