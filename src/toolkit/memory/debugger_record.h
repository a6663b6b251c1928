// Inside the library: the data of the memory debugger. They are protected by the lock of the arenas
// (pooled::ArenaLock) and allocated with malloc, so that the debugger doesn't watch its own blocks.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "toolkit/memory/arena.h"
#include "toolkit/memory/debugger.h"

struct btkKnownLeak {
  uint32_t request, size;
};

struct btkBlockOwner {
  std::string name;
  uint32_t thread;                   // threads are numbered from 0 on
  uint32_t requests;                 // number of requests so far
  std::vector<btkKnownLeak> leaked;  // leaks in earlier runs; the next expected one is last
};

constexpr int32_t kMostTrackers = 4;

// A block that is watched. When the block is moved it gets a new record; the old one, whose `block`
// is null, is kept until the block is freed.
struct btkWatchedBlock {
  btkBlockOwner* owner;
  void* block;
  void* words[kMostTrackers];
  uint32_t request;
  uint32_t before;  // the record before the block was moved; in a free record, the next free one
  uint64_t size;
};

struct btkAppNames;  // app_names.cpp

struct btkDebugger : btkMemoryHooks {
  enum State { IDLE, WATCHING, STOPPED };

  btkDebugger(const btkMemoryHooks& hooks, btkArena* arena) : btkMemoryHooks(hooks), arena(arena) {}

  btkArena* arena;
  int32_t index = -1;
  State state = IDLE;
  int32_t pauses = 0;
  std::deque<btkWatchedBlock> blocks{1};  // record 0 isn't used
  uint32_t firstFree = 0;
  std::map<std::pair<std::string, uint32_t>, btkBlockOwner> owners;
  std::unique_ptr<btkAppNames, void (*)(btkAppNames*)> names{nullptr, nullptr};
  btkDebugger* next = nullptr;
};

// Call this before taking the lock. Returns false for the plain memory set, which has no debugger.
bool btkDebuggerPrepare();

// Call these functions with the lock held. btkDebuggerOf returns null when the
// arena has no debugger.
btkDebugger* btkDebuggerOf(btkArena* arena);
// Returns the arena's debugger, or creates one that is off.
btkDebugger* btkDebuggerMake(btkArena* arena);

// ---- For reports. Call these functions with the lock held

// Returns the watched blocks of all arenas, except those of the memory manager itself.
std::vector<btkWatchedBlock*> debugmem_collect_live_slots();

// Return a number below 0, 0 or above 0. debugmem_compare_slot_owners compares the owners,
// debugmem_compare_slots then what the trackers have stored, and debugmem_compare_for_report then
// the requests, the latest first.
int32_t debugmem_compare_slot_owners(const btkWatchedBlock* a, const btkWatchedBlock* b);
int32_t debugmem_compare_slots(btkWatchedBlock* a, btkWatchedBlock* b);
int32_t debugmem_compare_for_report(btkWatchedBlock* a, btkWatchedBlock* b);

void btkPrintTrackers(FILE* stream, btkWatchedBlock* block);
