// Operations on files and folders by name. Names are written as in handle_stream.h, which also
// lists the statuses. Only programs outside the repository use this header.
//
// These functions don't support permissions: those that would change them report that nothing
// changed. The argument `force`, with which other systems get access to a protected file, makes no
// difference unless a comment says so.
//
// Functions for trees treat a symbolic link as a link: the link itself is removed or renamed, and
// the folder behind it is never entered.
#pragma once

#include "toolkit/files/handles/paths.h"

// ---- Queries

struct pfu_file_info {
  int32_t isFolder;  // also for a link to a folder
  int32_t isReadable, isWritable, isExecutable;
  int32_t isLink;
  int64_t modified;  // seconds since 1970
  int32_t size;
  int32_t permissionClass;  // always 6: treated as the user's own file
  int32_t permissions;      // always 0
};
// Gets the type, size and time of a file. For files of 2 GB or more returns PFU_TOO_LARGE;
// everything except the size is correct then.
int32_t pfu_stat(const char* path, pfu_file_info* info);
int32_t pfu_get_file_size(const char* path, int32_t* size);

int32_t pfu_is_dir(const char* path);  // returns 1 or 0, like the next four functions
int32_t pfu_is_link(const char* path);
int32_t pfu_is_readable(const char* path);
int32_t pfu_is_writable(const char* path);
int32_t pfu_is_executable(const char* path);

// ---- Single steps

// Changes the folder of the whole process, for all its threads. Returns a pfuStatus.
int32_t pfu_chdir(const char* path);
int32_t pfu_mkdir(const char* path);
int32_t pfu_rmdir(const char* path);
int32_t pfu_unlink(const char* path);
int32_t pfu_rename(const char* from, const char* to, int32_t unused);  // replaces an existing file
int32_t pfu_set_file_time(const char* path, int32_t seconds);

// ---- Listings, without "." and ".."

struct pfu_dir;
int32_t pfu_opendir(const char* path, pfu_dir** listing);
int32_t pfu_readdir(pfu_dir* listing, pfuPath& name);  // PFU_END_OF_FILE after the last name
// Gets the next name from an open folder that matches `pattern`, with '*' and '?' as wildcards.
// Upper and lower case are distinguished. Null and "" match all names. Returns a pfuStatus.
int32_t pfu_readdir_match(pfu_dir* listing, const char* pattern, pfuPath& name);
void pfu_closedir(pfu_dir** listing);
// Lists the names in a folder that match `pattern`. The caller frees `names` with str_xar_free.
// Returns a pfuStatus.
int32_t pfu_list_dir(const char* path, const char* pattern, char*** names);

// ---- Trees and whole files

int32_t pfu_make_dir(const char* path, int32_t withParents, int32_t force);
int32_t pfu_remove_dir(const char* path, int32_t withContents, int32_t force);
int32_t pfu_remove_file(const char* path, int32_t force);  // succeeds if the file doesn't exist

using pfuVisitor = void(void* context, const char* path, const pfu_file_info* info,
                        int32_t* permissions);
// Calls `visit` for each file and folder below `path`, for a folder before its contents, and passes
// it `context`. After a failure the walk goes on, and the first failure is returned. Returns a
// pfuStatus.
int32_t pfu_walk_tree(const char* path, pfuVisitor* visit, void* context);

// Moves a file or folder. An existing `to` is removed only after `from` has taken its name. `from`
// must not contain `to`, or the other way round. With `force`, first checks that the folders that
// contain `from` and `to` exist. Returns a pfuStatus.
int32_t pfu_move(const char* from, const char* to, int32_t unused, int32_t force);

// Copies a file and returns a pfuStatus. A read-only `to` is refused, and every failure leaves the
// old `to` unchanged. If `force` isn't 0, neither name may be a folder.
int32_t pfu_copy_file(const char* from, const char* to, int32_t force);
int32_t pfu_copy_file_data(const char* from, const char* to);

// ---- Contents

// Copies a file and replaces each occurrence of `old`, which has 1 to 511 characters. `to` has to
// be another file; a failure leaves it unchanged. Returns a pfuStatus.
int32_t pfu_replace_string(const char* old, const char* replacement, const char* from,
                           const char* to);
// Copies `count` bytes from one stream to another, or everything if `count` is -1. `copied` becomes
// the number of copied bytes, or INT32_MAX if there were more, and may be null. Returns a
// pfuStatus, which is PFU_END_OF_FILE if there were fewer bytes than `count`.
int32_t pfu_copy_stream(PF_File_Ptr* from, PF_File_Ptr* to, int32_t count, int32_t* copied);
// Computes a checksum of a whole file, which is open as a stream. It consists of the number of
// bytes (upper 16 bits), their sum (8 bits) and their exclusive or (8 bits). Returns a pfuStatus.
int32_t pfu_fchecksum(PF_File_Ptr* stream, uint32_t* value);
int32_t pfu_checksum_file(const char* path, uint32_t* value);

// ---- Permissions. The bits are 1, 2 and 4; the classes are 6 (owner), 3 (group) and 0 (others)

void pfu_set_default_modes(const int32_t* folders, const int32_t* files);
void pfu_get_default_file_mode(int32_t* permissions);
void pfu_get_default_dir_mode(int32_t* permissions);

using pfuBitChange = int32_t(int32_t* permissions, int32_t bits, int32_t permissionClass);
pfuBitChange pfu_mode_add_bits, pfu_mode_remove_bits;  // always return 0: nothing changed
int32_t pfu_set_mode(const char* path, const int32_t* permissions);
int32_t pfu_same_mode(const int32_t* a, const int32_t* b);  // always returns 1

// Changes the permissions of a file by calling `change` with them. `bits` is a sum of 1, 2 and 4,
// and `permissionClass` is 6 for the owner, 3 for the group or 0 for others. Returns PFU_NO_CHANGE
// if `change` returns 0. pfu_mode_add_bits and pfu_mode_remove_bits always return 0, so with them
// no file is ever changed.
int32_t pfu_change_permissions(const char* path, int32_t bits, int32_t permissionClass,
                               pfuBitChange* change);
int32_t pfu_add_permissions(const char* path, int32_t bits, int32_t permissionClass);
int32_t pfu_remove_permissions(const char* path, int32_t bits, int32_t permissionClass);
int32_t pfu_grant_parent_access(const char* path, int32_t bits, pfuPath& parent,
                                int32_t* permissions, int32_t* isChanged);

int32_t pfu_get_fixed_number(int32_t* number);  // the number is always 14500
