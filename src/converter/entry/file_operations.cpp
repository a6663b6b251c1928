#include "converter/entry/file_operations.h"

#include <fcntl.h>

#include <cstring>

#include "platform/plat/file.h"
#include "toolkit/files/dir_cache.h"

namespace {

// Counts the calls inside each other: the cache's own work may open files too.
struct Depth {
  Depth() { depth++; }
  ~Depth() { depth--; }
  static inline thread_local int depth = 0;
};

template <class... Path>
int changed(int result, Path... paths) {
  (dir_cache_invalidate_path(paths), ...);
  return result;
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
