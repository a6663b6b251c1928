#include <dlfcn.h>
#include <signal.h>
#include <sys/uio.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>

#include "driver/dvcon/options.h"
#include "driver/dvcon/programs/program.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/abandon.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "platform/plat/caught_signal.h"

namespace {

char opening[128];  // "PROGRAM Fatal: Received signal "
size_t openingLength;
// The process that runs the job. If the host (the CAD program) forks, the new process has the same
// signal handlers, but no job.
pid_t process;

// Ends the process with a message about the signal. It runs in a signal handler, where only system
// calls are safe, so the message can't go to the log.
void terminate(int number) {
  const char digits[] = {static_cast<char>('0' + number / 10),
                         static_cast<char>('0' + number % 10)};
  const int skipped = number < 10 ? 1 : 0;
  dvconProgramsKill();
  constexpr char kEnding[] = ", terminating\n";
  const iovec pieces[] = {{opening, openingLength},
                          {const_cast<char*>(digits) + skipped, sizeof digits - skipped},
                          {const_cast<char*>(kEnding), sizeof kEnding - 1}};
  _exit(writev(STDERR_FILENO, pieces, 3) < 0 ? 254 : 255);
}

struct Caught : plat::CaughtSignal {
  bool isCrash;

  // If the host (the CAD program) has a handler of its own for this signal, calls that handler and
  // returns true: it may save the user's work, or continue. Also passes the signal on and returns
  // true in a process that the host has forked, which has no job. Otherwise returns false, and this
  // library must handle the signal.
  bool leftToHost(siginfo_t* info, void* context) {
    if (!hasHostHandler() && getpid() == process) return false;
    passOn(info, context);
    return true;
  }

  // Gives the signal back to the handler of the host (the CAD program). But if that handler belongs
  // to a library that has been unloaded since, the signal gets its default effect.
  void release() {
    Dl_info library;
    const bool isThere =
        !hasHostHandler() || dladdr(reinterpret_cast<void*>(before.sa_handler), &library) != 0;
    if (!isThere) before = {};
    if (handler) giveBack();
  }
};

// The signals that this library handles. The destructor runs when the library is unloaded. It gives
// them back to the host (the CAD program), which continues without the library.
struct Handlers {
  Caught all[6] = {{{SIGINT, nullptr, {}}, false}, {{SIGTERM, nullptr, {}}, false},
                   {{SIGHUP, nullptr, {}}, false}, {{SIGILL, nullptr, {}}, true},
                   {{SIGABRT, nullptr, {}}, true}, {{SIGSEGV, nullptr, {}}, true}};
  ~Handlers() { release(); }
  void release() {
    for (Caught& entry : all) entry.release();
  }
  Caught& of(int number) {
    Caught* entry = all;
    while (entry->number != number) entry++;
    return *entry;
  }
};
Handlers handlers;

// Handles a signal that asks the process to end, such as Ctrl-C: removes the files of the current
// job and ends the process. If the files are just being moved to their final places, that is
// finished first. A worker between two jobs ends in the ordinary way, which closes the libraries
// that it has loaded.
void interrupt(int number, siginfo_t* info, void* context) {
  if (handlers.of(number).leftToHost(info, context) || dvconIdleInterrupt()) return;
  if (dpgAbandon(number, terminate)) terminate(number);
}

void crash(int number, siginfo_t* info, void* context) {
  // Only the first crash is reported. Some CAD programs survive such signals: they use them for
  // their own purposes and may get them often.
  static std::atomic_flag isTold;
  if (dvconCrashHook && getpid() == process && !isTold.test_and_set()) {
    dvconCrashHook(number, info, context);
  }
  if (handlers.of(number).leftToHost(info, context)) return;
  dpgAbandon(number, terminate);
  terminate(number);
}

}  // namespace

void (*dvconCrashHook)(int signal, void* info, void* context) = nullptr;

void dvconCoreDumpSetup() {
  if (dvconRunState.runMode == DVF_RUN_INTERACTIVE) return handlers.release();
  process = getpid();
  openingLength = static_cast<size_t>(
      snprintf(opening, sizeof opening, "\n%.60s Fatal: Received signal ", dpgProgramNameGet()));
  for (Caught& entry : handlers.all) {
    if (entry.isCrash && dpgGetenv("KSTEL_CORE_DUMP")) continue;
    // A signal that is ignored must stay ignored, because the program that started this process may
    // have wanted that, as nohup does.
    struct sigaction current;
    sigaction(entry.number, nullptr, &current);
    if (!entry.isCrash && current.sa_handler == SIG_IGN) continue;
    entry.take(entry.isCrash ? crash : interrupt);
  }
}

void dvconCoreDumpEnd() { handlers.release(); }
