/*
 * Copies the job-wide data of a structure file, without its product structure, and hands named
 * views from one file to another. Sources and appearances are copied first, which leaves `forward`
 * in the originals pointing to the copies; the root source and the context's appearance are then
 * translated through these pointers.
 */
#include "structure/dvf/file_copy.h"

#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/merge.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

dvfFile* dvfFileCopy(dvfFile* file) {
  // A borrowed recipe is shared by both files, while an owned one is duplicated.
  const bool isBorrowed = file->optionFlags & DVF_OPTION_BORROWED_RECIPE;
  drcpFile* recipe = isBorrowed ? file->recipe : drcpFileCopy(file->recipe);
  if (!recipe) return nullptr;
  auto* copy = new dvfFile();
  static_cast<dvfFileSettings&>(*copy) = *file;
  copy->recipe = recipe;
  copy->hiddenNames = file->hiddenNames;
  // Adds the attributes to the copy in the same order as in the original, so they get the same
  // indices.
  for (int32_t i = 0; i < file->attributeCount; i++) {
    dvfFileRegisterAttribute(copy, file->attributeKeys[i]->name);
  }
  for (int32_t i = 0; i < DVF_ATTRIBUTES_COUNT; i++) {
    dpgAttrListCopy(&copy->attributeLists[i], &file->attributeLists[i]);
  }
  dvfFileForwardSources(copy, file);
  if (file->rootSource) copy->rootSource = file->rootSource->forward;
  copy->appearances = dappFileCopy(file->appearances, true);
  copy->edgeStyles = dglEdgeLineStyleListCreate();
  copy->context = file->context;
  copy->context.lineStyle = nullptr;  // belongs to `file`
  if (file->context.appearance) copy->context.appearance = file->context.appearance->forward;
  return copy;
}

void dvfFileMoveStates(dvfFile* target, dvfFile* source) {
  // Detaching has to take the first view off `source`, or the loop wouldn't end. For the same
  // reason, the two files must differ.
  while (dvfViewState* view = source->views) {
    dvfViewStateDetach(view);
    dvfFileAddState(target, view);
  }
}
