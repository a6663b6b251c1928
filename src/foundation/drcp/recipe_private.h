// Inside the library: what the sources of the recipes share.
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

// A value of any name, for the lists of a recipe; `byDefault` when it is absent.
const char* drcpNodeText(const dregNode* node, const char* name, const char* byDefault);

// A node below `parent`, which may be null like the result.
dregNode* drcpNodeFind(dregNode* parent, const char* name);
