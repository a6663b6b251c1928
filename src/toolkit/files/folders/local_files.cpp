// Operations on files and folders by name, on the local disk.
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <string>

#include "platform/plat/moves.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"
#include "platform/plat/trees.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/remote.h"
#include "toolkit/files/stream.h"
#include "toolkit/runtime/table.h"
#include "toolkit/time/time_records.h"

namespace {

constexpr mode_t kWritePermissions = 0222;

int32_t statusOf(bool isDone) { return isDone ? int32_t{PFA_E_NO_ERROR} : pfafs_status_of_errno(); }

// ---- Changes

int32_t changed(pfa* file, bool isDone) {
  const int32_t status = statusOf(isDone);
  dir_cache_invalidate_pfa(file, true);
  return status;
}

int32_t deleteFile(pfa* file) {
  std::string path;
  if (const int32_t status = pfafs_find_own(file, &path)) return status;
  return changed(file, btk_disk().unlink(path.c_str()) == 0);
}

// Renames a file. An existing file with the new name is replaced. An open file can't be moved to
// another disk, because what is written later would be lost. Returns a pfaStatus.
int32_t renameFile(pfa* file, const char16_t* from, const char16_t* to) {
  std::string path;
  if (const int32_t status = pfafs_find_own(file, &path)) return status;
  const plat::Disk& disk = btk_disk();
  const std::string target = disk.newPath(plat::ToUtf8(to));
  if (const int32_t status = pfafs_check_move(path, target)) return status;
  bool isMoved = disk.rename(path.c_str(), target.c_str()) == 0;
  if (!isMoved && errno == EXDEV) {
    if (pfa_is_open(file)) return PFA_E_NOT_ALLOWED;
    isMoved = plat::MoveToOtherDisk(path, target, true, disk);
  }
  const int32_t status = statusOf(isMoved);
  dir_cache_invalidate_path_w(from);
  dir_cache_invalidate_path_w(to);
  return status;
}

int32_t makeFolder(pfa* dir) {
  const std::string path = pfafs_new_path(dir);
  if (path.empty()) return PFA_E_INVALID_NAME;
  return changed(dir, btk_disk().mkdir(path.c_str(), 0777) == 0);
}

// Removes an empty folder. If the name is a link to a folder, removes the link. Returns a
// pfaStatus.
int32_t removeFolder(pfa* dir) {
  std::string path;
  if (const int32_t status = pfafs_find_own(dir, &path)) return status;
  const plat::Disk& disk = btk_disk();
  const auto remove = disk.isLink(path) ? disk.unlink : disk.rmdir;
  return changed(dir, remove(path.c_str()) == 0);
}

// Moves a folder. Returns a pfaStatus, which is PFA_E_NOT_ALLOWED if `to` is on another disk; the
// folder then has to be copied.
int32_t moveFolder(pfa* from, pfa* to) {
  std::string path;
  if (const int32_t status = pfafs_find_own(from, &path)) return status;
  const std::string target = pfafs_new_path(to);
  if (target.empty()) return PFA_E_INVALID_NAME;
  const bool isMoved = btk_disk().renameToNew(path.c_str(), target.c_str());
  const int32_t status =
      !isMoved && errno == EXDEV ? int32_t{PFA_E_NOT_ALLOWED} : statusOf(isMoved);
  dir_cache_invalidate_pfa(from, true);
  dir_cache_invalidate_pfa(to, true);
  return status;
}

// Changes the length of an open file to `*length`, and moves its position to the start. Returns a
// pfaStatus.
int32_t truncateFile(pfa* file, pfa_stream* stream, int64_t* length) {
  if (!stream->handle) return PFA_E_INVALID_INPUT;
  // Flushing at the start drops all that was read ahead, which may lie behind the new end.
  int64_t start = 0;
  int32_t status = pfaloc_call_FLP(file, PfaSetFilePosition, &start);
  if (status == 0) status = pfaloc_call_FL(file, PfaFlushFile);
  if (status != 0) return status;
  // Truncates the open file, not the file of this name, which may be another one by now. ftruncate
  // isn't used because the stream may be open for reading only.
  const int descriptor = fileno(static_cast<FILE*>(stream->handle));
  const std::string opened = "/proc/self/fd/" + std::to_string(descriptor);
  return statusOf(truncate(opened.c_str(), *length) == 0);
}

// ---- Attributes

int32_t getTimes(pfa* file, ptime* accessed, ptime* modified, ptime* changed) {
  struct stat info;
  if (btk_disk().stat(pfafs_path(file).c_str(), &info) != 0) return PFA_E_ERROR;
  if (accessed) ptime_from_time_utc(accessed, info.st_atim.tv_sec);
  if (modified) ptime_from_time_utc(modified, info.st_mtim.tv_sec);
  if (changed) ptime_from_time_utc(changed, info.st_ctim.tv_sec);
  return PFA_E_NO_ERROR;
}

int32_t setTime(pfa* file, const ptime* time) {
  const int64_t seconds = ptime_to_seconds(time);
  const win::FileTimes given = {seconds, seconds};
  return statusOf(btk_utime(pfafs_path(file).c_str(), time ? &given : nullptr) == 0);
}

int32_t getMode(pfa* file, int32_t* mode) {
  constexpr int32_t kFolder = 0x4000;
  constexpr int32_t kFile = 0x8000;
  struct stat info;
  if (btk_disk().stat(pfafs_path(file).c_str(), &info) != 0) return PFA_E_NO_ACCESS;
  const bool isFolder = S_ISDIR(info.st_mode);
  *mode = 0444 | (isFolder ? kFolder : kFile);
  if (info.st_mode & kWritePermissions) *mode |= kWritePermissions;
  if (!isFolder && (info.st_mode & 0111)) *mode |= 0111;
  return PFA_E_NO_ERROR;
}

// Returns the process's umask. Reads it from /proc, since umask() would have to change it for a
// moment, also for other threads.
mode_t maskOfNewFiles() {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    if (word == "Umask:" && status >> word) return static_cast<mode_t>(stoul(word, nullptr, 8));
  }
  return S_IWGRP | S_IWOTH;
}

