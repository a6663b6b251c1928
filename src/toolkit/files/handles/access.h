// Inside the library: whose the files of the local disk are. Who may use them: pfa_access.
#pragma once

#include <cstdint>

// 0, or 1 after a report. Names have 31 bytes at most; null isn't asked.
int32_t pfa_get_owners(const char* name, char* owner, char* group, char* sameOwner);
int32_t pfafs_set_owner_group(const char16_t* name, const char* owner, const char* group);

// 1 for a name without a dot before it.
int32_t pfafs_hide_file(const char16_t* name);
