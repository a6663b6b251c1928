// Checks whether programs on this machine can talk to each other over TCP.
//
//   if (!network_check() && network_check_has(NETWORK_NAMES_DIFFER)) ...
//
// Only one thread at a time may use these functions.
#pragma once

#include <cstdint>

enum btkNetworkFault : uint32_t {
  // No network address was found for the name of this machine. This is only checked if the
  // environment variable OLD_NETWORK_CHECKS is set.
  NETWORK_NO_ADDRESS = 0x001,
  NETWORK_NO_NAME = 0x004,
  NETWORK_NAMES_DIFFER = 0x008,  // the network's name for this host differs from the machine's own
  NETWORK_BAD_NAME = 0x010,      // has characters other than letters, digits, "-" and "_"
  NETWORK_NO_CONNECTION = 0x100,
};

int32_t network_check();  // returns 1 if everything works, else 0
// Returns 1 if the last call of network_check has found all faults in `faults`, and 0 if one of
// them is missing. `faults` is a combination of btkNetworkFault.
int32_t network_check_has(uint32_t faults);
// Changes the result of the last call of network_check: adds the given faults (btkNetworkFault) and
// returns 1. If `faults` is 0, removes all faults and returns 0.
int32_t network_check_note(uint32_t faults);

bool get_computer_name(char* name, uint32_t room);

// Returns the system's message for an error number, on a single line. The text is valid until the
// next call.
const char* system_error_text(uint32_t error);
