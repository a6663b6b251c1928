// Moves that lose nothing: what they must not replace, and the way to another disk.
#pragma once

#include <sys/stat.h>

#include <cerrno>
#include <string>

namespace plat {

// 0, or the errno value for which `from` may not take the place of `to`. Both are Linux names as they are spelt.
//
// EINVAL: it is a link to `to`, and would replace the only contents by a link to itself.
// EACCES: nobody may write the old file. rename wouldn't mind, nor would root.
inline int WhyNotMoveOver(const std::string& from, const std::string& to) {
  const auto isSame = [](const struct stat& a, const struct stat& b) {
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
  };
  struct stat source;
  struct stat target;
  if (lstat(from.c_str(), &source) != 0 || lstat(to.c_str(), &target) != 0) return 0;
  if (isSame(source, target)) return 0;
  struct stat contents;
  if (S_ISLNK(source.st_mode) && stat(from.c_str(), &contents) == 0 && isSame(contents, target)) {
    return EINVAL;
  }
  return S_ISREG(target.st_mode) && (target.st_mode & 0222) == 0 ? EACCES : 0;
}

// An unused name of a few bytes in the folder of `target`, so it fits however long the target's own name is.
// The name contains `purpose`. "" with errno when the system has no random number.
std::string NameBeside(const std::string& target, const char* purpose);

// What is at a name, kept beside it while something else takes the name.
//
//   KeptFile old(name);
//   if (!old.Keep()) return false;
//   ...                                // another file is put there, in one step
//   if (!isDone) old.PutBack();
class KeptFile {
 public:
  explicit KeptFile(const std::string& name) : name_(name) {}
  ~KeptFile();
  KeptFile(const KeptFile&) = delete;

  bool Keep();     // false with errno when something is there and can't be kept
  void PutBack();  // when nothing was there, nothing is there again

 private:
  const std::string name_;
  std::string copy_;
  bool isKept_ = false;
};

// For a file or a link, where rename fails with EXDEV; a folder fails with that here, too. A failure, also that
// `from` can't be removed, leaves both names as they were. Without `replaces`: EEXIST when something is at `to`.
bool MoveToOtherDisk(const std::string& from, const std::string& to, bool replaces);

}  // namespace plat
