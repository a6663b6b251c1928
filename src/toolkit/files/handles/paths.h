// File names for the streams of handle_stream.h: `C:|parts|bolt.txt`.
//
// '/' and '\' are accepted as separators, too. A path is absolute if it begins with '|' or with a
// drive, otherwise relative to the current folder. Where a path is passed as `char*`, its
// separators are changed to '|' in place, up to the first blank.
//
// A result that doesn't fit is empty, and the function fails. Pass null for results that aren't
// needed.
#pragma once

#include <cstring>

#include "toolkit/files/handle_stream.h"

// Changes all separators in the path to '|' and removes one at the end, except for the roots "|"
// and "C:|". Returns 1, or 0 if the path contains a blank.
int32_t pfu_normalize_path(char* path);
// Joins a folder and a name to a path. Returns 1, or 0 if the result doesn't fit.
int32_t pfu_cat_path(const char* folder, const char* name, pfuPath& path);

// The four functions below return a pfuStatus. A root such as "C:|" has no folder that contains it,
// so pfu_split_path and pfu_get_parent_dir return PFU_NO_PARENT for it.
int32_t pfu_split_path(const char* path, pfuPath* folder, pfuPath* name);
int32_t pfu_get_parent_dir(const char* path, pfuPath* folder, pfuPath* name);
int32_t pfu_getcwd(pfuPath& folder);
int32_t pfu_make_abs_path(char* path, pfuPath& absolute);

int32_t pfu_abs_path(char* path);  // 1 if the path is absolute, else 0
// Returns 1 when `child` is the same as `parent` or lies in it, else 0. `rest` becomes the path of
// `child` relative to `parent`.
int32_t pfu_is_parent_path(char* child, char* parent, pfuPath* rest);

// The two functions below get the name of this computer and of its user. They return 1, or 0 when
// the name is unknown; the result is then "UnknownComputer" or "UnknownUser".
int32_t pfu_get_computer_name(char* name, int32_t room);
int32_t pfu_get_user_name(char* name, int32_t room);

// Copies a text. If it doesn't fit, reports an error, makes `to` empty and returns false.
bool pfuCopyText(char* to, size_t room, const char* from);
template <size_t room>
bool WSTRCOPY_X(char (&to)[room], const char* from) {
  return pfuCopyText(to, room, from);
}

// Only for use within the toolkit: the functions pfu_... separate the folders in a path by '|'.
// Linux allows this character in names, so there another one stands for it. pfuSystemPath converts
// such a path to one for system calls. pfuEntryName converts a name from a folder listing for use
// in such a path. They return false if the result is too long.
bool pfuSystemPath(const char* path, pfuPath& name);
bool pfuEntryName(const char* entry, pfuPath& name);
