/*
 * Does the work first and tells the folder cache afterwards, whether or not the work succeeded,
 * because a failed call may still have left something on disk. The helpers in the unnamed
 * namespace touch files and set errno but know nothing of the cache. The exported functions call
 * them or the platform layer, and mostly pass the result through `changed`. Calls that can't add
 * or remove a name, such as opening for reading, skip that step.
 */
#include "converter/entry/file_operations.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <iterator>

#include "foundation/dpg/filecopy.h"
#include "platform/plat/file.h"
#include "toolkit/files/dir_cache.h"

namespace {

// Counts the calls inside each other: the cache's own work may open files too.
struct Depth {
  Depth() { depth++; }
  ~Depth() { depth--; }
  // Per thread, so that a file opened by another thread at the same moment doesn't look like a
  // nested call.
  static inline thread_local int depth = 0;
};

// The operation is an argument, so it has finished before the body runs. Invalidating earlier
// would let the cache read the old state of the folder again.
template <class Result, class... Path>
Result changed(Result result, Path... paths) {
  (dir_cache_invalidate_path(paths), ...);
  return result;
}

bool fail(int error) {
  errno = error;
  return false;
}

int openFile(const char* path, uint32_t access, uint32_t share, uint32_t disposition,
             uint32_t flags) {
  // By dtarnFileDisposition.
  constexpr int kDispositions[] = {-1, O_CREAT | O_EXCL, O_CREAT | O_TRUNC, 0, O_CREAT, O_TRUNC};
  // Entry 0 of the table only fills the gap below the first valid value, 1. With six entries, 6
  // and above are refused too.
  if (disposition == 0 || disposition >= std::size(kDispositions)) {
    errno = EINVAL;
    return -1;
  }
  const bool reads = access & DTARN_FILE_READ, writes = access & DTARN_FILE_WRITE;
  const int mode = writes ? reads ? O_RDWR : O_WRONLY : O_RDONLY;
  // Nothing is thrown away before it is sure that nobody else has the file.
  const int how = kDispositions[disposition];
  // O_TRUNC is held back here and made up for by ftruncate below. For example, disposition 2 opens
  // with O_CREAT alone, takes the lock if `share` is 0, and only then empties the file.
  const int file = plat::Open(path, mode | (how & ~O_TRUNC));
  if (file < 0) return -1;
  // The lock doesn't wait, and it lasts until the descriptor is closed. It is advisory: it stops
  // only those who also ask for it, as this function does with `share` 0.
  const bool isOurs = share != 0 || flock(file, LOCK_EX | LOCK_NB) == 0;
  if (!isOurs || ((how & O_TRUNC) && ftruncate(file, 0) != 0)) {
    // Kept in a variable because close may overwrite errno.
    const int error = isOurs ? errno : ETXTBSY;
    close(file);
    errno = error;
    return -1;
  }
  // Removes the name at once. The data stays usable through the descriptor until that is closed.
  if (flags & DTARN_FILE_DELETE_ON_CLOSE) plat::Remove(path);
  return file;
}

bool copyFile(const char* from, const char* to, dtarnCopyProgress progress, void* data,
              const int* cancel, uint32_t flags) {
  struct stat information;
  if (plat::Stat(from, &information) != 0) return false;
  if ((flags & DTARN_COPY_NEVER_REPLACES) && plat::ExistsAsSpelt(to)) return fail(EEXIST);
  // Copying a file onto itself could empty it before it is read.
  if (plat::SameFile(from, to)) return fail(ETXTBSY);
  const int64_t size = information.st_size;
  const auto isGivenUp = [&](int64_t copied) {
    return (cancel && *cancel) || (progress && progress(size, copied, data) != 0);
  };
  if (isGivenUp(0)) return fail(ECANCELED);
  if (dpgFileCopy(to, from) != 0) return false;
  // The copy is complete by now, so giving up at this point means removing it again.
  if (!isGivenUp(size)) return true;
  plat::Remove(to);
  return fail(ECANCELED);
}

bool moveFile(const char* from, const char* to, uint32_t flags) {
  if (!to) return fail(ENOSYS);  // "at the next start of the system"
  const bool replaces = flags & DTARN_MOVE_REPLACES;
  // The same file under another spelling isn't an obstacle, so a name can change from "a.prt" to
  // "A.prt" where case is ignored.
  if (!replaces && plat::ExistsAsSpelt(to) && !plat::SameFile(from, to)) return fail(EEXIST);
  if (plat::Rename(from, to) == 0) return true;
  // A rename can't cross file systems. Regular files are then moved by copying, while a folder
  // makes the call fail.
  return errno == EXDEV && plat::IsRegular(from) && dpgFileMove(to, from) == 0;
}

}  // namespace

