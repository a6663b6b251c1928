// For all sources of the structure library: messages for developers, and access to the recipe's
// settings.
#pragma once

#include <cstdint>

#include "foundation/drcp/key.h"

struct drcpFile;

// Identifies structure/dvf in calls of dpgMonitor, which prints messages for developers. Before
// dvfInit it is 0, for which nothing is printed.
extern int32_t dvfModule;

enum dvfMonitorFlag : uint32_t {
  DVF_MONITOR_OPEN = 0x1,
  DVF_MONITOR_SETUP = 0x2,    // outputs, model files and names
  DVF_MONITOR_ORDER = 0x10,   // order of the libraries, and merging
  DVF_MONITOR_CHECKS = 0x20,  // order and merging in more detail
  DVF_MONITOR_PLACED = 0x40,
  DVF_MONITOR_LIMITS = 0x80,
  DVF_MONITOR_OUTPUT = 0x100,
  DVF_MONITOR_SHAPE_FILES = 0x200,
  DVF_MONITOR_SHAPE_SECTIONS = 0x10000,
  DVF_MONITOR_SHAPE_RECORDS = 0x20000,
  DVF_MONITOR_MARKUP_TEXTS = 0x40000,  // texts of markups for old viewers
  DVF_MONITOR_FILE_NAME = 0x80000,
  DVF_MONITOR_LODS = 0x100000,
  DVF_MONITOR_MASS = 0x200000,
};

// Returns a number made from the address of a node, a source or another object, so that messages
// for developers can tell these objects apart.
inline uint32_t dvfTag(const void* record) {
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(record));
}

// Returns the value of a setting in the "adapter" section of the recipe: a number, or 0 and 1 for
// "no" and "yes". Returns `byDefault` if the recipe doesn't contain it.
int dvfGetSwitch(const drcpFile* recipe, const drcpKey& key, int byDefault = 0);

// Reports that something isn't supported yet and returns false. `what` is in the plural, such as
// "Models of workspaces".
bool dvfNotBuilt(const char* what);
