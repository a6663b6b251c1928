// Memory in whole pages, for callers that bring a cache of their own.
//
// The memory is zeroed and lies on its own size, rounded up to a power of two.
#pragma once

#include <cstdint>

// 1 to 4096 bytes or exactly 65536; null for anything else, and without memory.
void* pvtpgm_alloc(uint32_t size);

// `size` as it was asked for, or 0 for whatever it was. 1 when the memory went back, 0 when `address` isn't the
// start of such memory or `size` is another one; then nothing happens.
int32_t pvtpgm_free(void* address, uint32_t size);

// Inside the library: what pvtpgm_alloc gave and pvtpgm_free didn't take back, by address.
struct btkPageBlock {
  void* address;
  uint32_t size;
};
