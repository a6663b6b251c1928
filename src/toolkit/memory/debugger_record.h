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

// A block that the memory debugger watches. When the block is moved it gets a new btkWatchedBlock.
// The old one is kept until the block is freed; its member `block` is null.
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

// Returns whether there can be a memory debugger: only if memory is pooled (memmgr.h). Call this
// before taking the lock of the arenas, since the first call takes another lock to register the
// debugger's clean-up.
bool btkDebuggerPrepare();

// An arena is a group of blocks, which can have a memory debugger of its own. Returns the debugger
// of an arena, or null when it has none. Call this function and btkDebuggerMake only while you hold
// the lock of the arenas.
btkDebugger* btkDebuggerOf(btkArena* arena);
// Returns the memory debugger of an arena, which is a group of blocks. If there is none, creates
// one that doesn't watch any blocks yet.
btkDebugger* btkDebuggerMake(btkArena* arena);

// ---- For reports. Call these functions with the lock held

// Returns the watched blocks of all arenas, except blocks that the memory manager itself needs.
std::vector<btkWatchedBlock*> debugmem_collect_live_slots();

// Compares two watched blocks by their owners. The result is negative, 0 or positive. For blocks of
// the same owner, debugmem_compare_slots also compares the data that the application's trackers
// (btkBlockTracker) have stored with them. debugmem_compare_for_report does the same; if even these
// data are equal, the block that was allocated later comes first.
int32_t debugmem_compare_slot_owners(const btkWatchedBlock* a, const btkWatchedBlock* b);
int32_t debugmem_compare_slots(btkWatchedBlock* a, btkWatchedBlock* b);
int32_t debugmem_compare_for_report(btkWatchedBlock* a, btkWatchedBlock* b);

void btkPrintTrackers(FILE* stream, btkWatchedBlock* block);
