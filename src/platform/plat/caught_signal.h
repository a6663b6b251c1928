// Signals that this system catches for a while in the host's process.
#pragma once

#include <signal.h>

namespace plat {

using SignalHandler = void (*)(int number, siginfo_t* info, void* context);

// A signal for which this system has installed its own handler, and what the host had set for that
// signal. This type has no constructor, since several modules share instances of it in memory.
struct CaughtSignal {
  int number;
  SignalHandler handler;    // our handler; null while the signal isn't caught
  struct sigaction before;  // what the host had set for this signal

  void take(SignalHandler next);  // Installs `next` in place of the host's handler or of ours.
  void giveBack();  // Restores the host's handler, unless somebody has replaced ours meanwhile.

  // Returns true when the host had a handler of its own, and false for the default action or
  // "ignore".
  bool hasHostHandler() const {
    return before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN;
  }

  // Our handler calls this for a signal that isn't meant for it. Does what the host had set for the
  // signal: calls the host's handler, ignores the signal or lets it end the process.
  void passOn(siginfo_t* info, void* context);
};

}  // namespace plat
