// Memory in whole pages, for callers that bring a cache of their own.
//
// The memory is zeroed and lies on its own size, rounded up to a power of two. It comes from regions of 2 MB that hold
// pieces of one size each, and goes back to the system when a region is empty.
#pragma once

#include <cstdint>

// 1 to 4096 bytes or exactly 65536; null for anything else, and without memory.
void* pvtpgm_alloc(uint32_t size);

// `size` as it was asked for, or 0 for whatever it was. 1 when the memory went back, 0 when `address` isn't the
// start of such memory or `size` is another one; then nothing happens.
int32_t pvtpgm_free(void* address, uint32_t size);

// Inside the library: a region.
struct btkPageRegion {
  char* base;
  uint64_t* taken;     // a bit for each piece
  uint32_t room;       // bytes of a piece
  uint32_t used;       // pieces
  uint32_t firstFree;  // 64 pieces each: those before it are taken
};
void btkFreeRegion(const btkPageRegion& region);
