// Inside the library: how an open folder borrows a listing from the folder cache and gives it back.
//
// Only one reader at a time can borrow a listing; a second one reads the folder itself.
#pragma once

#include "toolkit/files/dir_cache.h"
#include "toolkit/files/stream.h"

enum class pfaLending {
  Unknown,  // not in the cache: the listing that is read now may be added
  Refused,  // the cache can't be used for this folder, at least not now
  Lent,     // the stream has the cached listing, and `dir` the flag PFA_BORROWS
};
pfaLending pfa_dir_from_cache(pfa* dir);

// Gives the listing of the open folder `dir` to the cache, if the cache accepts it. `status` is
// what opening the folder returned.
void pfa_add_dir_to_cache(pfa* dir, int32_t status);

void pfa_give_dir_back(pfa* dir);  // for a folder with PFA_BORROWS

// Returns the number that identifies a folder's cached listing, even while a reader has borrowed
// the listing. Returns 0 when there is none, or when the folder has changed since.
uint64_t pfa_kept_listing(pfa* dir);

void dir_cache_trace(const char* format, ...);  // prints a line if dir_cache_debug() is true
