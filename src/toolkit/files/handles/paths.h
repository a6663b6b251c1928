// Names of files for the streams of handle_stream.h: `C:|parts|bolt.txt`.
//
// '/' and '\' are taken as well. A path begins with '|' or with a drive, else it belongs to the current folder. A blank
// ends the rewriting: what follows it keeps its separators. Where a path is a `char*`, it is rewritten in place.
//
// Results that don't fit are empty, and the answer says so. Results may be null when they aren't wanted.
#pragma once

#include <cstring>

#include "toolkit/files/handle_stream.h"

// 1, or 0 when the path has a blank. A separator at its end goes, except that of a root: "|" and "C:|" stay.
int32_t pfu_normalize_path(char* path);
int32_t pfu_cat_path(const char* folder, const char* name, pfuPath& path);  // 1 or 0

// These answer a pfuStatus. A root has no parent: PFU_NO_PARENT.
int32_t pfu_split_path(const char* path, pfuPath* folder, pfuPath* name);
int32_t pfu_get_parent_dir(const char* path, pfuPath* folder, pfuPath* name);
int32_t pfu_getcwd(pfuPath& folder);
int32_t pfu_make_abs_path(char* path, pfuPath& absolute);

int32_t pfu_abs_path(char* path);  // 1 or 0
// 1 when `child` is `parent` or lies in it; `rest` is the way there.
int32_t pfu_is_parent_path(char* child, char* parent, pfuPath* rest);

// 0 when the name isn't known: then it is "UnknownComputer" or "UnknownUser".
int32_t pfu_get_computer_name(char* name, int32_t room);
int32_t pfu_get_user_name(char* name, int32_t room);

// False, reported, with an empty text when `from` doesn't fit.
bool pfuCopyText(char* to, size_t room, const char* from);
template <size_t room>
bool WSTRCOPY_X(char (&to)[room], const char* from) {
  return pfuCopyText(to, room, from);
}

// Inside the library: the name that the system is asked for, and what a listing calls an entry. A '|' in a name is a
// character of its own in these paths.
bool pfuSystemPath(const char* path, pfuPath& name);
bool pfuEntryName(const char* entry, pfuPath& name);
