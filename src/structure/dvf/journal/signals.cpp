#include "structure/dvf/journal/signals.h"

#include <unistd.h>

#include <cstring>

#include "structure/dvf/journal/journal.h"
#include "structure/dvf/journal/taken_names.h"

namespace journal {
namespace {

// One entry for each output folder of the job. Entries are never removed, but used again for other
// folders, so that handlers can read the list at any time.
std::atomic<Leftovers*> leftovers = nullptr;

enum State : int { WRITING, MOVING, ABANDONED };
std::atomic<int> state = WRITING;
std::atomic<int> pendingSignal = 0;
std::atomic<void (*)(int)> pendingEnd = nullptr;
std::atomic<pid_t> owner = 0;
int undisturbedDepth = 0;

void removeLeftovers(const Leftovers& entry) {
  char path[PATH_MAX + 16];
  const size_t length = strlen(entry.list);
  memcpy(path, entry.list, length);
  path[length] = '_';
  path[length + 1] = 0;
  for (int file = entry.files; file > 0; file--) {
    char digits[12];
    size_t count = 0;
    for (int rest = file; rest > 0; rest /= 10) {
      digits[count++] = static_cast<char>('0' + rest % 10);
    }
    for (size_t i = 0; i < count; i++) path[length + 1 + i] = digits[count - 1 - i];
    path[length + 1 + count] = 0;
    unlink(path);
  }
  unlink(entry.list);
  if (entry.names < 0) return;
  memcpy(strrchr(path, '/') + 1, kTakenNames, sizeof kTakenNames);
  leaveTakenNames(entry.names, path);
}

bool abandon(int number, void (*end)(int number)) {
  if (getpid() != owner) return true;
  for (;;) {
    int expected = WRITING;
    if (state.compare_exchange_strong(expected, ABANDONED)) break;
    if (expected == ABANDONED) return false;  // another handler removes the files, then ends
    pendingEnd = end;
    pendingSignal = number;
    if (state == MOVING) return false;
  }
  for (const Leftovers* entry = leftovers; entry; entry = entry->next) {
    if (entry->files >= 0) removeLeftovers(*entry);
  }
  return true;
}

}  // namespace

void ownSignals() { owner = getpid(); }

Leftovers* addLeftovers(const std::string& list, int names) {
  if (list.size() >= sizeof Leftovers::list) return nullptr;
  Leftovers* free = leftovers;
  while (free && free->files >= 0) free = free->next;
  if (!free) {
    free = new Leftovers;
    free->next = leftovers;
    leftovers = free;
  }
  memcpy(free->list, list.c_str(), list.size() + 1);
  free->names = names;
  free->files = 0;
  return free;
}

Undisturbed::Undisturbed() {
  if (undisturbedDepth++ > 0) return;
  // `state` is WRITING here, which allows signal handlers to remove the job's files. It is
  // different only if a signal handler on another thread is ending the process. Then this thread
  // waits until the process has ended.
  for (int expected = WRITING; !state.compare_exchange_strong(expected, MOVING);) {
    expected = WRITING;
    pause();
  }
}

Undisturbed::~Undisturbed() {
  if (--undisturbedDepth > 0) return;
  state = WRITING;
  const int number = pendingSignal.exchange(0);
  if (number != 0 && abandon(number, pendingEnd)) pendingEnd.load()(number);
}

}  // namespace journal

bool dvfOutputsAbandon(int number, void (*end)(int number)) {
  return journal::abandon(number, end);
}
