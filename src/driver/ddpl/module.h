// Inside the library: its monitor module.
#pragma once

#include <cstdint>

enum ddplMonitorBit : uint32_t {
  DDPL_MONITOR_TREE = 0x1,
  DDPL_MONITOR_VISITS = 0x4,
  DDPL_MONITOR_DETAILS = 0x8,
};
extern int32_t ddplModule;
