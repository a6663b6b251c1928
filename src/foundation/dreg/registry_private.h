// Inside the library: declarations that the source files of the registry share.
#pragma once

#include "foundation/dreg/registry.h"

enum dregMonitorBit : uint32_t {
  DREG_MONITOR_DELETE = 0x02,
  DREG_MONITOR_EXPORT = 0x04,
  DREG_MONITOR_CLONE = 0x08,
  DREG_MONITOR_OPEN = 0x20,
  DREG_MONITOR_LINE = 0x40,
  DREG_MONITOR_MERGE = 0x80,
  DREG_MONITOR_GET = 0x100,
};
extern int32_t dregModule;

inline bool dregIsRoot(const dregNode* node) { return node && node->root == node; }

// Returns the child of `node` with this name, or null.
dregNode* dregNodeFindChild(const dregNode* node, const char* name);
