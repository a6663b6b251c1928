// Writing to a reader that is gone must not end the process by SIGPIPE: the host may handle the
// signal for itself, so it is held back around the write alone.
#pragma once

#include <signal.h>

#include <cerrno>
#include <ctime>

namespace plat {

class PipeSignalHeld {
 public:
  PipeSignalHeld() {
    sigemptyset(&pipeSignal_);
    sigaddset(&pipeSignal_, SIGPIPE);
    sigset_t pending;
    sigpending(&pending);
    wasPending_ = sigismember(&pending, SIGPIPE) == 1;
    pthread_sigmask(SIG_BLOCK, &pipeSignal_, &saved_);
  }
  ~PipeSignalHeld() {
    const int error = errno;  // of the write
    const timespec noWait = {0, 0};
    if (!wasPending_) sigtimedwait(&pipeSignal_, nullptr, &noWait);
    pthread_sigmask(SIG_SETMASK, &saved_, nullptr);
    errno = error;
  }
  PipeSignalHeld(const PipeSignalHeld&) = delete;
  PipeSignalHeld& operator=(const PipeSignalHeld&) = delete;

 private:
  sigset_t pipeSignal_;
  sigset_t saved_;
  bool wasPending_;
};

}  // namespace plat
