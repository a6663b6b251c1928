#include "platform/plat/trees.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/plat/moves.h"

namespace plat {
namespace {

// The functions below return 0 or an errno value.
int ReasonOf(bool isDone) { return isDone ? 0 : errno; }

bool AnswerFor(int reason) {
  if (reason != 0) errno = reason;
  return reason == 0;
}

int NamesIn(const std::string& folder, const Disk& disk, std::vector<std::string>* names) {
  return ReasonOf(disk.list(folder.c_str(), [&](std::string_view name, unsigned char) {
    if (name != "." && name != "..") names->emplace_back(name);
  }));
}

// Whether a file that was copied earlier, and hasn't changed since, is copied again or the earlier
// copy is kept.
enum class Copied { Again, Kept };

struct TreeCopy {
  const Disk& disk;
  const Copied copied = Copied::Again;

  int Contents(const std::string& from, const std::string& to) const {
    std::vector<std::string> names;
    int first = NamesIn(from, disk, &names);
    for (const std::string& name : names) {
      // Callers couldn't open a copy with a backslash in its name, since a backslash separates
      // folders in their names (path.h).
      const bool isUsable = name.find('\\') == name.npos;
      const int reason = isUsable ? Any(from + "/" + name, to + "/" + name) : EINVAL;
      if (first == 0) first = reason;
    }
    return first;
  }

  int Folder(const std::string& from, const std::string& to) const {
    const bool isNew = MakeFolderLike(from, to, disk);
    struct stat old;
    if (!isNew && (errno != EEXIST || disk.lstat(to.c_str(), &old) != 0)) return errno;
    // A symbolic link isn't followed, because it could lead out of the target folder.
    if (!isNew && !S_ISDIR(old.st_mode)) return EEXIST;
    const int reason = Contents(from, to);
    if (isNew && !CopyPermissions(from, to, disk) && reason == 0) return errno;
    return reason;
  }

