#include "toolkit/paths/file_operations.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "platform/plat/file.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/moves.h"
#include "platform/plat/path.h"
#include "platform/win/error.h"
#include "toolkit/paths/entry.h"
#include "toolkit/runtime/table.h"

btkFSStatus btk_fs_error() {
  switch (win::GetLastError()) {
    case win::ERROR_NO_FILE:
    case win::ERROR_NO_FOLDER:
    case win::ERROR_NOT_A_FOLDER:
    case 1751:
      return BTK_FS_NOT_FOUND;
    case win::ERROR_ACCESS_DENIED:
    case 12:
    case 65:
    case 994:
    case 0x80030005:
    case 0x80070005:
      return BTK_FS_DENIED;
    case win::ERROR_FILE_IN_USE:
    case win::ERROR_NAME_TOO_LONG:
      return BTK_FS_IN_USE;
    case 39:
    case win::ERROR_DISK_FULL:
    case 0x80030070:
      return BTK_FS_DISK_FULL;
    case win::ERROR_FILE_EXISTS:
    case win::ERROR_FOLDER_NOT_EMPTY:
    case win::ERROR_ALREADY_EXISTS:
      return BTK_FS_EXISTS;
    case 162:
      return BTK_FS_PENDING;
    case win::ERROR_QUOTA:
      return BTK_FS_QUOTA;
    case 995:
    case 996:
    case 997:
    case 1016:
    case win::ERROR_BROKEN_DEVICE:
    case 0x80028CA2:
      return BTK_FS_BROKEN;
    default:
      return BTK_FS_FAILED;
  }
}

// ---- Making and removing

bool btk_create_directory(const char* path) { return btk_CreateDirectoryA(path); }

bool CreateDirectoryTree(const char* path) {
  return CreateParentTree(path) && btk_create_directory(path);
}

bool CreateParentTree(const btkFSEntry& entry) {
  const btkFSEntry parent = entry.GetParent();
  if (parent.IsDrive() || parent.Exists()) return true;
  if (parent == entry) return false;
  // Another process may have created it.
  return CreateDirectoryTree(parent.MB()) || parent.IsDirectory();
}

btkFSStatus RemovePath(const char* path) {
  const bool isFolder = btkFSEntry(path).IsDirectory();
  const bool isGone = isFolder ? btk_RemoveDirectoryA(path) : btk_DeleteFileA(path);
  return isGone ? BTK_FS_OK : btk_fs_error();
}

btkFSStatus RemoveTree(const char* path) {
  if (btkFSString(path) == btkFSString(".")) return BTK_FS_IN_USE;
  if (plat::RemoveTree(path)) return BTK_FS_OK;
  win::FailByErrno();
  return btk_fs_error();
}

// ---- Copying and moving. These functions use Linux paths, because names in a folder may differ
// only in case

