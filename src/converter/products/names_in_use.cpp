/*
 * Collects the names once, in the constructor; after that only `rename` changes them. So a caller
 * that gives models new names must report each one before it asks `isTaken` again.
 */
#include "converter/products/names_in_use.h"

#include <algorithm>

#include "converter/client/host.h"
#include "converter/entry/component.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "toolkit/unicode/classes.h"

namespace {

std::u16string withoutCapitals(const std::string& name) {
  std::u16string wide = dtarnWide(name.c_str());
  btk_wcslwr(wide.c_str(), wide.data());
  return wide;
}

}  // namespace

dtarnNamesInUse::dtarnNamesInUse() {
  for (const ZemMdl model : dtarnSessionModels()) {
    models_.emplace(withoutCapitals(dtarnModelNameExtGet(model)), model);
    int type = 0;
    if (ZemMdlTypeGet(model, &type) == 0 && type == ZEM_MDL_ASSEMBLY) addComponentsOf(model);
  }
}

void dtarnNamesInUse::addComponentsOf(ZemMdl assembly) {
  for (const ZemFeature& component : dtarnComponentsOf(assembly, false)) {
    ZemMdl loaded = nullptr;
    // A null entry for a loaded component would make its own name look taken by another model.
    if (ZemAsmcompMdlGet(&component, &loaded) == 0 && loaded) continue;
    const std::string name = dtarnComponentModelNameGet(component);
    if (!name.empty()) models_.emplace(withoutCapitals(name), nullptr);
  }
}

bool dtarnNamesInUse::isTaken(const std::string& fileName, ZemMdl model) const {
  const auto [first, last] = models_.equal_range(withoutCapitals(fileName));
  const auto isOwn = [model](const auto& entry) { return entry.second == model; };
  // For an unused name the range is empty and `none_of` alone would return true. If `model` itself
  // is among several holders, the name doesn't count as taken.
  return first != last && std::none_of(first, last, isOwn);
}

void dtarnNamesInUse::rename(ZemMdl model, const std::string& fileName) {
  // `model` mustn't be null, or the names of all components that aren't loaded would go.
  std::erase_if(models_, [model](const auto& entry) { return entry.second == model; });
  models_.emplace(withoutCapitals(fileName), model);
}
