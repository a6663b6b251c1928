// Finds out who uses memory, and which blocks are never freed.
//
//   debugmem_on();
//   ...
//   debugmem_write_all();  // writes "memmgr0.dat"
//
// That file has the blocks in use, by owner, with the number of the request that allocated them.
// The next run reads it. When the same owner makes a request with the same number again,
// debug_memory_not_released (report.h) is called: set a breakpoint there. An owner is identified by
// its name and thread.
//
// Only the pooled memory set has a debugger. With the plain set, these functions do nothing, and
// the address sanitizer finds leaks. usage.h prints how much memory each owner uses, app_names.h
// records what the program was doing.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/memory/memmgr.h"

void debugmem_on();
void debugmem_off();  // new blocks aren't watched any more, but earlier ones still are
void debugmem_start_default();
void debugmem_stop_all();
void debugmem_end_all();  // forgets all blocks
void debugmem_write_all();

// Selects for which blocks the trackers below are called. A number selects the blocks of that
// arena, "true" or null all blocks, and any other text the blocks of the owner with that name.
// Returns that name, or null.
const char* debugmem_set_filter(const char* text);

// ---- Trackers: each can store a word of its own with every watched block
//
// Their functions are called while no other thread can allocate or free watched memory. Blocks that
// they allocate themselves aren't watched.

struct btkBlockTracker {
  void (*taken)(void** word, void* data, void* block, btkArena* arena);
  void (*freed)(void** word, void* data);                // `*word` is null if `taken` wasn't called
  void (*print)(FILE* stream, void** word, void* data);  // for a group of equal blocks
  int32_t (*compare)(void** a, void** b, void* data);
  void* data;
};
void debugmem_add_app_tracker(const btkBlockTracker& tracker);  // at most four, never removed

// ---- For one arena

btkArenaVisitor debugmem_start;  // the index selects the file; a negative one means no file
btkArenaVisitor debugmem_stop;
btkArenaVisitor debugmem_end;
btkArenaVisitor debugmem_write_leaks;

// The memory manager calls these functions. The record of a block that isn't watched is 0.
uint32_t debugmem_alloc(btkArena* arena, btkMemoryHooks* hooks, void* block, const char* owner);
void debugmem_realloc(btkArena* arena, btkMemoryHooks* hooks, uint32_t* record, void* block,
                      const char* owner);
void debugmem_free(btkArena* arena, btkMemoryHooks* hooks, uint32_t record);
void debugmem_check(btkArena* arena, btkMemoryHooks* hooks, void* argument);
void debugmem_pause(btkArena* arena, btkMemoryHooks* hooks, int32_t on);
void debugmem_owner_name(btkArena* arena, btkMemoryHooks* hooks, uint32_t record, char* name);
