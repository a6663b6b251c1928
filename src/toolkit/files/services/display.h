// Texts and lists for menus and dialogs: short labels of recent files, and groups of picture types.
// Only programs outside the repository use this header.
#pragma once

#include <cstdint>

// Shortens a path for a menu: C:\Users\me\Documents\file.txt becomes C:\Users\...\file.txt for
// `longest` 25. Returns 1 if the path was shortened. Returns 0 if it was copied unchanged, or after
// reporting an invalid argument. `label` may be the same buffer as `path`.
int32_t mru_short_label(const char16_t* path, char16_t* label, int32_t longest);

// Gets one of six fixed lists of object types. A dialog offers only files of the types in such a
// list. `group` is the number of the list, from 0 to 5. Returns 0; for another number returns 100
// and an empty list.
int32_t obj_type_group(int32_t group, const int32_t** types, int32_t* count);
bool obj_type_in_group(int32_t group, int32_t type);
