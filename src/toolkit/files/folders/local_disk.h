// Inside the library: folders and files on the local disk.
//
// An existing file is looked up under its exact name first, then under the first name that differs
// only in case. A record that came from a listing (PFA_LISTED) means only the file with exactly
// this name.
#pragma once

#include <sys/stat.h>

#include <string>

#include "toolkit/files/pfa.h"

// Tells the toolkit which functions carry out operations on files and folders of the local disk.
// Call it between pfa_loc_register_setup(PFA_STD_FILESYSTEM) and pfa_loc_register_setup(0).
void pfafs_register_folders();
void pfafs_register_listing();  // called by pfafs_register_folders, like pfafs_register_access
void pfafs_register_access();

// Returns the path of a file for system calls, without a '/' at the end, or "" when the file record
// has no name.
std::string pfafs_path(pfa* file);

// pfafs_find finds an existing file, whose name may differ in case, and returns false if there is
// none. It calls `ask`, which is stat or lstat; `path` and `info` receive the path that was found
// and what `ask` said about it. If a file has exactly this name, a single system call is enough.
using pfaDiskQuestion = int (*)(const char* path, struct stat* info);
bool pfafs_find(pfa* file, pfaDiskQuestion ask, std::string* path, struct stat* info);

// Returns the path for a file or folder that will be created. Its last name is used exactly as
// written, even if a name in another case exists.
std::string pfafs_new_path(pfa* file);

// Gets the path of an existing file that will be removed, moved or replaced, or returns
// PFA_E_NOT_FOUND. Only for model files may the name on disk differ in case: deleting "up.txt" must
// never delete "Up.txt".
[[nodiscard]] int32_t pfafs_find_own(pfa* file, std::string* path);

// Returns whether something with the name of a new file exists already, even if that is a symbolic
// link that leads nowhere.
bool pfafs_is_taken(pfa* file);

// Checks whether the file `path` may be moved to `target`, and returns 0 if so. PFA_E_NOT_ALLOWED:
// `path` is a symbolic link to `target`, so the only contents would be replaced by a link to
// itself. PFA_E_EXIST: there is a read-only file `target`.
[[nodiscard]] int32_t pfafs_check_move(const std::string& path, const std::string& target);

// Returns whether the name of a new file is converted to lower case when the file is created. False
// if a file with exactly this name exists, since that one is replaced.
bool pfafs_folds_new_name(pfa* file);

int32_t pfafs_status_of_errno();

// Swaps two folders in a single step. Returns a pfaStatus, which is PFA_E_NOT_ALLOWED if the disk
// doesn't support that, or if the folders are on different disks.
[[nodiscard]] int32_t pfafs_exchange(pfa* a, pfa* b);

// ---- Permissions of folders: all bits, not only whether the folder is read-only

// Creates a folder that only its user can open, until the permissions are copied from `model`.
// Returns a pfaStatus.
[[nodiscard]] int32_t pfafs_make_folder_like(pfa* model, pfa* dir);
[[nodiscard]] int32_t pfafs_copy_permissions(pfa* model, pfa* dir);  // also for files

// ---- Searches

// Searches everything below `dir` for names that match `pattern`. `result` becomes an open folder
// that lists the matches. Symbolic links aren't followed. Returns a pfaStatus.
int32_t pfafs_wildcard_search(pfa* dir, const char16_t* pattern, pfa** result);

// Writes the path of a file that was found by the search `search`, relative to the folder where the
// search began. Returns false on failure.
bool pfafs_search_entry_name(pfa* search, pfa* match, pfaText& name);

struct pfaEntryDetails {
  uint32_t size;  // the lower 32 bits
  int64_t modified;
};
// Gets the present size and time of `entry`, which is an entry of the open folder `dir`. Returns
// false if the file can't be examined.
bool pfafs_entry_details(pfa* dir, pfa* entry, pfaEntryDetails* details, int64_t* size);
