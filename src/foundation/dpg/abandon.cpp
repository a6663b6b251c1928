#include "foundation/dpg/abandon.h"

#include <limits.h>
#include <unistd.h>

#include <atomic>
#include <cstring>

// A handler on any thread may read an entry at any time. So it is plain memory, and complete
// whenever `remove` isn't null.
struct dpgAbandonedEntry {
  std::atomic<dpgAbandoned::Remove> remove = nullptr;
  int descriptor = -1;
  char path[PATH_MAX] = {};
  dpgAbandonedEntry* next = nullptr;
};

namespace {

// Entries are never freed, but used again, so that handlers can read the list at any time.
std::atomic<dpgAbandonedEntry*> entries = nullptr;

enum State : int { WORKING, UNDISTURBED, ABANDONED };
std::atomic<int> state = WORKING;
std::atomic<int> pendingSignal = 0;
std::atomic<void (*)(int)> pendingEnd = nullptr;
// The process with the unfinished work. A child process that the host program forks has the same
// handlers, but no work of its own.
std::atomic<pid_t> owner = 0;
int undisturbedDepth = 0;

}  // namespace

bool dpgAbandon(int number, void (*end)(int number)) {
  if (getpid() != owner) return true;
  for (;;) {
    int expected = WORKING;
    if (state.compare_exchange_strong(expected, ABANDONED)) break;
    if (expected == ABANDONED) return false;  // another handler removes the work, then ends
    pendingEnd = end;
    pendingSignal = number;
    if (state == UNDISTURBED) return false;
  }
  for (const dpgAbandonedEntry* entry = entries; entry; entry = entry->next) {
    if (const dpgAbandoned::Remove remove = entry->remove) remove(entry->descriptor, entry->path);
  }
  return true;
}

dpgUndisturbed::dpgUndisturbed() {
  if (undisturbedDepth++ > 0) return;
  pid_t none = 0;
  owner.compare_exchange_strong(none, getpid());  // work may begin now
  // `state` is WORKING here, which allows signal handlers to remove the unfinished work. It is
  // different only if a signal handler on another thread is ending the process. Then this thread
  // waits until the process has ended.
  for (int expected = WORKING; !state.compare_exchange_strong(expected, UNDISTURBED);) {
    expected = WORKING;
    pause();
  }
}

dpgUndisturbed::~dpgUndisturbed() {
  if (--undisturbedDepth > 0) return;
  state = WORKING;
  const int number = pendingSignal.exchange(0);
  if (number != 0 && dpgAbandon(number, pendingEnd)) pendingEnd.load()(number);
}

void dpgAbandoned::set(Remove remove, int descriptor, const std::string& path) {
  forget();
  if (path.size() >= sizeof dpgAbandonedEntry::path) return;
  owner = getpid();
  entry_ = entries;
  while (entry_ && entry_->remove) entry_ = entry_->next;
  if (!entry_) {
    entry_ = new dpgAbandonedEntry;
    entry_->next = entries;
    entries = entry_;
  }
  memcpy(entry_->path, path.c_str(), path.size() + 1);
  entry_->descriptor = descriptor;
  entry_->remove = remove;
}

void dpgAbandoned::forget() {
  if (entry_) entry_->remove = nullptr;
  entry_ = nullptr;
}
