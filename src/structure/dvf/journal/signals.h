// Inside the library: what signal handlers know of the journal. dvfOutputsAbandon (journal.h)
// removes a job's files when a signal ends the process.
#pragma once

#include <limits.h>

#include <atomic>
#include <string>

namespace journal {

// Tells signal handlers which files of one output folder must be removed when a signal ends the
// process: output files that still have temporary names. A handler on any thread may read this at
// any time. So it is plain memory, and complete whenever `files` isn't -1.
struct Leftovers {
  // Number of output files with temporary names. These are the name in `list` with "_1", "_2" and
  // so on. -1 means that the entry isn't in use.
  std::atomic<int> files = -1;
  int names = -1;  // descriptor of the folder's list of taken names
  char list[PATH_MAX];
  Leftovers* next = nullptr;
};

// Tells signal handlers that this process runs the job. A child process that the host program forks
// has the same handlers, but no job.
void ownSignals();

// Returns an unused Leftovers object for an output folder, which tells signal handlers what to
// remove there. `list` is the name of the folder's list of moves, and `names` the descriptor of its
// list of taken names. Returns null if `list` is too long. The next job then removes what a signal
// leaves in this folder. The caller sets `files` to -1 when the object isn't needed any more.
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
