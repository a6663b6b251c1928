// File operations that keep the toolkit's folder listings true: it hears of each path that may have
// changed. Names and results are those of platform/plat/file.h.
#pragma once

#include <cstdio>

FILE* fopen_update_dir_cache(const char* path, const char* mode);
int open_update_dir_cache(const char* path, int flags, int permission);
int rename_update_dir_cache(const char* from, const char* to);
int mkdir_update_dir_cache(const char* path);
int unlink_update_dir_cache(const char* path);
int rmdir_update_dir_cache(const char* path);
