// A recursive lock that still works in a forked child, for global variables that the child needs.
//
// In the child the lock is free, even if another thread of the parent held it during the fork: that
// thread doesn't exist in the child. It may have been interrupted while changing the variable, so
// the variable must be readable after each step of a change.
#pragma once

#include <unistd.h>

#include <atomic>
#include <csignal>

class btkForkLock {
 public:
  void lock() {
    while (const pid_t owner = take()) owner_.wait(owner);
  }
  bool try_lock() { return take() == 0; }
  void unlock() {
    if (--depth_ > 0) return;
    owner_ = 0;
    owner_.notify_one();
  }

 private:
  // Tries to take the lock. Returns 0 on success, otherwise the id of the thread that holds the
  // lock.
  pid_t take() {
    const pid_t self = gettid();
    pid_t owner = 0;
    while (!owner_.compare_exchange_strong(owner, self)) {
      if (owner == self) {
        depth_++;
        return 0;
      }
      const bool isHere = owner != 0 && tgkill(getpid(), owner, 0) == 0;
      if (isHere) return owner;
    }
    depth_ = 1;
    return 0;
  }

  std::atomic<pid_t> owner_{0};
  int depth_ = 0;
};
