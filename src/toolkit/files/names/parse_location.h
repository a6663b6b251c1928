// Inside the library: recognising names of files on this machine, and writing folder names.
//
// Names that refer to another computer are refused, because the same path here is a different file.
#pragma once

#include <string_view>

#include "toolkit/files/pfa.h"

// Registers the functions that read and write names of files. `type` is the kind of place where the
// files are kept: PFA_STD_FILESYSTEM, PFA_STDIO or PFA_UNC. Call it between
// pfa_loc_register_setup(type) and pfa_loc_register_setup(0).
void pfafs_register_names(int32_t type);

// ---- Drives

bool pfafs_is_drive_relative(pfa* file);      // a name such as C:dir/file
int32_t pfafs_drive_number(char16_t letter);  // 1 for A to 26 for Z, or -1
// Adds a drive to a name that has none: "/x" becomes "C:/x". The drive is that of `base`, or else
// of the current folder. Returns whether the name changed.
bool pfafs_add_default_drive(pfaText& name, pfa* base);

// ---- Folders

// Tidies the path of a folder: changes separators to '/', removes doubled ones and ".", and adds a
// '/' at the end. Returns PFA_E_INVALID_INPUT if the result is too long.
int32_t pfaTidyFolder(std::u16string_view text, pfaText& folder);

// Removes each ".." in a path, together with the name before it. Returns whether there was one.
bool wpath_collapse_dotdot(char16_t* path);

int32_t pfa_get_dir_wpath(pfa* file, pfaText& buffer);  // in the system's form: \a\b\.
