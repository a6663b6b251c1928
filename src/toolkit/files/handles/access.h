// Owner, group and hidden flag of files on the local disk. For access rights see pfa_access. Only
// programs outside the repository use this header.
#pragma once

#include <cstdint>

// pfa_get_owners gets the names of a file's owner and group, of at most 31 bytes; `sameOwner` gets
// the owner again. Pass null for a name that isn't needed. pfafs_set_owner_group changes owner and
// group. Both return 0, or 1 after reporting an error.
int32_t pfa_get_owners(const char* name, char* owner, char* group, char* sameOwner);
int32_t pfafs_set_owner_group(const char16_t* name, const char* owner, const char* group);

// Hides a file in listings. Hidden files are those whose names begin with a dot, so this can't hide
// others: returns 0 for such a name, else 1.
int32_t pfafs_hide_file(const char16_t* name);
