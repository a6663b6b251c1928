// Finds out who uses memory, and which blocks are never freed.
//
//   debugmem_on();
//   ...
//   debugmem_write_all();  // writes "memmgr0.dat"
//
// That file lists the blocks in use, by owner, with the number of the request that allocated them.
// The next run reads it. When the same owner makes a request with the same number again,
// debug_memory_not_released (report.h) is called: set a breakpoint there. An owner is identified by
// its name and thread.
//
// If memory isn't pooled (memmgr.h), these functions do nothing, because the address sanitizer
// finds leaks then. usage.h prints how much memory each owner uses, app_names.h records what the
// program was doing.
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

// Trackers are functions of the application that are called for the blocks that the debugger
// watches (btkBlockTracker). Selects these blocks: "3" stands for the blocks of arena 3, "true" or
// null for all blocks, and any other text for the blocks of the owner with that name. Returns the
// name of the owner, or null for the other cases.
const char* debugmem_set_filter(const char* text);

// ---- Trackers: each can store a word of its own with every watched block
//
// A tracker is a set of functions of the application that are called when a watched block is
// allocated, freed or reported. During these calls no other thread can allocate or free watched
// memory. Blocks that the functions allocate themselves aren't watched.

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

// The memory manager calls debugmem_alloc and the functions below for its blocks (btkMemoryHooks).
// Watched blocks are identified by a number, `record`. debugmem_alloc returns this number, or 0 if
// the block isn't watched.
uint32_t debugmem_alloc(btkArena* arena, btkMemoryHooks* hooks, void* block, const char* owner);
void debugmem_realloc(btkArena* arena, btkMemoryHooks* hooks, uint32_t* record, void* block,
                      const char* owner);
void debugmem_free(btkArena* arena, btkMemoryHooks* hooks, uint32_t record);
void debugmem_check(btkArena* arena, btkMemoryHooks* hooks, void* argument);
void debugmem_pause(btkArena* arena, btkMemoryHooks* hooks, int32_t on);
void debugmem_owner_name(btkArena* arena, btkMemoryHooks* hooks, uint32_t record, char* name);
