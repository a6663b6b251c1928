// Names for temporary files.
//
// Nobody has the name when it is made, and nobody else guesses it. The file is made by the caller, as a new one:
// pfa_create_exclusive in named_files.h, or "wx". Where that is enough, take pfa_create_temp_file.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

// 1, or 0 and an empty name. Null is the folder for temporary files, no prefix, and no ending or ".tmp" in the second
// one. A prefix has at most 31 bytes and no separators.
int32_t temp_file_name_a(const char* dir, const char* prefix, const char* ending,
                         char (&name)[280]);
int32_t temp_file_name_w(const char16_t* dir, const char16_t* prefix, const char16_t* ending,
                         pfaText& name);
int32_t temp_name_reordered(pfaText& name, const char16_t* dir, const char16_t* ending);

// The folder for temporary files, with a separator at its end. 1, or 0 and an empty text.
int32_t zem_temp_path(pfaNarrow* dir);
