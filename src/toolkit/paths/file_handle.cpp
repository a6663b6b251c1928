#include "toolkit/paths/file_handle.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "platform/win/error.h"
#include "toolkit/paths/path_string.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/controller.h"

namespace {

btkStatus statusOf(bool done) { return done ? BTK_E_OK : btk_map_win32_error(); }

// Translates BTK_OPEN_ flags to the system's way of creating or opening a file. Returns false if
// the flags need write access, but `access` doesn't include it.
bool chooseCreation(int32_t access, int32_t flags, uint32_t* creation) {
  const bool creates = flags & BTK_OPEN_CREATE;
  const bool truncates = flags & BTK_OPEN_TRUNCATE;
  if (creates && flags & BTK_OPEN_EXCLUSIVE) {
    *creation = win::FILE_CREATE_NEW;
  } else if (truncates) {
    *creation = creates ? win::FILE_CREATE_ALWAYS : win::FILE_TRUNCATE_EXISTING;
  } else {
    *creation = creates ? win::FILE_OPEN_ALWAYS : win::FILE_OPEN_EXISTING;
  }
  return access & BTK_FILE_WRITE || !(creates || truncates);
}

constexpr uint32_t kSharing = win::FILE_SHARE_READ | win::FILE_SHARE_WRITE;

}  // namespace

// ---- Files

btkStatus btkFileHandle::Close() {
  const bool isOwned = owned_;
  const win::Handle old = Detach();
  return old == win::NO_HANDLE || !isOwned ? BTK_E_OK : statusOf(btk_CloseHandle(old));
}

win::Handle btkFileHandle::Detach() {
  owned_ = writesThrough_ = false;
  return std::exchange(handle_, win::NO_HANDLE);
}

btkStatus btkFileHandle::closeOld() { return Close() == BTK_E_OK ? BTK_E_OK : BTK_E_IO_FAILURE; }

btkStatus btkFileHandle::Open(const char* name, int32_t access, int32_t flags) {
  if (!name || !*name) return BTK_E_INVALID_ARG;
  if (const btkStatus status = closeOld()) return status;
  if (access < BTK_FILE_READ || access > BTK_FILE_BOTH) return BTK_E_INVALID_ARG;
  uint32_t creation;
  if (!chooseCreation(access, flags, &creation)) return BTK_E_ACCESS_DENIED;
  const uint32_t rights = (access & BTK_FILE_READ ? uint32_t{win::FILE_READ} : 0) |
                          (access & BTK_FILE_WRITE ? uint32_t{win::FILE_WRITE} : 0);
  const win::Handle file = btk_CreateFileA(name, rights, kSharing, creation, 0);
  if (file == win::INVALID_HANDLE) return btk_map_win32_error();
  handle_ = file;
  owned_ = true;
  writesThrough_ = flags & BTK_OPEN_WRITE_THROUGH;
  return BTK_E_OK;
}

btkStatus btkFileHandle::Attach(win::Handle handle, bool owned, bool duplicate) {
  if (handle == win::NO_HANDLE) return BTK_E_INVALID_ARG;
  if (handle == handle_ && owned_) {  // closing the old file would also close the new one
    owned_ = owned;
    return BTK_E_OK;
  }
  if (const btkStatus status = closeOld()) return status;
  handle_ = duplicate ? win::DuplicateHandle(handle) : handle;
  if (handle_ == win::NO_HANDLE) return btk_map_win32_error();
  owned_ = owned;
  return BTK_E_OK;
}

void btkFileHandle::Attach(win::Handle handle, bool owned) { Attach(handle, owned, false); }

int64_t btkFileHandle::GetSize() const {
  int64_t size;
  return win::GetFileSizeEx(handle_, &size) ? size : -1;
}

int64_t btkFileHandle::Seek(int64_t offset, int32_t origin) const {
  int64_t position;
  return win::SetFilePointerEx(handle_, offset, &position, origin) ? position : -1;
}

uint32_t btkFileHandle::Read(void* buffer, uint32_t count) const {
  uint32_t done;
  return win::ReadFile(handle_, buffer, count, &done) ? done : kBtkIoFailed;
}

uint32_t btkFileHandle::Write(const void* buffer, uint32_t count) const {
  uint32_t done;
  const bool isWritten = win::WriteFile(handle_, buffer, count, &done) &&
                         (!writesThrough_ || win::FlushFileBuffers(handle_));
  return isWritten ? done : kBtkIoFailed;
}

btkStatus btkFileHandle::Flush() const { return statusOf(win::FlushFileBuffers(handle_)); }
btkStatus btkFileHandle::SetEnd() const { return statusOf(win::SetEndOfFile(handle_)); }

