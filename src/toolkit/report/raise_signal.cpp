#include "toolkit/report/raise_signal.h"

#include <csignal>

#include "toolkit/report/console.h"
#include "toolkit/runtime/streams.h"

btkSignalStatus sig_raise(int32_t signal) {
  return signal == -1 ? BTK_SIGNAL_MISSING : raise_signal_code(signal);
}

bool raise_signal_verbose(int32_t signal) {
  if (signal == -1) return false;
  stderr_printf(btk_stderr(), "RAISING SIGNAL : Signal number : %d\n", signal);
  const bool isRaised = sig_raise(signal) == BTK_SIGNAL_RAISED;
  if (isRaised)
    stderr_printf(btk_stderr(), "Raised Signal number : %d\n", signal);
  else
    stderr_printf(btk_stderr(), "APPLICATION ERROR\n");
  return isRaised;
}

btkSignalStatus raise_signal_code(int32_t signal) {
  return raise(signal) == 0 ? BTK_SIGNAL_RAISED : BTK_SIGNAL_REFUSED;
}
