#include "structure/dvf/assembly/merge.h"

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/edge_style.h"
#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/appearance_merge.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_copy.h"
#include "structure/dvf/module.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/source.h"

namespace {

const char* nameOf(const dvfAssembly* node) { return dpgShown(node ? node->name : nullptr); }

// Searches `file` for components that are instances of `library`, a node that contains the
// definition of a model, or of a definition in it. Turns them into instances of `target`.
void replace(dvfFile* file, const dvfAssembly* library, dvfAssembly* target) {
  for (dvfAssembly* tree : {file->libraries, file->top}) {
    dvfAssemblyReplaceInstance(tree, library, target);
    for (dvfAssembly* node = library->firstChild; node; node = node->nextSibling) {
      dvfAssemblyReplaceInstance(tree, node, target);
    }
  }
}

// Called for each library node of `other`, the parent of a model's definition. If `base` has a
// library node for the same model, only the one that contains the definition is kept.
void mergeLibrary(dvfFile* base, dvfFile* other, dvfAssembly* library) {
  dvfAssembly* known = library->source ? library->source->forward->library : nullptr;
  if (!known) return;
  if (library->firstChild && !known->firstChild) {
    dpgMonitor(dvfModule, DVF_MONITOR_ORDER, "Found base place holder %x %x [%s]\n", dvfTag(known),
               dvfTag(library), nameOf(library));
    return;  // dvfFileMergeEnd makes the instances of `known` refer to `library`
  }
  if (library->firstChild) {
    dpgError(11103, 1,
             "dvfFileMerge - got two copies of the same library\nMerging file %s, library %s\n"
             "Into base    %s, library %s\n",
             dpgShown(other->rootSource->path), nameOf(library), dpgShown(base->rootSource->path),
             nameOf(known));
  }
  dpgMonitor(dvfModule, DVF_MONITOR_ORDER, "Found definition in base %x %x [%s]\n", dvfTag(known),
             dvfTag(library), nameOf(library));
  replace(other, library, known->firstChild ? known->firstChild : known);
  if (!known->firstChild) known->flags |= DVF_ASSEMBLY_REFERENCED;
  dvfAssemblyDelete(library);
}

// Each library node belongs to a model and should contain its definition. After structure files
// were merged, a model can have two library nodes, and only one has the definition. If `library`
// has none, returns the definition from the other library node. Returns null otherwise.
dvfAssembly* definitionFor(const dvfAssembly* library) {
  const dvfSource* source = library->firstChild ? nullptr : library->source;
  const dvfAssembly* known = source ? source->library : nullptr;
  return known && known != library ? known->firstChild : nullptr;
}

void pointToDefinitions(dvfAssembly* firstSibling) {
  for (dvfAssembly* node = firstSibling; node; node = node->nextSibling) {
    const dvfAssembly* library = node->instanceOf;
    if (library && (library->flags & DVF_ASSEMBLY_LIBRARY)) {
      if (dvfAssembly* definition = definitionFor(library)) node->instanceOf = definition;
    }
    pointToDefinitions(node->firstChild);
  }
}

}  // namespace

void dvfFileForwardSources(dvfFile* base, dvfFile* other) {
  for (dvfSource* source = other->sources; source; source = source->next) {
    source->forward = source->kind == DVF_SOURCE_EXTERNAL
                          ? dvfFileAddExternalReference(base, source->path, source->outputName)
                          : dvfFileFindSource(base, source->kind, source->path, source->workspace,
                                              source->part, source->form, nullptr, true);
    if (!source->forward->outputName) source->forward->outputName = dpgStrdup(source->outputName);
    dpgMonitor(dvfModule, DVF_MONITOR_CHECKS, "Source %x %d [%s] merged to %x %d\n", dvfTag(source),
               source->kind, dpgShown(source->path), dvfTag(source->forward),
               source->forward->kind);
  }
}

void dvfFileMerge(dvfFile* base, dvfFile* other) {
  dpgMonitor(dvfModule, DVF_MONITOR_ORDER, "Merging [%s] into [%s]\n",
             nameOf(other->rootDefinition), nameOf(base->rootDefinition));
  dvfFileForwardSources(base, other);
  dvfFileMergeAppearances(base, other);
  dvfFileMoveStates(base, other);
  // The line styles move to `base`, because curves of shapes that aren't written yet refer to them.
  while (dglEdgeLineStyle* style = other->edgeStyles ? other->edgeStyles->head : nullptr) {
    dglEdgeLineStyleDetach(style);
    dglEdgeLineStyleListAppend(base->edgeStyles, style);
  }
  for (dvfAssembly* library = other->libraries; library;) {
    dvfAssembly* next = library->nextSibling;
    mergeLibrary(base, other, library);
    library = next;
  }

  dvfAssemblyFixSourceReferences(other->libraries);
  other->rootLibrary = other->rootDefinition = nullptr;
  while (other->lastLibrary) dvfFileLibraryPush(base, other->lastLibrary);
  // Now `base` gets the tessellation limits of `other`, as if the models of `other` had been read
  // into `base` last.
  if (!(other->stateFlags & DVF_STATE_SIZE_SET)) base->stateFlags &= ~DVF_STATE_SIZE_SET;
  base->limits = other->limits;
  dvfFileDelete(other);
}

void dvfFileMergeEnd(dvfFile* file) {
  pointToDefinitions(file->libraries);
  pointToDefinitions(file->top);
  for (dvfAssembly* library = file->libraries; library;) {
    dvfAssembly* next = library->nextSibling;
    if (definitionFor(library)) dvfAssemblyDelete(library);
    library = next;
  }
}

void dvfFileMergeAppearances(dvfFile* base, dvfFile* other) {
  dappFile* table = base->appearances;
  const dappFile* merged = other->appearances;
  for (auto* t = merged->textures.first; t; t = t->next) dappFileKeep(table, dappTextureClone(t));
  for (auto* i = merged->imageRefs.first; i; i = i->next) dappFileKeep(table, dappImageRefCopy(i));
  for (auto* m = merged->materials.first; m; m = m->next) dappFileKeep(table, dappMaterialClone(m));
  for (dappAppearance* old = merged->appearances.first; old; old = old->next) {
    old->forward = dappFileKeep(table, dappAppearanceCopyToFile(old, table));
  }
  dvfFileRepointAppearances(other, other);
}
