#include <dlfcn.h>
#include <signal.h>
#include <sys/uio.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>

#include "driver/dvcon/options.h"
#include "driver/dvcon/programs/program.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "platform/plat/caught_signal.h"
#include "structure/dvf/journal/journal.h"

namespace {

char opening[128];  // "PROGRAM Fatal: Received signal "
size_t openingLength;
// Process of the job. A child that the host forks has the same handlers, but no job.
pid_t process;

// Ends the process with a message. Only system calls are safe here, so the message can't go to the
// log.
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

  // Calls the host's own handler, which may save the user's work or continue. Returns true if
  // nothing else must be done.
  bool leftToHost(siginfo_t* info, void* context) {
    if (!hasHostHandler() && getpid() == process) return false;
    passOn(info, context);
    return true;
  }

  // Restores the host's handler, unless it belongs to a library that was unloaded meanwhile.
  void release() {
    Dl_info library;
    const bool isThere =
        !hasHostHandler() || dladdr(reinterpret_cast<void*>(before.sa_handler), &library) != 0;
    if (!isThere) before = {};
    if (handler) giveBack();
  }
};

// The handlers of this library. The destructor restores the host's handlers when the library is
// unloaded, because the host continues without it.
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

// Removes the files of the current job and ends the process. If the files are just being moved into
// place, the process ends after that.
void interrupt(int number, siginfo_t* info, void* context) {
  if (handlers.of(number).leftToHost(info, context)) return;
  if (dvfOutputsAbandon(number, terminate)) terminate(number);
}

void crash(int number, siginfo_t* info, void* context) {
  // Only the first crash is reported: a host that survives such signals uses them for itself and
  // may get them often.
  static std::atomic_flag isTold;
  if (dvconCrashHook && getpid() == process && !isTold.test_and_set()) {
    dvconCrashHook(number, info, context);
  }
  if (handlers.of(number).leftToHost(info, context)) return;
  dvfOutputsAbandon(number, terminate);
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
    // The host's parent may have made it ignore this signal, as nohup does.
    struct sigaction current;
    sigaction(entry.number, nullptr, &current);
    if (!entry.isCrash && current.sa_handler == SIG_IGN) continue;
    entry.take(entry.isCrash ? crash : interrupt);
  }
}

void dvconCoreDumpEnd() { handlers.release(); }
