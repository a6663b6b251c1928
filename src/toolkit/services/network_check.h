// Whether programs on this machine can talk to each other over TCP.
//
//   if (!network_check() && network_check_has(NETWORK_NAMES_DIFFER)) ...
//
// One thread at a time.
#pragma once

#include <cstdint>

enum btkNetworkFault : uint32_t {
  NETWORK_NO_ADDRESS = 0x001,  // the host's name leads nowhere. Only with OLD_NETWORK_CHECKS
  NETWORK_NO_NAME = 0x004,
  NETWORK_NAMES_DIFFER = 0x008,  // the network's name for the host, and the machine's own
  NETWORK_BAD_NAME = 0x010,      // more than letters, digits, "-" and "_"
  NETWORK_NO_CONNECTION = 0x100,
};

int32_t network_check();                      // 1 when all is well, else 0
int32_t network_check_has(uint32_t faults);   // 1 when the last check found all of them
int32_t network_check_note(uint32_t faults);  // adds them: 1. 0 clears all: 0

bool get_computer_name(char* name, uint32_t room);

// On one line, until the next call.
const char* system_error_text(uint32_t error);
