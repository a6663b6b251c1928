/*
 * Gives watched blocks numbered records, counts the requests of each owner and thread, and writes
 * the blocks still in use to a file, so that a later run can recognise the same requests. A
 * debugger is itself the hook table that its arena points to, so calls from the memory manager
 * reach its records directly. Those hook functions take no lock here. The functions for one arena
 * call btkDebuggerPrepare, then take the lock, then find or make the debugger. While `pauses` is
 * above 0, new blocks get no record and no request number.
 */
#include "toolkit/memory/debugger.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <utility>

#include "platform/plat/ascii.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/memory/debugger_record.h"
#include "toolkit/memory/pooled.h"
#include "toolkit/memory/report.h"
#include "toolkit/report/errors.h"

namespace {

// The name of the owner under which the memory debugger lists blocks that the memory manager itself
// needs.
constexpr const char* kManager = "~memmgr";

constinit btkDebugger* debuggers = nullptr;  // list of the debuggers that this module has created

// The first trackerCount entries are in use. A tracker's position is also the position of its word
// in btkWatchedBlock::words, so entries must keep their places.
constinit btkBlockTracker trackers[kMostTrackers] = {};
constinit int32_t trackerCount = 0;

// One more than the 259 characters that readKnownLeaks lets fscanf store. Change both together, or
// a long name overruns the buffer.
constexpr size_t kNameRoom = 260;
// -1 here and an empty nameFilter mean no restriction. debugmem_set_filter sets at most one of the
// two.
constinit int32_t indexFilter = -1;
constinit char nameFilter[kNameRoom] = "";

btkDebugger* debuggerOf(btkMemoryHooks* hooks) { return static_cast<btkDebugger*>(hooks); }

// Reports a problem and ends the process. Does nothing unless memmgr_set_strict has switched strict
// checks on.
template <class... Values>
void report(const char* name, const char* format, Values... values) {
  if (!memmgr_strict()) return;
  memmgr_info(name, format, values...);
  memmgr_break();
}

std::string fileOf(const btkDebugger& debugger) {
  return "memmgr" + std::to_string(debugger.index) + ".dat";
}

// Returns a number for the calling thread. Threads are numbered in the order in which they first
// call this function. The system's thread ids are no use, because they differ in each run.
uint32_t threadNumber() {
  static std::atomic<uint32_t> threads{0};
  thread_local const uint32_t number = threads++;
  return number;
}

// try_emplace leaves an existing owner and its request count alone. Nodes of a std::map don't
// move, so records can keep the returned pointer while other owners are added.
btkBlockOwner* ownerOf(btkDebugger* debugger, const std::string& name, uint32_t thread) {
  return &debugger->owners.try_emplace({name, thread}, btkBlockOwner{name, thread, 0, {}})
              .first->second;
}

// Takes the record that was freed last, or appends one if the free list is empty. 0 can end the
// list because record 0 isn't used. After freeing 3 and then 5, the next calls return 5, 3 and
// then a new number. `before` is cleared because in a used record it would mean an earlier place
// of the block. Appending to the deque leaves references to other records valid.
uint32_t reserve(btkDebugger* debugger) {
  const uint32_t free = debugger->firstFree;
  if (free == 0) {
    debugger->blocks.emplace_back();
    return debugger->blocks.size() - 1;
  }
  debugger->firstFree = std::exchange(debugger->blocks[free].before, 0);
  return free;
}

// Rejects 0 and numbers beyond the end, but not free records: callers must look at `block` for
// that.
btkWatchedBlock* find(btkDebugger* debugger, uint32_t record) {
  if (record > 0 && record < debugger->blocks.size()) return &debugger->blocks[record];
  report("debugmem_slot_access", "tried to access slot %u before adding slot %u", record,
         static_cast<uint32_t>(debugger->blocks.size()));
  return nullptr;
}

bool passesFilter(const btkDebugger& debugger, const std::string& owner) {
  return (indexFilter == -1 || indexFilter == debugger.index) &&
         (!*nameFilter || owner == nameFilter);
}

// Compares only the last entry, which works because requests are counted upwards and the list runs
// downwards. With 3, 1 in the list, request 1 matches and is removed, and then 3 is the next to
// wait for. A different size is only printed; the block is still reported.
void checkForKnownLeak(const btkWatchedBlock& block) {
  btkBlockOwner* owner = block.owner;
  if (owner->leaked.empty() || owner->leaked.back().request != block.request) return;
  const btkKnownLeak leak = owner->leaked.back();
  owner->leaked.pop_back();
  if (leak.size != static_cast<uint32_t>(block.size)) {
    memmgr_info("debugmem_check_for_known_leak",
                "Problem reproducing results: %s request id %u size doesn't match",
                owner->name.c_str(), block.request);
  }
  debug_memory_not_released(block.size, block.block, ("(owner: " + owner->name + ")").c_str());
}

// Reads the file in which an earlier run has listed the blocks that were never freed. Each line
// names the owner of a block and the number of the request that allocated it. For each owner the
// highest number comes first, so the request that this run reaches next is at the end of `leaked`.
void readKnownLeaks(btkDebugger* debugger) {
  // Without a file there are no known leaks, as in a first run.
  FILE* file = fopen(fileOf(*debugger).c_str(), "r");
  if (!file) return;
  char name[kNameRoom];
  int32_t thread = 0, request = 0, size = 0;
  // Reading stops at the first entry that lacks one of the four fields. The entries before it are
  // kept.
  while (fscanf(file, "%259s %d %d %d", name, &thread, &request, &size) == 4) {
    ownerOf(debugger, name, thread)
        ->leaked.push_back({static_cast<uint32_t>(request), static_cast<uint32_t>(size)});
  }
  fclose(file);
}

template <class Use>
void forEachDebugger(const Use& use) {
  if (!btkDebuggerPrepare()) return;
  const pooled::ArenaLock lock;
  // `next` is read first because `use` may delete the debugger, as debugmem_end does. The visitors
  // also take the lock again through useDebuggerOf, so one thread must be able to hold it twice.
  for (btkDebugger *each = debuggers, *next; each; each = next) {
    next = each->next;
    use(each);
  }
}

void visitAll(btkArenaVisitor* visitor) {
  forEachDebugger([visitor](btkDebugger* each) { visitor(each->arena, each->index, nullptr); });
}

template <class Use>
void useDebuggerOf(btkArena* arena, const Use& use) {
  if (!btkDebuggerPrepare()) return;
  const pooled::ArenaLock lock;
  if (btkDebugger* debugger = btkDebuggerOf(arena)) use(debugger);
}

// Called when a new arena, which is a group of blocks, gets its first block.
void attach(btkArena* arena, int32_t, void*) { btkDebuggerMake(arena); }

void addLiveBlocks(btkDebugger* debugger, std::vector<btkWatchedBlock*>* live) {
  for (btkWatchedBlock& each : debugger->blocks) {
    // `block` is null in free records and in those of moved blocks. It is tested first because a
    // free record has no owner either.
    if (each.block && each.owner->name != kManager) live->push_back(&each);
  }
}

void writeLeaks(btkDebugger* debugger) {
  std::vector<btkWatchedBlock*> live;
  addLiveBlocks(debugger, &live);
  // Within an owner the highest request comes first, the order that checkForKnownLeak relies on in
  // the next run.
  std::sort(live.begin(), live.end(), [](const btkWatchedBlock* a, const btkWatchedBlock* b) {
    const int32_t order = debugmem_compare_slot_owners(a, b);
    return order ? order < 0 : a->request > b->request;
  });
  // Opening the file empties it, so a run that leaves no blocks also removes the leaks listed
  // earlier.
  FILE* file = fopen(fileOf(*debugger).c_str(), "w");
  if (!file) return;
  for (const btkWatchedBlock* each : live) {
    fprintf(file, "%s %d %d %d\n", each->owner->name.c_str(), static_cast<int>(each->owner->thread),
            static_cast<int>(each->request), static_cast<int>(each->size));
  }
  fclose(file);
}

}  // namespace

