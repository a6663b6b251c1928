// Layout of the file: for each name two texts with a terminating zero, the name and its owner.
#include "structure/dvf/journal/taken_names.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/dpg/folder_lock.h"
#include "platform/plat/file.h"

namespace journal {
namespace {

// Forgets names that killed jobs have left. No process has locked the file then.
void clearUnused(int descriptor) {
  if (flock(descriptor, LOCK_EX | LOCK_NB) != 0) return;
  // If this fails, the names only stay taken.
  [[maybe_unused]] const int result = ftruncate(descriptor, 0);
}

}  // namespace

void leaveTakenNames(int descriptor, const char* path) {
  if (flock(descriptor, LOCK_EX | LOCK_NB) == 0) unlink(path);
  // Closing the file alone might not release the lock: a child process that the host program has
  // forked may have the file open, too.
  flock(descriptor, LOCK_UN);
  close(descriptor);
}

void TakenNames::open(const std::string& path, int seconds) {
  constexpr int kFlags = O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
  path_ = path;
  while (descriptor_ < 0) {
    const int descriptor = ::open(path.c_str(), kFlags, 0666);
    if (descriptor < 0) return;
    struct stat info;
    if (fstat(descriptor, &info) != 0 || !S_ISREG(info.st_mode)) {
      ::close(descriptor);
      return;
    }
    plat::ShareNewFile(descriptor, path);  // jobs of other users take their names here, too
    if (info.st_nlink == 1) clearUnused(descriptor);
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    const bool isLocked = dpgFileLock(descriptor, LOCK_SH, folder, seconds);
    const bool isHeld = !isLocked && errno == EWOULDBLOCK;
    const bool isKnown = isLocked && fstat(descriptor, &info) == 0;
    if (isKnown && info.st_nlink == 1) {
      descriptor_ = plat::OutOfTheWay(descriptor);
      abandoned_.set(leaveTakenNames, descriptor_, path);
      return;
    }
    ::close(descriptor);
    if (isKnown && info.st_nlink > 1) return;  // the file has another name too, so it isn't touched
    if (isHeld) return;
    if (!isLocked) {  // the file system has no locks
      unlink(path.c_str());
      return;
    }
  }
}

void TakenNames::close() {
  abandoned_.forget();
  if (descriptor_ >= 0) leaveTakenNames(descriptor_, path_.c_str());
  descriptor_ = -1;
}

std::string TakenNames::take(const std::string& name, const std::string& owner) {
  constexpr off_t kLongest = 4 << 20;  // about 100,000 names, which are read in a moment
  struct stat info;
  if (descriptor_ < 0 || fstat(descriptor_, &info) != 0 || info.st_size > kLongest) return owner;
  const std::string entry = name + '\0' + owner + '\0';
  const auto size = static_cast<ssize_t>(entry.size());
  if (write(descriptor_, entry.data(), entry.size()) != size) return owner;

  std::string text;
  char block[4096];
  // The file can have grown since its length was checked.
  for (ssize_t count;
       text.size() <= kLongest && (count = pread(descriptor_, block, sizeof block,
                                                 read_ + static_cast<off_t>(text.size()))) > 0;) {
    text.append(block, static_cast<size_t>(count));
  }
  for (size_t at = 0, middle, end; (middle = text.find('\0', at)) != std::string::npos &&
                                   (end = text.find('\0', middle + 1)) != std::string::npos;
       at = end + 1) {
    owners_.try_emplace(text.substr(at, middle - at), text, middle + 1, end - middle - 1);
    read_ += static_cast<off_t>(end + 1 - at);
  }
  const auto found = owners_.find(name);
  return found == owners_.end() ? owner : found->second;
}

}  // namespace journal