  int Any(const std::string& from, const std::string& to) const {
    struct stat info;
    if (disk.lstat(from.c_str(), &info) != 0) return errno;
    if (S_ISDIR(info.st_mode)) return Folder(from, to);
    if (S_ISLNK(info.st_mode)) return ReasonOf(disk.copyLink(from.c_str(), to.c_str(), false));
    if (copied == Copied::Kept && IsCopied(from, to, disk)) return 0;
    return ReasonOf(disk.copyFile(from.c_str(), to.c_str(), 0));
  }
};

// Folders that were read-only, with their old permissions; outer folders come first.
using Locked = std::vector<std::pair<std::string, mode_t>>;

// Makes all folders of a tree writable, so that their contents can be removed. Adds those that
// weren't to `locked`, with their old permissions. Returns 0 or an errno value.
int Unlock(const std::string& folder, const Disk& disk, Locked* locked) {
  const auto isOpen = [&] { return disk.access(folder.c_str(), R_OK | W_OK | X_OK) == 0; };
  struct stat info;
  if (!isOpen()) {
    if (disk.stat(folder.c_str(), &info) != 0) return errno;
    const mode_t mode = info.st_mode & 07777;
    if (disk.chmod(folder.c_str(), mode | S_IRWXU) != 0) return errno;
    locked->emplace_back(folder, mode);
    if (!isOpen()) return errno;
  }
  std::vector<std::string> names;
  int reason = NamesIn(folder, disk, &names);
  for (const std::string& name : names) {
    const std::string path = folder + "/" + name;
    const bool isFolder = disk.lstat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
    if (reason == 0 && isFolder) reason = Unlock(path, disk, locked);
  }
  return reason;
}

void LockAgain(const Locked& locked, const Disk& disk) {
  for (size_t i = locked.size(); i-- > 0;) disk.chmod(locked[i].first.c_str(), locked[i].second);
}

// Moves a folder to an unused name that other programs don't know, and stores this name in `aside`.
// Returns 0 or an errno value.
int SetAside(const std::string& folder, const Disk& disk, std::string* aside) {
  *aside = NameBeside(folder, "moved", disk);
  return ReasonOf(!aside->empty() && disk.rename(folder.c_str(), aside->c_str()) == 0);
}

void RemoveCopy(const std::string& folder, const Disk& disk) {
  Locked locked;
  Unlock(folder, disk, &locked);
  disk.removeTree(folder.c_str());
}

}  // namespace

bool CopyTree(const std::string& from, const std::string& to, const Disk& disk) {
  const TreeCopy copy = {disk};
  return AnswerFor(disk.isFolder(to) ? copy.Contents(from, to) : copy.Folder(from, to));
}

bool MoveTree(const std::string& from, const std::string& to, const Disk& disk) {
  if (!MakeFolderLike(from, to, disk)) return false;
  std::string aside;
  Locked locked;
  int reason = TreeCopy{disk}.Contents(from, to);
  if (reason == 0) reason = SetAside(from, disk, &aside);
  const bool isAside = reason == 0;
  if (reason == 0) reason = TreeCopy{disk, Copied::Kept}.Contents(aside, to);
  if (reason == 0) reason = ReasonOf(CopyPermissions(aside, to, disk));
  if (reason == 0) reason = Unlock(aside, disk, &locked);
  if (reason == 0) {
    reason = ReasonOf(disk.removeTree(aside.c_str()));
  } else {
    RemoveCopy(to, disk);
  }
  if (reason != 0) LockAgain(locked, disk);
  if (reason != 0 && isAside) disk.rename(aside.c_str(), from.c_str());
  return AnswerFor(reason);
}

// ---- Steps of a copy

bool MakeFolderLike(const std::string& model, const std::string& folder, const Disk& disk) {
  struct stat from, made;
  if (disk.stat(model.c_str(), &from) != 0) return false;
  if (disk.mkdir(folder.c_str(), S_IRWXU) != 0) return false;
  // Changing the group fails if the user isn't a member of it.
  const bool isOfGroup = disk.stat(folder.c_str(), &made) == 0 &&
                         (made.st_gid == from.st_gid || disk.setGroup(folder.c_str(), from.st_gid));
  // If the model has the setgid bit, set it now, so that the files which are copied into the folder
  // get the folder's group.
  if (isOfGroup && from.st_mode & S_ISGID) disk.chmod(folder.c_str(), S_IRWXU | S_ISGID);
  return true;
}

bool CopyPermissions(const std::string& model, const std::string& folder, const Disk& disk) {
  struct stat from, to;
  if (disk.stat(model.c_str(), &from) != 0 || disk.stat(folder.c_str(), &to) != 0) return false;
  mode_t mode = from.st_mode & 07777;
  if (from.st_gid != to.st_gid) { mode = (mode & ~(S_ISGID | S_IRWXG)) | ((mode & S_IRWXO) << 3); }
  return disk.chmod(folder.c_str(), mode) == 0 || errno == EPERM || errno == ENOTSUP;
}

bool IsCopied(const std::string& file, const std::string& copy, const Disk& disk) {
  constexpr int64_t kSecond = 1'000'000'000;
  struct stat from, to;
  if (disk.lstat(file.c_str(), &from) != 0 || disk.lstat(copy.c_str(), &to) != 0) return false;
  if (!S_ISREG(from.st_mode) || !S_ISREG(to.st_mode) || from.st_size != to.st_size) return false;
  const int64_t apart = (from.st_mtim.tv_sec - to.st_mtim.tv_sec) * kSecond +
                        (from.st_mtim.tv_nsec - to.st_mtim.tv_nsec);
  // Some disks store times only in steps of 10 milliseconds up to two seconds. If the copy's time
  // is a multiple of 10 milliseconds, it may have been rounded like that.
  const bool isCoarse = to.st_mtim.tv_nsec % 10'000'000 == 0;
  return std::abs(apart) < (isCoarse ? 2 * kSecond : 1000);
}

bool LiesIn(const std::string& path, const std::string& folder, const Disk& disk) {
  namespace fs = std::filesystem;
  // Split the path: links are followed in the part that exists, and the names of missing folders
  // are appended to the result.
  fs::path there = path.empty() ? "." : path, missing;
  std::string real;
  while ((real = disk.realPath(disk.existingPath(there.native()).c_str())).empty()) {
    if (there == "." || there == "/") return false;
    missing = there.filename() / missing;
    there = there.parent_path();
    if (there.empty()) there = ".";
  }
  fs::path at = (real / missing).lexically_normal();
  for (;; at = at.parent_path()) {
    if (disk.areSame(at, folder)) return true;
    if (at == at.parent_path()) return false;
  }
}

}  // namespace plat
