// What a program's menus show of files: short labels of recent ones, and the types of pictures that belong together.
#pragma once

#include <cstdint>

// C:\Users\me\Documents\file.txt in 25 characters is C:\Users\...\file.txt. 0: the path was copied as it is, or nothing
// was done, which is reported. The label may be the path.
int32_t mru_short_label(const char16_t* path, char16_t* label, int32_t longest);

// Groups 0 to 5. 0; 100, null and no types for another one.
int32_t obj_type_group(int32_t group, const int32_t** types, int32_t* count);
bool obj_type_in_group(int32_t group, int32_t type);
