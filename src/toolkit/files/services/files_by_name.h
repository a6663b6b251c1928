// What is done to files by name, for callers without a record. With one: operations.h.
//
// Folders and questions about them: folders_by_name.h. Versions: versions_by_name.h.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

// ---- Questions

// 0, or -1, for a file that is there (0), may be written (2), read (4) or both (6).
int32_t wfile_access(const char16_t* name, int32_t mode);
int32_t file_access_a(const char* name, int32_t mode);  // not 0: yes
bool file_exists_w(const char16_t* name);
int32_t file_is_local_w(const char16_t* name);  // 1: on this computer

// Seconds since 1970. 1, or 0 without such a file. `time` may be null.
int32_t file_mtime_w(const char16_t* name, int64_t* time);
int32_t file_ctime_w(const char16_t* name, int32_t* time);  // its attributes count, too

// ---- Names

// A record without a version. With `onlyWithout` an extension that is there stays; `ext` may be null.
pfa* pfa_with_default_ext(const char16_t* name, const char16_t* ext, bool onlyWithout);
// 0; 11 without a record; 92 for null; 100 when the name can't be written.
int32_t full_name_with_ext_w(const char16_t* name, const char16_t* ext, char16_t* full);
int32_t lower_base_name_w(const char16_t* name, char16_t* lower);  // folders stay. 1, or 0
bool path_is_rooted_w(const char16_t* path);                       // by '\' alone

// ---- Changes

int32_t copy_file_by_name_w(const char16_t* from, const char16_t* to);  // 1, or 0
int32_t move_file_by_name(const char* from, const char* to);            // a pfaStatus
int32_t delete_file_by_name_w(const char16_t* name);                    // that version only. 0
int32_t delete_file_by_name(const char16_t* name);                      // the same
int32_t set_file_writable_w(const char16_t* name, bool on);             // a pfaStatus

// Closes the file. What was only read from the copy of another name is deleted: the copy. 0, or -1 when closing failed.
int32_t close_and_drop_copy(pfa* file, const char16_t* name, const char* mode,
                            const char16_t* copy);

// "a.prt.*" moves all versions, each with its number. 1, or 0: what was moved before a failure stays there.
int32_t File_rename(const char16_t* from, const char16_t* to);
const char16_t* find_version_dot_w(const char16_t* name);  // second in the last name, or null
