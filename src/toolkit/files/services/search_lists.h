// Lists of folders that are searched for a file, one after the other. The lists have the numbers 1
// to 7.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// Returns 1 on success, and 0 when there is no such list or the name is too long. Adding a folder
// that is in the list already changes nothing; names are compared exactly.
int32_t search_path_add(int32_t list, const char16_t* dir);
// Also returns 0 when the folder isn't in the list.
int32_t search_path_remove(int32_t list, const char16_t* dir);

// Returns 1 when one of the folders contains the file. `found` gets its whole name, and may be
// null.
int32_t search_path_find(const char16_t* name, int32_t list, pfaText* found);

// Opens a file for reading: under the name as it stands, or else in one of the list's folders. With
// `reports`, a missing file is reported to the user and written to the error log.
FILE* open_in_search_path(const char16_t* name, int32_t list, bool reports);