// Adds write permission for everybody who may read, except where the umask forbids it, so a file
// that is shared by a group remains shared.
mode_t writable(mode_t mode) {
  if (mode & S_IWUSR) return mode;
  const mode_t readers = (mode & 0444) >> 1;
  return mode | S_IWUSR | (readers & ~maskOfNewFiles());
}

// Makes a file writable or read-only, as `mode` says. Other permissions in `mode` are ignored.
// Returns a pfaStatus.
int32_t setMode(pfa* file, int32_t mode) {
  const std::string path = pfafs_path(file);
  struct stat info;
  const plat::Disk& disk = btk_disk();
  if (disk.stat(path.c_str(), &info) != 0) return pfafs_status_of_errno();
  const mode_t wanted =
      mode & kWritePermissions ? writable(info.st_mode) : info.st_mode & ~kWritePermissions;
  return statusOf(wanted == info.st_mode || disk.chmod(path.c_str(), wanted & 07777) == 0);
}

int32_t getSize(pfa* file, int64_t* size) {
  std::string path;
  struct stat info;
  if (!pfafs_find(file, btk_disk().stat, &path, &info)) return PFA_E_NO_ACCESS;
  *size = info.st_size;
  return PFA_E_NO_ERROR;
}

// Gets the free space of the disk that holds the file: `free` blocks of `size` bytes. If there are
// more blocks than fit into 32 bits, larger blocks are reported. Returns a pfaStatus.
int32_t getFreeBlocks(pfa* file, uint32_t* free, uint32_t* size) {
  pfaScratch folder;
  struct statvfs disk;
  const int32_t status =
      pfa_is_dir(file) ? pfa_copy_record(file, &folder) : pfa_get_parent(file, &folder);
  if (status != 0) return status;
  if (btk_disk().statvfs(pfafs_path(&folder).c_str(), &disk) != 0) return PFA_E_ERROR;
  uint64_t blocks = disk.f_bavail;
  uint64_t bytes = disk.f_frsize;
  for (; blocks > UINT32_MAX; blocks /= 2) bytes *= 2;
  *free = static_cast<uint32_t>(blocks);
  *size = static_cast<uint32_t>(bytes);
  return PFA_E_NO_ERROR;
}

int32_t isFolder(pfa* file) {
  std::string path;
  struct stat info;
  const bool isThere = pfafs_find(file, btk_disk().stat, &path, &info);
  return isThere && S_ISDIR(info.st_mode) ? PFA_E_EXIST : PFA_E_NO_ERROR;
}

int32_t isMountedFromAfar(pfa* /*file*/) { return 0; }  // the only drive is a fixed one
int32_t tellsCase(pfa* /*file*/) { return 0; }          // names are found in any case

// ---- Names

// Returns the name of a file for the disk, or "" when the file record names a file of another
// computer, which must not be taken for the file with the same path here.
std::string nameOf(pfa* file, bool folds) {
  if (pfa_is_local_host(file) == 0) return "";
  pfaText name;
  const int32_t status = pfa_get_file_name_mixed_case(file, PFA_WITHOUT_HOST, name, folds);
  return status == 0 ? plat::ToUtf8(name) : "";
}

std::string withoutEnd(std::string path) {
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

}  // namespace

std::string pfafs_path(pfa* file) {
  const std::string name = nameOf(file, false);
  if (pfa_has_flag(file, PFA_LISTED)) return withoutEnd(btk_disk().newPath(name));
  return withoutEnd(btk_disk().existingPath(name));
}

