// File operations that keep the toolkit's folder listings true: it hears of each path that may have
// changed. Arguments and results are those of the operations themselves (platform/win/crt.h, files.h).
#pragma once

#include <cstdint>
#include <cstdio>

#include "platform/win/types.h"

// Puts them in place of the built-in ones, so that all of the toolkit works with them.
void dtarnUseFileOperations();

FILE* fopen_update_dir_cache(const char* path, const char* mode);
int open_update_dir_cache(const char* path, int flags, int permission);
int rename_update_dir_cache(const char* from, const char* to);
int mkdir_update_dir_cache(const char* path);
int unlink_update_dir_cache(const char* path);
int rmdir_update_dir_cache(const char* path);

win::Handle CreateFileA_update_dir_cache(const char* path, uint32_t access, uint32_t sharing,
                                         uint32_t creation, uint32_t flags);
bool DeleteFileA_update_dir_cache(const char* path);
bool CreateDirectoryA_update_dir_cache(const char* path);
bool CreateDirectoryExA_update_dir_cache(const char* like, const char* path);
bool RemoveDirectoryA_update_dir_cache(const char* path);
bool MoveFileA_update_dir_cache(const char* from, const char* to);
bool MoveFileExA_update_dir_cache(const char* from, const char* to, uint32_t flags);
bool CopyFileA_update_dir_cache(const char* from, const char* to, bool onlyNew);

// Hears of a copy before its first byte and behind its last one, with both sizes. Other than 0 gives
// it up, and so does another value than 0 behind `cancel`.
using dtarnCopyProgress = int (*)(int64_t size, int64_t copied, void* data);
bool CopyFileExA_update_dir_cache(const char* from, const char* to, dtarnCopyProgress progress,
                                  void* data, const int* cancel, uint32_t onlyNew);
