// Checks and listings of pools, for the memory debugger. A damaged page ends the process, after a line that says
// what is wrong. In the plain set pools have no pages, and nothing happens.
#pragma once

#include "toolkit/memory/memmgr.h"

void pool_statistics(btkPool* pool);  // checks it

// Prints its pages, how full they are, and what is known of the items in nearly empty ones; with `verify` it
// checks the pool instead.
void pool_print(btkPool* pool, int32_t verify);
void memmgr_print_pools(btkArena* arena);  // those of small blocks; null for the current arena

void pool_forget_records(btkPool* pool);  // the hooks forget all its items

// Calls `forPage` for each page of the pool, and `forSlot` for its slots that are in use, that are free, or both. Either
// function may be null. A slot's item begins 8 bytes behind the slot. The pool is locked: they take nothing from it.
using btkPageVisitor = void(btkPool* pool, void* page, void* argument);
using btkSlotVisitor = void(btkPool* pool, void* slot, int32_t place, void* argument);
void memmgr_pool_visit_slots(btkPool* pool, int32_t used, int32_t free, btkPageVisitor* forPage,
                             btkSlotVisitor* forSlot, void* argument);

// As cpool_create: the items come from the master arena, whatever the arena is.
btkCompactPool* memmgr_cpool_create(btkArena* arena, uint32_t itemSize, uint32_t pageSize,
                                    uint32_t flags);

// ---- For memmgr_visit_arenas

btkArenaVisitor memmgr_arena_check_pools;  // checks the pools of small blocks

// Adds what an arena holds to the btkArenaStatistics at `argument`.
struct btkArenaStatistics {
  uint32_t blocks, userBytes, systemBytes;
  uint32_t withItems;  // counts the items of the pools of small blocks in place of their pages
};
btkArenaVisitor memmgr_arena_statistics;
