// Reading the names in a folder, filtered and sorted by name. To get file records use listing.h.
// Only programs outside the repository use this header.
//
//   zem_dirent** entries;
//   const int32_t count = zem_scandir(u"C:\\work", &entries, onlyParts, byName, nullptr, nullptr);
//
// There is only one result for the whole process. It is valid until the next scan by any thread,
// and must not be freed.
#pragma once

#include <cstdint>

// A name in a folder. Entries are packed in memory, so `name` ends at its terminating zero, and the
// bytes after it belong to the next entry.
struct __attribute__((packed)) zem_dirent {
  uint16_t length;
  char name[118];
};
static_assert(sizeof(zem_dirent) == 120);

// Decides which names of a folder are listed: returns non-zero to keep `name`. `first` and `second`
// are what was passed to zem_scandir. The function must not scan a folder, nor wait for a thread
// that does.
using scandir_filter_fn = int32_t(const char16_t* dir, const char16_t* name, void* first,
                                  void* second);
// Compares two names for sorting. `a` and `b` are elements of the result, of type zem_dirent*. The
// result is negative if `a` comes first, and positive if `b` does. The third argument is always
// null.
using scandir_compare_fn = int32_t(const void* a, const void* b, void* null);

// Lists the names in a folder and returns their number; `entries` becomes the array. A null or
// empty `dir` means the current folder, and a folder that doesn't exist counts as empty. `filter`
// and `compare` may be null; `first` and `second` are passed to the filter. Names of 117 bytes or
// more are left out. Returns -1 when the folder can't be read completely.
int32_t zem_scandir(const char16_t* dir, zem_dirent*** entries, scandir_filter_fn* filter,
                    scandir_compare_fn* compare, void* first, void* second);

// ---- Memory for the entries

// Copies a name into the memory that holds the names of a listing, and returns the copy. Returns
// null when there is no room left.
zem_dirent* allocate_zem_dirent(const zem_dirent* entry);

// Only for use within the toolkit: copies a name into the memory that holds the names of a listing,
// and returns the copy, or null when there is no room left. The caller must have locked the
// listing; allocate_zem_dirent does the same and locks it itself.
zem_dirent* allocate_zem_dirent_low(const zem_dirent* entry);
int32_t free_zem_dirent_blocks();  // always returns 0
int32_t dirent_block_size(int32_t block);
