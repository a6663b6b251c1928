// Operations on files by name, without a file record. With a record see operations.h.
//
// Folders: folders_by_name.h. Versions: versions_by_name.h.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

// ---- Questions

// Returns 0 if the file can be used as `mode` says, else -1. Mode 0 only asks whether it exists, 2
// whether it can be written, 4 whether it can be read, and 6 both.
int32_t wfile_access(const char16_t* name, int32_t mode);
int32_t file_access_a(const char* name, int32_t mode);  // returns non-zero if that is possible
bool file_exists_w(const char16_t* name);
int32_t file_is_local_w(const char16_t* name);  // returns 1 for a file on this computer

// The two functions below get the time of a file's last change, in seconds since 1970. They return
// 1, or 0 if there is no such file. `time` may be null.
int32_t file_mtime_w(const char16_t* name, int64_t* time);
int32_t file_ctime_w(const char16_t* name, int32_t* time);  // also counts changes of attributes

// ---- Names

// Makes a file record for a file name, with the extension `ext` and without a version. With
// `onlyWithout`, a name that has an extension keeps it. `ext` may be null.
pfa* pfa_with_default_ext(const char16_t* name, const char16_t* ext, bool onlyWithout);
// Writes the whole name of a file, with folder and the extension `ext`. Returns a btkNameStatus: 0
// on success, 11 when the name can't be parsed, 92 for a null argument, 100 when the result can't
// be written.
int32_t full_name_with_ext_w(const char16_t* name, const char16_t* ext, char16_t* full);
// Copies a path with its file name in lower case. The names of folders are unchanged. Returns 1 on
// success, else 0.
int32_t lower_base_name_w(const char16_t* name, char16_t* lower);
bool path_is_rooted_w(const char16_t* path);  // only '\' counts as separator

// ---- Changes

// Copies a file. Returns 1 on success, else 0.
int32_t copy_file_by_name_w(const char16_t* from, const char16_t* to);
int32_t move_file_by_name(const char* from, const char* to);  // returns a pfaStatus
// Deletes the file with this name, but no other versions of it. Always returns 0.
int32_t delete_file_by_name_w(const char16_t* name);
int32_t delete_file_by_name(const char16_t* name);           // same as delete_file_by_name_w
int32_t set_file_writable_w(const char16_t* name, bool on);  // returns a pfaStatus

// Closes a file that may have been read from a temporary copy. If it was opened with mode "r", and
// `copy` isn't the file `name` itself, deletes the file `copy`. Returns 0, or -1 if closing failed.
int32_t close_and_drop_copy(pfa* file, const char16_t* name, const char* mode,
                            const char16_t* copy);

// Renames a file. A name such as "a.prt.*" moves all versions, which keep their numbers. Returns 1
// on success, else 0; versions that were moved before a failure aren't moved back.
int32_t File_rename(const char16_t* from, const char16_t* to);
// Returns the dot before the version, which is the second dot of the last name in the path, or null
// if there is none.
const char16_t* find_version_dot_w(const char16_t* name);
