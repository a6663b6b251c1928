/*
 * Answers three independent questions, from the recipe's adapter, from two component paths and
 * from the host's names for a model, and keeps no state between calls.
 */
#include "converter/entry/annotation.h"

#include <algorithm>
#include <string>

#include "converter/client/host.h"
#include "converter/entry/names.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output_selection.h"

bool dtarnFileIsKStelOutput(const dvfFile* file) {
  return file->recipe && dvfFileIsKStelOutput(file->recipe->adapter);
}

dtarnPathOrder dtarnCompPathCompare(const ZemAsmcomppath* a, const ZemAsmcomppath* b) {
  if (a->owner != b->owner) return DTARN_PATH_DIFFERENT;
  // With the same owner, the shorter path must begin the longer one: {4, 7} is ABOVE {4, 7, 2},
  // but {4, 8} is DIFFERENT.
  const int32_t common = std::min(a->count, b->count);
  if (!std::equal(a->ids, a->ids + common, b->ids)) return DTARN_PATH_DIFFERENT;
  if (a->count == b->count) return DTARN_PATH_EQUAL;
  return a->count < b->count ? DTARN_PATH_ABOVE : DTARN_PATH_BELOW;
}

bool dtarnUniteChildNameDiffers(ZemMdl model) {
  char16_t name[ZEM_MDLNAME_SIZE] = {}, container[ZEM_MDLNAME_SIZE] = {};
  if (ZemMdlMdlnameGet(model, name) != 0 || !name[0]) {
    dpgWarning(1, "Failed to get child file name for Unite feature\n");
    return false;
  }
  // Without a container from either function there is nothing to compare, so the answer is false.
  if ((ZemVNQModelGenericContainerGet(model, container) != 0 || !container[0]) &&
      (ZemVNQModelContainerGet(model, container) != 0 || !container[0])) {
    return false;
  }
  std::string base = dtarnNarrow(container);
  const size_t separator = base.find_last_of("/\\");
  if (separator != std::string::npos) base.erase(0, separator + 1);
  // The first dot counts, so "gear.prt.3" becomes "gear"; without a dot, npos leaves the whole
  // name.
  base.resize(std::min(base.size(), base.find('.')));
  return dpgStricmp(dtarnNarrow(name).c_str(), base.c_str()) != 0;
}
