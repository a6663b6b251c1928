// Processes that agree on a path exclude each other. The file stays behind.
//
// Two locks of one process exclude each other, too. One thread uses a lock at a time.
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

  btkIOStatus Lock();     // waits for the others
  btkIOStatus TryLock();  // doesn't
  btkIOStatus Unlock();

 private:
  btkIOStatus lock(bool waits);
  bool open(bool waits);
  void close();

  btkString path_;
  win::Handle file_ = win::INVALID_HANDLE;
  uint64_t length_ = 0;  // of the range
};

// For a scope. A lock that can't be had is reported on standard error, and the scope runs all the same.
class btkFileLockHelper {
 public:
  explicit btkFileLockHelper(const char* path);
  ~btkFileLockHelper() { lock_.Unlock(); }

 private:
  btkFileLock lock_;
};
