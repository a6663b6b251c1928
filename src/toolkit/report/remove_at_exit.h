// Files and folders that are to go when the process ends, also by a plain return from main, or this module is unloaded:
// files first, then the folders, the latest first. A folder with something else in it stays and is reported. After a
// crash all of them stay.
//
// A path counts as a folder if there is one at the time of the call. Where it leads is settled then, too: it may be
// relative, though the current folder changes.
//
// Only the process that registered a path removes it, not its forked children.
#pragma once

#include <cstdint>

// 1; 0 for no path.
int32_t remove_at_exit(const char* path);
int32_t remove_at_exit_w(const char16_t* path);

// 1 when the path was registered by the same name, as what it is now.
int32_t keep_at_exit(const char* path);
int32_t keep_at_exit_w(const char16_t* path);

// ---- For the end itself, and for others who remove things. True when it's gone

void remove_registered_at_exit();
bool delete_file_forced_w(const char16_t* path);   // also one that nobody may write
bool SysRemoveDirAsyncSafe(const char16_t* path);  // reports one that isn't empty

bool path_is_directory_w(const char16_t* path);
