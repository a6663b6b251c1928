// Registers the geometry and mesh libraries once: "dnrb", "dmd", "dot", "dm" and "dgl".
#pragma once

#include <cstdint>

void dglInit();

// The number under which the module "dgl" prints messages with dpgMonitor. Before dglInit it is 0,
// and nothing is printed.
extern int32_t dglModule;

enum dglMonitorFlag : uint32_t {
  DGL_MONITOR_SURFACES = 0x1,
  DGL_MONITOR_TESSELLATION = 0x2,
  DGL_MONITOR_FACETS = 0x8,
  DGL_MONITOR_CURVES = 0x10,
  DGL_MONITOR_MS_CURVES = 0x20,
  DGL_MONITOR_FACE_CHECK = 0x200,
  DGL_MONITOR_NURB_FORMS = 0x400,
  DGL_MONITOR_LOOPS = 0x1000,
  DGL_MONITOR_IDS = 0x2000,  // dumped curves get ids
};

enum dglErrorCode : int32_t {
  DGL_ERROR_GEOMETRY = 9070,  // data that don't describe a valid curve, surface or face
};
