// Inside the library: declarations that the source files of recipes share.
#pragma once

#include "foundation/drcp/recipe.h"

enum drcpMonitorBit : uint32_t {
  DRCP_MONITOR_OPEN = 0x1,
  DRCP_MONITOR_GLOBAL = 0x2,
  DRCP_MONITOR_SOURCE = 0x10,
  DRCP_MONITOR_SOURCE_NAME = 0x20,
};
extern int32_t drcpModule;

void drcpFolderTreesFree(drcpFolderTrees* trees);

// Returns the value `name` of a node, or `byDefault` when it is missing. Unlike the public
// functions, this one accepts names that aren't listed in settings.inc, the list of all known
// settings.
const char* drcpNodeText(const dregNode* node, const char* name, const char* byDefault);

// Returns the node `name` below `parent`, or null. `parent` may be null.
dregNode* drcpNodeFind(dregNode* parent, const char* name);
