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
#include "structure/dvf/names/output_files.h"

namespace {

char opening[128];  // "PROGRAM Fatal: Received signal "
size_t openingLength;
pid_t process;  // a child that the host forked has the handlers, but no job

// Nothing but system calls is safe here, not even the log.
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

  // The host saves its user's work or goes on. True when there is nothing more to do.
  bool leftToHost(siginfo_t* info, void* context) {
    if (!hasHostHandler() && getpid() == process) return false;
    passOn(info, context);
    return true;
  }

  // The handler of before may belong to another library, which is gone by now.
  void release() {
    Dl_info library;
    const bool isThere =
        !hasHostHandler() || dladdr(reinterpret_cast<void*>(before.sa_handler), &library) != 0;
    if (!isThere) before = {};
    if (handler) giveBack();
  }
};

// The host's handlers are back when the library goes: the host lives on without this code.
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

// The job at work leaves nothing. One whose files are on their way into place gets there first.
void interrupt(int number, siginfo_t* info, void* context) {
  if (handlers.of(number).leftToHost(info, context)) return;
  if (dvfOutputsAbandon(number, terminate)) terminate(number);
}

void crash(int number, siginfo_t* info, void* context) {
  // A host that goes on after one has a use of its own for such signals, and may get them often.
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
    // Whoever started the host may have told it to live on, as nohup does.
    struct sigaction current;
    sigaction(entry.number, nullptr, &current);
    if (!entry.isCrash && current.sa_handler == SIG_IGN) continue;
    entry.take(entry.isCrash ? crash : interrupt);
  }
}

void dvconCoreDumpEnd() { handlers.release(); }
