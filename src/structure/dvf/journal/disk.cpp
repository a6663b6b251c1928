/*
 * Answers the journal's questions about paths and files, and wraps the lock on an output folder.
 * The file checks don't follow a symbolic link at the end of a path, so even a dangling link
 * exists. The failure reporters read errno, so nothing may change it before they are called.
 */
#include "structure/dvf/journal/disk.h"

#include <fcntl.h>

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

// Without a slash, npos + 1 wraps to 0, so "a.ol" gives "".
std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

bool staysInside(const std::string& name) {
  // The added slashes let ".." match only as a whole component: "a/.." is refused, "a..b" passes.
  return !name.empty() && name[0] != '/' && ("/" + name + "/").find("/../") == std::string::npos;
}

std::string stateOf(const struct stat& file) {
  // The inode's change time is left out because a rename can alter it.
  return std::to_string(file.st_ino) + ' ' + std::to_string(file.st_size) + ' ' +
         std::to_string(file.st_mtim.tv_sec) + ' ' + std::to_string(file.st_mtim.tv_nsec);
}

std::string stateOf(int folder, const std::string& name) {
  struct stat info;
  const bool isThere = fstatat(folder, name.c_str(), &info, AT_SYMLINK_NOFOLLOW) == 0;
  return isThere ? stateOf(info) : "";
}

bool exists(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0;
}

bool isRegular(const std::string& path) {
  struct stat info;
  return lstat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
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

FolderLock::FolderLock(const std::string& folder, int seconds)
    : lock_(dpgFolderLock(folder, seconds)) {
  isBusy_ = lock_ < 0 && errno == EWOULDBLOCK;
}

// The source keeps -1, so its destructor can't release the lock that moved here.
FolderLock::FolderLock(FolderLock&& other) noexcept
    : lock_(std::exchange(other.lock_, -1)), isBusy_(other.isBusy_) {}

FolderLock::~FolderLock() { dpgFolderUnlock(lock_); }

}  // namespace journal
