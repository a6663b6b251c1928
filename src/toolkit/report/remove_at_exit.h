// Files and folders that are removed when the process ends, also by a return from main, or when
// this module is unloaded. Files are removed first, then the folders, the newest first. A folder
// that isn't empty is kept and reported. After a crash nothing is removed.
//
// When a path is registered, it is decided whether it is a file or a folder, and a relative path is
// made absolute.
//
// A path is removed only by the process that has registered it, not by a forked child.
#pragma once

#include <cstdint>

// Registers a file or folder that is removed when the process ends. Returns 1, or 0 for null or an
// empty path.
int32_t remove_at_exit(const char* path);
int32_t remove_at_exit_w(const char16_t* path);

// Undoes remove_at_exit for a path, so it won't be removed. Returns 1 if the path was registered,
// else 0. A path that was registered as a file is only found while it is a file, and likewise for a
// folder.
int32_t keep_at_exit(const char* path);
int32_t keep_at_exit_w(const char16_t* path);

// ---- For the end of the process, and for others who remove files
//
// The functions below remove files and folders at once. Those that return a bool return true on
// success.

void remove_registered_at_exit();
bool delete_file_forced_w(const char16_t* path);   // also removes write-protected files
bool SysRemoveDirAsyncSafe(const char16_t* path);  // reports a folder that isn't empty

bool path_is_directory_w(const char16_t* path);
