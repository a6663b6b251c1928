// This machine's name, a pause, and a command that some programs are built with.
#pragma once

#include <cstdint>

enum btkHostNameStatus : int32_t {
  BTK_HOST_NAME_OK = 0,
  BTK_HOST_NAME_UNKNOWN = 1,  // there is none, or the network doesn't know it
  BTK_HOST_NAME_TOO_LONG = 2,
};
// As the network has it: "node7.example.org" on node7.
btkHostNameStatus btk_host_name_canonical(char* buffer, int32_t room);

void btk_sleep_seconds(uint32_t seconds);

int btk_run_configured_command();  // -1: this one has no command
