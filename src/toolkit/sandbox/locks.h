// Locks and signals of this process, for those who make them: a replay gives them to its threads in the recorded order.
//
// Threads of a replay have a lock for real, so that it goes on keeping them apart. Whether a wait for a signal has
// succeeded is in the recording, and they don't wait. Without either, all of these are the bare operation.
#pragma once

#include <functional>

#include "toolkit/sandbox/flags.h"

using btkSbAttempt = std::function<bool()>;

// Inside the library: while something is recorded.
bool btkSbTakeInOrder(const btkSbAttempt& take, const btkSbAttempt& tryTake);
bool btkSbLeaveInOrder(const btkSbAttempt& wait, const std::function<void()>& leave,
                       const btkSbAttempt& tryTake);
bool btkSbSignalInOrder(const char* name, const btkSbAttempt& signal);

// Whether the caller has the lock after `take`. `tryTake` gets it for a replay, which knows that it is free soon.
template <class Take, class TryTake>
bool btkSbTakeLock(const Take& take, const TryTake& tryTake) {
  return btkSbFlags() ? btkSbTakeInOrder(take, tryTake) : take();
}

// `wait` leaves a lock, and has it again afterwards. It says how it ended.
template <class Wait, class Leave, class TryTake>
bool btkSbLeaveLock(const Wait& wait, const Leave& leave, const TryTake& tryTake) {
  return btkSbFlags() ? btkSbLeaveInOrder(wait, leave, tryTake) : wait();
}

// What lets other threads go on, and whether that has worked. It must not wait itself.
template <class Signal>
bool btkSbSignal(const char* name, const Signal& signal) {
  return btkSbFlags() ? btkSbSignalInOrder(name, signal) : signal();
}
