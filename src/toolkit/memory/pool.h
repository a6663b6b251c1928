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

// For memmgr_visit_arenas: checks the pools of small blocks.
btkArenaVisitor memmgr_arena_check_pools;
