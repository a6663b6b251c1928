#include "platform/plat/caught_signal.h"

namespace plat {

void CaughtSignal::take(SignalHandler next) {
  struct sigaction current;
  sigaction(number, nullptr, &current);
  if (!handler) {
    before = current;
  } else if (handler == next || current.sa_sigaction != handler) {
    return;
  }
  handler = next;
  // The host's handler may be called from ours (see passOn). So ours also blocks the signals that
  // must not interrupt the host's handler.
  struct sigaction action = {};
  action.sa_sigaction = handler;
  action.sa_mask = before.sa_mask;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  action.sa_flags |= hasHostHandler() ? before.sa_flags & (SA_RESTART | SA_NODEFER) : SA_RESTART;
  sigaction(number, &action, nullptr);
}

void CaughtSignal::giveBack() {
  struct sigaction current;
  sigaction(number, nullptr, &current);
  if (current.sa_sigaction == handler) sigaction(number, &before, nullptr);
  handler = nullptr;
}

void CaughtSignal::passOn(siginfo_t* info, void* context) {
  const bool isFault = info->si_code > 0;  // a CPU fault: the instruction would fail over and over
  if (before.sa_handler == SIG_IGN && !isFault) return;
  if (!hasHostHandler()) {
    signal(number, SIG_DFL);
    raise(number);  // delivered when the handler has returned
    return;
  }
  const struct sigaction host = before;
  if (host.sa_flags & SA_RESETHAND) before = {};
  if (host.sa_flags & SA_SIGINFO) {
    host.sa_sigaction(number, info, context);
  } else {
    host.sa_handler(number);
  }
}

}  // namespace plat
