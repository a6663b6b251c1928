#include "toolkit/memory/app_names.h"

#include <atomic>
#include <set>
#include <string>
#include <utility>

#include "toolkit/memory/debugger_record.h"
#include "toolkit/memory/pooled.h"
#include "toolkit/report/errors.h"

using Stack = std::vector<const char*>;

struct btkAppNames {
  std::set<std::string> texts;  // each name is stored once
  Stack stack;
  std::vector<Stack> aside;
};

namespace {

constinit std::atomic<int32_t> isTracking{0};

// A program can push names that tell for what it allocates memory (app_names.h). Returns the names
// that were pushed for an arena, which is a group of blocks, or null when it has none. With `make`,
// an empty list is created if necessary, except by the plain memory manager, which doesn't store
// such names. Call this with the arena lock held.
btkAppNames* namesOf(btkArena* arena, bool make = false) {
  btkDebugger* debugger = make ? btkDebuggerMake(arena) : btkDebuggerOf(arena);
  if (!debugger) return nullptr;
  if (!debugger->names && make) {
    debugger->names = {new btkAppNames, [](btkAppNames* names) { delete names; }};
  }
  return debugger->names.get();
}

void print(FILE* stream, const Stack& stack) {
  for (size_t i = stack.size(); i > 0; i--) fprintf(stream, "! %s\n", stack[i - 1]);
}

// ---- The functions of a btkBlockTracker. `*word` is a copy of the names for a block, or null

Stack* stackAt(void** word) { return static_cast<Stack*>(*word); }

void keepNames(void** word, void*, void*, btkArena* arena) {
  const btkAppNames* names = namesOf(arena);
  if (names && !names->stack.empty()) *word = new Stack(names->stack);
}

void dropNames(void** word, void*) { delete stackAt(word); }

void printNames(FILE* stream, void** word, void*) {
  if (*word) print(stream, *stackAt(word));
}

int32_t compareNames(void** a, void** b, void*) {
  const Stack none;
  const Stack& left = *a ? *stackAt(a) : none;
  const Stack& right = *b ? *stackAt(b) : none;
  for (size_t i = 0; i < left.size() && i < right.size(); i++) {
    if (const int32_t order = strcmp(left[i], right[i])) return order;
  }
  return static_cast<int32_t>(left.size()) - static_cast<int32_t>(right.size());
}

}  // namespace

void appname_enable() {
  static constinit std::atomic<bool> isEnabled{false};
  if (isEnabled.exchange(true)) return;
  isTracking = 1;
  debugmem_add_app_tracker({keepNames, dropNames, printNames, compareNames, nullptr});
}

int32_t appname_set_tracking(int32_t on) { return isTracking.exchange(on); }
int32_t appname_get_tracking() { return isTracking; }

void appname_push(btkArena* arena, const char* name) {
  if (!isTracking || !btkDebuggerPrepare()) return;
  const pooled::ArenaLock lock;
  btkAppNames* names = namesOf(arena, true);
  if (!names) return;
  if (name && *name) {
    names->stack.push_back(names->texts.insert(name).first->c_str());
  } else {
    names->aside.push_back(std::exchange(names->stack, {}));
  }
}

void appname_pop(btkArena* arena) {
  if (!isTracking || !btkDebuggerPrepare()) return;
  {
    const pooled::ArenaLock lock;
    btkAppNames* names = namesOf(arena);
    if (!names) return;
    if (!names->stack.empty()) return names->stack.pop_back();
    if (!names->aside.empty()) {
      names->stack = std::move(names->aside.back());
      return names->aside.pop_back();
    }
  }
  dbg_err_crash("appname_pop", "attempt to pop from empty stack");
}

std::vector<const char*> appname_current(btkArena* arena) {
  if (!isTracking || !btkDebuggerPrepare()) return {};
  const pooled::ArenaLock lock;
  const btkAppNames* names = namesOf(arena);
  return names ? names->stack : Stack();
}

void appname_print_current(btkArena* arena) {
  print(stdout, appname_current(arena ? arena : memmgr_current_arena()));
}
