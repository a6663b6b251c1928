#include "platform/plat/file.h"

#include <fcntl.h>
#include <pthread.h>
#include <stdio_ext.h>
#include <stdlib.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>

#include "platform/plat/folder_entries.h"
#include "platform/plat/meant_folder.h"
#include "platform/plat/path.h"

namespace plat {
namespace {

constexpr int kAppends = 0x1000;      // in FILE::_flags
constexpr int kReadsPutBack = 0x100;  // in FILE::_flags
constexpr int kIsLocked = 0x80;       // in FILE::_flags2

// A stream of Fdopen, as the callbacks of the C library see it. All these objects form a list, in
// which a forked child finds the streams. The list needs no lock, which another thread could hold
// at the time of the fork: objects are never removed, but used again for other streams.
struct OwnFile {
  std::atomic<bool> isUsed{true};
  std::atomic<FILE*> stream{nullptr};
  std::atomic<bool> isShared{false};  // a forked process uses the same file, with its position
  bool isInherited = false;           // that process is the parent of this one
  int descriptor = -1;
  // The position in the file, so that asking for it needs no system call. It is known after the
  // first seek, as in the C library's own streams; before that it is -1.
  off64_t position = -1;
  OwnFile* next = nullptr;
};
constinit std::atomic<OwnFile*> files{nullptr};

// Runs in the parent after a fork.
void ShareFiles() {
  for (OwnFile* file = files; file; file = file->next) file->isShared = true;
}

// Runs at the start of a forked child. The parent writes the text that is still in the buffers.
void LeaveTextToParent() {
  ShareFiles();
  for (OwnFile* file = files; file; file = file->next) {
    file->isInherited = true;
    FILE* const stream = file->stream;
    if (stream && __fwriting(stream)) __fpurge(stream);
  }
}

// Makes `file` stand for a file that no other process shares.
void BeginOwn(OwnFile* file) {
  file->isShared = false;
  file->isInherited = false;
  file->position = -1;
}

OwnFile* NewOwnFile(int descriptor) {
  [[maybe_unused]] static const int isKnown =
      pthread_atfork(nullptr, ShareFiles, LeaveTextToParent);
  OwnFile* file = files;
  while (file && (file->isUsed || file->isUsed.exchange(true))) file = file->next;
  if (!file) {
    file = new OwnFile;
    file->next = files;
    while (!files.compare_exchange_weak(file->next, file)) {}
  }
  file->descriptor = descriptor;
  BeginOwn(file);
  return file;
}

// Returns null for a stream that Fdopen hasn't made.
OwnFile* OwnFileOf(const FILE* stream) {
  OwnFile* file = files;
  while (file && file->stream != stream) file = file->next;
  return file;
}

ssize_t ReadOwn(void* cookie, char* buffer, size_t size) {
  auto* const file = static_cast<OwnFile*>(cookie);
  ssize_t count;
  while ((count = read(file->descriptor, buffer, size)) < 0 && errno == EINTR) {}
  if (count > 0 && file->position >= 0) file->position += count;
  return count;
}

ssize_t WriteOwn(void* cookie, const char* bytes, size_t size) {
  auto* const file = static_cast<OwnFile*>(cookie);
  FILE* const stream = file->stream;
  size_t written;
  WriteAll(file->descriptor, {bytes, size}, &written);
  if (stream->_flags & kAppends) {
    file->position = -1;
  } else if (file->position >= 0) {
    file->position += static_cast<off64_t>(written);
  }
  // fseek computes the new position from _offset. The C library advances it after a write only for
  // its own streams.
  if (stream->_offset >= 0) stream->_offset += static_cast<off64_t>(written);
  return static_cast<ssize_t>(written);
}

// When a process exits or closes a stream, the C library moves the position of the file back to
// where the stream has been read. In a forked child, that would make the parent read bytes twice.
// So there the position of an inherited file can't be set if the stream can read.
int SeekOwn(void* cookie, off64_t* offset, int whence) {
  auto* const file = static_cast<OwnFile*>(cookie);
  const bool moves = whence != SEEK_CUR || *offset != 0;
  if (!moves && file->position >= 0 && !file->isShared) {
    *offset = file->position;
    return 0;
  }
  if (moves && file->isInherited && __freadable(file->stream)) {
    errno = ESPIPE;
    return -1;
  }
  const off64_t position = lseek(file->descriptor, *offset, whence);
  if (position < 0) return -1;
  *offset = position;
  if (moves) file->position = position;
  return 0;
}

int CloseOwn(void* cookie) {
  auto* const file = static_cast<OwnFile*>(cookie);
  const int descriptor = file->descriptor;
  file->stream = nullptr;
  file->isUsed = false;
  return close(descriptor);
}

// Opens the file with the exact Linux name `path`. Fails with EACCES when the name is a link that
// another user has made, except for links of root.
int OpenMeantPath(const std::string& path, int flags, int mode) {
  const int descriptor = open(path.c_str(), flags | O_NOFOLLOW | O_CLOEXEC, mode);
  if (descriptor >= 0) return descriptor;
  const int error = errno;
  struct stat link;
  if ((error != ELOOP && error != ENOTDIR) || lstat(path.c_str(), &link) != 0 ||
      !S_ISLNK(link.st_mode)) {
    errno = error;
    return -1;
  }
  if (!(flags & O_NOFOLLOW) && IsMeant(link)) {
    return open(path.c_str(), flags | O_CLOEXEC, mode);
  }
  errno = EACCES;
  return -1;
}

// Returns true when the C library locks streams, which it does from a process's second thread on.
// Any open standard stream shows that.
bool AreStreamsLocked() {
  constexpr int kIsOpen = 0x80;
  for (const FILE* stream : {stdin, stdout, stderr}) {
    if (stream->_flags & kIsOpen) return stream->_flags2 & kIsLocked;
  }
  return true;
}

// Returns true when the next character is read from the stream's normal buffer. After ungetc, it
// may come from a second buffer. _IO_save_base is set as long as that exists, except if the normal
// buffer doesn't.
bool IsReading(FILE* stream) {
  return !__fwriting(stream) && !stream->_IO_save_base && !(stream->_flags & kReadsPutBack);
}

bool Writes(int flags) { return (flags & O_ACCMODE) != O_RDONLY; }

bool StatFolderOf(const std::string& path, struct stat* result) {
  const std::string folder = path.substr(0, path.rfind('/') + 1);
  return stat(folder.empty() ? "." : folder.c_str(), result) == 0;
}

}  // namespace

int OpenFlags(const char* mode) {
  const bool isBoth = strchr(mode, '+');
  int flags = isBoth ? O_RDWR : mode[0] == 'r' ? O_RDONLY : O_WRONLY;
  if (mode[0] != 'r') flags |= O_CREAT | (mode[0] == 'a' ? O_APPEND : O_TRUNC);
  return strchr(mode, 'x') ? flags | O_EXCL : flags;
}

FILE* Fopen(const char* name, const char* mode) {
  const std::string path = mode[0] == 'r' ? ExistingPath(name) : NewPath(name);
  const int flags = OpenFlags(mode);
  const int descriptor =
      Writes(flags) ? OpenMeantPath(path, flags, 0666) : open(path.c_str(), flags | O_CLOEXEC);
  if (descriptor < 0) return nullptr;
  if (mode[0] == 'a') lseek(descriptor, 0, SEEK_END);
  return Fdopen(descriptor, mode);
}

FILE* FopenRegular(const char* name, const char* mode) {
  const int descriptor = Open(name, OpenFlags(mode) | O_NONBLOCK);
  struct stat info;
  if (descriptor < 0) return nullptr;
  if (fstat(descriptor, &info) == 0 && S_ISREG(info.st_mode))
    return Fdopen(descriptor, mode, false);
  close(descriptor);
  errno = EINVAL;
  return nullptr;
}

FILE* Fdopen(int descriptor, const char* mode, bool mayBeTerminal) {
  const char way[] = {mode[0], strchr(mode, '+') ? '+' : '\0', '\0'};  // fopencookie misses "rt+"
  OwnFile* const file = NewOwnFile(descriptor);
  FILE* stream = fopencookie(file, way, {ReadOwn, WriteOwn, SeekOwn, CloseOwn});
  if (stream) {
    file->stream = stream;
    stream->_fileno = descriptor;  // so that fileno() works for this stream
    const int error = errno;
    if (mayBeTerminal && isatty(descriptor)) setvbuf(stream, nullptr, _IOLBF, 0);
    errno = error;
    // The C library always locks streams with callbacks, in case these start a thread. Without
    // that, getc is five times as fast.
    if (!AreStreamsLocked()) stream->_flags2 &= ~kIsLocked;
  } else {
    CloseOwn(file);
  }
  return stream;
}

bool Reopen(FILE* stream, int descriptor, const char* mode) {
  // The bits of the C library for a stream that can't be read, that can't be written, that writes
  // each line at once, or that appends.
  constexpr int kWays = 0x4 | 0x8 | 0x200 | kAppends;
  FILE* const model = Fdopen(descriptor, mode);
  if (!model) return false;
  fflush(stream);
  __fpurge(stream);
  const off_t position = lseek(descriptor, 0, SEEK_CUR);
  const bool isDone = dup3(descriptor, stream->_fileno, O_CLOEXEC) >= 0;
  if (isDone) {
    OwnFile* const own = OwnFileOf(stream);
    if (own) BeginOwn(own);
    rewind(stream);  // only now, since a parent process may still use the old file's position
    lseek(stream->_fileno, position, SEEK_SET);
    if (own) own->position = position;
    stream->_flags = (stream->_flags & ~kWays) | (model->_flags & kWays);
  }
  fclose(model);
  return isDone;
}

bool Seek(FILE* stream, int64_t offset, int whence) {
  const char* const next = stream->_IO_read_ptr;
  const int64_t behind = next - stream->_IO_read_base, ahead = stream->_IO_read_end - next;
  if (behind + ahead > 0 && IsReading(stream) && whence != SEEK_END) {
    const int64_t from = whence == SEEK_SET ? ftello(stream) : 0;
    const int64_t step = offset - from;
    if (from >= 0 && -behind <= step && step <= ahead) {
      stream->_IO_read_ptr += step;
      stream->_flags &= ~_IO_EOF_SEEN;
      return true;
    }
  }
  return fseeko(stream, offset, whence) == 0;
}

size_t Fread(void* data, size_t size, size_t count, FILE* stream) {
  const size_t room = stream->_IO_buf_base ? __fbufsize(stream) : BUFSIZ;
  size_t wanted;
  const bool isLarge = !__builtin_mul_overflow(size, count, &wanted) && wanted >= room;
  OwnFile* const own = isLarge ? OwnFileOf(stream) : nullptr;
  if (!own) return fread(data, size, count, stream);

  // When no more bytes can be read, `wanted` becomes `done`, which ends all steps.
  auto* const bytes = static_cast<char*>(data);
  size_t done = 0;
  flockfile(stream);
  while (done < wanted && !IsReading(stream)) {
    if (fread_unlocked(bytes + done, 1, 1, stream) == 1) {
      done++;
    } else {
      wanted = done;
    }
  }
  const size_t ahead = stream->_IO_read_end - stream->_IO_read_ptr;
  done += fread_unlocked(bytes + done, 1, std::min(ahead, wanted - done), stream);
  while (wanted - done >= room) {
    stream->_IO_read_base = stream->_IO_read_end;  // Seek must not find the earlier bytes
    const ssize_t got = ReadOwn(own, bytes + done, wanted - done);
    if (got > 0) {
      done += static_cast<size_t>(got);
    } else {
      stream->_flags |= got == 0 ? _IO_EOF_SEEN : _IO_ERR_SEEN;
      wanted = done;
    }
  }
  done += fread_unlocked(bytes + done, 1, wanted - done, stream);
  funlockfile(stream);
  return done / size;
}

int Open(const char* name, int flags, int mode) {
  if (Writes(flags)) return OpenMeant(name, flags, mode);
  const std::string path = flags & O_CREAT ? NewPath(name) : ExistingPath(name);
  return open(path.c_str(), flags | O_CLOEXEC, mode);
}

int OpenMeant(const char* name, int flags, int mode) {
  return OpenMeantPath(flags & O_CREAT ? NewPath(name) : ExistingPath(name), flags, mode);
}

int OpenOwn(const char* name, const char* mode) {
  // Open the file without emptying it, since it may turn out to be the wrong one, and without
  // waiting for the other end of a pipe.
  const int flags = OpenFlags(mode);
  const int descriptor = OpenMeant(name, (flags & ~O_TRUNC) | O_NOFOLLOW | O_NONBLOCK);
  if (descriptor < 0) return -1;
  struct stat info;
  errno = EACCES;
  const bool isOwn = fstat(descriptor, &info) == 0 && S_ISREG(info.st_mode) && info.st_nlink <= 1;
  if (S_ISCHR(info.st_mode) || (isOwn && (!(flags & O_TRUNC) || ftruncate(descriptor, 0) == 0))) {
    return descriptor;
  }
  const int error = errno;
  close(descriptor);
  errno = error;
  return -1;
}

FILE* FopenOwn(const char* name, const char* mode) {
  const int descriptor = OpenOwn(name, mode);
  return descriptor < 0 ? nullptr : Fdopen(descriptor, mode);
}

int OutOfTheWay(int descriptor) {
  rlimit limit;
  if (descriptor < 0 || getrlimit(RLIMIT_NOFILE, &limit) != 0) return descriptor;
  if (static_cast<rlim_t>(descriptor) < limit.rlim_cur / 2) return descriptor;
  // The limit counts only while a descriptor is made. Those beyond it stay valid.
  const rlimit raised = {limit.rlim_max, limit.rlim_max};
  if (setrlimit(RLIMIT_NOFILE, &raised) != 0) return descriptor;
  const int other = fcntl(descriptor, F_DUPFD_CLOEXEC, static_cast<int>(limit.rlim_cur));
  setrlimit(RLIMIT_NOFILE, &limit);
  if (other < 0) return descriptor;
  close(descriptor);
  return other;
}

bool WriteAll(int descriptor, std::string_view bytes, size_t* written) {
  size_t done = 0;
  ssize_t count = 0;
  while (done < bytes.size() && (count >= 0 || errno == EINTR)) {
    count = write(descriptor, bytes.data() + done, bytes.size() - done);
    if (count > 0) done += static_cast<size_t>(count);
  }
  if (written) *written = done;
  return done == bytes.size();
}

FolderBelow::FolderBelow(const std::string& root, const std::string& name)
    : descriptor_(Open(root.c_str(), O_PATH | O_DIRECTORY)) {
  const std::string below = NewPath(root + name).substr(NewPath(root).size());
  for (size_t at = 0, slash; descriptor_ >= 0 && (slash = below.find('/', at)) != std::string::npos;
       at = slash + 1) {
    const int next = openat(descriptor_, below.substr(at, slash - at).c_str(),
                            O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    close(descriptor_);
    descriptor_ = next;
  }
}

FolderBelow::~FolderBelow() {
  if (descriptor_ >= 0) close(descriptor_);
}

bool Stat(const char* name, struct stat* result) {
  return stat(ExistingPath(name).c_str(), result) == 0;
}

bool Access(const char* name, int mode) { return access(ExistingPath(name).c_str(), mode) == 0; }

bool Remove(const char* name) { return unlink(NewPath(name).c_str()) == 0; }

bool Rename(const char* from, const char* to) {
  return rename(NewPath(from).c_str(), NewPath(to).c_str()) == 0;
}

bool Mkdir(const char* name, int mode) {
  return mkdir(NewPath(name).c_str(), static_cast<mode_t>(mode)) == 0;
}

bool Rmdir(const char* name) { return rmdir(NewPath(name).c_str()) == 0; }

bool Chdir(const char* name) { return chdir(ExistingPath(name).c_str()) == 0; }

std::string GetCwd() {
  char* folder = getcwd(nullptr, 0);
  const std::string result = folder ? folder : "";
  free(folder);
  return result;
}

bool Exists(const char* name) { return Access(name, F_OK); }

bool ExistsAsSpelt(const char* name) {
  struct stat info;
  return lstat(NewPath(name).c_str(), &info) == 0;
}

bool IsDirectory(const char* name) {
  struct stat info;
  return Stat(name, &info) && S_ISDIR(info.st_mode);
}

bool IsRegular(const char* name) {
  struct stat info;
  return Stat(name, &info) && S_ISREG(info.st_mode);
}

bool IsLink(const char* name) {
  struct stat info;
  return lstat(ExistingPath(name).c_str(), &info) == 0 && S_ISLNK(info.st_mode);
}

bool IsWritable(const char* name) {
  struct stat info;
  return Stat(name, &info) && (info.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) != 0;
}

std::optional<bool> HaveSameContents(const char* a, const char* b) {
  using File = std::unique_ptr<FILE, int (*)(FILE*)>;
  const File first(FopenRegular(a, "rb"), fclose), second(FopenRegular(b, "rb"), fclose);
  if (!first || !second) return std::nullopt;
  char blocks[2][4096];
  size_t count;
  do {
    count = fread(blocks[0], 1, sizeof blocks[0], first.get());
    if (fread(blocks[1], 1, sizeof blocks[1], second.get()) != count ||
        memcmp(blocks[0], blocks[1], count) != 0) {
      return false;
    }
  } while (count > 0);
  return true;
}

bool IsTrusted(const struct stat& file, const std::string& path) {
  if (!S_ISREG(file.st_mode) || file.st_uid == geteuid()) return S_ISREG(file.st_mode);
  struct stat above;
  return StatFolderOf(path, &above) && !(above.st_mode & S_ISVTX);
}

void ShareNewFile(int descriptor, const std::string& path) {
  struct stat info, above;
  if (fstat(descriptor, &info) != 0 || !S_ISREG(info.st_mode) || info.st_uid != geteuid()) return;
  if (info.st_size > 0 || info.st_nlink > 1) return;
  if (!StatFolderOf(path, &above) || (above.st_mode & S_ISVTX)) return;
  fchmod(descriptor, above.st_mode & 0666);
}

void ShareNewFolder(int above, const char* name) {
  constexpr mode_t kOwner = 0700, kGroup = 070, kOthers = 07;
  struct stat outer, info;
  if (fstat(above, &outer) != 0 || (outer.st_mode & S_ISVTX)) return;
  const int folder = openat(above, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (folder < 0) return;
  bool isEmpty = true;
  const bool isRead =
      ForEachEntry(fdopendir(fcntl(folder, F_DUPFD_CLOEXEC, 0)), [&isEmpty](const dirent& entry) {
        isEmpty &= strcmp(entry.d_name, ".") == 0 || strcmp(entry.d_name, "..") == 0;
      });
  if (isRead && isEmpty && fstat(folder, &info) == 0 && info.st_uid == geteuid()) {
    const mode_t others = outer.st_mode & kOthers;
    // The members of a group that the outer folder doesn't have get the rights of all others.
    const bool hasGroup =
        info.st_gid == outer.st_gid || fchown(folder, static_cast<uid_t>(-1), outer.st_gid) == 0;
    fchmod(folder, (info.st_mode & S_ISGID) | kOwner |
                       (hasGroup ? outer.st_mode & kGroup : others << 3) | others);
  }
  close(folder);
}

bool AnyoneMayReplace(const std::string& folder) {
  bool result = false;
  struct stat info, below = {};
  for (std::string path = ExistingPath(folder); stat(path.c_str(), &info) == 0; path += "/..") {
    if (info.st_ino == below.st_ino && info.st_dev == below.st_dev) break;  // the root
    if (!(info.st_mode & S_IXOTH)) {
      result = false;  // other users can't get to the folders below this one
    } else if ((info.st_mode & S_IWOTH) && !(info.st_mode & S_ISVTX)) {
      result = true;
    }
    below = info;
  }
  return result;
}

std::string FileIdentity(int descriptor, const std::string& name) {
  const size_t begin = name.rfind('/') + 1;
  const std::string folder = name.substr(0, begin);
  struct statx file = {};
  struct statx above = {};
  // When the disk doesn't store the time at which a file was made, that time stays 0.
  statx(descriptor, "", AT_EMPTY_PATH, STATX_INO | STATX_BTIME, &file);
  statx(AT_FDCWD, folder.empty() ? "." : folder.c_str(), 0, STATX_INO, &above);
  std::string identity = name.substr(begin);
  const auto add = [&identity](uint64_t number) { identity += ' ' + std::to_string(number); };
  add(above.stx_ino);
  add(file.stx_ino);
  add(static_cast<uint64_t>(file.stx_btime.tv_sec));
  add(file.stx_btime.tv_nsec);
  return identity;
}

bool SameFile(const char* a, const char* b) {
  struct stat first;
  struct stat second;
  return Stat(a, &first) && Stat(b, &second) && first.st_dev == second.st_dev &&
         first.st_ino == second.st_ino;
}

int TemporaryFile(std::string* name) {
  std::string path = NewPath(*name) + "XXXXXX";
  const int descriptor = mkostemp(path.data(), O_CLOEXEC);
  if (descriptor >= 0) *name = path;
  return descriptor;
}

bool TemporaryFolder(std::string* name) {
  std::string path = NewPath(*name) + "XXXXXX";
  if (!mkdtemp(path.data())) return false;
  *name = path;
  return true;
}

}  // namespace plat
