// Lists of folders that are searched for a file, one after the other. The lists have the numbers 1
// to 7. Only programs outside the repository use this header.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// Adds a folder to one of the lists of folders that are searched for files. `list` is its number,
// from 1 to 7. Returns 1 on success, and 0 when there is no such list or the name is too long.
// Adding a folder that is in the list already changes nothing; names are compared exactly.
int32_t search_path_add(int32_t list, const char16_t* dir);
// Removes a folder from one of the lists of folders that are searched for files. `list` is its
// number, from 1 to 7. Returns 1 on success, and 0 when the folder isn't in the list, or when there
// is no such list.
int32_t search_path_remove(int32_t list, const char16_t* dir);

// Searches the folders of a list for the file `name`. `list` is the number of the list, from 1 to
// 7. Returns 1 when one of the folders contains the file, otherwise 0. `found` gets the file's
// whole name, and may be null.
int32_t search_path_find(const char16_t* name, int32_t list, pfaText* found);

// Opens a file for reading: under the name as it stands, or otherwise in one of the folders of the
// list number `list`. Returns null if there is no such file. With `reports`, a missing file is
// reported to the user and written to the error log.
FILE* open_in_search_path(const char16_t* name, int32_t list, bool reports);