btkStatus btkFileHandle::Truncate(int64_t length) const {
  const int64_t position = Tell();
  if (position < 0 || SeekTo(length) < 0) return BTK_E_SEEK_FAILURE;
  const btkStatus status = SetEnd();
  return SeekTo(position) < 0 && status == BTK_E_OK ? BTK_E_SEEK_FAILURE : status;
}

// ---- Locked ranges

namespace {

uint64_t lengthOf(const btkFileRange& range) {
  return range.length != 0 ? range.length : std::numeric_limits<uint64_t>::max();
}

}  // namespace

bool btkLockRange(win::Handle file, uint32_t how, uint64_t offset, uint64_t length) {
  return btkSbSucceeds("LockFileEx", [=] { return win::LockFileEx(file, how, offset, length); });
}
bool btkUnlockRange(win::Handle file, uint64_t offset, uint64_t length) {
  return btkSbSucceeds("UnlockFileEx", [=] { return win::UnlockFileEx(file, offset, length); });
}

btkStatus btkFileRangeLock::lock(int32_t type, const btkFileRange* range, uint32_t how) {
  const btkFileRange wanted = range ? *range : btkFileRange();
  if (handle_ == win::NO_HANDLE) return BTK_E_NOT_INITIALIZED;
  if (type == BTK_LOCK_NONE || wanted.offset < 0 || wanted.length < 0) return BTK_E_INVALID_ARG;
  if (IsLocked()) return BTK_E_ALREADY_LOCKED;
  if (type == BTK_LOCK_ALONE) how |= win::LOCK_ALONE;
  if (!btkLockRange(handle_, how, wanted.offset, lengthOf(wanted))) {
    return win::GetLastError() == win::ERROR_RANGE_LOCKED ? BTK_E_LOCK_FAILED : BTK_E_ERROR;
  }
  range_ = wanted;
  type_ = type;
  return BTK_E_OK;
}

btkStatus btkFileRangeLock::LockRange(int32_t type, int64_t offset, int64_t length) {
  const btkFileRange range = {offset, length};
  return Lock(type, &range);
}

btkStatus btkFileRangeLock::TryLockRange(int32_t type, int64_t offset, int64_t length) {
  const btkFileRange range = {offset, length};
  return TryLock(type, &range);
}

btkStatus btkFileRangeLock::Unlock() {
  if (handle_ == win::NO_HANDLE) return BTK_E_NOT_INITIALIZED;
  if (!IsLocked()) return BTK_E_NOT_LOCKED;
  type_ = BTK_LOCK_NONE;
  const btkFileRange range = std::exchange(range_, {});
  return btkUnlockRange(handle_, range.offset, lengthOf(range)) ? BTK_E_OK : BTK_E_ERROR;
}

btkStatus btkFileRangeLock::Attach(win::Handle file, bool owned) {
  if (file == win::NO_HANDLE) return BTK_E_INVALID_ARG;
  if (file == handle_) owned_ = false;  // so that the file stays open
  if (!Close()) return BTK_E_IO_FAILURE;
  handle_ = file;
  owned_ = owned;
  return BTK_E_OK;
}

win::Handle btkFileRangeLock::Detach() {
  if (IsLocked()) Unlock();
  owned_ = false;
  return std::exchange(handle_, win::NO_HANDLE);
}

bool btkFileRangeLock::Close() {
  const bool isFree = !IsLocked() || Unlock() == BTK_E_OK;
  const bool isOwned = owned_;
  const win::Handle old = Detach();
  return isFree && (!isOwned || btk_CloseHandle(old));
}

// ---- Lock files

namespace {

constexpr size_t kLockNameLength = 16;

}  // namespace

btkLockFile::btkLockFile(const char* name) {
  if (name) name_ = std::string(name).substr(0, kLockNameLength);
}

btkLockFile::btkLockFile(const char16_t* name) {
  if (name) name_ = btkNarrowText(name).view().substr(0, kLockNameLength);
}

btkStatus btkLockFile::Open(const btkAnyText& folder) {
  btkFSString path;
  if (!path.Set(folder) || !path.AppendName(name_.c_str()) || path.IsEmpty())
    return BTK_E_INVALID_ARG;
  if (Close() != BTK_E_OK) return BTK_E_IO_FAILURE;
  const win::Handle file =
      btk_CreateFileA(path.MB(), win::FILE_WRITE, kSharing, win::FILE_OPEN_ALWAYS, 0);
  if (file == win::INVALID_HANDLE) return btk_map_win32_error();
  file_.Attach(file, true);
  return lock.Attach(file, false);
}

btkStatus btkLockFile::Close() {
  lock.Close();
  return file_.Close();
}
