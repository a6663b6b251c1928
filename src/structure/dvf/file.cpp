#include "structure/dvf/file.h"

#include <algorithm>

#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge_style.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/source.h"

void dvfFileDelete(dvfFile* file) {
  if (!file) return;
  file->leveling.reset();  // drops unfinished work, and errors that nobody waited for
  file->writing.reset();
  if (file->copyFiles) dpgHashFree(file->copyFiles);
  dvfFileClearNameLists(file);
  dvfAssemblyDeleteTree(file->libraries);
  dvfAssemblyDeleteTree(file->top);
  while (file->views) dvfStateRemove(file->views);
  if (!(file->optionFlags & DVF_OPTION_BORROWED_RECIPE)) drcpFileClose(file->recipe);
  dappFileDelete(file->appearances);
  if (file->edgeStyles) dglEdgeLineStyleListDelete(file->edgeStyles);
  for (dpgAttrList& list : file->attributeLists) dpgAttrListFree(&list);
  free(file->attributeKeys);
  free(file->attributeFlags);
  free(file->attributeIcons);
  free(file->levelIcons);
  dvfFileFreeSources(file);
  delete file;
}

void dvfFileLibraryPush(dvfFile* file, dvfAssembly* node) {
  dvfAssemblyUnlink(node);
  node->nextSibling = file->libraries;
  (file->libraries ? file->libraries->previousSibling : file->lastLibrary) = node;
  file->libraries = node;
  node->flags &= ~DVF_ASSEMBLY_CHILD;
  node->flags |= DVF_ASSEMBLY_LIBRARY;
  node->owner = file;
  if (node->source) node->source->library = node;
}

void dvfFileSetSkipName(dvfFile* file, const char* name, bool remove) {
  const char* shared = dpgStringShare(name);
  std::vector<const char*>& names = file->hiddenNames;
  const auto place = std::find(names.begin(), names.end(), shared);
  if (remove && place != names.end()) names.erase(place);
  if (!remove && place == names.end()) names.push_back(shared);
}

bool dvfFileNameNotSkipped(const dvfFile* file, const char* name) {
  const char* shared = dpgStringShare(name, false);
  const std::vector<const char*>& names = file->hiddenNames;
  return !shared || std::find(names.begin(), names.end(), shared) == names.end();
}

void dvfFileSetCopyrightNotice(dvfFile* file, const char* fileName) {
  file->copyrightFile = fileName;
}

void dvfFileSetOutputName(dvfFile* file, const char* name) {
  const std::string safe = dvfSafePath(name ? name : "");
  file->outputName = name ? safe.c_str() : nullptr;
}

void dvfFileSetAlternateName(dvfFile* file, const char* name) {
  const std::string safe = dvfSafePath(name ? name : "");
  file->alternateName = name ? safe.c_str() : nullptr;
}

void dvfFileClearNameLists(dvfFile* file) {
  if (!file->nameLists) return;
  dpgHashIter iter;
  for (void* list = dpgHashIterFirst(&iter, file->nameLists, nullptr); list;
       list = dpgHashIterNext(&iter, nullptr)) {
    dvfStringArrayFree(static_cast<dvfStringArray*>(list));
    free(list);
  }
  dpgHashFree(file->nameLists);
  file->nameLists = nullptr;
}
