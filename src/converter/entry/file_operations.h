// File operations that keep the toolkit's folder listings true: it hears of each path that may have
// changed. Names and results are those of platform/plat/file.h.
#pragma once

#include <cstdint>
#include <cstdio>

FILE* fopen_update_dir_cache(const char* path, const char* mode);
int open_update_dir_cache(const char* path, int flags, int permission);
int rename_update_dir_cache(const char* from, const char* to);
int mkdir_update_dir_cache(const char* path);
int unlink_update_dir_cache(const char* path);
int rmdir_update_dir_cache(const char* path);

// ---- The same for callers that know another system's file functions
//
// Other than 0 for success; errno says why one failed. `security` and `like` have no meaning here.

enum dtarnFileAccess : uint32_t { DTARN_FILE_WRITE = 0x40000000, DTARN_FILE_READ = 0x80000000 };
enum dtarnFileDisposition : uint32_t {
  DTARN_FILE_CREATE_NEW = 1,
  DTARN_FILE_CREATE_ALWAYS = 2,
  DTARN_FILE_OPEN_EXISTING = 3,
  DTARN_FILE_OPEN_ALWAYS = 4,
  DTARN_FILE_TRUNCATE_EXISTING = 5,
};
enum dtarnFileFlag : uint32_t { DTARN_FILE_DELETE_ON_CLOSE = 0x04000000 };
// A descriptor, -1 on failure. With `share` 0 nobody else can open the file like that.
intptr_t CreateFileA_update_dir_cache(const char* path, uint32_t access, uint32_t share,
                                      void* security, uint32_t disposition, uint32_t flags,
                                      void* like);
int DeleteFileA_update_dir_cache(const char* path);
int CreateDirectoryA_update_dir_cache(const char* path, void* security);
int CreateDirectoryExA_update_dir_cache(const char* like, const char* path, void* security);
int RemoveDirectoryA_update_dir_cache(const char* path);

// Hears of a copy before its first byte and behind its last one, with both sizes. Other than 0 gives
// it up.
using dtarnCopyProgress = int (*)(int64_t size, int64_t copied, void* data);
enum dtarnCopyFlag : uint32_t { DTARN_COPY_NEVER_REPLACES = 0x1 };
int CopyFileA_update_dir_cache(const char* from, const char* to, int neverReplaces);
int CopyFileExA_update_dir_cache(const char* from, const char* to, dtarnCopyProgress progress,
                                 void* data, const int* cancel, uint32_t flags);

enum dtarnMoveFlag : uint32_t { DTARN_MOVE_REPLACES = 0x1 };
int MoveFileA_update_dir_cache(const char* from, const char* to);
int MoveFileExA_update_dir_cache(const char* from, const char* to, uint32_t flags);