namespace {

enum class Copy { All, Changes };  // Changes: skips files that were copied already

// Returns 0 or an errno value, like the functions below.
int copyFolder(const std::string& from, const std::string& to, Copy what);

int reasonOf(bool isDone) { return isDone ? 0 : errno; }

bool isSameTime(const timespec& a, const timespec& b) {
  return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// Whether `to` is a copy of `from`, judged by size and time, which copies keep. If a disk doesn't
// keep the time, the file is copied once more.
bool isCopied(const std::string& from, const std::string& to) {
  struct stat source, copy;
  if (lstat(from.c_str(), &source) != 0 || lstat(to.c_str(), &copy) != 0) return false;
  if (S_ISLNK(source.st_mode) && S_ISLNK(copy.st_mode)) {
    std::error_code error;
    return std::filesystem::read_symlink(from, error) == std::filesystem::read_symlink(to, error);
  }
  return S_ISREG(source.st_mode) && S_ISREG(copy.st_mode) && source.st_size == copy.st_size &&
         isSameTime(source.st_mtim, copy.st_mtim);
}

int copyLink(const std::string& from, const std::string& to) {
  std::error_code error;
  const std::string target = std::filesystem::read_symlink(from, error);
  if (error) return error.value();
  if (symlink(target.c_str(), to.c_str()) == 0) return 0;
  if (errno != EEXIST) return errno;
  // Creates the link under another name and then renames it, so that the existing file isn't lost
  // after a failure.
  const std::string made = to.substr(0, to.rfind('/') + 1) + ".link-" + std::to_string(gettid());
  if (symlink(target.c_str(), made.c_str()) != 0) return errno;
  const int reason = reasonOf(rename(made.c_str(), to.c_str()) == 0);
  if (reason != 0) unlink(made.c_str());
  return reason;
}

// Copies a folder to `to`, which may exist. A new folder is closed to other users until it is
// complete.
int copyToNew(const std::string& from, const std::string& to, Copy what = Copy::All) {
  struct stat info, old;
  if (stat(from.c_str(), &info) != 0) return errno;
  const bool isNew = mkdir(to.c_str(), 0700) == 0;
  if (!isNew && (errno != EEXIST || lstat(to.c_str(), &old) != 0)) return errno;
  // A symbolic link isn't followed, because it could lead out of the target folder.
  if (!isNew && !S_ISDIR(old.st_mode)) return EEXIST;
  const int reason = copyFolder(from, to, what);
  if (isNew && chmod(to.c_str(), info.st_mode & 0777) != 0 && reason == 0) return errno;
  return reason;
}

int copyAny(const std::string& from, const std::string& to, Copy what) {
  struct stat info;
  if (what == Copy::Changes && isCopied(from, to)) return 0;
  if (lstat(from.c_str(), &info) != 0) return errno;
  if (S_ISLNK(info.st_mode)) return copyLink(from, to);
  if (S_ISDIR(info.st_mode)) return copyToNew(from, to, what);
  return reasonOf(plat::CopyFile(from.c_str(), to.c_str()));
}

int namesIn(const std::string& folder, std::vector<std::string>* names) {
  return reasonOf(plat::ForEachEntry(opendir(folder.c_str()), [&](const dirent& entry) {
    const std::string name = entry.d_name;
    if (name != "." && name != "..") names->push_back(name);
  }));
}

int copyFolder(const std::string& from, const std::string& to, Copy what) {
  std::vector<std::string> names;
  int first = namesIn(from, &names);
  for (const std::string& name : names) {
    // Fails for names with a backslash, because callers couldn't open such a copy.
    const int reason =
        name.find('\\') != name.npos ? EINVAL : copyAny(from + "/" + name, to + "/" + name, what);
    if (first == 0) first = reason;
  }
  return first;
}

btkFSStatus copyFile(const btkFSEntry& source, const btkFSEntry& target) {
  btkFSString place = target.Path();
  if (target.IsDirectory() && !place.AppendName(source.GetName())) return BTK_FS_IN_USE;
  return btk_CopyFileA(source.MB(), place.MB(), false) ? BTK_FS_OK : btk_fs_error();
}

// ---- Moving to another disk

// Folders that were read-only, with their old permissions; outer folders come first.
using Locked = std::vector<std::pair<std::string, mode_t>>;

// Makes all folders of a tree writable, so that their contents can be removed.
int unlock(const std::string& folder, Locked* locked) {
  const auto isOpen = [&] {
    return faccessat(AT_FDCWD, folder.c_str(), R_OK | W_OK | X_OK, AT_EACCESS) == 0;
  };
  struct stat info;
  if (!isOpen()) {
    if (stat(folder.c_str(), &info) != 0) return errno;
    if (chmod(folder.c_str(), (info.st_mode & 07777) | S_IRWXU) != 0) return errno;
    locked->emplace_back(folder, info.st_mode & 07777);
    if (!isOpen()) return errno;
  }
  std::vector<std::string> names;
  int reason = namesIn(folder, &names);
  for (const std::string& name : names) {
    const std::string path = folder + "/" + name;
    const bool isFolder = lstat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
    if (reason == 0 && isFolder) reason = unlock(path, locked);
  }
  return reason;
}

void lockAgain(const Locked& locked) {
  for (size_t i = locked.size(); i-- > 0;) chmod(locked[i].first.c_str(), locked[i].second);
}

// Moves a folder to an unused name that other programs don't know.
int setAside(const std::string& folder, std::string* aside) {
  *aside = plat::NameBeside(folder, "moved");
  return reasonOf(!aside->empty() && rename(folder.c_str(), aside->c_str()) == 0);
}

int copyMode(const std::string& from, const std::string& to) {
  struct stat info;
  return reasonOf(stat(from.c_str(), &info) == 0 && chmod(to.c_str(), info.st_mode & 0777) == 0);
}

void removeCopy(const std::string& folder) {
  Locked locked;
  unlock(folder, &locked);
  plat::RemoveTree(folder.c_str());
}

// Moves a tree by copying it and removing the original. If the copy is incomplete, nothing is
// removed. Before removal the tree is renamed, so programs that still write into it get an error
// instead of losing files.
int moveToOtherDisk(const std::string& from, const std::string& to) {
  if (mkdir(to.c_str(), 0700) != 0) return errno;
  std::string aside;
  Locked locked;
  int reason = copyFolder(from, to, Copy::All);
  if (reason == 0) reason = setAside(from, &aside);
  const bool isAside = reason == 0;
  if (reason == 0) reason = copyFolder(aside, to, Copy::Changes);
  if (reason == 0) reason = copyMode(aside, to);
  if (reason == 0) reason = unlock(aside, &locked);
  if (reason == 0) {
    reason = reasonOf(plat::RemoveTree(aside.c_str()));
  } else {
    removeCopy(to);
  }
  if (reason != 0) lockAgain(locked);
  if (reason != 0 && isAside) rename(aside.c_str(), from.c_str());
  return reason;
}

// The path for system calls, without a '/' at the end.
std::string pathOf(const char* name) {
  std::string path = plat::NewPath(name);
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

}  // namespace

// The system moves only files to another disk. Folders have to be copied, even if both places
// belong to the same drive, since that can have several disks.
bool MovePath(const char* from, const char* to, uint32_t flags) {
  if (btk_MoveFileExA(from, to, flags)) return true;
  const std::string source = pathOf(from);
  if (win::GetLastError() != win::ERROR_OTHER_DISK || !plat::IsDirectory(source.c_str())) {
    return false;
  }
  errno = moveToOtherDisk(source, pathOf(to));
  return errno == 0 || win::FailByErrno();
}

btkFSStatus CopyEntry(const btkFSEntry& source, const btkFSEntry& target) {
  if (!source.Exists()) return BTK_FS_NOT_FOUND;
  if (source.IsFileOnDisk()) return copyFile(source, target);
  if (btk_path_lies_in(target.MB(), source.MB())) return BTK_FS_IN_USE;
  const std::string from = plat::ExistingPath(source.MB());
  if (plat::IsDirectory(target.MB())) {
    errno = copyFolder(from, plat::ExistingPath(target.MB()), Copy::All);
  } else {
    if (!CreateParentTree(target)) return btk_fs_error();
    errno = copyToNew(from, plat::NewPath(target.MB()));
  }
  if (errno == 0) return BTK_FS_OK;
  win::FailByErrno();
  return btk_fs_error();
}

// ---- Paths

bool btk_path_lies_in(const char* path, const char* folder) {
  namespace fs = std::filesystem;
  std::error_code error;
  const fs::path outer = plat::ExistingPath(folder);
  const std::string inner = plat::ExistingPath(path);
  fs::path at = fs::weakly_canonical(fs::absolute(inner.empty() ? "." : inner, error), error);
  for (;; at = at.parent_path()) {
    if (fs::equivalent(at, outer, error)) return true;
    if (at == at.parent_path()) return false;
  }
}

btkPathKind btk_path_kind(const char* path) {
  if (path[0] == '\\') return path[1] == '\\' ? BTK_PATH_SERVER : BTK_PATH_ROOTED;
  const char letter = static_cast<char>(path[0] | 0x20);
  const bool isDrive = 'a' <= letter && letter <= 'z' && path[1] == ':' && path[2] == '\\';
  return isDrive ? BTK_PATH_DRIVE : BTK_PATH_RELATIVE;
}

bool btk_path_is_absolute(const char* path) { return btk_path_kind(path) != BTK_PATH_RELATIVE; }
