// File operations that tell the toolkit's folder cache which paths may have changed, so that its
// listings remain correct. Arguments and results are those of the original operations in
// platform/win/crt.h and files.h.
#pragma once

#include <cstdint>
#include <cstdio>

#include "platform/win/types.h"

// The toolkit is a library that the converter uses. It normally calls the ordinary file operations.
// Makes it call those below instead, which do the same but also tell the toolkit's folder cache
// what has changed.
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

// A function that is called before and after a file is copied. It gets the size of the file, the
// number of bytes that have been copied, and the caller's `data`. If it returns another value than
// 0, or if `*cancel` isn't 0, the copy is cancelled.
using dtarnCopyProgress = int (*)(int64_t size, int64_t copied, void* data);
bool CopyFileExA_update_dir_cache(const char* from, const char* to, dtarnCopyProgress progress,
                                  void* data, const int* cancel, uint32_t onlyNew);
