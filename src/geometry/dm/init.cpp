/*
 * Keeps the module's number in a static variable, which makes later calls return.
 */
#include "geometry/dm/init.h"

#include "foundation/dpg/monitor.h"

void dmInit() {
  static int32_t module;
  if (module) return;
  module = dpgMonitorModuleRegister("dm");
  dpgMonitorModuleSetInfo(module, "Single precision maths library", DPG_VERSION);
}
