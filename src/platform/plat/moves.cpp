#include "platform/plat/moves.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdint>
#include <filesystem>
#include <system_error>

#include "platform/plat/file.h"

namespace plat {

std::string NameBeside(const std::string& target, const char* purpose) {
  uint64_t number = 0;
  if (getentropy(&number, sizeof number) != 0) return "";
  return target.substr(0, target.rfind('/') + 1) + "." + purpose + "-" + std::to_string(number);
}

KeptFile::~KeptFile() {
  const int error = errno;
  if (isKept_) unlink(copy_.c_str());
  errno = error;
}

bool KeptFile::Keep() {
  copy_ = NameBeside(name_, "old");
  if (copy_.empty()) return false;
  isKept_ = link(name_.c_str(), copy_.c_str()) == 0;
  if (isKept_ || errno == ENOENT) return true;
  isKept_ = CopyFile(name_.c_str(), copy_.c_str(), COPY_ONLY_NEW);  // not every disk has links
  return isKept_;
}

void KeptFile::PutBack() {
  const int error = errno;
  if (isKept_) {
    isKept_ = rename(copy_.c_str(), name_.c_str()) != 0;
  } else {
    unlink(name_.c_str());
  }
  errno = error;
}

namespace {

// Makes a link at `to` with the same target as the link `from`. An existing file at `to` stays
// until the new link replaces it.
bool CopyLink(const std::string& from, const std::string& to, bool onlyNew) {
  std::error_code error;
  const std::string target = std::filesystem::read_symlink(from, error);
  const std::string made = onlyNew ? to : NameBeside(to, "link");
  if (symlink(target.c_str(), made.c_str()) != 0) return false;
  if (onlyNew || rename(made.c_str(), to.c_str()) == 0) return true;
  const int reason = errno;
  unlink(made.c_str());
  errno = reason;
  return false;
}

}  // namespace

bool MoveToOtherDisk(const std::string& from, const std::string& to, bool replaces) {
  struct stat info;
  if (lstat(from.c_str(), &info) != 0) return false;
  if (S_ISDIR(info.st_mode)) {
    errno = EXDEV;
    return false;
  }
  KeptFile old(to);
  if (replaces && !old.Keep()) return false;
  const bool isCopied = S_ISLNK(info.st_mode)
                            ? CopyLink(from, to, !replaces)
                            : CopyFile(from.c_str(), to.c_str(), replaces ? 0u : COPY_ONLY_NEW);
  if (!isCopied) return false;
  if (unlink(from.c_str()) == 0) return true;
  old.PutBack();
  return false;
}

}  // namespace plat
