/*
 * Fills the record of functions from disk.h with calls that act on the real system. Functions of
 * the C library whose signature already fits go in directly; small wrappers turn the results of
 * others into a bool or a string. The record is constant, so callers can share it without a lock.
 */
#include "platform/plat/disk.h"

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include <cerrno>

#include "platform/plat/file.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/moves.h"
#include "platform/plat/path.h"

namespace plat {
namespace {

std::string RealPath(const char* path) {
  char* const found = realpath(path, nullptr);
  const std::string result = found ? found : "";
  // When realpath fails, this frees null, which does nothing.
  free(found);
  return result;
}

// O_EXCL makes the check and the creation a single step, so an existing file or link is never
// opened. The result is also false when only close fails, and then the new file remains.
bool MakeFile(const char* path, mode_t mode) {
  const int descriptor = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
  return descriptor >= 0 && close(descriptor) == 0;
}

bool ForEachEntryOf(const char* folder, const EntryUse& use) {
  return ForEachEntry(opendir(folder),
                      [&](const dirent& entry) { use(entry.d_name, entry.d_type); });
}

}  // namespace

const Disk& SystemDisk() {
  static constexpr Disk kSystem = {
      .existingPath = ExistingPath,
      .newPath = NewPath,
      .realPath = RealPath,
      .currentFolder = GetCwd,
      .randomNumber = [](uint64_t* number) { return getentropy(number, sizeof *number) == 0; },
      .stat = ::stat,
      .lstat = ::lstat,
      .access = [](const char* path,
                   int mode) { return faccessat(AT_FDCWD, path, mode, AT_EACCESS); },
      .list = ForEachEntryOf,
      .statvfs = ::statvfs,
      .makeFile = MakeFile,
      .mkdir = ::mkdir,
      .chmod = ::chmod,
      .setGroup = [](const char* path,
                     gid_t group) { return chown(path, static_cast<uid_t>(-1), group) == 0; },
      .link = ::link,
      .copyFile = [](const char* from, const char* to,
                     uint32_t flags) { return CopyFile(from, to, flags); },
      .copyLink = CopyLink,
      .rename = ::rename,
      .renameToNew = RenameToNew,
      .exchange =
          [](const char* a, const char* b) {
            // Both paths must exist. Neither name is missing at any moment, as it would be with
            // several renames.
            return renameat2(AT_FDCWD, a, AT_FDCWD, b, RENAME_EXCHANGE) == 0;
          },
      .unlink = ::unlink,
      .rmdir = ::rmdir,
      .removeTree = [](const char* path) { return RemoveTree(path); },
  };
  return kSystem;
}

}  // namespace plat
