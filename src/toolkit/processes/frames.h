// Inside the library: the calls that threads are in, the innermost first.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <string>

struct btkFrames {
  static constexpr int kMost = 200;
  const void* calls[kMost];
  int count = 0;
};

// Of the calling thread, from `place` on: in a signal handler, the calls before it are the handler's own. All of them
// when `place` is null or isn't there.
btkFrames btkOwnFrames(const void* place);

// For a copy of the process that fork made: those of another thread of the original. That thread is stopped for
// a moment, and then goes on waiting in most calls of the system; epoll_wait and a few others end early with EINTR.
// No frames when the system doesn't allow that.
btkFrames btkFramesInOriginal(pid_t thread);
// The original lets its copy do so; 0: nobody any more.
void btkLetCopySeeThreads(pid_t copy);

// A line: the call, its function, its module and where that begins.
std::string btkFrameText(const void* call);

// The same for a thread of another process, which has to wait for something; "" when it can't be told. The system
// tells where it waits, and not who called that.
std::string btkPlaceInProcess(pid_t process, pid_t thread);
