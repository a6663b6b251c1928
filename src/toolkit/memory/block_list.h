// Blocks that are cut into pieces and freed together. `list` is the address of a pointer that starts as null.
//
//   void* list = nullptr;
//   void* piece = block_getmem(&list, 24, 0, 0);
//   block_free_all(&list, 0);
//
// A piece that doesn't fit into a block is reported and null; it ends the process when memory checks are strict.
#pragma once

#include "toolkit/memory/memmgr.h"

// `size` bytes on 8 bytes. The block keeps `reserve` bytes behind them for later. 0 is the usual block size; it
// stays the same for a list.
void* block_getmem(btkXar list, uint32_t size, uint32_t blockSize, uint32_t reserve);
// Takes back the last bytes of the last block; answers how many are still in use there, a multiple of 8.
uint32_t block_truncate(btkXar list, uint32_t size);
void block_free_all(btkXar list, uint32_t blockSize);

// ---- Stores that a switch of the process suppresses. Both answer 0, and ignore a null address

int32_t store_suppress_set(int32_t suppress);  // answers what it was
int32_t store_suppress_get();
int32_t store_u32_unless_suppressed(uint32_t* address, uint32_t value);
int32_t store_u64_unless_suppressed(uint64_t* address, uint64_t value);