// ---- The debugger of an arena

bool btkDebuggerPrepare() {
  if (memmgr_style() != 2 || memmgr_has_plain_set()) return false;
  // The static variable makes the registration happen once, at the first call that gets this far.
  [[maybe_unused]] static const bool endsWithModule =
      btk_module_register_object([](void*) { debugmem_end_all(); }, nullptr);
  return true;
}

btkDebugger* btkDebuggerOf(btkArena* arena) {
  btkMemoryHooks** hooks = nullptr;
  if (!memmgr_debug_hooks(arena, &hooks) || !*hooks) return nullptr;
  const bool isOurs = (*hooks)->taken == debugmem_alloc;  // they may belong to another module
  return isOurs ? debuggerOf(*hooks) : nullptr;
}

btkDebugger* btkDebuggerMake(btkArena* arena) {
  btkMemoryHooks** hooks = nullptr;
  if (!memmgr_debug_hooks(arena, &hooks)) return nullptr;
  // Hooks that are already there are kept. If they belong to another module, the result is null.
  if (*hooks) return btkDebuggerOf(arena);
  auto* made = new btkDebugger({attach, debugmem_alloc, debugmem_realloc, debugmem_free,
                                debugmem_check, debugmem_pause, debugmem_owner_name, nullptr},
                               arena);
  made->next = std::exchange(debuggers, made);
  // The blocks of an arena are watched if those of the master arena are.
  if (const btkDebugger* master = btkDebuggerOf(memmgr_master_arena())) made->state = master->state;
  // Stored last, when the debugger is complete and in the list, since the memory manager can call
  // it from here on. For the master arena itself, the lookup above therefore finds nothing and the
  // state stays IDLE.
  std::atomic_ref(*hooks).store(made);
  return made;
}

