#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace plat {

// Opens /dev/null for each standard stream that is closed. Otherwise the next file that the
// process opens would become, say, standard error and receive the messages. Call this
// before anything is opened.
inline void OpenMissingStreams() {
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
    if (fcntl(stream, F_GETFD) < 0 && errno == EBADF && open("/dev/null", O_RDWR) < 0) return;
  }
}

}  // namespace plat
