/*
 * Takes flock() locks by polling. dpgFolderLock opens the folder itself, so no lock file is
 * created, and leaves the waiting to dpgFileLock; the descriptor it returns holds the lock until
 * dpgFolderUnlock.
 */
#include "foundation/dpg/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/temporaries.h"
#include "platform/plat/file.h"
#include "platform/plat/time.h"

bool dpgFileLock(int descriptor, int kind, const std::string& folder, int seconds) {
  constexpr int kPauseMs = 20;
  const int64_t end = plat::TickMs() + int64_t{seconds} * 1000;
  bool isWaiting = false;
  // LOCK_NB makes an attempt return at once, so the loop can check the limit and report progress
  // in between. Even 0 seconds allow one attempt.
  while (flock(descriptor, kind | LOCK_NB) != 0) {
    const int error = errno;
    if (error == EINTR) continue;
    if (error != EWOULDBLOCK || plat::TickMs() >= end) {
      // The clock call may have changed errno, which callers read.
      errno = error;
      return false;
    }
    if (!isWaiting) dpgPrint("Waiting for another job in %s\n", dpgTemporaryShown(folder).c_str());
    isWaiting = true;
    dpgDriver.progressUpdate();
    plat::SleepMs(kPauseMs);
  }
  return true;
}

int dpgFolderLock(const std::string& folder, int seconds) {
  const int lock = plat::OutOfTheWay(plat::Open(folder.c_str(), O_RDONLY | O_DIRECTORY));
  if (lock < 0 || dpgFileLock(lock, LOCK_EX, folder, seconds)) return lock;
  // close() may change errno, too.
  const int error = errno;
  close(lock);
  errno = error;
  return -1;
}

void dpgFolderUnlock(int lock) {
  if (lock < 0) return;
  flock(lock, LOCK_UN);  // closing isn't enough: a forked child may have the descriptor, too
  close(lock);
}