void debugmem_start(btkArena* arena, int32_t index, void*) {
  if (!btkDebuggerPrepare()) return;
  const pooled::ArenaLock lock;
  btkDebugger* debugger = btkDebuggerMake(arena);
  if (!debugger) return;
  // An arena gets its index once. Starting it again neither changes the file nor reads the known
  // leaks twice.
  if (debugger->index < 0 && index >= 0) {
    debugger->index = index;
    readKnownLeaks(debugger);
  }
  debugger->state = btkDebugger::WATCHING;
  if (arena != memmgr_master_arena()) return;
  // Arenas without a file of their own follow the master arena.
  for (btkDebugger* each = debuggers; each; each = each->next) {
    if (each->index < 0) each->state = btkDebugger::WATCHING;
  }
}

void debugmem_stop(btkArena* arena, int32_t, void*) {
  useDebuggerOf(arena, [](btkDebugger* debugger) {
    if (debugger->state == btkDebugger::WATCHING) debugger->state = btkDebugger::STOPPED;
  });
}

void debugmem_end(btkArena* arena, int32_t, void*) {
  useDebuggerOf(arena, [arena](btkDebugger* debugger) {
    // Keeps blocks that a tracker allocates in `freed` from being watched. It isn't undone,
    // because the debugger is deleted below.
    debugger->pauses++;
    // Records without a block are skipped: they are free, or debugmem_free releases them together
    // with the newer record of the same block.
    for (uint32_t i = 1; i < debugger->blocks.size(); i++) {
      void* block = debugger->blocks[i].block;
      if (!block) continue;
      *pooled::recordOf(block) = 0;  // otherwise the next debugger would use this number
      debugmem_free(arena, debugger, i);
    }
    // The arena must let go of the hooks before they are deleted. `link` points to the pointer
    // that leads to the debugger, so the head of the list needs no special case.
    std::atomic_ref(arena->hooks).store(nullptr);
    btkDebugger** link = &debuggers;
    while (*link != debugger) link = &(*link)->next;
    *link = debugger->next;
    delete debugger;
  });
}

void debugmem_write_leaks(btkArena* arena, int32_t, void*) {
  useDebuggerOf(arena, [](btkDebugger* debugger) {
    if (debugger->index >= 0) writeLeaks(debugger);
  });
}

