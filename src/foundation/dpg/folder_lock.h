// A lock on a folder, for steps that only one process may take there at a time. It ends with its holder,
// however that ends.
#pragma once

#include <string>

// Waits for another process that has the lock, at most so long, and tells the user so. The lock, for
// dpgFolderUnlock. -1 with errno EWOULDBLOCK when the other process still has it, with another errno where
// there is no such folder or the disk knows no locks.
int dpgFolderLock(const std::string& folder, int seconds = 600);

void dpgFolderUnlock(int lock);  // nothing for -1
