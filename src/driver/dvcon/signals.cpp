#include <signal.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cstdio>

#include "driver/dvcon/options.h"
#include "driver/dvcon/programs/program.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "structure/dvf/names/output_files.h"

namespace {

char opening[128];  // "PROGRAM Fatal: Received signal "
size_t openingLength;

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

// The job at work leaves nothing. One whose files are on their way into place gets there first.
void interrupt(int number) {
  if (dvfOutputsAbandon(number, terminate)) terminate(number);
}

void crash(int number, siginfo_t* info, void* context) {
  dvfOutputsAbandon(number, terminate);
  if (dvconCrashHook) dvconCrashHook(number, info, context);
  terminate(number);
}

// Puts the handlers of before back when the library goes: the host lives on without this code.
struct Handlers {
  struct Saved {
    int number;
    bool crash;
    bool installed;
    struct sigaction before;
  };
  Saved saved[7] = {{SIGINT, false, false, {}}, {SIGTERM, false, false, {}},
                    {SIGHUP, false, false, {}}, {SIGXFSZ, false, false, {}},
                    {SIGILL, true, false, {}},  {SIGABRT, true, false, {}},
                    {SIGSEGV, true, false, {}}};
  ~Handlers() {
    for (const Saved& entry : saved) {
      if (entry.installed) sigaction(entry.number, &entry.before, nullptr);
    }
  }
};
Handlers handlers;

}  // namespace

void (*dvconCrashHook)(int signal, void* info, void* context) = nullptr;

void dvconCoreDumpSetup() {
  openingLength = static_cast<size_t>(
      snprintf(opening, sizeof opening, "\n%.60s Fatal: Received signal ", dpgProgramNameGet()));
  for (Handlers::Saved& entry : handlers.saved) {
    if (entry.crash && dpgGetenv("KSTEL_CORE_DUMP")) continue;
    struct sigaction action = {};
    if (entry.crash) {
      action.sa_sigaction = crash;
      action.sa_flags = SA_SIGINFO;
    } else {
      action.sa_handler = interrupt;
    }
    // Writing beyond a limit on file sizes then fails like any other write.
    if (entry.number == SIGXFSZ) action.sa_handler = SIG_IGN;
    sigemptyset(&action.sa_mask);
    if (!entry.installed) sigaction(entry.number, nullptr, &entry.before);
    // Whoever started the host may have told it to live on, as nohup does.
    if (!entry.crash && entry.before.sa_handler == SIG_IGN) continue;
    sigaction(entry.number, &action, nullptr);
    entry.installed = true;
  }
}
