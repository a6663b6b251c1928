// Names that tell for what a program allocates memory: push one before a piece of work and pop it
// afterwards. Each block that the memory debugger watches stores the names that were pushed at that
// time, and the owner report (usage.h) prints them.
//
//   appname_enable();
//   appname_push(memmgr_current_arena(), "reader");
#pragma once

#include <cstdint>
#include <vector>

struct btkArena;

void appname_enable();                     // call this once before the next two functions
int32_t appname_set_tracking(int32_t on);  // returns the old value
int32_t appname_get_tracking();

// Adds a name that tells for what the program now allocates memory, such as "reader". The memory
// debugger stores it with each block that is allocated from `arena` until appname_pop removes the
// name. An empty name hides all names that were pushed before, until it is removed itself.
void appname_push(btkArena* arena, const char* name);
void appname_pop(btkArena* arena);

std::vector<const char*> appname_current(btkArena* arena);  // the oldest name first
void appname_print_current(btkArena* arena);                // null: the current arena
