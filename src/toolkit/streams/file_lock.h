// A lock between processes that agree on the path of a lock file. The file isn't deleted
// afterwards. Only programs outside the repository use this header.
//
// It also works between two lock objects of the same process. An object that was locked several
// times has to be unlocked as often. Only one thread at a time may use it.
#pragma once

#include <memory>

#include "platform/win/types.h"
#include "toolkit/streams/io_status.h"
#include "toolkit/strings/string.h"

class btkFileLock {
 public:
  explicit btkFileLock(const char* path) : path_(path) {}
  static std::unique_ptr<btkFileLock> Create(const char* path) {
    return std::make_unique<btkFileLock>(path);
  }
  ~btkFileLock() { close(); }
  btkFileLock(const btkFileLock&) = delete;

  btkIOStatus Lock();     // waits until the lock is free
  btkIOStatus TryLock();  // fails if the lock isn't free
  btkIOStatus Unlock();

 private:
  btkIOStatus lock(bool waits);
  bool open(bool waits);
  void close();

  btkString path_;
  win::Handle file_ = win::INVALID_HANDLE;
  uint64_t length_ = 0;  // length of the locked range
  int32_t levels_ = 0;   // how often this object is locked
};

// Locks a file when it is created and unlocks it when it is destroyed. If locking fails, it prints
// an error on standard error, and the program goes on without the lock.
class btkFileLockHelper {
 public:
  explicit btkFileLockHelper(const char* path);
  ~btkFileLockHelper() { lock_.Unlock(); }

 private:
  btkFileLock lock_;
};
