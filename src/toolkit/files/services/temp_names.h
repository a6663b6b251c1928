// Making names for temporary files. Only programs outside the repository use this header.
//
// The names are unused and hard to guess, but the caller has to create the file, and must do that
// exclusively: with pfa_create_exclusive (named_files.h), or the mode "wx". pfa_create_temp_file
// does all in one step.
#pragma once

#include <cstdint>

#include "toolkit/files/pfa.h"

// The functions below make an unused name for a temporary file. They return 1, or 0 with an empty
// name. A null `dir` is the folder for temporary files, a null `prefix` means none, and a null
// `ending` means none, or ".tmp" for temp_file_name_w. A prefix has at most 31 bytes and no
// separators.
int32_t temp_file_name_a(const char* dir, const char* prefix, const char* ending,
                         char (&name)[280]);
int32_t temp_file_name_w(const char16_t* dir, const char16_t* prefix, const char16_t* ending,
                         pfaText& name);
int32_t temp_name_reordered(pfaText& name, const char16_t* dir, const char16_t* ending);

// Gets the folder for temporary files, with a separator at the end. Returns 1, or 0 with an empty
// text.
int32_t zem_temp_path(pfaNarrow* dir);