// ---- Functions that the memory manager calls

uint32_t debugmem_alloc(btkArena* arena, btkMemoryHooks* hooks, void* block, const char* owner) {
  btkDebugger* debugger = debuggerOf(hooks);
  // Such a request isn't counted either, so the numbers of later requests depend on when watching
  // was on.
  if (debugger->pauses > 0 || debugger->state != btkDebugger::WATCHING) return 0;
  debugger->pauses++;
  const uint32_t record = reserve(debugger);
  btkWatchedBlock& watched = debugger->blocks[record];
  watched.owner = ownerOf(debugger, owner ? owner : kManager, threadNumber());
  watched.block = block;
  watched.request = watched.owner->requests++;
  watched.size = getmem_size(block);
  // A block that the filter excludes is still recorded and listed. Only its tracker words stay
  // null.
  if (passesFilter(*debugger, watched.owner->name)) {
    for (int32_t i = 0; i < trackerCount; i++) {
      trackers[i].taken(&watched.words[i], trackers[i].data, block, arena);
    }
  }
  checkForKnownLeak(watched);
  debugger->pauses--;
  return record;
}

void debugmem_realloc(btkArena* arena, btkMemoryHooks* hooks, uint32_t* record, void* block,
                      const char*) {
  btkDebugger* debugger = debuggerOf(hooks);
  btkWatchedBlock* before = find(debugger, *record);
  if (!before || !before->block) return;
  // A move counts as a new request, made by the calling thread but under the old owner's name. If
  // record 1 moves to record 2, `*record` becomes 2 and the `before` of record 2 becomes 1.
  // `before` stays valid even if this call appends a record.
  const uint32_t moved = debugmem_alloc(arena, hooks, block, before->owner->name.c_str());
  if (!moved) {  // watching is off, so the existing record is updated
    before->block = block;
    before->size = getmem_size(block);
    return;
  }
  before->block = nullptr;
  debugger->blocks[moved].before = std::exchange(*record, moved);
}

void debugmem_free(btkArena*, btkMemoryHooks* hooks, uint32_t record) {
  btkDebugger* debugger = debuggerOf(hooks);
  btkWatchedBlock* block = find(debugger, record);
  // Putting a free record on the free list again would make the list run in a circle.
  if (block && !block->block) {
    report("debugmem_release_slot", "slot id %u not valid?", record);
    return;
  }
  // Follows the block from its latest record to its first, so trackers can release the word of
  // each. Freeing 2, which came from 1, puts 2 and then 1 on the free list, and 1 is reused first.
  // `before` must be read before the record is cleared, as it then becomes the link of the free
  // list.
  for (; block && record; block = &debugger->blocks[record]) {
    for (int32_t i = 0; i < trackerCount; i++) {
      trackers[i].freed(&block->words[i], trackers[i].data);
    }
    const uint32_t before = block->before;
    *block = {};
    block->before = std::exchange(debugger->firstFree, record);
    record = before;
  }
}

void debugmem_check(btkArena* arena, btkMemoryHooks* hooks, void*) {
  btkDebugger* debugger = debuggerOf(hooks);
  debugger->pauses++;
  uint32_t count = 0, size = 0;
  bool isWhole = true;
  for (uint32_t i = 1; i < debugger->blocks.size(); i++) {
    const void* block = debugger->blocks[i].block;
    if (!block) continue;
    // The size is asked from the memory manager again, not taken from the record. Without strict
    // checks the loop goes on after a mismatch, and only the summary is left out.
    if (memmgr_block_arena(block) == arena) {
      count++;
      size += getmem_size(block);
    } else {
      report("debugmem_check", "slot %u corrupted?", i);
      isWhole = false;
    }
  }
  if (isWhole) {
    memmgr_info("debugmem_check", " The chain of %u areas checks OK. ", count);
    memmgr_info("debugmem_check", " Application size of tracked memory: %u ", size);
  }
  debugger->pauses--;
}

