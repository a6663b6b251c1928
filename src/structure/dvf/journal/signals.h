// Inside the library: what signal handlers know of the journal. dvfOutputsAbandon (journal.h)
// removes a job's files when a signal ends the process.
#pragma once

#include <limits.h>

#include <atomic>
#include <string>

namespace journal {

// The started files in one output folder. A signal handler on any thread may read this at any time,
// so it is plain memory that is complete whenever it is in use.
struct Leftovers {
  // Number of started files, LIST_1 and so on. -1: the entry isn't in use.
  std::atomic<int> files = -1;
  int names = -1;  // descriptor of the folder's list of taken names
  char list[PATH_MAX];
};

// Tells signal handlers that this process runs the job. A child that the host forks has the same
// handlers, but no job.
void ownSignals();

// Returns a new entry for the list of moves with this name. Returns null if all entries are in use.
// The next job then removes what a signal leaves in this folder. The caller sets `files` to -1 when
// the entry isn't needed any more.
Leftovers* addLeftovers(const std::string& list, int names);

// While an object of this class exists, signals that would end the process are delayed, so that a
// handler never finds incomplete data. Objects may be nested. Jobs run on one thread, handlers on
// any.
class Undisturbed {
 public:
  Undisturbed();
  ~Undisturbed();
  Undisturbed(const Undisturbed&) = delete;
};

}  // namespace journal
