// Inside the library: the number under which it prints debug messages, and a function for the end
// of the process.
#pragma once

#include <cstdint>

extern int32_t dpgModule;  // 0 until dpgInit was called

enum dpgMonitorBit : uint32_t {
  DPG_MONITOR_OPTIONS = 0x01,
  DPG_MONITOR_ARGUMENT_FILES = 0x02,
  DPG_MONITOR_PURGE = 0x04,
  DPG_MONITOR_DIRECTORIES = 0x10,
  DPG_MONITOR_FILE_NAMES = 0x20,
  DPG_MONITOR_CHARACTER_SETS = 0x40,
};

// Removes the private folder for temporary files, if this process has created one.
void dpgTempDirectoryRelease();
