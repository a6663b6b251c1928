/*
 * Builds the monitor on a condition: NotifyAll advances a counter under the lock, and Wait sleeps
 * until the counter differs from the value it saw on entry.
 */
#include "toolkit/threads/guard.h"

void thrGuard::Enter(uint32_t times) {
  for (uint32_t i = 0; i < times; i++) Lock();
}

void thrGuard::Wait() {
  if (!isOn()) return;
  const thrLocker lock(this);
  struct Outside {
    explicit Outside(thrGuard& guard) : guard(guard), levels(guard.LeaveAll()) {}
    ~Outside() { guard.lockTimes(levels); }
    thrGuard& guard;
    const uint32_t levels;
  };
  const uint64_t before = notifications_;
  const auto isNotified = [&](bool) { return notifications_ != before; };
  while (!waitUntil(isNotified, timeOut_)) {
    // Gives up all levels during OnTimeout and takes them again before the next wait.
    const Outside outside(*this);
    OnTimeout();
  }
}

void thrGuard::NotifyAll() {
  if (!isOn()) return;
  const thrLocker lock(this);
  notifications_++;
  Broadcast();
}
