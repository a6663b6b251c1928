/*
 * Registers the library with the monitor; a nonzero module number kept in the static ends later
 * calls early.
 */
#include "geometry/dmd/init.h"

#include "foundation/dpg/monitor.h"

void dmdInit() {
  static int32_t module;
  if (module) return;
  module = dpgMonitorModuleRegister("dmd");
  dpgMonitorModuleSetInfo(module, "Double precision maths library", DPG_VERSION);
}
