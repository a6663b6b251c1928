#include "foundation/dpg/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/message.h"
#include "platform/plat/file.h"
#include "platform/plat/time.h"

int dpgFolderLock(const std::string& folder, int seconds) {
  constexpr int kPauseMs = 20;
  const int lock = plat::Open(folder.c_str(), O_RDONLY | O_DIRECTORY);
  const int64_t end = plat::TickMs() + int64_t{seconds} * 1000;
  bool isWaiting = false;
  while (lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) != 0) {
    const int error = errno;
    if (error == EINTR) continue;
    if (error != EWOULDBLOCK || plat::TickMs() >= end) {
      close(lock);
      errno = error;
      return -1;
    }
    if (!isWaiting) dpgPrint("Waiting for another job in %s\n", folder.c_str());
    isWaiting = true;
    dpgDriver.progressUpdate();
    plat::SleepMs(kPauseMs);
  }
  return lock;
}

void dpgFolderUnlock(int lock) {
  if (lock < 0) return;
  flock(lock, LOCK_UN);  // a child that the host forked meanwhile may keep the descriptor open
  close(lock);
}
