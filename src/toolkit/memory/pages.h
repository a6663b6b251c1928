// Memory in whole pages, for callers that manage their own cache.
//
// Each piece is filled with zeros, and aligned to its size, rounded up to a power of two.
// Pieces are cut from regions of 2 MB that contain pieces of one size. An empty region is
// returned to the system.
#pragma once

#include <cstdint>

// Allocates a piece of memory. `size` must be 1 to 4096 or exactly 65536. Returns null for other
// sizes, and when memory is short.
void* pvtpgm_alloc(uint32_t size);

// Frees a piece of pvtpgm_alloc and returns 1. `size` must be the size with which it was allocated,
// or 0 if the caller doesn't know it. Returns 0 and frees nothing when `size` is wrong or `address`
// isn't the start of a piece.
int32_t pvtpgm_free(void* address, uint32_t size);

// Inside the library: a region of 2 MB that is divided into pieces of one size.
struct btkPageRegion {
  char* base;
  uint64_t* taken;     // one bit for each piece, set while it is in use
  uint32_t room;       // size of a piece in bytes
  uint32_t used;       // number of pieces in use
  uint32_t firstFree;  // index into `taken`; all pieces of earlier elements are in use
};
void btkFreeRegion(const btkPageRegion& region);
