#include "structure/dvf/journal/disk.h"

#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "foundation/dpg/error.h"
#include "foundation/dpg/temporaries.h"
#include "platform/plat/error.h"
#include "platform/plat/path.h"

namespace journal {

std::string diskFolder(const char* outputDirectory) {
  std::string folder = plat::ExistingPath(outputDirectory ? outputDirectory : ".");
  if (folder.empty() || folder.back() != '/') folder += '/';
  return folder;
}

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

bool staysInside(const std::string& name) {
  return !name.empty() && name[0] != '/' && ("/" + name + "/").find("/../") == std::string::npos;
}

bool exists(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0;
}

bool isRegular(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

std::string readAll(int descriptor) {
  constexpr size_t kLongestList = 64 << 20;
  std::string text;
  char block[4096];
  lseek(descriptor, 0, SEEK_SET);
  for (ssize_t count; (count = read(descriptor, block, sizeof block)) > 0;) {
    text.append(block, static_cast<size_t>(count));
    if (text.size() > kLongestList) return "";
  }
  return text;
}

bool failToWrite(const std::string& path) {
  const std::string reason = plat::ErrorText(errno);
  dpgError(CANT_MOVE, 1, "Failed to write [%s]: %s\n", dpgTemporaryShown(path).c_str(),
           reason.c_str());
  return false;
}

void failToWriteTo(const std::string& folder) {
  dpgError(CANT_MOVE, 1, "Failed to write to %s: %s\n", folder.c_str(),
           plat::ErrorText(errno).c_str());
}

Lock tryLock(int descriptor) {
  if (flock(descriptor, LOCK_EX | LOCK_NB) == 0) return LOCKED;
  return errno == EWOULDBLOCK ? HELD : UNKNOWN;
}

FolderLock::FolderLock(const std::string& folder, int seconds)
    : lock_(dpgFolderLock(folder, seconds)) {
  isBusy_ = lock_ < 0 && errno == EWOULDBLOCK;
}

FolderLock::FolderLock(FolderLock&& other) noexcept
    : lock_(std::exchange(other.lock_, -1)), isBusy_(other.isBusy_) {}

FolderLock::~FolderLock() { dpgFolderUnlock(lock_); }

}  // namespace journal
