// Open files, locks on parts of them, and lock files, by which programs agree on who may work in a
// folder.
//
//   btkLockFile lock("models.lck");
//   if (lock.Open(folder) == BTK_E_OK && lock.lock.TryLock(BTK_LOCK_ALONE) == BTK_E_OK) ...
//
// Results are those of core/status.h. Only one thread at a time may use an object. Locks work
// between processes, and between two handles of the same process. When a program ends, its locks
// are released, but the lock file is not deleted.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "platform/win/files.h"
#include "platform/win/handle.h"
#include "toolkit/core/status.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/paths/file_mode.h"
#include "toolkit/strings/any_text.h"

enum btkOpenFlags : int32_t {
  BTK_OPEN_CREATE = 1,
  BTK_OPEN_TRUNCATE = 2,
  BTK_OPEN_EXCLUSIVE = 8,     // with BTK_OPEN_CREATE: the file must be new
  BTK_OPEN_INHERITABLE = 16,  // has no effect here: child programs never inherit files
  BTK_OPEN_SEQUENTIAL = 32,   // has no effect here
  BTK_OPEN_WRITE_THROUGH = 128,
};

constexpr uint32_t kBtkIoFailed = 0xFFFFFFFF;

class btkFileHandle {
 public:
  btkFileHandle() = default;
  ~btkFileHandle() { Close(); }
  btkFileHandle(const btkFileHandle&) = delete;
  btkFileHandle& operator=(const btkFileHandle&) = delete;

  // Opens a file. `access` is BTK_FILE_READ, BTK_FILE_WRITE or BTK_FILE_BOTH; `flags` consists of
  // btkOpenFlags.
  btkStatus Open(const char* name, int32_t access, int32_t flags);
  btkStatus Attach(win::Handle handle, bool owned, bool duplicate);
  void Attach(win::Handle handle, bool owned);  // does nothing if the old file can't be closed
  win::Handle Detach();                         // the caller has to close the handle
  btkStatus Close();

  win::Handle Handle() const { return handle_; }
  win::Handle Duplicate() const { return win::DuplicateHandle(handle_); }

  int64_t GetSize() const;                             // these functions return -1 on failure
  int64_t Seek(int64_t offset, int32_t origin) const;  // win::FileOrigin
  int64_t SeekTo(int64_t position) const { return Seek(position, win::FROM_START); }
  int64_t Tell() const { return Seek(0, win::FROM_HERE); }
  uint32_t Read(void* buffer, uint32_t count) const;  // kBtkIoFailed on failure
  uint32_t Write(const void* buffer, uint32_t count) const;
  btkStatus Flush() const;
  btkStatus SetEnd() const;                  // cuts the file at the current position
  btkStatus Truncate(int64_t length) const;  // keeps the current position
  static btkStatus LastError() { return btk_map_win32_error(); }

 private:
  btkStatus closeOld();

  win::Handle handle_ = win::NO_HANDLE;
  bool owned_ = false;
  bool writesThrough_ = false;
};

// Closes a file when it goes out of scope.
class btkFileHandleCloser {
 public:
  explicit btkFileHandleCloser(btkFileHandle* file) : file_(file) {}
  ~btkFileHandleCloser() {
    if (file_) file_->Close();
  }
  btkFileHandleCloser(const btkFileHandleCloser&) = delete;
  btkFileHandleCloser& operator=(const btkFileHandleCloser&) = delete;

 private:
  btkFileHandle* file_;
};

// Owns a block of memory from btk_alloc and frees it when it goes out of scope.
class btkHeapBlock {
 public:
  explicit btkHeapBlock(void* block) : block_(block) {}
  ~btkHeapBlock() { Free(); }
  btkHeapBlock(const btkHeapBlock&) = delete;
  btkHeapBlock& operator=(const btkHeapBlock&) = delete;

  void Free() { btk_dealloc(std::exchange(block_, nullptr)); }

 private:
  void* block_;
};

enum btkLockType : int32_t { BTK_LOCK_NONE = -1, BTK_LOCK_SHARED = 0, BTK_LOCK_ALONE = 1 };

struct btkFileRange {
  int64_t offset = 0;
  int64_t length = 0;  // 0: to the end of the file, even if it grows
};

// A lock on a part of a file. An object can hold only one lock at a time.
class btkFileRangeLock {
 public:
  btkFileRangeLock() = default;
  btkFileRangeLock(win::Handle file, bool owned)
      : handle_(file), owned_(owned && file != win::NO_HANDLE) {}
  explicit btkFileRangeLock(const btkFileHandle& file) : handle_(file.Handle()) {}
  explicit btkFileRangeLock(const btkFileHandle* file)
      : handle_(file ? file->Handle() : win::NO_HANDLE) {}
  ~btkFileRangeLock() { Close(); }
  btkFileRangeLock(const btkFileRangeLock&) = delete;
  btkFileRangeLock& operator=(const btkFileRangeLock&) = delete;

  btkStatus Attach(win::Handle file, bool owned);
  win::Handle Detach();
  bool Close();

  // Both functions lock a part of the file, or all of it if `range` is null. `type` is
  // BTK_LOCK_SHARED or BTK_LOCK_ALONE. If another program holds the lock, Lock waits, and TryLock
  // returns BTK_E_LOCK_FAILED.
  btkStatus Lock(int32_t type, const btkFileRange* range = nullptr) { return lock(type, range, 0); }
  btkStatus TryLock(int32_t type, const btkFileRange* range = nullptr) {
    return lock(type, range, win::LOCK_AT_ONCE);
  }
  btkStatus LockRange(int32_t type, int64_t offset, int64_t length);
  btkStatus TryLockRange(int32_t type, int64_t offset, int64_t length);
  btkStatus Unlock();
  static btkStatus LastError() { return BTK_E_ERROR; }

  bool IsLocked() const { return type_ != BTK_LOCK_NONE; }

 private:
  btkStatus lock(int32_t type, const btkFileRange* range, uint32_t how);

  win::Handle handle_ = win::NO_HANDLE;
  btkFileRange range_;
  int32_t type_ = BTK_LOCK_NONE;
  bool owned_ = false;
};

// Inside the library: lock a range of a file and unlock it, as the functions of win do. A replay of
// a recorded program locks nothing, but returns the recorded results.
bool btkLockRange(win::Handle file, uint32_t how, uint64_t offset, uint64_t length);
bool btkUnlockRange(win::Handle file, uint64_t offset, uint64_t length);

class btkLockFile {
 public:
  btkLockFile() = default;
  explicit btkLockFile(const char* name);  // uses up to 16 bytes of the name; ".lock" for null
  explicit btkLockFile(const char16_t* name);

  btkStatus Open(const btkAnyText& folder);  // an empty name means the current folder
  btkStatus Close();

 private:
  std::string name_ = ".lock";
  btkFileHandle file_;

 public:
  btkFileRangeLock lock;  // declared last, so that it is released before the file is closed
};
