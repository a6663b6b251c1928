#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <memory>

#include "platform/plat/file.h"
#include "platform/plat/moves.h"
#include "platform/plat/path.h"

namespace plat {
namespace {

// Owns a file descriptor and closes it at the end of a scope. The destructor keeps errno, so a
// caller can still report why something failed.
class Descriptor {
 public:
  explicit Descriptor(int number) : number_(number) {}
  ~Descriptor() {
    const int error = errno;
    Close();
    errno = error;
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;

  operator int() const { return number_; }
  bool Close() {  // may fail: a file server can refuse the last bytes only now
    const int number = number_;
    number_ = -1;
    return number < 0 || close(number) == 0;
  }

 private:
  int number_;
};

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

// Moves on to the next data of a sparse file, so that a hole in it stays a hole in the copy. Both
// files are at the same position, and the copy has nothing behind it.
bool SkipHole(int from, int to) {
  off_t data = lseek(from, lseek(from, 0, SEEK_CUR), SEEK_DATA);
  const bool isLast = data < 0 && errno == ENXIO;  // the rest of the file is a hole
  if (isLast) data = lseek(from, 0, SEEK_END);
  return data < 0 || (lseek(to, data, SEEK_SET) == data && (!isLast || ftruncate(to, data) == 0));
}

// Opens a new file on the disk of `target`, into which a copy will be written, and returns its
// descriptor or -1. Where the disk allows it the file has no name yet, so nothing is left over when
// the process is killed. Otherwise `name` receives its temporary name.
int OpenNew(const std::string& target, mode_t mode, std::string* name) {
  const std::string folder = FolderOf(target);
  const int unnamed =
      open(folder.empty() ? "." : folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode);
  if (unnamed >= 0) return unnamed;
  *name = NameBeside(target, "copy");
  return open(name->c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
}

// Gives the name `name` to a file that was opened without one. Fails when a file has this name
// already.
bool Name(int descriptor, const std::string& name) {
  const std::string self = "/proc/self/fd/" + std::to_string(descriptor);
  return linkat(AT_FDCWD, self.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

bool CopyContents(int from, int to, CopyStep* step) {
  constexpr size_t kRoom = 64 * 1024;
  // The buffer for copying. Its memory isn't cleared, since that would take longer than copying a
  // small file.
  const auto block = std::make_unique_for_overwrite<char[]>(kRoom);
  struct stat source, target;
  const bool isSparse = fstat(from, &source) == 0 && source.st_blocks * 512 < source.st_size &&
                        fstat(to, &target) == 0 && target.st_size == 0;
  for (;;) {
    *step = CopyStep::Write;
    if (isSparse && !SkipHole(from, to)) return false;
    *step = CopyStep::Read;
    const ssize_t count = read(from, block.get(), kRoom);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return false;
    *step = CopyStep::Write;
    if (count == 0) return true;
    if (!WriteAll(to, {block.get(), static_cast<size_t>(count)})) return false;
  }
}

// Gives the file `to` the permissions and times of the file `from`. A failure is ignored, since not
// every disk can store them.
void CopyAttributes(const struct stat& from, int to) {
  const timespec times[] = {from.st_atim, from.st_mtim};
  [[maybe_unused]] const bool kept =
      fchmod(to, from.st_mode & 0777) == 0 && futimens(to, times) == 0;
}

bool FailWith(int error) {
  errno = error;
  return false;
}

bool CanBeTarget(const std::string& to, const struct stat& from, bool onlyNew) {
  struct stat old;
  if (lstat(to.c_str(), &old) != 0) return true;
  if (onlyNew) return FailWith(EEXIST);
  if (stat(to.c_str(), &old) != 0) return true;  // `to` is a link whose target is missing
  if (S_ISDIR(old.st_mode)) return FailWith(EISDIR);
  const bool same = old.st_dev == from.st_dev && old.st_ino == from.st_ino;
  return (S_ISREG(old.st_mode) && !same) || FailWith(EINVAL);
}

// Writes the contents of `source` into the existing file `to`. This is for a user who may change
// that file but not its folder, and so can't replace the file.
bool WriteInto(const std::string& to, int source, const struct stat& info, uint32_t flags,
               CopyStep* step) {
  Descriptor target(open(to.c_str(), O_WRONLY | O_NOFOLLOW | O_CLOEXEC));
  struct stat old;
  if (target < 0 || fstat(target, &old) != 0) return FailWith(EACCES);
  // Reserve the room before the old contents are overwritten, so that they stay on a full disk.
  *step = CopyStep::Write;
  if (info.st_size > 0 && fallocate(target, 0, 0, info.st_size) != 0 && errno != EOPNOTSUPP) {
    const int error = errno;
    [[maybe_unused]] const bool isRestored = ftruncate(target, old.st_size) == 0;
    return FailWith(error);
  }
  if (!CopyContents(source, target, step)) return false;
  if (ftruncate(target, lseek(target, 0, SEEK_CUR)) != 0) return false;
  if (!(flags & COPY_CONTENTS_ONLY)) CopyAttributes(info, target);
  return target.Close();
}

bool Copy(const std::string& from, const std::string& to, uint32_t flags, CopyStep* step) {
  *step = CopyStep::OpenSource;
  // O_NONBLOCK: if the name is a pipe, open() would otherwise wait until somebody writes to it.
  const Descriptor source(open(from.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat info;
  if (source < 0 || fstat(source, &info) != 0) return false;
  if (!S_ISREG(info.st_mode)) return FailWith(S_ISDIR(info.st_mode) ? EISDIR : EINVAL);

  *step = CopyStep::OpenTarget;
  const bool onlyNew = flags & COPY_ONLY_NEW;
  if (!CanBeTarget(to, info, onlyNew)) return false;
  const bool contentsOnly = flags & COPY_CONTENTS_ONLY;
  std::string name;
  // With mode 0600, other users can't read a private file while it is being copied.
  Descriptor target(OpenNew(to, contentsOnly ? 0666 : 0600, &name));
  if (target < 0) return errno == EACCES && !onlyNew && WriteInto(to, source, info, flags, step);

  bool done = CopyContents(source, target, step);
  if (done && !contentsOnly) CopyAttributes(info, target);
  if (name.empty()) {
    if (!done) return false;
    name = onlyNew ? to : NameBeside(to, "copy");
    if (!Name(target, name)) return false;
  }
  done = done && target.Close();
  if (done && name != to) {
    done = onlyNew ? RenameToNew(name.c_str(), to.c_str()) : rename(name.c_str(), to.c_str()) == 0;
  }
  if (done) return true;
  const int error = errno;
  unlink(name.c_str());
  return FailWith(error);
}

}  // namespace

bool CopyFile(const char* from, const char* to, uint32_t flags, CopyStep* failed) {
  CopyStep step;
  return Copy(ExistingPath(from), NewPath(to), flags, failed ? failed : &step);
}

}  // namespace plat
