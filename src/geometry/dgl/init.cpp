/*
 * Brings up the libraries this module builds on before it registers its own name; the module
 * number doubles as the mark that this has been done.
 */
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
  dpgMonitorModuleSetInfo(
      dglModule, "Analytical Geometry Library", DPG_VERSION,
      "1 surfaces, 2 division into triangles, 8 facets, 10 curves, 20 curves in space, 200 checks "
      "of faces, 400 conversion to NURBS, 1000 loops, 2000 ids of curves");
}
