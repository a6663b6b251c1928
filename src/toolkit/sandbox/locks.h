// For the implementation of locks and signals between threads: a replay gives them to its threads
// in the recorded order.
//
// In a replay, threads really take each lock, so it still protects its data. But they don't wait
// for signals: the recording tells whether such a wait has succeeded. When nothing is recorded,
// these functions only do the operation.
#pragma once

#include <functional>

#include "toolkit/sandbox/flags.h"

using btkSbAttempt = std::function<bool()>;

// Inside the library: btkSbTakeLock, btkSbLeaveLock and btkSbSignal call these functions while
// something is recorded or replayed.
bool btkSbTakeInOrder(const btkSbAttempt& take, const btkSbAttempt& tryTake);
bool btkSbLeaveInOrder(const btkSbAttempt& wait, const std::function<void()>& leave,
                       const btkSbAttempt& tryTake);
bool btkSbSignalInOrder(const char* name, const btkSbAttempt& signal);

// Takes a lock by calling `take`, and returns whether the caller has the lock now. A replay instead
// calls `tryTake` repeatedly, at a time when the lock will soon be free.
template <class Take, class TryTake>
bool btkSbTakeLock(const Take& take, const TryTake& tryTake) {
  return btkSbFlags() ? btkSbTakeInOrder(take, tryTake) : take();
}

// Waits for a signal by calling `wait`, which unlocks a lock, waits, and locks it again. Returns
// the result of `wait`. In a replay, `leave` unlocks the lock and `tryTake` locks it again.
template <class Wait, class Leave, class TryTake>
bool btkSbLeaveLock(const Wait& wait, const Leave& leave, const TryTake& tryTake) {
  return btkSbFlags() ? btkSbLeaveInOrder(wait, leave, tryTake) : wait();
}

// Calls `signal`, which lets other threads continue, and returns its result. `signal` must not wait
// for another thread, because no other thread can complete a recorded call meanwhile.
template <class Signal>
bool btkSbSignal(const char* name, const Signal& signal) {
  return btkSbFlags() ? btkSbSignalInOrder(name, signal) : signal();
}
