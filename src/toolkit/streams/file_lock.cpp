/*
 * Takes an exclusive lock on a range at the start of a lock file, and counts how often one object
 * has locked it. The outermost lock opens the file, derives the range from its size and locks it;
 * the last unlock releases the range and closes the file. In between, the handle and the length
 * must stay as they are, because unlocking needs the same ones.
 */
#include "toolkit/streams/file_lock.h"

#include <cstdio>

#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/time.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"

namespace {

// Computes how many bytes of the lock file are locked, from the file's size. The formula must not
// change, because other programs lock these files, too.
uint64_t rangeOf(int64_t size) {
  // The low 16 bits of the size stay and the next 16 become the high half: 4 gives 4, and 0x12345
  // gives 0x100002345.
  const auto low = static_cast<uint32_t>(size);
  return (low & 0xFFFF) | uint64_t{low >> 16} << 32;
}

}  // namespace

void btkFileLock::close() {
  if (file_ != win::INVALID_HANDLE) btk_CloseHandle(file_);
  file_ = win::INVALID_HANDLE;
}

bool btkFileLock::open(bool waits) {
  close();
  for (;;) {
    file_ = btk_CreateFileA(path_.c_str(), win::FILE_WRITE, win::FILE_SHARE_WRITE,
                            win::FILE_OPEN_ALWAYS, win::ATTRIBUTE_NORMAL);
    if (file_ != win::INVALID_HANDLE) break;
    if (!waits || win::GetLastError() != win::ERROR_FILE_IN_USE) return false;
    win::Sleep(1000);
  }
  int64_t size = 0;
  if (!win::GetFileSizeEx(file_, &size)) return false;
  // An empty file would give a range of length 0, so it first gets four bytes.
  if (size == 0) {
    uint32_t done;
    if (!win::WriteFile(file_, "lock", 4, &done) || !win::FlushFileBuffers(file_)) return false;
    size = 4;
  }
  length_ = rangeOf(size);
  return true;
}

btkIOStatus btkFileLock::lock(bool waits) {
  if (levels_ > 0) return levels_++, btkIOStatus::Success;
  const uint32_t how = win::LOCK_ALONE | (waits ? 0 : uint32_t{win::LOCK_AT_ONCE});
  const auto lock = [&] { return win::LockFileEx(file_, how, 0, length_); };
  if (open(waits) && btkSbSucceeds("lock_FileLock", lock)) return levels_ = 1, btkIOStatus::Success;
  // The error has to be read before close(), whose own system call could replace it.
  const btkIOStatus status = btk_io_status_from_last_error();
  close();
  return status;
}

btkIOStatus btkFileLock::Lock() { return lock(true); }
btkIOStatus btkFileLock::TryLock() { return lock(false); }

btkIOStatus btkFileLock::Unlock() {
  if (levels_ > 1) return levels_--, btkIOStatus::Success;
  const auto unlock = [&] { return win::UnlockFileEx(file_, 0, length_); };
  if (file_ == win::INVALID_HANDLE || !btkSbSucceeds("unlock_FileLock", unlock)) {
    return btk_io_status_from_last_error();
  }
  close();
  levels_ = 0;
  return btkIOStatus::Success;
}

btkFileLockHelper::btkFileLockHelper(const char* path) : lock_(path) {
  const btkIOStatus status = lock_.Lock();
  if (status == btkIOStatus::Success) return;
  fprintf(stderr, "%s can't be locked: %s\n", path, btk_io_status_text(status));
}
