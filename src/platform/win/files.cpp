#include "platform/win/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <limits>

#include "platform/plat/pipe_signal.h"
#include "platform/win/error.h"
#include "platform/win/paths.h"
#include "platform/win/shared.h"
#include "platform/win/texts.h"

namespace win {
namespace {

bool failWith(int error) {
  errno = error;
  return false;
}

mode_t typeOf(int descriptor) {
  struct stat info;
  return fstat(descriptor, &info) == 0 ? info.st_mode & S_IFMT : 0;
}

// ---- Opening

bool makesNew(uint32_t creation) {
  return creation == FILE_CREATE_NEW || creation == FILE_CREATE_ALWAYS ||
         creation == FILE_OPEN_ALWAYS;
}

bool empties(uint32_t creation) {
  return creation == FILE_CREATE_ALWAYS || creation == FILE_TRUNCATE_EXISTING;
}

int openDescriptor(const std::string& path, uint32_t access, uint32_t creation, uint32_t flags) {
  const auto open = [&](int how) {
    how |= O_CLOEXEC | O_NOCTTY;
    if (access & FILE_APPEND) how |= O_APPEND;
    if (creation == FILE_CREATE_NEW) return ::open(path.c_str(), how | O_CREAT | O_EXCL, 0666);
    // O_CREAT comes second, because in a folder like /tmp Linux refuses it for the files of others.
    const int existing = ::open(path.c_str(), how);
    const bool isMissing = existing < 0 && errno == ENOENT;
    return isMissing && makesNew(creation) ? ::open(path.c_str(), how | O_CREAT, 0666) : existing;
  };
  if (access == 0 && creation == FILE_OPEN_EXISTING) return open(O_PATH);
  if (!(access & (FILE_WRITE | FILE_APPEND)) && !empties(creation)) return open(O_RDONLY);
  // Open the file for reading as well, even if the caller only writes: a shared lock needs that.
  int descriptor = open(O_RDWR);
  if (descriptor < 0 && errno == EACCES && !(access & FILE_READ)) descriptor = open(O_WRONLY);
  if (descriptor < 0 && errno == EISDIR && flags & FILE_FOLDER_TOO &&
      faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0) {
    descriptor = ::open(path.c_str(), O_PATH | O_CLOEXEC);
  }
  return descriptor;
}

// Checks a file that was just opened, and does what open() can't. With `alone`, locks the file,
// which fails if somebody else has locked it. Then empties the file if `creation` asks for that,
// and removes its name if `flags` contains FILE_DELETE_ON_CLOSE. Returns false and sets errno on
// failure.
bool prepare(const std::string& path, int descriptor, bool alone, uint32_t creation,
             uint32_t flags) {
  const mode_t type = typeOf(descriptor);
  if (type == S_IFDIR) return flags & FILE_FOLDER_TOO || failWith(EISDIR);
  if (alone && type == S_IFREG && flock(descriptor, LOCK_EX | LOCK_NB) != 0 &&
      errno == EWOULDBLOCK) {
    return failWith(EBUSY);
  }
  if (empties(creation) && type == S_IFREG && ftruncate(descriptor, 0) != 0) return false;
  return !(flags & FILE_DELETE_ON_CLOSE) || unlink(path.c_str()) == 0;
}

// ---- Locked ranges

// Fills in *range, by which fcntl() locks a range of a file. `type` is F_RDLCK, F_WRLCK or F_UNLCK.
// Returns false when the range begins beyond the largest possible position.
bool makeRange(uint64_t offset, uint64_t length, short type, struct flock* range) {
  constexpr uint64_t kLast = std::numeric_limits<off_t>::max();
  if (offset > kLast) return Fail(ERROR_BAD_ARGUMENT);
  *range = {};
  range->l_type = type;
  range->l_whence = SEEK_SET;
  range->l_start = static_cast<off_t>(offset);
  range->l_len = length > kLast - offset ? 0 : static_cast<off_t>(length);  // 0: to the file's end
  return true;
}

// Opens a second descriptor for the locks of a file that is open only for reading, since an
// exclusive lock needs a descriptor that can write. Returns false when the user may not write the
// file.
bool makeLockable(const Kept& object) {
  const std::string self = "/proc/self/fd/" + std::to_string(object->descriptor);
  const int descriptor = ::open(self.c_str(), O_RDWR | O_CLOEXEC | O_NOCTTY);
  if (descriptor < 0) return false;
  const SharedLock lock;
  if (object->lockDescriptor < 0) {
    object->lockDescriptor = descriptor;
  } else {
    ::close(descriptor);  // another thread has already opened a second descriptor
  }
  return true;
}

int lockDescriptorOf(const Kept& object) {
  return object->lockDescriptor >= 0 ? object->lockDescriptor : object->descriptor;
}

}  // namespace

// ---- Opening

Handle CreateFileA(const char* name, uint32_t access, uint32_t sharing, uint32_t creation,
                   uint32_t flags) {
  const bool destroys = empties(creation) || flags & FILE_DELETE_ON_CLOSE;
  const std::string path = destroys ? fileAsSpelt(name) : fileOf(name);
  if (path.empty()) return INVALID_HANDLE;
  const int descriptor = openDescriptor(path, access, creation, flags);
  const bool alone = sharing == FILE_ALONE && access != 0;
  if (descriptor < 0 || !prepare(path, descriptor, alone, creation, flags)) {
    failFor(path);
    if (errno == EEXIST) Fail(ERROR_FILE_EXISTS);
    const int reason = errno;
    if (descriptor >= 0) ::close(descriptor);
    errno = reason;
    return INVALID_HANDLE;
  }
  const SharedLock lock;
  Object* object = newObject(Kind::File);
  if (!object) {
    ::close(descriptor);
    return INVALID_HANDLE;
  }
  object->descriptor = descriptor;
  object->locked = alone;
  const Handle handle = newHandle(object);
  return handle == NO_HANDLE ? INVALID_HANDLE : handle;
}

Handle CreateFileW(const char16_t* name, uint32_t access, uint32_t sharing, uint32_t creation,
                   uint32_t flags) {
  return CreateFileA(narrowOf(name).c_str(), access, sharing, creation, flags);
}

// ---- Reading and writing

bool ReadFile(Handle file, void* buffer, uint32_t count, uint32_t* done) {
  *done = 0;
  const Kept object(file, Kind::File);
  if (!object) return false;
  ssize_t piece;
  mode_t type = S_IFREG;
  do {
    piece = endably([&] {
      return read(object->descriptor, static_cast<char*>(buffer) + *done, count - *done);
    });
    if (piece < 0 && errno == EINTR) continue;
    if (piece < 0) return FailByErrno();
    *done += static_cast<uint32_t>(piece);
    if (*done < count) type = typeOf(object->descriptor);
    // Reading from a file goes on until `count` bytes have been read. From a pipe or terminal, only
    // the bytes that have already arrived are read.
  } while (piece != 0 && *done < count && type == S_IFREG);
  return *done > 0 || count == 0 || type != S_IFIFO || Fail(ERROR_PIPE_ENDED);
}

bool WriteFile(Handle file, const void* buffer, uint32_t count, uint32_t* done) {
  *done = 0;
  const Kept object(file, Kind::File);
  if (!object) return false;
  const plat::PipeSignalHeld held;
  while (*done < count) {
    const ssize_t piece = endably([&] {
      return write(object->descriptor, static_cast<const char*>(buffer) + *done, count - *done);
    });
    if (piece < 0 && errno == EINTR) continue;
    if (piece < 0) return FailByErrno();
    *done += static_cast<uint32_t>(piece);
  }
  return true;
}

bool SetFilePointerEx(Handle file, int64_t offset, int64_t* position, uint32_t origin) {
  const Kept object(file, Kind::File);
  if (!object) return false;
  if (origin > FROM_END) return Fail(ERROR_BAD_ARGUMENT);
  const off_t reached = lseek(object->descriptor, offset, static_cast<int>(origin));
  if (reached < 0) return FailByErrno();
  if (position) *position = reached;
  return true;
}

bool SetEndOfFile(Handle file) {
  const Kept object(file, Kind::File);
  if (!object) return false;
  const off_t position = lseek(object->descriptor, 0, SEEK_CUR);
  return (position >= 0 && ftruncate(object->descriptor, position) == 0) || FailByErrno();
}

bool GetFileSizeEx(Handle file, int64_t* size) {
  const Kept object(file, Kind::File);
  if (!object) return false;
  struct stat info;
  if (fstat(object->descriptor, &info) != 0) return FailByErrno();
  if (!S_ISREG(info.st_mode)) return failWith(ESPIPE) || FailByErrno();
  *size = info.st_size;
  return true;
}

bool FlushFileBuffers(Handle file) {
  const Kept object(file, Kind::File);
  return object && (fsync(object->descriptor) == 0 || FailByErrno());
}

bool GetFileTime(Handle file, FileTime* created, FileTime* accessed, FileTime* written) {
  const Kept object(file, Kind::File);
  if (!object) return false;
  Facts facts;
  if (!factsOf(object->descriptor, &facts)) return FailByErrno();
  if (created) *created = facts.created;
  if (accessed) *accessed = facts.accessed;
  if (written) *written = facts.written;
  return true;
}

// ---- Locked ranges

bool LockFileEx(Handle file, uint32_t how, uint64_t offset, uint64_t length) {
  const Kept object(file, Kind::File);
  struct flock range;
  if (!object || !makeRange(offset, length, how & LOCK_ALONE ? F_WRLCK : F_RDLCK, &range)) {
    return false;
  }
  if (length == 0) return true;
  const int command = how & LOCK_AT_ONCE ? F_OFD_SETLK : F_OFD_SETLKW;
  while (endably([&] { return fcntl(lockDescriptorOf(object), command, &range); }) != 0) {
    if (errno == EINTR) continue;
    if (errno == EAGAIN || errno == EACCES) return Fail(ERROR_RANGE_LOCKED);
    if (errno == EBADF && object->lockDescriptor < 0 && makeLockable(object)) continue;
    if (errno == EBADF || errno == EPERM) return Fail(ERROR_ACCESS_DENIED);
    return FailByErrno();
  }
  const SharedLock lock;
  object->locked = true;
  return true;
}

bool UnlockFileEx(Handle file, uint64_t offset, uint64_t length) {
  const Kept object(file, Kind::File);
  struct flock range;
  if (!object || !makeRange(offset, length, F_UNLCK, &range)) return false;
  if (length == 0) return true;
  const bool isFree = fcntl(object->descriptor, F_OFD_SETLK, &range) == 0;
  const int second = object->lockDescriptor;
  return (isFree && (second < 0 || fcntl(second, F_OFD_SETLK, &range) == 0)) || FailByErrno();
}

}  // namespace win
