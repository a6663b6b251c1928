#include "toolkit/paths/file_operations.h"

#include <cerrno>
#include <string>

#include "platform/plat/trees.h"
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
  // CreateDirectoryTree returns false if another process has just created the same folder. That is
  // no failure here, so check whether the folder exists.
  return CreateDirectoryTree(parent.MB()) || parent.IsDirectory();
}

btkFSStatus RemovePath(const char* path) {
  const bool isFolder = btkFSEntry(path).IsDirectory();
  const bool isGone = isFolder ? btk_RemoveDirectoryA(path) : btk_DeleteFileA(path);
  return isGone ? BTK_FS_OK : btk_fs_error();
}

// ---- Whole trees
//
// These functions pass Linux paths to the system, where upper and lower case differ. If they
// ignored the case, they could confuse two files in a folder whose names differ only in that.

// Returns the path for system calls, without a '/' at the end.
static std::string pathOf(const char* name) {
  std::string path = btk_disk().newPath(name);
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

static btkFSStatus failByErrno() {
  win::FailByErrno();
  return btk_fs_error();
}

btkFSStatus RemoveTree(const char* path) {
  if (btkFSString(path) == btkFSString(".")) return BTK_FS_IN_USE;
  return btk_disk().removeTree(pathOf(path).c_str()) ? BTK_FS_OK : failByErrno();
}

// The system moves only files to another disk. Folders have to be copied, even if both places
// belong to the same drive, since that can have several disks.
bool MovePath(const char* from, const char* to, uint32_t flags) {
  if (btk_MoveFileExA(from, to, flags)) return true;
  const plat::Disk& disk = btk_disk();
  const std::string source = pathOf(from);
  if (win::GetLastError() != win::ERROR_OTHER_DISK || !disk.isFolder(source)) return false;
  return plat::MoveTree(source, pathOf(to), disk) || win::FailByErrno();
}

static btkFSStatus copyFile(const btkFSEntry& source, const btkFSEntry& target) {
  btkFSString place = target.Path();
  if (target.IsDirectory() && !place.AppendName(source.GetName())) return BTK_FS_IN_USE;
  return btk_CopyFileA(source.MB(), place.MB(), false) ? BTK_FS_OK : btk_fs_error();
}

btkFSStatus CopyEntry(const btkFSEntry& source, const btkFSEntry& target) {
  if (!source.Exists()) return BTK_FS_NOT_FOUND;
  if (source.IsFileOnDisk()) return copyFile(source, target);
  if (btk_path_lies_in(target.MB(), source.MB())) return BTK_FS_IN_USE;
  const plat::Disk& disk = btk_disk();
  std::string to = disk.existingPath(target.MB());
  if (!disk.isFolder(to)) {
    if (!CreateParentTree(target)) return btk_fs_error();
    to = disk.newPath(target.MB());
  }
  const bool isCopied = plat::CopyTree(disk.existingPath(source.MB()), to, disk);
  return isCopied ? BTK_FS_OK : failByErrno();
}

// ---- Paths

bool btk_path_lies_in(const char* path, const char* folder) {
  const plat::Disk& disk = btk_disk();
  return plat::LiesIn(disk.existingPath(path), disk.existingPath(folder), disk);
}

btkPathKind btk_path_kind(const char* path) {
  if (path[0] == '\\') return path[1] == '\\' ? BTK_PATH_SERVER : BTK_PATH_ROOTED;
  const char letter = static_cast<char>(path[0] | 0x20);
  const bool isDrive = 'a' <= letter && letter <= 'z' && path[1] == ':' && path[2] == '\\';
  return isDrive ? BTK_PATH_DRIVE : BTK_PATH_RELATIVE;
}

bool btk_path_is_absolute(const char* path) { return btk_path_kind(path) != BTK_PATH_RELATIVE; }
