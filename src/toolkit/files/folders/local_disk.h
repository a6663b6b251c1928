// Inside the library: folders and files on the local disk.
//
// An existing file is looked up under its exact name first, then under the first name that differs
// only in case. A record that came from a listing (PFA_LISTED) means only the file with exactly
// this name.
#pragma once

#include <sys/stat.h>

#include <string>

#include "toolkit/files/pfa.h"

// Registers all functions for files and folders as methods of PFA_STD_FILESYSTEM, while the row of
// that type is open.
void pfafs_register_folders();
void pfafs_register_listing();  // called by pfafs_register_folders, like pfafs_register_access
void pfafs_register_access();

// The path for system calls, without a '/' at the end. "" when the record has no name.
std::string pfafs_path(pfa* file);

// Finds an existing file, with its name in any case. `ask` is stat or lstat; `path` and `info` receive
// the path and the answer. Returns false if there is no such file. This takes a single system call
// when the case of the name is the one in the record.
using pfaDiskQuestion = int (*)(const char* path, struct stat* info);
bool pfafs_find(pfa* file, pfaDiskQuestion ask, std::string* path, struct stat* info);

// The path for a file or folder that will be created. Its last name is used exactly as written,
// even if a name in another case exists.
std::string pfafs_new_path(pfa* file);

// The path of a file that will be removed, moved or replaced. Only models are found under a name in
// another case: deleting "up.txt" must never delete "Up.txt". PFA_E_NOT_FOUND when there is no such
// file.
[[nodiscard]] int32_t pfafs_find_own(pfa* file, std::string* path);

// Whether the name for a new file is taken, even by a symbolic link that leads nowhere.
bool pfafs_is_taken(pfa* file);

// Whether a file may be moved to `target` if something exists there. PFA_E_NOT_ALLOWED: the file is
// a symbolic link to `target`, so the only contents would be replaced by a link to itself.
// PFA_E_EXIST: the existing file is read-only.
[[nodiscard]] int32_t pfafs_check_move(const std::string& path, const std::string& target);

// Whether a new file of this name is created in lower case. False if a file with the record's exact
// spelling exists, since that one is replaced.
bool pfafs_folds_new_name(pfa* file);

int32_t pfafs_status_of_errno();

// Swaps two folders in a single step. PFA_E_NOT_ALLOWED: the disk doesn't support that, or the
// folders are on different disks.
[[nodiscard]] int32_t pfafs_exchange(pfa* a, pfa* b);

// ---- Permissions of folders: all bits, not only whether the folder is read-only

// Creates a folder that only its user can open, until the permissions are copied from `model`.
[[nodiscard]] int32_t pfafs_make_folder_like(pfa* model, pfa* dir);
[[nodiscard]] int32_t pfafs_copy_permissions(pfa* model, pfa* dir);

// ---- Searches

// Searches everything below `dir` for names that match. The result is an open folder that lists the
// matches. Symbolic links aren't followed.
int32_t pfafs_wildcard_search(pfa* dir, const char16_t* pattern, pfa** result);

// Writes the path of a match relative to the folder where the search began.
bool pfafs_search_entry_name(pfa* search, pfa* match, pfaText& name);

struct pfaEntryDetails {
  uint32_t size;  // the lower 32 bits
  int64_t modified;
};
// Reads size and time of an entry of the open folder `dir`, as they are now.
bool pfafs_entry_details(pfa* dir, pfa* entry, pfaEntryDetails* details, int64_t* size);
