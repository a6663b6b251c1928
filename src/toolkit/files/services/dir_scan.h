// The names in a folder, for callers that filter and sort them by name. With records: listing.h.
//
//   zem_dirent** entries;
//   const int32_t count = zem_scandir(u"C:\\work", &entries, onlyParts, byName, nullptr, nullptr);
//
// There is one result for the whole process: it is good until the next scan, whichever thread makes it, and nobody
// frees it.
#pragma once

#include <cstdint>

// They lie one behind the other: `name` ends with its 0, whatever its type says.
struct __attribute__((packed)) zem_dirent {
  uint16_t length;
  char name[118];
};
static_assert(sizeof(zem_dirent) == 120);

// Not 0 keeps the entry. It may neither scan a folder nor wait for a thread that does.
using scandir_filter_fn = int32_t(const char16_t* dir, const char16_t* name, void* first,
                                  void* second);
using scandir_compare_fn = int32_t(const void* a, const void* b, void* null);  // of zem_dirent

// Null or "" is the current folder; filter and comparison may be null. One that isn't there has no entries.
// -1 when the folder can't be read to its end. Names of 117 bytes and more are left out.
int32_t zem_scandir(const char16_t* dir, zem_dirent*** entries, scandir_filter_fn* filter,
                    scandir_compare_fn* compare, void* first, void* second);

// ---- Where the entries lie

// A copy of the entry, or null when there are too many.
zem_dirent* allocate_zem_dirent(const zem_dirent* entry);

// Inside the library: the same for who has the lock of the scan.
zem_dirent* allocate_zem_dirent_low(const zem_dirent* entry);
int32_t free_zem_dirent_blocks();  // 0
int32_t dirent_block_size(int32_t block);
