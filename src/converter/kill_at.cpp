// For tests: a library that is preloaded into the host. It sends the process a signal just before
// its Nth call that changes a folder or locks a file. The environment variable KILL_AT is N, and
// KILL_BY is the signal's number.
#include <signal.h>
#include <stdlib.h>
#include <sys/syscall.h>
#include <sys/types.h>
#include <unistd.h>

namespace {

void count() {
  static const char* const at = getenv("KILL_AT");
  static long left = at ? atol(at) : 0;
  if (left > 0 && --left == 0) kill(getpid(), atoi(getenv("KILL_BY")));
}

int change(long number, long a, long b, long c = 0) {
  count();
  return static_cast<int>(syscall(number, a, b, c));
}

long address(const char* text) { return reinterpret_cast<long>(text); }

}  // namespace

#define EXPORT extern "C" __attribute__((visibility("default")))
EXPORT int rename(const char* from, const char* to) noexcept {
  return change(SYS_rename, address(from), address(to));
}
EXPORT int renameat(int folder, const char* from, int target, const char* to) noexcept {
  count();
  return static_cast<int>(syscall(SYS_renameat, folder, address(from), target, address(to)));
}
EXPORT int flock(int file, int operation) noexcept { return change(SYS_flock, file, operation); }
EXPORT int unlink(const char* path) noexcept { return change(SYS_unlink, address(path), 0); }
EXPORT int unlinkat(int folder, const char* path, int flags) noexcept {
  return change(SYS_unlinkat, folder, address(path), flags);
}
EXPORT int mkdir(const char* path, mode_t mode) noexcept {
  return change(SYS_mkdir, address(path), mode);
}
EXPORT int rmdir(const char* path) noexcept { return change(SYS_rmdir, address(path), 0); }
