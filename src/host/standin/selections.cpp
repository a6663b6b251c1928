// Selections, each of which names an item and a point on it, and collections of curves or surfaces,
// which are converted into selections.

#include "host/standin/annotations.h"
#include "host/standin/states.h"

using namespace host;

namespace {

// The handle is the address of a selection that handOutSelection made, so it is good only until
// ZemSelectionFree or ZemSelectionarrayFree gives it back.
const Selection& selectionOf(ZemSelection handle) {
  return *reinterpret_cast<const Selection*>(handle);
}

const Collection& collectionOf(ZemReference handle) {
  return *reinterpret_cast<const Collection*>(handle);
}

// Turns each member into a selection of its own, in the collection's order. The caller owns both
// the array and the selections in it, and ZemSelectionarrayFree releases them together. A
// collection of another kind is refused before the result is touched.
ZemStatus regenerate(ZemReference handle, int kind, ZemSelection** selections) {
  const Collection& collection = collectionOf(handle);
  if (collection.kind != kind) return ZEM_TK_BAD_INPUTS;
  std::vector<ZemSelection> found;
  for (const Reference& member : collection.members) {
    found.push_back(handOutSelection(collection.model, {member}));
  }
  *selections = handOut(found);
  return ZEM_TK_NO_ERROR;
}

}  // namespace

Selection host::selectionOf(Model* model, const Pick& pick) {
  // Type and id are filled in even when the item isn't found, so ZemSelectionIdTypeGet still
  // answers. The null owner and isLoaded mark such a selection.
  const ZemModelitem unloaded = {itemTypeOf(*model, pick.to), pick.to.id, nullptr};
  Selection selection = {unloaded, pathOf(model, pick.to.path), pick.point, false};
  if (const auto item = itemOf(model, pick.to)) {
    selection.item = *item;
    selection.isLoaded = true;
  }
  return selection;
}

ZemSelection host::handOutSelection(Model* model, const Pick& pick) {
  return handleOf(handOutOne(selectionOf(model, pick)));
}

namespace serve {

int ZemSelectionModelitemGet(ZemSelection selection, ZemModelitem* item) {
  if (!selectionOf(selection).isLoaded) return ZEM_TK_E_NOT_FOUND;
  *item = selectionOf(selection).item;
  return ZEM_TK_NO_ERROR;
}

int ZemSelectionIdTypeGet(ZemSelection selection, int* id, int* type) {
  *type = selectionOf(selection).item.type;
  return answer(selectionOf(selection).item.id, id);
}

int ZemSelectionAsmcomppathGet(ZemSelection selection, ZemAsmcomppath* path) {
  *path = selectionOf(selection).path;
  return ZEM_TK_NO_ERROR;
}

int ZemSelectionPoint3dGet(ZemSelection selection, double* point) {
  return answer(selectionOf(selection).point, point);
}

int ZemSelectionDimWitnessLineGet(ZemSelection handle, ZemModelitem* dimension, int* witnessLine) {
  const Selection& selection = selectionOf(handle);
  const int line = selection.isLoaded ? witnessLineNear(selection.item, selection.point) : 0;
  if (line == 0) return ZEM_TK_E_NOT_FOUND;
  *dimension = selection.item;
  return answer(line, witnessLine);
}

int ZemSelectionVerify(ZemSelection) { return ZEM_TK_NO_ERROR; }

int ZemSelectionFree(ZemSelection* selection) {
  giveBack(*selection);
  *selection = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemSelectionarrayFree(ZemSelection** selections) {
  if (!*selections) return ZEM_TK_NO_ERROR;
  // The selections go back before the array, because their handles are read from it. For three
  // selections the loop frees 2, 1 and 0.
  for (int i = arraySize(*selections); i-- > 0;) giveBack((*selections)[i]);
  giveBack(*selections);
  *selections = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemReferenceToSelection(ZemReference handle, ZemSelection* selection) {
  const Collection& reference = collectionOf(handle);
  // Only a single reference is read through members[0]; curves and surfaces go through the two
  // regenerate functions below.
  if (reference.kind != ZEM_REFERENCE_SINGLE) return ZEM_TK_BAD_INPUTS;
  *selection = handOutSelection(reference.model, {reference.members[0]});
  return ZEM_TK_NO_ERROR;
}

int ZemCrvcollectionRegenerate(ZemReference collection, ZemSelection** selections) {
  return regenerate(collection, ZEM_REFERENCE_CURVES, selections);
}

int ZemSrfcollectionRegenerate(ZemReference collection, ZemSelection** selections) {
  return regenerate(collection, ZEM_REFERENCE_SURFACES, selections);
}

}  // namespace serve
