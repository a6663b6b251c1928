// Inside the library: the number under which this module prints debug messages, and the bits that
// switch them on.
#pragma once

#include <cstdint>

enum ddplMonitorBit : uint32_t {
  DDPL_MONITOR_TREE = 0x1,
  DDPL_MONITOR_VISITS = 0x4,
  DDPL_MONITOR_DETAILS = 0x8,
};
extern int32_t ddplModule;
