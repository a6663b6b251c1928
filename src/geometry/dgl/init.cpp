#include "geometry/dgl/init.h"

#include "foundation/dpg/monitor.h"
#include "foundation/dreg/registry.h"
#include "geometry/dnrb/init.h"
#include "mesh/dot/octree.h"

int32_t dglModule;

void dglInit() {
  if (dglModule) return;
  dnrbInit();
  dotInit();
  dregInit();
  dglModule = dpgMonitorModuleRegister("dgl");
  dpgMonitorModuleSetInfo(dglModule, "Analytical Geometry Library", DPG_VERSION);
}
