/*
 * The registered module number also serves as the mark that initialization has been done.
 */
#include "geometry/dnrb/init.h"

#include "foundation/dpg/monitor.h"
#include "geometry/dmd/init.h"

void dnrbInit() {
  static int32_t module;
  if (module) return;
  dmdInit();
  module = dpgMonitorModuleRegister("dnrb");
  dpgMonitorModuleSetInfo(module, "NURB Geometry Library", DPG_VERSION);
}