// Pauses nest: after two calls with `on` set, it takes two without it before blocks are watched
// again.
void debugmem_pause(btkArena*, btkMemoryHooks* hooks, int32_t on) {
  btkDebugger* debugger = debuggerOf(hooks);
  constexpr int32_t kFishy = 10;
  if (on) {
    if (debugger->pauses > kFishy) memmgr_info("debugmem_pause", "fishy busy counter");
    debugger->pauses++;
  } else {
    if (debugger->pauses < 1) {
      memmgr_info("debugmem_pause", "busy counter going negative?");
      memmgr_break();
    }
    debugger->pauses--;
  }
}

void debugmem_owner_name(btkArena*, btkMemoryHooks* hooks, uint32_t record, char* name) {
  constexpr int kRoom = 256;
  const btkWatchedBlock* block = find(debuggerOf(hooks), record);
  // `name` must have room for 256 characters. Longer names are cut to 255, and an unknown record
  // gives an empty text.
  snprintf(name, kRoom, "%s", block && block->owner ? block->owner->name.c_str() : "");
}

// ---- Functions for all arenas

void debugmem_start_default() { debugmem_start(memmgr_master_arena(), 0, nullptr); }
void debugmem_stop_all() { visitAll(debugmem_stop); }
void debugmem_end_all() { visitAll(debugmem_end); }
void debugmem_write_all() { visitAll(debugmem_write_leaks); }
void debugmem_on() { debugmem_start_default(); }
// Stops the arenas with a file of their own too, but debugmem_on doesn't restart those. They need
// debugmem_start.
void debugmem_off() { debugmem_stop_all(); }

const char* debugmem_set_filter(const char* text) {
  const std::string name = text ? text : "";
  // Only the first character decides, so "12ab" selects arena 12, and an owner whose name starts
  // with a digit can't be selected.
  const bool isIndex = !name.empty() && plat::IsDigit(name[0]);
  indexFilter = isIndex ? atoi(text) : -1;
  const bool isName = !isIndex && name != "true";
  snprintf(nameFilter, sizeof(nameFilter), "%s", isName ? name.c_str() : "");
  // The result points to the static buffer, so the next call changes its text.
  return *nameFilter ? nameFilter : nullptr;
}

void debugmem_add_app_tracker(const btkBlockTracker& tracker) {
  if (trackerCount == kMostTrackers) {
    dbg_err_crash("debugmem_add_app_tracker", "limit of %d applications already reached",
                  kMostTrackers);
    return;
  }
  // Blocks that are watched already have a null word for the new tracker.
  trackers[trackerCount++] = tracker;
}

// ---- For reports

std::vector<btkWatchedBlock*> debugmem_collect_live_slots() {
  std::vector<btkWatchedBlock*> live;
  forEachDebugger([&live](btkDebugger* each) { addLiveBlocks(each, &live); });
  return live;
}

int32_t debugmem_compare_slot_owners(const btkWatchedBlock* a, const btkWatchedBlock* b) {
  const int32_t byName = a->owner->name.compare(b->owner->name);
  if (byName || a->owner->thread == b->owner->thread) return byName;
  return a->owner->thread < b->owner->thread ? -1 : 1;
}

int32_t debugmem_compare_slots(btkWatchedBlock* a, btkWatchedBlock* b) {
  int32_t order = debugmem_compare_slot_owners(a, b);
  // Trackers are asked in the order in which they were added, and the first one that sees a
  // difference decides.
  for (int32_t i = 0; i < trackerCount && order == 0; i++) {
    order = trackers[i].compare(&a->words[i], &b->words[i], trackers[i].data);
  }
  return order;
}

int32_t debugmem_compare_for_report(btkWatchedBlock* a, btkWatchedBlock* b) {
  const int32_t order = debugmem_compare_slots(a, b);
  if (order || a->request == b->request) return order;
  return a->request > b->request ? -1 : 1;
}

void btkPrintTrackers(FILE* stream, btkWatchedBlock* block) {
  for (int32_t i = 0; i < trackerCount; i++) {
    trackers[i].print(stream, &block->words[i], trackers[i].data);
  }
}
