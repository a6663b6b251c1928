// Lists of folders in which files are looked for, one after the other. Programs number them from 1 to 7.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// 1, or 0: there is no such list, or the name is too long. Names are compared exactly; one that is there stays alone.
int32_t search_path_add(int32_t list, const char16_t* dir);
int32_t search_path_remove(int32_t list, const char16_t* dir);  // 0 also when it isn't there

// 1 when one of the folders has the file. `found`, which may be null, gets its whole name.
int32_t search_path_find(const char16_t* name, int32_t list, pfaText* found);

// For reading: the name as it stands, else from the list. With `reports` a missing file is told, also to the error log.
FILE* open_in_search_path(const char16_t* name, int32_t list, bool reports);
