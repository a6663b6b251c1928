// Standard input, output and errors that whoever started the process has closed.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace plat {

// Leads them nowhere. Else the next file that is opened becomes one of them, and gets the messages.
// Before the process opens anything.
inline void OpenMissingStreams() {
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
    if (fcntl(stream, F_GETFD) < 0 && errno == EBADF && open("/dev/null", O_RDWR) < 0) return;
  }
}

}  // namespace plat
