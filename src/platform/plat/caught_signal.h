// Signals that are caught for a while in somebody else's process.
#pragma once

#include <signal.h>

namespace plat {

using SignalHandler = void (*)(int number, siginfo_t* info, void* context);

// A plain record, since modules share some.
struct CaughtSignal {
  int number;
  SignalHandler handler;    // ours; null while the signal isn't caught
  struct sigaction before;  // the host's

  void take(SignalHandler next);  // from the host, or from another handler of ours
  void giveBack();                // unless somebody has put a handler over ours meanwhile

  // Whether the host did anything of its own about the signal when it was taken.
  bool hasHostHandler() const {
    return before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN;
  }

  // In the handler, for what isn't ours: does what would have happened without it.
  void passOn(siginfo_t* info, void* context);
};

}  // namespace plat
