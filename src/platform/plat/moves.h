// Moving files without losing any: checks before a target is replaced, and moves to another disk.
#pragma once

#include <cerrno>
#include <string>

#include "platform/plat/disk.h"

namespace plat {

// Returns 0 when `from` may be renamed to `to`, which then replaces an existing file, else an errno
// value. Both are exact Linux names.
//
// EINVAL: `from` is a link to `to`, so the move would replace the only contents
// by a link to itself.
// EACCES: `to` is write-protected. rename() would replace it all the same.
inline int WhyNotMoveOver(const std::string& from, const std::string& to,
                          const Disk& disk = SystemDisk()) {
  const auto isSame = [](const struct stat& a, const struct stat& b) {
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
  };
  struct stat source;
  struct stat target;
  if (disk.lstat(from.c_str(), &source) != 0 || disk.lstat(to.c_str(), &target) != 0) return 0;
  if (isSame(source, target)) return 0;
  struct stat contents;
  if (S_ISLNK(source.st_mode) && disk.stat(from.c_str(), &contents) == 0 &&
      isSame(contents, target)) {
    return EINVAL;
  }
  return S_ISREG(target.st_mode) && (target.st_mode & 0222) == 0 ? EACCES : 0;
}

// Returns an unused name in the folder of `target`. The name contains the word `purpose`, such as
// "copy", and has only a few bytes, so it isn't too long even when the target's own name is.
// Returns "" and sets errno when the system has no random number.
std::string NameBeside(const std::string& target, const char* purpose,
                       const Disk& disk = SystemDisk());

// Renames a file or folder. Fails with EEXIST when `to` exists.
bool RenameToNew(const char* from, const char* to);

// Makes a link at `to` with the same target as the link `from`. An existing file at `to` stays
// until the new link replaces it; with `onlyNew` it stays for good, and the call fails.
bool CopyLink(const char* from, const char* to, bool onlyNew);

// Keeps a copy of a file or link while a new file takes its name, so that the old one can be put
// back.
//
//   KeptFile old(name);
//   if (!old.Keep()) return false;
//   ...                                // another file is put there, in one step
//   if (!isDone) old.PutBack();
class KeptFile {
 public:
  explicit KeptFile(const std::string& name, const Disk& disk = SystemDisk())
      : disk_(disk), name_(name) {}
  ~KeptFile();
  KeptFile(const KeptFile&) = delete;

  bool Keep();     // returns false and sets errno when the name is in use but can't be kept
  void PutBack();  // restores the old file; if there was none, removes the new one

 private:
  const Disk& disk_;
  const std::string name_;
  std::string copy_;
  bool isKept_ = false;
};

// Moves a file or a link to another disk, where rename() fails with EXDEV. For a folder this
// function fails with EXDEV, too. After any failure, even to remove `from`, both names are as they
// were. Without `replaces`, fails with EEXIST when `to` exists. Folders: MoveTree in trees.h.
bool MoveToOtherDisk(const std::string& from, const std::string& to, bool replaces,
                     const Disk& disk = SystemDisk());

}  // namespace plat
