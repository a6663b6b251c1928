// Large blocks that are cut into pieces and freed together. `list` is the address of a pointer that
// is null at first. Only programs outside the repository use this header.
//
//   void* list = nullptr;
//   void* piece = block_getmem(&list, 24, 0, 0);
//   block_free_all(&list, 0);
//
// If a piece is larger than a block, the error is reported and null is returned; with strict memory
// checks the process ends.
#pragma once

#include "toolkit/memory/memmgr.h"

// Allocates a piece of `size` bytes, aligned to 8. `blockSize` is the size of the large blocks from
// which the pieces are taken; it must be the same for all pieces of a list, and 0 is the default.
// At least `reserve` more bytes are left in the block after this piece, for later pieces.
void* block_getmem(btkXar list, uint32_t size, uint32_t blockSize, uint32_t reserve);
// Frees the last `size` bytes of the block that was used last. Returns how many bytes of this block
// are still in use, rounded up to a multiple of 8.
uint32_t block_truncate(btkXar list, uint32_t size);
void block_free_all(btkXar list, uint32_t blockSize);

// ---- Writing to memory unless a global switch suppresses it
//
// store_u32_unless_suppressed and store_u64_unless_suppressed write `value` to `*address`, unless
// store_suppress_set has switched that off or `address` is null. They always return 0.

int32_t store_suppress_set(int32_t suppress);  // returns the old value
int32_t store_suppress_get();
int32_t store_u32_unless_suppressed(uint32_t* address, uint32_t value);
int32_t store_u64_unless_suppressed(uint64_t* address, uint64_t value);
