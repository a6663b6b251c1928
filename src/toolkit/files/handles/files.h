// Files and folders by name, with the names and statuses of handle_stream.h.
//
// There is no layer of permissions here: what would change them answers that nothing changed. A `force` that other
// systems need to get at a file makes no difference but where it says so.
//
// Whoever walks a tree meets links as links. They are removed or renamed themselves, and never entered.
#pragma once

#include "toolkit/files/handles/paths.h"

// ---- What is there

struct pfu_file_info {
  int32_t isFolder;  // or a link to one
  int32_t isReadable, isWritable, isExecutable;
  int32_t isLink;
  int64_t modified;  // seconds since 1970
  int32_t size;
  int32_t permissionClass;  // 6: the user owns it
  int32_t permissions;      // 0
};
// PFU_TOO_LARGE from 2 GB on: all but the size is right then.
int32_t pfu_stat(const char* path, pfu_file_info* info);
int32_t pfu_get_file_size(const char* path, int32_t* size);

int32_t pfu_is_dir(const char* path);  // 1 or 0, as the next ones
int32_t pfu_is_link(const char* path);
int32_t pfu_is_readable(const char* path);
int32_t pfu_is_writable(const char* path);
int32_t pfu_is_executable(const char* path);

// ---- Single steps

int32_t pfu_chdir(const char* path);  // for the whole process, threads of the host included
int32_t pfu_mkdir(const char* path);
int32_t pfu_rmdir(const char* path);
int32_t pfu_unlink(const char* path);
int32_t pfu_rename(const char* from, const char* to, int32_t unused);  // replaces a file
int32_t pfu_set_file_time(const char* path, int32_t seconds);

// ---- Listings, without "." and ".."

struct pfu_dir;
int32_t pfu_opendir(const char* path, pfu_dir** listing);
int32_t pfu_readdir(pfu_dir* listing, pfuPath& name);  // PFU_END_OF_FILE after the last
// '*' and '?', in the name's own case; null and "" take all.
int32_t pfu_readdir_match(pfu_dir* listing, const char* pattern, pfuPath& name);
void pfu_closedir(pfu_dir** listing);
int32_t pfu_list_dir(const char* path, const char* pattern, char*** names);  // for str_xar_free

// ---- Trees and whole files

int32_t pfu_make_dir(const char* path, int32_t withParents, int32_t force);
int32_t pfu_remove_dir(const char* path, int32_t withContents, int32_t force);
int32_t pfu_remove_file(const char* path, int32_t force);  // a missing one is a success

// A folder comes before what is in it. All that can be reached is visited; the answer is the first failure.
using pfuVisitor = void(void* context, const char* path, const pfu_file_info* info,
                        int32_t* permissions);
int32_t pfu_walk_tree(const char* path, pfuVisitor* visit, void* context);

// What `to` was goes only when `from` has its name. Neither may lie in the other.
int32_t pfu_move(const char* from, const char* to, int32_t unused, int32_t force);

// A failure leaves the old `to`, and so does one that is read-only. With `force` both must be files.
int32_t pfu_copy_file(const char* from, const char* to, int32_t force);
int32_t pfu_copy_file_data(const char* from, const char* to);

// ---- Contents

// `old` has 1 to 511 characters. A failure leaves the old `to`, which is another file.
int32_t pfu_replace_string(const char* old, const char* replacement, const char* from,
                           const char* to);
// `count` -1: all. PFU_END_OF_FILE when there were fewer.
int32_t pfu_copy_stream(PF_File_Ptr* from, PF_File_Ptr* to, int32_t count, int32_t* copied);
// The number of bytes in the upper half, then their sum, then their exclusive or, each as far as it fits.
int32_t pfu_fchecksum(PF_File_Ptr* stream, uint32_t* value);
int32_t pfu_checksum_file(const char* path, uint32_t* value);

// ---- Permissions: bits are 1, 2 and 4, classes 6 (owner), 3 (group) and 0

void pfu_set_default_modes(const int32_t* folders, const int32_t* files);
void pfu_get_default_file_mode(int32_t* permissions);
void pfu_get_default_dir_mode(int32_t* permissions);

using pfuBitChange = int32_t(int32_t* permissions, int32_t bits, int32_t permissionClass);
pfuBitChange pfu_mode_add_bits, pfu_mode_remove_bits;  // 0: nothing changed
int32_t pfu_set_mode(const char* path, const int32_t* permissions);
int32_t pfu_same_mode(const int32_t* a, const int32_t* b);  // 1

// PFU_NO_CHANGE for every file that is there.
int32_t pfu_change_permissions(const char* path, int32_t bits, int32_t permissionClass,
                               pfuBitChange* change);
int32_t pfu_add_permissions(const char* path, int32_t bits, int32_t permissionClass);
int32_t pfu_remove_permissions(const char* path, int32_t bits, int32_t permissionClass);
int32_t pfu_grant_parent_access(const char* path, int32_t bits, pfuPath& parent,
                                int32_t* permissions, int32_t* isChanged);

int32_t pfu_get_fixed_number(int32_t* number);  // 14500
