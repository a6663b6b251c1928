#include "structure/dvf/module.h"

#include "driver/drcp/hooks.h"
#include "driver/drcp/recipe.h"
#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/init.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/writers.h"

int32_t dvfModule;
dvfWriterTable dvfWriters;

void dvfInit() {
  if (dvfModule) return;
  dpgInit();
  drcpInit();
  dglInit();
  dappInit();
  dfuInit();
  dvfModule = dpgMonitorModuleRegister("dvf");
  dpgMonitorModuleSetInfo(dvfModule, "Assembly Structure Library", DPG_VERSION);

  dglAppearanceColour = [](const dappAppearance* appearance) -> const float* {
    return appearance->material ? appearance->material->ambient : nullptr;
  };
  drcpHooks.assemblyNext = [](const dvfAssembly* node) { return node->nextSibling; };
  drcpHooks.assemblyFirstChild = [](const dvfAssembly* node) { return node->firstChild; };
  drcpHooks.assemblyInstanceOf = [](const dvfAssembly* node) { return node->instanceOf; };
  drcpHooks.assemblyId = [](const dvfAssembly* node) -> const char* { return node->id; };
  drcpHooks.assemblyKind = [](const dvfAssembly* node) -> int32_t { return node->relation; };
  drcpHooks.assemblyRefCount = [](const dvfAssembly* node) { return node->refCount; };
}

int dvfNotBuilt(const char* what) {
  return dpgError(11990, 1, "%s aren't supported by this version\n", what);
}
