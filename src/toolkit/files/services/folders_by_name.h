// Questions about folders by name, and what is done to them. Files: files_by_name.h.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

// ---- Questions

int32_t wpath_is_directory(const char16_t* path);  // also for a link to one
bool path_is_directory(const char* path);

enum btkEntryKind : int32_t { BTK_ENTRY_MISSING = -1, BTK_ENTRY_FOLDER = 1, BTK_ENTRY_FILE = 2 };
btkEntryKind path_kind_w(const char16_t* name);

bool name_is_dir_w(const char16_t* name);  // a separator at its end is enough
bool name_in_dir_is_dir_w(const char16_t* dir, const char16_t* name);
bool dir_is_writable_w(const char16_t* dir);  // null or "": the current one

// ---- Names

// A file in a folder, or below it: "a%b" is a\b. All but `dir` may be empty. 0; 92 for what is no folder, and 100 for a
// name that can't be written leave `full` empty.
int32_t name_in_dir_w(const char16_t* file, const char16_t* dir, const char16_t* below,
                      pfaText& full);

// ---- The current folder, which is the whole process's. 1, or 0

int32_t get_cur_dir_w(pfaText& dir);
int32_t set_cur_dir_w(const char16_t* dir);

// ---- Changes

// With the owners and permissions of the folder that it lies in. With `unlocks` that one may be read-only. 1; -1 when
// it was made but has other owners; 0 when it wasn't made.
int32_t make_dir_like_parent_w(const char16_t* dir, bool unlocks);

// Takes the place of an existing `to`, which stays when the move fails. A pfaStatus.
int32_t move_dir_by_name(const char* from, const char* to);

// 1 when all of it is gone. `force`: also what is read-only.
int32_t remove_dir_by_name(const char* dir, bool force, bool recursive);
int32_t remove_dir_tree(const char* dir, bool force);
int32_t remove_dir_tree_w(const char16_t* dir, bool force);
int32_t empty_dir_by_name(const char* dir, bool force);  // the folder itself stays
int32_t empty_dir_by_name_w(const char16_t* dir, bool force);
