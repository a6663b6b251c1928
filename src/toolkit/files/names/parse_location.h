// Inside the library: which names belong to this machine, and how folders are written.
//
// A name may say that it lies on another computer. It is refused: the same path here is another file.
#pragma once

#include <string_view>

#include "toolkit/files/pfa.h"

// Registers what PFA_STD_FILESYSTEM, PFA_STDIO or PFA_UNC do with names, within the type's set-up.
void pfafs_register_names(int32_t type);

// ---- Drives

bool pfafs_is_drive_relative(pfa* file);      // C:dir/file
int32_t pfafs_drive_number(char16_t letter);  // 1 to 26, or -1
// "/x" becomes "C:/x", by the drive of `base` or of the current folder. Whether the name changed.
bool pfafs_add_default_drive(pfaText& name, pfa* base);

// ---- Folders

// Separators become '/', one in a row, with one at the end, and "." goes. PFA_E_INVALID_INPUT: too long.
int32_t pfaTidyFolder(std::u16string_view text, pfaText& folder);

// Takes each name before a ".." away together with it. Whether there was one.
bool wpath_collapse_dotdot(char16_t* path);

int32_t pfa_get_dir_wpath(pfa* file, pfaText& buffer);  // for the system: \a\b\.
