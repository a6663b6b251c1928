// A lock on a folder, for steps that only one process may take there at a time. It ends with its holder,
// however that ends.
#pragma once

#include <string>

constexpr int dpgLockSeconds = 600;  // how long a job waits for another process

// Waits for another process that has the lock, at most so long, and tells the user so. The lock, for
// dpgFolderUnlock. -1 with errno EWOULDBLOCK when the other process still has it, with another errno where
// there is no such folder or the disk knows no locks.
int dpgFolderLock(const std::string& folder, int seconds = dpgLockSeconds);

void dpgFolderUnlock(int lock);  // nothing for -1

// Locks an open file in the folder, with the same limit and message. `kind` is LOCK_SH or LOCK_EX. False with
// errno EWOULDBLOCK when another process still has the lock, with another errno when the disk knows no locks.
bool dpgFileLock(int descriptor, int kind, const std::string& folder, int seconds = dpgLockSeconds);