bool pfafs_find(pfa* file, pfaDiskQuestion ask, std::string* path, struct stat* info) {
  *path = withoutEnd(plat::LinuxPath(nameOf(file, false)));
  if (ask(path->c_str(), info) == 0) return true;
  *path = pfafs_path(file);
  return ask(path->c_str(), info) == 0;
}

std::string pfafs_new_path(pfa* file) {
  return withoutEnd(btk_disk().newPath(nameOf(file, pfafs_folds_new_name(file))));
}

int32_t pfafs_find_own(pfa* file, std::string* path) {
  *path = pfafs_path(file);
  if (path->empty()) return PFA_E_INVALID_NAME;
  if (pfa_has_flag(file, PFA_LISTED) || pfa_names_fold_case(file)) return PFA_E_NO_ERROR;
  const bool isSpeltSo = *path == withoutEnd(btk_disk().newPath(nameOf(file, false)));
  return isSpeltSo ? PFA_E_NO_ERROR : PFA_E_NOT_FOUND;
}

bool pfafs_is_taken(pfa* file) { return btk_disk().isThere(pfafs_new_path(file)); }

int32_t pfafs_check_move(const std::string& path, const std::string& target) {
  const int reason = plat::WhyNotMoveOver(path, target, btk_disk());
  if (reason == 0) return PFA_E_NO_ERROR;
  return reason == EINVAL ? PFA_E_NOT_ALLOWED : PFA_E_EXIST;
}

int32_t pfafs_exchange(pfa* a, pfa* b) {
  const bool isDone = btk_disk().exchange(pfafs_path(a).c_str(), pfafs_path(b).c_str());
  const bool isUnable = !isDone && (errno == EXDEV || errno == EINVAL || errno == ENOSYS);
  const int32_t status = isUnable ? int32_t{PFA_E_NOT_ALLOWED} : statusOf(isDone);
  dir_cache_invalidate_pfa(a, true);
  dir_cache_invalidate_pfa(b, true);
  return status;
}

// ---- Permissions of folders

int32_t pfafs_copy_permissions(pfa* model, pfa* dir) {
  return statusOf(plat::CopyPermissions(pfafs_path(model), pfafs_path(dir), btk_disk()));
}

int32_t pfafs_make_folder_like(pfa* model, pfa* dir) {
  const std::string path = pfafs_new_path(dir);
  if (path.empty()) return PFA_E_INVALID_NAME;
  return changed(dir, plat::MakeFolderLike(pfafs_path(model), path, btk_disk()));
}

// ---- Names of new files

bool pfafs_folds_new_name(pfa* file) {
  if (!pfa_names_fold_case(file)) return false;
  return file->location != PFA_STD_FILESYSTEM ||
         !btk_disk().isThere(btk_disk().newPath(nameOf(file, false)));
}

int32_t pfafs_status_of_errno() {
  switch (errno) {
    case ENOENT:
      return PFA_E_NOT_FOUND;
    case EEXIST:
    case ENOTEMPTY:
      return PFA_E_EXIST;
    case EACCES:
    case EPERM:
    case EROFS:
      return PFA_E_NO_ACCESS;
    case ENOSPC:
    case EDQUOT:
      return PFA_E_NO_SPACE;
    case EMFILE:
    case ENFILE:
      return PFA_E_TOO_MANY_OPEN;
    default:
      return PFA_E_ERROR;
  }
}

void pfafs_register_folders() {
  constexpr int32_t kType = PFA_STD_FILESYSTEM;
  pfafs_register_listing();
  pfafs_register_access();
  pfaRegister<PfaDeleteFile, deleteFile>(kType);
  pfaRegister<PfaRenameFile, renameFile>(kType);
  pfaRegister<PfaMakeDir, makeFolder>(kType);
  pfaRegister<PfaRemoveDir, removeFolder>(kType);
  pfaRegister<PfaMoveDir, moveFolder>(kType);
  pfaRegister<PfaTruncateFile, truncateFile>(kType);
  pfaRegister<PfaGetFileTime, getTimes>(kType);
  pfaRegister<PfaSetFileMTime, setTime>(kType);
  pfaRegister<PfaGetMode, getMode>(kType);
  pfaRegister<PfaChmod, setMode>(kType);
  pfaRegister<PfaGetFileSize, getSize>(kType);
  pfaRegister<PfaGetAvailBlocks, getFreeBlocks>(kType);
  pfaRegister<PfaIsFolder, isFolder>(kType);
  pfaRegister<PfaIsRemoteMounted, isMountedFromAfar>(kType);
  pfaRegister<PfaCaseSensitiveLoc, tellsCase>(kType);
}
