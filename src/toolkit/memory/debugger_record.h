// Inside the library: what the memory debugger knows. All of it belongs to the lock of the arenas
// (pooled::ArenaLock), and lies on the C heap, so that the debugger watches nothing of its own.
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
  uint32_t thread;                   // 0 is the first that was seen
  uint32_t requests;                 // so far
  std::vector<btkKnownLeak> leaked;  // by earlier runs; the next one is the last
};

constexpr int32_t kMostTrackers = 4;

// When a block moves, it gets a new record; the old one stays, without a block, until it is freed.
struct btkWatchedBlock {
  btkBlockOwner* owner;
  void* block;
  void* words[kMostTrackers];
  uint32_t request;
  uint32_t before;  // the record before it moved; of a free one, the next that is free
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
  std::deque<btkWatchedBlock> blocks{1};  // 0 is none
  uint32_t firstFree = 0;
  std::map<std::pair<std::string, uint32_t>, btkBlockOwner> owners;
  std::unique_ptr<btkAppNames, void (*)(btkAppNames*)> names{nullptr, nullptr};
  btkDebugger* next = nullptr;
};

// Before the lock is taken. False with the plain set of operations, whose blocks nobody watches.
bool btkDebuggerPrepare();

// With the lock held. Null when the arena has none.
btkDebugger* btkDebuggerOf(btkArena* arena);
btkDebugger* btkDebuggerMake(btkArena* arena);  // the one that is there, or an idle one

// ---- For reports, with the lock held

// Of all arenas, without the memory manager's own.
std::vector<btkWatchedBlock*> debugmem_collect_live_slots();

// Negative, 0 or positive: by owner; then by what the trackers say; then the latest request first.
int32_t debugmem_compare_slot_owners(const btkWatchedBlock* a, const btkWatchedBlock* b);
int32_t debugmem_compare_slots(btkWatchedBlock* a, btkWatchedBlock* b);
int32_t debugmem_compare_for_report(btkWatchedBlock* a, btkWatchedBlock* b);

void btkPrintTrackers(FILE* stream, btkWatchedBlock* block);
