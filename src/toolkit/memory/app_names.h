// What the program was doing when it took memory: names that are pushed before a piece of work and popped after
// it. Each block that the memory debugger watches keeps those that were there, and the owner report (usage.h)
// prints them.
//
//   appname_enable();
//   appname_push(memmgr_current_arena(), "reader");
#pragma once

#include <cstdint>
#include <vector>

struct btkArena;

void appname_enable();                     // once; the next two switch it later
int32_t appname_set_tracking(int32_t on);  // answers what it was
int32_t appname_get_tracking();

// An empty name sets the names aside; they come back when all that came after it are popped.
void appname_push(btkArena* arena, const char* name);
void appname_pop(btkArena* arena);

std::vector<const char*> appname_current(btkArena* arena);  // the first one pushed in front
void appname_print_current(btkArena* arena);                // of null: the calling thread's arena
