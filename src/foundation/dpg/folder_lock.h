// A lock on a folder, for steps that only one process may do there at a time. The system releases
// the lock when its process ends.
#pragma once

#include <string>

constexpr int dpgLockSeconds = 600;  // how long a job waits for another process

// Locks a folder and returns a descriptor for dpgFolderUnlock. If another process has the lock,
// tells the user and waits for at most `seconds`. Returns -1 on failure: errno is EWOULDBLOCK when
// the other process still has the lock, and another value when the folder doesn't exist or the disk
// doesn't support locks.
int dpgFolderLock(const std::string& folder, int seconds = dpgLockSeconds);

void dpgFolderUnlock(int lock);  // does nothing for -1

// Locks an open file in `folder`. If another process has the lock, tells the user and waits for at
// most `seconds`. `kind` is LOCK_SH or LOCK_EX. Returns false on failure: errno is EWOULDBLOCK when
// the other process still has the lock, and another value when the disk doesn't support locks.
bool dpgFileLock(int descriptor, int kind, const std::string& folder, int seconds = dpgLockSeconds);
