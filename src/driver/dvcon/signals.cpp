#include <signal.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cstdio>

#include "driver/dvcon/options.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"

namespace {

char opening[128];  // "PROGRAM Fatal: Received signal "
size_t openingLength;

// After a crash nothing but system calls is safe, not even the log.
void terminate(int number) {
  const char digits[] = {static_cast<char>('0' + number / 10),
                         static_cast<char>('0' + number % 10)};
  const int skipped = number < 10 ? 1 : 0;
  constexpr char kEnding[] = ", terminating\n";
  const iovec pieces[] = {{opening, openingLength},
                          {const_cast<char*>(digits) + skipped, sizeof digits - skipped},
                          {const_cast<char*>(kEnding), sizeof kEnding - 1}};
  _exit(writev(STDERR_FILENO, pieces, 3) < 0 ? 254 : 255);
}

// Puts the handlers of before back when the library goes: the host lives on without this code.
struct Handlers {
  struct Saved {
    int number;
    bool crash;
    bool installed;
    struct sigaction before;
  };
  Saved saved[5] = {{SIGINT, false, false, {}},
                    {SIGTERM, false, false, {}},
                    {SIGILL, true, false, {}},
                    {SIGABRT, true, false, {}},
                    {SIGSEGV, true, false, {}}};
  ~Handlers() {
    for (const Saved& entry : saved) {
      if (entry.installed) sigaction(entry.number, &entry.before, nullptr);
    }
  }
};
Handlers handlers;

}  // namespace

void dvconCoreDumpSetup() {
  openingLength = static_cast<size_t>(
      snprintf(opening, sizeof opening, "\n%.60s Fatal: Received signal ", dpgProgramNameGet()));
  for (Handlers::Saved& entry : handlers.saved) {
    if (entry.crash && dpgGetenv("KSTEL_CORE_DUMP")) continue;
    struct sigaction action = {};
    action.sa_handler = terminate;
    sigemptyset(&action.sa_mask);
    sigaction(entry.number, &action, entry.installed ? nullptr : &entry.before);
    entry.installed = true;
  }
}
