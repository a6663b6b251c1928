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

// Inside the library: the implementation for recordings and replays.
bool btkSbTakeInOrder(const btkSbAttempt& take, const btkSbAttempt& tryTake);
bool btkSbLeaveInOrder(const btkSbAttempt& wait, const std::function<void()>& leave,
                       const btkSbAttempt& tryTake);
bool btkSbSignalInOrder(const char* name, const btkSbAttempt& signal);

// Takes a lock and returns whether the caller has it. A replay calls `tryTake` repeatedly instead
// of `take`, at a time when the lock will soon be free.
template <class Take, class TryTake>
bool btkSbTakeLock(const Take& take, const TryTake& tryTake) {
  return btkSbFlags() ? btkSbTakeInOrder(take, tryTake) : take();
}

// `wait` releases a lock and takes it again before it returns. Returns the result of `wait`.
template <class Wait, class Leave, class TryTake>
bool btkSbLeaveLock(const Wait& wait, const Leave& leave, const TryTake& tryTake) {
  return btkSbFlags() ? btkSbLeaveInOrder(wait, leave, tryTake) : wait();
}

// Calls `signal`, which lets other threads continue, and returns its result.
// `signal` must not wait.
template <class Signal>
bool btkSbSignal(const char* name, const Signal& signal) {
  return btkSbFlags() ? btkSbSignalInOrder(name, signal) : signal();
}
