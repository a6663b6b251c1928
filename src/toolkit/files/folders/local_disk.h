// Inside the library: the folders and files of the local disk.
//
// Names are taken as the disk has them; without such a one, the first that differs only in case. A record
// that came from a listing means its own file alone.
#pragma once

#include <sys/stat.h>

#include <string>

#include "toolkit/files/pfa.h"

// Registers them as methods of PFA_STD_FILESYSTEM, within its set-up.
void pfafs_register_folders();
void pfafs_register_listing();  // parts of them
void pfafs_register_access();

// The name for the system, without a '/' at its end. "" when it has none.
std::string pfafs_path(pfa* file);

// Finds an existing file in any spelling: its path, and what `ask` (stat or lstat) tells about it. False without one. When
// the file is spelt as in the record, this takes a single call of the system.
using pfaDiskQuestion = int (*)(const char* path, struct stat* info);
bool pfafs_find(pfa* file, pfaDiskQuestion ask, std::string* path, struct stat* info);

// The same for what shall be made: its last name is taken as it stands.
std::string pfafs_new_path(pfa* file);

// The same for what shall be removed, moved or replaced. Only models are found in another case then: who deletes
// "up.txt" twice doesn't mean "Up.txt". PFA_E_NOT_FOUND without such a one.
[[nodiscard]] int32_t pfafs_find_own(pfa* file, std::string* path);

// Whether something has the very name that the record would be made with, be it a link that leads nowhere.
bool pfafs_is_taken(pfa* file);

// Whether a file may be moved to `target`, whatever is there. PFA_E_NOT_ALLOWED: it is a link to it, and would replace
// the only contents by a link to itself. PFA_E_EXIST: nobody may write the old one.
[[nodiscard]] int32_t pfafs_check_move(const std::string& path, const std::string& target);

// Whether a file of this name is made in lower case. One that is spelt like the record is replaced instead.
bool pfafs_folds_new_name(pfa* file);

int32_t pfafs_status_of_errno();

// Two folders change places in one step. PFA_E_NOT_ALLOWED: the disk or disks can't do that.
[[nodiscard]] int32_t pfafs_exchange(pfa* a, pfa* b);

// ---- Who may enter a folder: all permissions, not only whether it is read-only

// A new folder as open as `model`, never more. Its user may write into it.
[[nodiscard]] int32_t pfafs_make_folder_like(pfa* model, pfa* dir);
[[nodiscard]] int32_t pfafs_copy_permissions(pfa* model, pfa* dir);

// ---- Searches

// What lies below `dir` and matches, as an open folder of its own. Links aren't followed.
int32_t pfafs_wildcard_search(pfa* dir, const char16_t* pattern, pfa** result);

// Where a match lies, seen from the folder in which the search began.
bool pfafs_search_entry_name(pfa* search, pfa* match, pfaText& name);

struct pfaEntryDetails {
  uint32_t size;  // the lower 32 bits
  int64_t modified;
};
// An entry of the open folder `dir`, as it is now.
bool pfafs_entry_details(pfa* dir, pfa* entry, pfaEntryDetails* details, int64_t* size);
