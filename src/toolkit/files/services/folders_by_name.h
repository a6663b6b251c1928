// Operations on folders by name. For files see files_by_name.h.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

// ---- Questions

int32_t wpath_is_directory(const char16_t* path);  // true for a link to a folder, too
bool path_is_directory(const char* path);

enum btkEntryKind : int32_t { BTK_ENTRY_MISSING = -1, BTK_ENTRY_FOLDER = 1, BTK_ENTRY_FILE = 2 };
btkEntryKind path_kind_w(const char16_t* name);

bool name_is_dir_w(const char16_t* name);  // also true for any name that ends with a separator
bool name_in_dir_is_dir_w(const char16_t* dir, const char16_t* name);
bool dir_is_writable_w(const char16_t* dir);  // null or "" is the current folder

// ---- Names

// Joins `dir`, `below` and `file` to a whole name. In `below`, which is a path of folders, '%' is a
// separator: "a%b" means a\b. `file` and `below` may be empty. Returns a btkNameStatus: 0 on
// success, 92 when `dir` is no folder, 100 when the result can't be written; `full` is then empty.
int32_t name_in_dir_w(const char16_t* file, const char16_t* dir, const char16_t* below,
                      pfaText& full);

// ---- The current folder of the whole process. The functions return 1 on success, else 0

int32_t get_cur_dir_w(pfaText& dir);
int32_t set_cur_dir_w(const char16_t* dir);

// ---- Changes

// Creates a folder with the owner, group and permissions of the folder that contains it. With
// `unlocks`, a read-only containing folder is made writable for a moment. Returns 1 on success, 0
// when no folder was created, and -1 when it was created but owner or permissions couldn't be set.
int32_t make_dir_like_parent_w(const char16_t* dir, bool unlocks);

// Moves a folder. An existing folder `to` is replaced; if the move fails, it is kept. Returns a
// pfaStatus.
int32_t move_dir_by_name(const char* from, const char* to);

// The functions below remove a folder with everything in it, or only what is in it. Without
// `recursive`, remove_dir_by_name only removes an empty folder. They return 1 when everything was
// removed, else 0. `force` also removes read-only files.
int32_t remove_dir_by_name(const char* dir, bool force, bool recursive);
int32_t remove_dir_tree(const char* dir, bool force);
int32_t remove_dir_tree_w(const char16_t* dir, bool force);
int32_t empty_dir_by_name(const char* dir, bool force);  // keeps the folder itself
int32_t empty_dir_by_name_w(const char16_t* dir, bool force);
