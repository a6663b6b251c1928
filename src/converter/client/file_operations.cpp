#include "converter/client/file_operations.h"

#include <cstring>

#include "platform/win/error.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/runtime/table.h"

namespace {

// Counts the calls of fopen_update_dir_cache that are running on this thread. That function tells
// the folder cache which file has changed, and the cache may then open a file with the same
// function. So a count above 1 means that the folder cache is the caller.
struct Depth {
  Depth() { depth++; }
  ~Depth() { depth--; }
  static inline thread_local int depth = 0;
};

template <class Result, class... Path>
Result changed(Result result, Path... paths) {
  (dir_cache_invalidate_path(paths), ...);
  return result;
}

bool copyFile(const char* from, const char* to, dtarnCopyProgress progress, void* data,
              const int* cancel, uint32_t onlyNew) {
  constexpr uint32_t kGivenUp = 1235;  // the Windows error for a cancelled request
  win::Status<int64_t> status = {};
  const auto isGivenUp = [&](int64_t copied) {
    return (cancel && *cancel) || (progress && progress(status.size, copied, data) != 0);
  };
  if (win::stat64(from, &status) == 0 && isGivenUp(0)) return win::Fail(kGivenUp);
  if (!win::CopyFileExA(from, to, onlyNew)) return false;
  if (!isGivenUp(status.size)) return true;
  win::DeleteFileA(to);
  return win::Fail(kGivenUp);
}

}  // namespace

FILE* fopen_update_dir_cache(const char* path, const char* mode) {
  const Depth inside;
  FILE* file = win::fopen(path, mode);
  const bool reads = mode[0] == 'r' || mode[0] == 'R';
  // The folder cache prints its messages to the file "std.out". If it were told that this file has
  // changed, it would print again, and so open the file again and again.
  const bool isCacheOutput = Depth::depth > 1 && strcmp(path, "std.out") == 0;
  if (!reads && !isCacheOutput) dir_cache_invalidate_path(path);
  return file;
}

int open_update_dir_cache(const char* path, int flags, int permission) {
  const int file = win::open(path, flags, permission);
  return flags & win::OPEN_CREATE ? changed(file, path) : file;
}

int rename_update_dir_cache(const char* from, const char* to) {
  return changed(win::rename(from, to), from, to);
}
int mkdir_update_dir_cache(const char* path) { return changed(win::mkdir(path), path); }
int unlink_update_dir_cache(const char* path) { return changed(win::unlink(path), path); }
int rmdir_update_dir_cache(const char* path) { return changed(win::rmdir(path), path); }

win::Handle CreateFileA_update_dir_cache(const char* path, uint32_t access, uint32_t sharing,
                                         uint32_t creation, uint32_t flags) {
  const win::Handle file = win::CreateFileA(path, access, sharing, creation, flags);
  return creation == win::FILE_OPEN_EXISTING ? file : changed(file, path);
}

bool DeleteFileA_update_dir_cache(const char* path) {
  return changed(win::DeleteFileA(path), path);
}
bool CreateDirectoryA_update_dir_cache(const char* path) {
  return changed(win::CreateDirectoryA(path), path);
}
bool CreateDirectoryExA_update_dir_cache(const char* like, const char* path) {
  return changed(win::CreateDirectoryExA(like, path), path);
}
bool RemoveDirectoryA_update_dir_cache(const char* path) {
  return changed(win::RemoveDirectoryA(path), path);
}

bool MoveFileA_update_dir_cache(const char* from, const char* to) {
  return MoveFileExA_update_dir_cache(from, to, 0);
}
bool MoveFileExA_update_dir_cache(const char* from, const char* to, uint32_t flags) {
  if (to) return changed(win::MoveFileExA(from, to, flags), from, to);
  // If `to` is null, the file is to be deleted at the next start of the system, which isn't
  // supported here.
  return changed(win::Fail(win::ERROR_NOT_SUPPORTED), from);
}

bool CopyFileA_update_dir_cache(const char* from, const char* to, bool onlyNew) {
  return CopyFileExA_update_dir_cache(from, to, nullptr, nullptr, nullptr, onlyNew);
}
bool CopyFileExA_update_dir_cache(const char* from, const char* to, dtarnCopyProgress progress,
                                  void* data, const int* cancel, uint32_t onlyNew) {
  return changed(copyFile(from, to, progress, data, cancel, onlyNew), to);
}

void dtarnUseFileOperations() {
  btkRtlFuncs functions;
  functions.set(btk_fopen, fopen_update_dir_cache);
  functions.set(btk_open, open_update_dir_cache);
  functions.set(btk_rename, rename_update_dir_cache);
  functions.set(btk_mkdir, mkdir_update_dir_cache);
  functions.set(btk_unlink, unlink_update_dir_cache);
  functions.set(btk_rmdir, rmdir_update_dir_cache);
  functions.set(btk_CreateFileA, CreateFileA_update_dir_cache);
  functions.set(btk_DeleteFileA, DeleteFileA_update_dir_cache);
  functions.set(btk_CreateDirectoryA, CreateDirectoryA_update_dir_cache);
  functions.set(btk_CreateDirectoryExA, CreateDirectoryExA_update_dir_cache);
  functions.set(btk_RemoveDirectoryA, RemoveDirectoryA_update_dir_cache);
  functions.set(btk_MoveFileA, MoveFileA_update_dir_cache);
  functions.set(btk_MoveFileExA, MoveFileExA_update_dir_cache);
  functions.set(btk_CopyFileA, CopyFileA_update_dir_cache);
  functions.set(btk_CopyFileExA, [](const char* from, const char* to, uint32_t onlyNew) {
    return CopyFileA_update_dir_cache(from, to, onlyNew != 0);
  });
  btk_rtl_install_layer(functions);
}
