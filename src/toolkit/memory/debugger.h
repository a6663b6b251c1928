// Who holds memory, and who never gives it back.
//
//   debugmem_on();
//   ...
//   debugmem_write_all();  // "memmgr0.dat": the blocks that are alive, by who asked for them and in which order
//
// The next run reads that file. When the same owner makes the same request again, debug_memory_not_released
// (report.h) is called: that is the place for a breakpoint. Owners are told apart by name and thread.
//
// Blocks are watched with the pooled memory set only; with the plain one the address sanitizer finds leaks, and
// nothing here does anything. usage.h prints who holds how much, app_names.h says what the program was doing.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/memory/memmgr.h"

void debugmem_on();
void debugmem_off();  // what was watched so far still is; new blocks aren't
void debugmem_start_default();
void debugmem_stop_all();
void debugmem_end_all();  // forgets everything
void debugmem_write_all();

// Which blocks the trackers below see: a number means those of that arena, "true" or null all, any other text
// those of the owner with that name, which is returned.
const char* debugmem_set_filter(const char* text);

// ---- Trackers: each has a word of its own for every block that is watched
//
// They are called while nobody takes or frees memory that is watched. What they take themselves isn't.

struct btkBlockTracker {
  void (*taken)(void** word, void* data, void* block, btkArena* arena);
  void (*freed)(void** word, void* data);  // null when `taken` wasn't called for the block
  void (*print)(FILE* stream, void** word, void* data);  // for a group of blocks that compare equal
  int32_t (*compare)(void** a, void** b, void* data);
  void* data;
};
void debugmem_add_app_tracker(const btkBlockTracker& tracker);  // four at most, for good

// ---- For one arena

btkArenaVisitor debugmem_start;  // its number tells the file; without one if it's negative
btkArenaVisitor debugmem_stop;
btkArenaVisitor debugmem_end;
btkArenaVisitor debugmem_write_leaks;

// What the memory manager calls. A block's record is 0 when it isn't watched.
uint32_t debugmem_alloc(btkArena* arena, btkMemoryHooks* hooks, void* block, const char* owner);
void debugmem_realloc(btkArena* arena, btkMemoryHooks* hooks, uint32_t* record, void* block,
                      const char* owner);
void debugmem_free(btkArena* arena, btkMemoryHooks* hooks, uint32_t record);
void debugmem_check(btkArena* arena, btkMemoryHooks* hooks, void* argument);
void debugmem_pause(btkArena* arena, btkMemoryHooks* hooks, int32_t on);
void debugmem_owner_name(btkArena* arena, btkMemoryHooks* hooks, uint32_t record, char* name);
