// Inside the library: the bits for dpgMonitor that select which debugging messages the module "dot"
// prints.
#pragma once

#include <cstdint>

enum dotMonitorFlag : uint32_t {
  DOT_MONITOR_STAGES = 0x4,  // results of the clean-up and reduction stages
  DOT_MONITOR_FLIP = 0x8,    // the user is asked before a section is flipped
  DOT_MONITOR_TEXTS = 0x10,
};
