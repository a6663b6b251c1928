// Checking and listing pools, for the memory debugger. If a page is damaged, a message is printed
// and the process ends. With the plain memory set, which has no pages, these functions do nothing.
#pragma once

#include "toolkit/memory/memmgr.h"

void pool_statistics(btkPool* pool);  // checks the pool

// Prints the pages of a pool, how full they are, and, for nearly empty pages, what the debugger
// knows about their items. With `verify`, checks the pool instead.
void pool_print(btkPool* pool, int32_t verify);
void memmgr_print_pools(btkArena* arena);  // the pools for small blocks; null: the current arena

void pool_forget_records(btkPool* pool);  // removes all items from the memory debugger

// Calls `forPage` for each page of a pool, and `forSlot` for each slot that is in use, free, or
// both. Either function may be null. The item begins 8 bytes after the start of its slot. The pool
// is locked meanwhile, so the functions must not allocate from it.
using btkPageVisitor = void(btkPool* pool, void* page, void* argument);
using btkSlotVisitor = void(btkPool* pool, void* slot, int32_t place, void* argument);
void memmgr_pool_visit_slots(btkPool* pool, int32_t used, int32_t free, btkPageVisitor* forPage,
                             btkSlotVisitor* forSlot, void* argument);

// Like cpool_create. The arena is ignored: the items belong to the master arena.
btkCompactPool* memmgr_cpool_create(btkArena* arena, uint32_t itemSize, uint32_t pageSize,
                                    uint32_t flags);

// ---- Functions to pass to memmgr_visit_arenas

btkArenaVisitor memmgr_arena_check_pools;  // checks the pools of small blocks

// Adds the memory of an arena to the btkArenaStatistics to which `argument` points.
struct btkArenaStatistics {
  uint32_t blocks, userBytes, systemBytes;
  uint32_t withItems;  // counts the items of the pools for small blocks instead of their pages
};
btkArenaVisitor memmgr_arena_statistics;
