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

// Returns the call stack of the calling thread. A signal handler passes the address of the
// interrupted instruction as `place`, so that its own calls are left out. If `place` is null or
// isn't found, all calls are returned.
btkFrames btkOwnFrames(const void* place);

// Returns the call stack of a thread in the original process, if this process is a copy of it that
// was made with fork. The thread is stopped for a moment. Most system calls continue afterwards,
// but epoll_wait and a few others return early with EINTR. Returns an empty stack if the system
// doesn't allow this.
btkFrames btkFramesInOriginal(pid_t thread);
// Called in a process that has copied itself with fork: allows the copy to read the stacks of its
// threads. 0 takes the permission back.
void btkLetCopySeeThreads(pid_t copy);

// Returns a line of text about a call in a call stack: its address, the function, and the program
// or library with its start address.
std::string btkFrameText(const void* call);

// Returns a line of text about the place where a thread of another process is waiting: its address,
// and the program or library to which it belongs. Returns "" if that is unknown. The system tells
// only the innermost call, not its callers.
std::string btkPlaceInProcess(pid_t process, pid_t thread);
