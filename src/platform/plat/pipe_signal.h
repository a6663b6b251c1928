// Keeps failed writes from ending the process by a signal: SIGPIPE when the reader is gone, SIGXFSZ
// beyond a limit on file sizes. The host may use these signals itself, so they are blocked only
// during a write.
#pragma once

#include <signal.h>

#include <cerrno>
#include <ctime>
#include <optional>

namespace plat {

// Blocks a signal in this thread during the object's lifetime. If the signal arrives
// meanwhile, it is dropped.
class SignalHeld {
 public:
  explicit SignalHeld(int number) {
    sigemptyset(&signal_);
    sigaddset(&signal_, number);
    sigset_t pending;
    sigpending(&pending);
    wasPending_ = sigismember(&pending, number) == 1;
    pthread_sigmask(SIG_BLOCK, &signal_, &saved_);
  }
  ~SignalHeld() {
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
  bool wasPending_;
};

struct PipeSignalHeld : SignalHeld {
  PipeSignalHeld() : SignalHeld(SIGPIPE) {}
};

// Scopes within another one of the same thread cost nothing: a host calls back once for each of its items.
class FileSizeSignalHeld {
 public:
  FileSizeSignalHeld() {
    if (depth_++ == 0) held_.emplace(SIGXFSZ);
  }
  ~FileSizeSignalHeld() { depth_--; }
  FileSizeSignalHeld(const FileSizeSignalHeld&) = delete;

 private:
  static inline constinit thread_local int depth_ = 0;
  std::optional<SignalHeld> held_;
};

}  // namespace plat
