// What the sources of the structure library share.
#pragma once

#include <cstdint>

#include "foundation/drcp/key.h"

struct drcpFile;

// Monitor module; 0, which never prints, until dvfInit.
extern int32_t dvfModule;

enum dvfMonitorFlag : uint32_t {
  DVF_MONITOR_OPEN = 0x1,
  DVF_MONITOR_SETUP = 0x2,    // outputs, model files and names
  DVF_MONITOR_ORDER = 0x10,   // of libraries, and merging
  DVF_MONITOR_CHECKS = 0x20,  // in more detail
  DVF_MONITOR_PLACED = 0x40,
  DVF_MONITOR_LIMITS = 0x80,
  DVF_MONITOR_OUTPUT = 0x100,
  DVF_MONITOR_SHAPE_FILES = 0x200,
  DVF_MONITOR_SHAPE_SECTIONS = 0x10000,
  DVF_MONITOR_SHAPE_RECORDS = 0x20000,
  DVF_MONITOR_MARKUP_TEXTS = 0x40000,  // for old viewers
  DVF_MONITOR_FILE_NAME = 0x80000,
  DVF_MONITOR_LODS = 0x100000,
  DVF_MONITOR_MASS = 0x200000,
};

// How monitor lines show a record.
inline uint32_t dvfTag(const void* record) {
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(record));
}

// A number or switch of the recipe's "adapter" section.
int dvfGetSwitch(const drcpFile* recipe, const drcpKey& key, int byDefault = 0);

// Reports that `what`, things in the plural, aren't supported yet. Always false.
bool dvfNotBuilt(const char* what);
