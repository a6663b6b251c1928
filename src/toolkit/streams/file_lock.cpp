#include "toolkit/streams/file_lock.h"

#include <cstdio>

#include "platform/win/error.h"
#include "platform/win/files.h"
#include "platform/win/handle.h"
#include "platform/win/time.h"

namespace {

// All programs that lock these files compute it in this way.
uint64_t rangeOf(int64_t size) {
  const auto low = static_cast<uint32_t>(size);
  return (low & 0xFFFF) | uint64_t{low >> 16} << 32;
}

}  // namespace

void btkFileLock::close() {
  if (file_ != win::INVALID_HANDLE) win::CloseHandle(file_);
  file_ = win::INVALID_HANDLE;
}

bool btkFileLock::open(bool waits) {
  close();
  for (;;) {
    file_ = win::CreateFileA(path_.c_str(), win::FILE_WRITE, win::FILE_SHARE_WRITE,
                             win::FILE_OPEN_ALWAYS, win::ATTRIBUTE_NORMAL);
    if (file_ != win::INVALID_HANDLE) break;
    if (!waits || win::GetLastError() != win::ERROR_FILE_IN_USE) return false;
    win::Sleep(1000);
  }
  int64_t size = 0;
  if (!win::GetFileSizeEx(file_, &size)) return false;
  if (size == 0) {
    uint32_t done;
    if (!win::WriteFile(file_, "lock", 4, &done) || !win::FlushFileBuffers(file_)) return false;
    size = 4;
  }
  length_ = rangeOf(size);
  return true;
}

btkIOStatus btkFileLock::lock(bool waits) {
  const uint32_t how = win::LOCK_ALONE | (waits ? 0 : uint32_t{win::LOCK_AT_ONCE});
  if (open(waits) && win::LockFileEx(file_, how, 0, length_)) return btkIOStatus::Success;
  const btkIOStatus status = btk_io_status_from_last_error();
  close();
  return status;
}

btkIOStatus btkFileLock::Lock() { return lock(true); }
btkIOStatus btkFileLock::TryLock() { return lock(false); }

btkIOStatus btkFileLock::Unlock() {
  if (file_ == win::INVALID_HANDLE || !win::UnlockFileEx(file_, 0, length_)) {
    return btk_io_status_from_last_error();
  }
  close();
  return btkIOStatus::Success;
}

btkFileLockHelper::btkFileLockHelper(const char* path) : lock_(path) {
  const btkIOStatus status = lock_.Lock();
  if (status == btkIOStatus::Success) return;
  fprintf(stderr, "%s can't be locked: %s\n", path, btk_io_status_text(status));
}
