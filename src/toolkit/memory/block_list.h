// Large blocks that are cut into pieces and freed together. `list` is the address of a pointer that
// is null at first.
//
//   void* list = nullptr;
//   void* piece = block_getmem(&list, 24, 0, 0);
//   block_free_all(&list, 0);
//
// If a piece is larger than a block, the error is reported and null is returned; with strict memory
// checks the process ends.
#pragma once

#include "toolkit/memory/memmgr.h"

// Allocates `size` bytes, aligned to 8. `blockSize` must be the same for all pieces of a
// list; 0 is the default size. The block must have `reserve` more bytes after the piece,
// which later pieces can use.
void* block_getmem(btkXar list, uint32_t size, uint32_t blockSize, uint32_t reserve);
// Frees the last `size` bytes of the last block. Returns how many bytes of this block are still in
// use, rounded up to a multiple of 8.
uint32_t block_truncate(btkXar list, uint32_t size);
void block_free_all(btkXar list, uint32_t blockSize);

// ---- Writing to memory unless a global switch suppresses it
//
// The store functions return 0 and ignore null addresses.

int32_t store_suppress_set(int32_t suppress);  // returns the old value
int32_t store_suppress_get();
int32_t store_u32_unless_suppressed(uint32_t* address, uint32_t value);
int32_t store_u64_unless_suppressed(uint64_t* address, uint64_t value);
