/*
 * Sets up the structure library once and connects it to the libraries below it. Those libraries
 * reach appearances and assembly nodes through function pointers, which dvfInit fills with small
 * accessors after their own init calls. The remaining functions read recipe settings and report
 * unsupported features.
 */
#include "structure/dvf/module.h"

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/monitor.h"
#include "foundation/drcp/hooks.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/init.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/text/text_stroke.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/states/state_item.h"

int32_t dvfModule;
dvfWriterTable dvfWriters;

namespace {

enum : int32_t { NOT_BUILT = 11990 };

// Swaps the caller's pointer for an appearance that carries just the same material. Without an
// owner it returns false and leaves the pointer alone; without a material it returns true with a
// null pointer.
bool reduceToMaterial(dappAppearance** appearance) {
  dappFile* table = (*appearance)->owner;
  if (!table) return false;
  dappMaterial* material = (*appearance)->material;
  *appearance = nullptr;
  if (!material) return true;
  dappAppearance* plain = dappAppearanceCreate();
  plain->material = material;
  // The pointer must come from dappFileKeep, as the table may hand back a different appearance
  // than `plain`.
  dappAppearanceSetDefaultName(plain);
  *appearance = dappFileKeep(table, plain);
  return true;
}

}  // namespace

void dvfInit() {
  // A nonzero handle marks the setup as done, so later calls return at once.
  if (dvfModule) return;
  dpgInit();
  drcpInit();
  dglInit();
  dappInit();
  dfuInit();
  dvfModule = dpgMonitorModuleRegister("dvf");
  // The numbers in this text are the dvfMonitorFlag values in hexadecimal without "0x": "10" is
  // DVF_MONITOR_ORDER, 16 in decimal.
  dpgMonitorModuleSetInfo(
      dvfModule, "Assembly Structure Library", DPG_VERSION,
      "1 opening, 2 names, 10 order of parts, 20 more of it, 40 placements, 80 limits, 100 output, "
      "200 shape files, 10000 their sections, 20000 their records, 40000 texts for old viewers, "
      "80000 file names, 100000 levels of detail, 200000 mass");

  // Static because dotDefaultAppearance keeps its address after this function returns.
  static dappAppearance wireframe = {};
  dotDefaultAppearance = &wireframe;
  dglAppearanceColour = [](const dappAppearance* appearance) -> const float* {
    return appearance->material ? appearance->material->ambient : nullptr;
  };
  dotStrokeAppearances.hasLinePattern = [](const dappAppearance* appearance) {
    return appearance->imageRef != nullptr;
  };
  dotStrokeAppearances.reduceToMaterial = reduceToMaterial;
  dglContainerGetEdgeList = dvfContainerGetEdgeList;
  drcpHooks.assemblyNext = [](const dvfAssembly* node) { return node->nextSibling; };
  drcpHooks.assemblyFirstChild = [](const dvfAssembly* node) { return node->firstChild; };
  drcpHooks.assemblyInstanceOf = [](const dvfAssembly* node) { return node->instanceOf; };
  drcpHooks.assemblyId = [](const dvfAssembly* node) -> const char* { return node->id; };
  drcpHooks.assemblyName = [](const dvfAssembly* node) -> const char* { return node->name; };
  drcpHooks.assemblyIsSubstitute = [](const dvfAssembly* node) {
    return node->relation == DVF_RELATION_SUBSTITUTE;
  };
  drcpHooks.assemblyRefCount = [](const dvfAssembly* node) { return node->refCount; };
  drcpHooks.assemblyAddState = dvfStateAddItem;
}

int dvfGetSwitch(const drcpFile* recipe, const drcpKey& key, int byDefault) {
  return drcpFileGetInteger(recipe->adapter, key, byDefault);
}

// The constant result lets a caller report and fail in one return statement.
bool dvfNotBuilt(const char* what) {
  dpgError(NOT_BUILT, 1, "%s aren't supported by this version\n", what);
  return false;
}
