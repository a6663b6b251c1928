// Sending signals to this process. -1 stands for a signal that this system doesn't have. Only
// programs outside the repository call these functions.
#pragma once

#include <cstdint>

enum btkSignalStatus : int32_t {
  BTK_SIGNAL_RAISED = 0,
  BTK_SIGNAL_REFUSED = 3,  // the C library refused to send it
  BTK_SIGNAL_MISSING = 4,
};
btkSignalStatus sig_raise(int32_t signal);

// Sends a signal to this process and prints messages about it to standard error. Returns false when
// the signal couldn't be sent.
bool raise_signal_verbose(int32_t signal);
btkSignalStatus raise_signal_code(int32_t signal);
