// Checks and lists pools (memory for many items of one size), for the memory debugger. If a page of
// a pool is damaged, a message is printed and the process ends. Only programs outside the
// repository call these functions.
//
// If memory isn't pooled (memmgr.h), pools have no pages and these functions do nothing.
#pragma once

#include "toolkit/memory/memmgr.h"

void pool_statistics(btkPool* pool);  // checks the pool

// A pool is memory for many items of one size, divided into pages. Prints how full each page is.
// For nearly empty pages, also prints what the memory debugger knows about their items. With
// `verify`, only checks the pool, and ends the process if the pool is damaged.
void pool_print(btkPool* pool, int32_t verify);
void memmgr_print_pools(btkArena* arena);  // the pools for small blocks; null: the current arena

void pool_forget_records(btkPool* pool);  // removes all items from the memory debugger

// memmgr_pool_visit_slots calls `forPage` for each page of a pool, and `forSlot` for the slots in
// it: for those in use if `used` is set, and for the free ones if `free` is set. Both functions may
// be null. A slot is the memory for one item, which begins 8 bytes after the start of the slot. The
// pool is locked during the calls, so they must not allocate from it.
using btkPageVisitor = void(btkPool* pool, void* page, void* argument);
using btkSlotVisitor = void(btkPool* pool, void* slot, int32_t place, void* argument);
void memmgr_pool_visit_slots(btkPool* pool, int32_t used, int32_t free, btkPageVisitor* forPage,
                             btkSlotVisitor* forSlot, void* argument);

// Creates a pool, from which items of `itemSize` bytes can be allocated. Does the same as
// cpool_create: `arena` would be the group of blocks to which the items belong, but it has no
// effect.
btkCompactPool* memmgr_cpool_create(btkArena* arena, uint32_t itemSize, uint32_t pageSize,
                                    uint32_t flags);

// ---- Functions to pass to memmgr_visit_arenas

btkArenaVisitor memmgr_arena_check_pools;  // checks the pools of small blocks

// The memory that an arena, which is a group of blocks, uses. memmgr_arena_statistics adds its
// numbers to an object of this type, whose address is passed as `argument`.
struct btkArenaStatistics {
  uint32_t blocks, userBytes, systemBytes;
  uint32_t withItems;  // counts the items of the pools for small blocks instead of their pages
};
btkArenaVisitor memmgr_arena_statistics;
