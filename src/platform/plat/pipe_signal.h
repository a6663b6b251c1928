// Keeps failed writes from ending the process by a signal: SIGPIPE when the reader is gone, SIGXFSZ
// beyond a limit on file sizes. The host may use these signals itself, so they are blocked only
// during a write.
#pragma once

#include <signal.h>

#include <cerrno>
#include <ctime>

namespace plat {

// Blocks the signal `number` in this thread while the object exists. If the signal arrives
// meanwhile, it is dropped. Does nothing if `isNeeded` is false.
class SignalHeld {
 public:
  explicit SignalHeld(int number, bool isNeeded = true) : isNeeded_(isNeeded) {
    if (!isNeeded) return;
    sigemptyset(&signal_);
    sigaddset(&signal_, number);
    sigset_t pending;
    sigpending(&pending);
    wasPending_ = sigismember(&pending, number) == 1;
    pthread_sigmask(SIG_BLOCK, &signal_, &saved_);
  }
  ~SignalHeld() {
    if (!isNeeded_) return;
    const int error = errno;  // the errno value of the write
    const timespec noWait = {0, 0};
    if (!wasPending_) sigtimedwait(&signal_, nullptr, &noWait);
    pthread_sigmask(SIG_SETMASK, &saved_, nullptr);
    errno = error;
  }
  SignalHeld(const SignalHeld&) = delete;
  SignalHeld& operator=(const SignalHeld&) = delete;

 private:
  sigset_t signal_;
  sigset_t saved_;
  bool wasPending_ = false;
  const bool isNeeded_;
};

struct PipeSignalHeld : SignalHeld {
  PipeSignalHeld() : SignalHeld(SIGPIPE) {}
};

// Blocks SIGXFSZ, which a write beyond the limit on file sizes would raise. Only the outermost of
// several nested objects in a thread does the work, so the others cost nothing. That matters for a
// host that calls functions for thousands of items.
class FileSizeSignalHeld {
 public:
  FileSizeSignalHeld() : held_(SIGXFSZ, depth_++ == 0) {}
  ~FileSizeSignalHeld() { depth_--; }
  FileSizeSignalHeld(const FileSizeSignalHeld&) = delete;

 private:
  static inline constinit thread_local int depth_ = 0;
  const SignalHeld held_;
};

}  // namespace plat
