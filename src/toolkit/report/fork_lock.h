// A lock for a variable of a module, for what a process still needs when its host has forked it.
//
// The child finds it free, whoever held it in the parent: that thread isn't there to give it back. A change may have
// stopped halfway then, so each step of one leaves what can be read. The owner may lock again, and unlocks as often.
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
  // 0, or the thread that has it.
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