FILE* fopen_update_dir_cache(const char* path, const char* mode) {
  const Depth inside;
  FILE* file = plat::Fopen(path, mode);
  const bool reads = mode[0] == 'r' || mode[0] == 'R';
  // The cache prints to this file: telling it would open the file again, for ever.
  const bool isCacheOutput = Depth::depth > 1 && strcmp(path, "std.out") == 0;
  if (!reads && !isCacheOutput) dir_cache_invalidate_path(path);
  return file;
}

int open_update_dir_cache(const char* path, int flags, int permission) {
  const int file = plat::Open(path, flags, permission);
  return flags & O_CREAT ? changed(file, path) : file;
}

int rename_update_dir_cache(const char* from, const char* to) {
  return changed(plat::Rename(from, to), from, to);
}

int mkdir_update_dir_cache(const char* path) { return changed(plat::Mkdir(path), path); }
int unlink_update_dir_cache(const char* path) { return changed(plat::Remove(path), path); }
int rmdir_update_dir_cache(const char* path) { return changed(plat::Rmdir(path), path); }

// ---- For callers that know another system's functions

intptr_t CreateFileA_update_dir_cache(const char* path, uint32_t access, uint32_t share, void*,
                                      uint32_t disposition, uint32_t flags, void*) {
  const intptr_t file = openFile(path, access, share, disposition, flags);
  return disposition == DTARN_FILE_OPEN_EXISTING ? file : changed(file, path);
}

// The platform layer returns 0 for success, these callers expect other than 0, hence the
// comparison.
int DeleteFileA_update_dir_cache(const char* path) {
  return changed(plat::Remove(path) == 0, path);
}

int CreateDirectoryA_update_dir_cache(const char* path, void*) {
  return changed(plat::Mkdir(path) == 0, path);
}

int CreateDirectoryExA_update_dir_cache(const char*, const char* path, void* security) {
  return CreateDirectoryA_update_dir_cache(path, security);
}

int RemoveDirectoryA_update_dir_cache(const char* path) {
  return changed(plat::Rmdir(path) == 0, path);
}

int CopyFileA_update_dir_cache(const char* from, const char* to, int neverReplaces) {
  return CopyFileExA_update_dir_cache(from, to, nullptr, nullptr, nullptr,
                                      neverReplaces ? uint32_t{DTARN_COPY_NEVER_REPLACES} : 0);
}

int CopyFileExA_update_dir_cache(const char* from, const char* to, dtarnCopyProgress progress,
                                 void* data, const int* cancel, uint32_t flags) {
  // The source's folder stays as it was, so only the target is reported.
  return changed(copyFile(from, to, progress, data, cancel, flags), to);
}

int MoveFileA_update_dir_cache(const char* from, const char* to) {
  return MoveFileExA_update_dir_cache(from, to, 0);
}

int MoveFileExA_update_dir_cache(const char* from, const char* to, uint32_t flags) {
  const bool isMoved = moveFile(from, to, flags);
  return to ? changed(isMoved, from, to) : changed(isMoved, from);
}
