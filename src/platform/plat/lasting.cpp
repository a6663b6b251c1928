#include "platform/plat/lasting.h"

#include "platform/plat/module.h"

namespace plat {
namespace {

constinit std::atomic<LastingEntry*> newest{nullptr};

// The priority 101 makes this destructor run after all other code of the module.
__attribute__((destructor(101))) void DestroyAtUnload() {
  if (!IsProcessExiting()) DestroyLasting();
}

}  // namespace

void DestroyWithModule(LastingEntry* entry) {
  entry->next = newest;
  while (!newest.compare_exchange_weak(entry->next, entry)) {}
}

// A destructor may use other lasting variables, which are then made again and destroyed, too.
void DestroyLasting() {
  while (LastingEntry* entry = newest) {
    newest = entry->next;
    entry->destroy(entry);
  }
}

}  // namespace plat
