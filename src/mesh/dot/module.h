// Inside the library: the bits of its monitor module, "dot".
#pragma once

#include <cstdint>

enum dotMonitorFlag : uint32_t {
  DOT_MONITOR_STAGES = 0x4,  // what the clean-up and reduction stages did
  DOT_MONITOR_FLIP = 0x8,    // the operator is asked before a section is flipped
  DOT_MONITOR_TEXTS = 0x10,
};
