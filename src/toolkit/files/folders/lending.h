// Inside the library: how an open folder gets a listing of the folder cache and gives it back.
//
// One reader has a listing at a time; a second one reads the folder itself.
#pragma once

#include "toolkit/files/dir_cache.h"
#include "toolkit/files/stream.h"

enum class pfaLending {
  Unknown,  // the folder isn't known here: what is read now may be kept
  Refused,  // not now, or never
  Lent,     // the stream has the listing, and `dir` the flag PFA_BORROWS
};
pfaLending pfa_dir_from_cache(pfa* dir);

// From now on the listing of the open `dir` belongs to the cache, if it takes it. `status` is that of PfaDirOpen.
void pfa_add_dir_to_cache(pfa* dir, int32_t status);

void pfa_give_dir_back(pfa* dir);  // with PFA_BORROWS

// A number of its own for the listing that is kept of a folder, also while it is lent. 0 when there is none, or when it
// doesn't hold any more.
uint64_t pfa_kept_listing(pfa* dir);

void dir_cache_trace(const char* format, ...);  // a line, when dir_cache_debug says so
