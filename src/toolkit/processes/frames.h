// Inside the library: call stacks of threads, with the innermost call first.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <string>

struct btkFrames {
  static constexpr int kMost = 200;
  const void* calls[kMost];
  int count = 0;
};

// Returns the call stack of the calling thread. In a signal handler, pass the interrupted
// instruction as `place`, so that the handler's own calls are left out. If `place` is null or isn't
// found, all calls are returned.
btkFrames btkOwnFrames(const void* place);

// For a copy of the process that was made with fork: returns the call stack of a thread in the
// original process. The thread is stopped for a moment. Most system calls continue afterwards, but
// epoll_wait and a few others return early with EINTR. Returns an empty stack if the system doesn't
// allow this.
btkFrames btkFramesInOriginal(pid_t thread);
// Called in the original process to allow its copy to read the stacks. 0 withdraws the permission.
void btkLetCopySeeThreads(pid_t copy);

// Returns a line with the address, its function, its module and the module's start.
std::string btkFrameText(const void* call);

// Returns such a line for a waiting thread of another process, or "" if it is unknown. The system
// tells only the innermost call, not its callers.
std::string btkPlaceInProcess(pid_t process, pid_t thread);
