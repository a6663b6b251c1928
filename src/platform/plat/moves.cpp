#include "platform/plat/moves.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <system_error>

#include "platform/plat/file.h"

namespace plat {

std::string NameBeside(const std::string& target, const char* purpose, const Disk& disk) {
  uint64_t number = 0;
  if (!disk.randomNumber(&number)) return "";
  return target.substr(0, target.rfind('/') + 1) + "." + purpose + "-" + std::to_string(number);
}

KeptFile::~KeptFile() {
  const int error = errno;
  if (isKept_) disk_.unlink(copy_.c_str());
  errno = error;
}

bool KeptFile::Keep() {
  copy_ = NameBeside(name_, "old", disk_);
  if (copy_.empty()) return false;
  isKept_ = disk_.link(name_.c_str(), copy_.c_str()) == 0;
  if (isKept_ || errno == ENOENT) return true;
  // The old file is kept by a hard link, which gives it a second name. Not every disk has hard
  // links; on others, copy the file or the symbolic link.
  isKept_ = disk_.isLink(name_) ? disk_.copyLink(name_.c_str(), copy_.c_str(), true)
                                : disk_.copyFile(name_.c_str(), copy_.c_str(), COPY_ONLY_NEW);
  return isKept_;
}

void KeptFile::PutBack() {
  const int error = errno;
  if (isKept_) {
    isKept_ = disk_.rename(copy_.c_str(), name_.c_str()) != 0;
  } else {
    disk_.unlink(name_.c_str());
  }
  errno = error;
}

bool RenameToNew(const char* from, const char* to) {
  if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // This disk doesn't support a rename that fails when `to` exists. Making a hard link is just as
  // safe, but not every disk has hard links, and folders can't have any.
  if (link(from, to) == 0) {
    if (unlink(from) == 0) return true;
    const int reason = errno;
    unlink(to);
    errno = reason;
    return false;
  }
  if (errno == EEXIST || errno == ENOENT) return false;
  struct stat info;
  if (lstat(to, &info) != 0) return rename(from, to) == 0;
  errno = EEXIST;
  return false;
}

bool CopyLink(const char* from, const char* to, bool onlyNew) {
  std::error_code error;
  const std::string target = std::filesystem::read_symlink(from, error);
  if (error) {
    errno = error.value();
    return false;
  }
  // Keep a link that has this target already: in a read-only folder it couldn't be replaced.
  if (!onlyNew && std::filesystem::read_symlink(to, error) == target) return true;
  const std::string made = onlyNew ? to : NameBeside(to, "link");
  if (symlink(target.c_str(), made.c_str()) != 0) return false;
  if (onlyNew || rename(made.c_str(), to) == 0) return true;
  const int reason = errno;
  unlink(made.c_str());
  errno = reason;
  return false;
}

bool MoveToOtherDisk(const std::string& from, const std::string& to, bool replaces,
                     const Disk& disk) {
  struct stat info;
  if (disk.lstat(from.c_str(), &info) != 0) return false;
  if (S_ISDIR(info.st_mode)) {
    errno = EXDEV;
    return false;
  }
  KeptFile old(to, disk);
  if (replaces && !old.Keep()) return false;
  const bool isCopied = S_ISLNK(info.st_mode) ? disk.copyLink(from.c_str(), to.c_str(), !replaces)
                                              : disk.copyFile(from.c_str(), to.c_str(),
                                                              replaces ? 0u : COPY_ONLY_NEW);
  if (!isCopied) return false;
  if (disk.unlink(from.c_str()) == 0) return true;
  old.PutBack();
  return false;
}

}  // namespace plat
