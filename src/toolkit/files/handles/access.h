// Inside the library: owner, group and hidden flag of files on the local disk. For access rights
// see pfa_access.
#pragma once

#include <cstdint>

// Return 0, or 1 after reporting an error. Names have at most 31 bytes; pass null for a name that
// isn't needed.
int32_t pfa_get_owners(const char* name, char* owner, char* group, char* sameOwner);
int32_t pfafs_set_owner_group(const char16_t* name, const char* owner, const char* group);

// Returns 1 when the name doesn't begin with a dot.
int32_t pfafs_hide_file(const char16_t* name);
