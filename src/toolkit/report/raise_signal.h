// Signals that the process sends itself. -1 stands for one that this system doesn't have.
#pragma once

#include <cstdint>

enum btkSignalStatus : int32_t {
  BTK_SIGNAL_RAISED = 0,
  BTK_SIGNAL_REFUSED = 3,  // by the C library
  BTK_SIGNAL_MISSING = 4,
};
btkSignalStatus sig_raise(int32_t signal);

// Says on standard error what it does and what became of it. False when it wasn't raised.
bool raise_signal_verbose(int32_t signal);
btkSignalStatus raise_signal_code(int32_t signal);
