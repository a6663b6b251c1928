#include "geometry/dgl/init.h"

#include <cstdlib>

#include "foundation/dpg/monitor.h"
#include "foundation/dreg/registry.h"
#include "geometry/dgl/settings.h"
#include "geometry/dnrb/init.h"
#include "mesh/dot/octree.h"
#include "platform/plat/env.h"

dglSettings dglLimits;
int32_t dglModule;

void dglInit() {
  if (dglModule) return;
  dnrbInit();
  dotInit();
  dregInit();
  dglModule = dpgMonitorModuleRegister("dgl");
  dpgMonitorModuleSetInfo(dglModule, "Analytical Geometry Library", DPG_VERSION);
  const char* usePSList = plat::GetEnv("dgl_USE_PSLIST");
  dglLimits.usePSList = usePSList && atoi(usePSList) != 0;
}
