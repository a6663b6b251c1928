/*
 * Manages the attachments of a node along with their sheets, extra files and languages. A viewable
 * is in the list of one node at most, and `owner` names that node, so every move goes through
 * dvfViewableDetach. The viewable owns what hangs below it, and dvfViewableDelete releases all of
 * it. Records come from the pool and texts from the heap, which is why each is released in its own
 * way.
 */
#include "structure/dvf/assembly/viewable.h"

#include <cassert>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/list.h"

namespace {

// Creates the drawing at first use. Only functions that write come through here; those that read
// treat a missing drawing as no sheets and zero flags, and so don't create one.
dvfDrawing* drawingOf(dvfViewable* viewable) {
  if (!viewable->drawing) viewable->drawing = dpgPoolNew<dvfDrawing>();
  return viewable->drawing;
}

dvfLanguageInfo* createLanguageInfo(dvfViewable* owner, const char* code, const char* xliffFile,
                                    const char* publishName) {
  dvfLanguageInfo* info = dpgPoolNew<dvfLanguageInfo>();
  info->owner = owner;
  info->code = dpgStrdup(code);
  info->xliffFile = dpgStrdup(xliffFile);
  info->publishName = dpgStrdup(publishName);
  return info;
}

void freeLanguageInfo(dvfLanguageInfo* info) {
  // `next` must be read before the record is deleted. A null `info` is fine and does nothing.
  while (info) {
    dvfLanguageInfo* next = info->next;
    free(info->code);
    free(info->xliffFile);
    free(info->publishName);
    dpgPoolDelete(info);
    info = next;
  }
}

}  // namespace

dvfViewable* dvfViewableCreate(uint8_t kind) {
  dvfViewable* viewable = dpgPoolNew<dvfViewable>();
  viewable->kind = kind;
  return viewable;
}

dvfViewable* dvfViewableCreateEmpty() { return dvfViewableCreate(0); }

void dvfViewableDetach(dvfViewable* viewable) {
  if (viewable->owner) {
    // The removal stands outside the assertion, because with NDEBUG an assertion's expression
    // isn't evaluated and the viewable would stay in the list.
    [[maybe_unused]] const bool wasListed =
        dvfListRemove(&dvfAssemblyDetailsMake(viewable->owner)->viewables, viewable);
    assert(wasListed);
  }
  viewable->owner = nullptr;
}

void dvfViewableDelete(dvfViewable* viewable) {
  // Must come first: while the viewable is still listed, its node would keep a pointer to freed
  // memory.
  dvfViewableDetach(viewable);
  dvfViewableFreeSheets(viewable);
  dpgPoolDelete(viewable->ecad);
  free(viewable->fileName);
  free(viewable->name);
  free(viewable->originalName);
  free(viewable->thumbnailName);
  dvfFileRecordsFree(viewable->files);
  freeLanguageInfo(viewable->language);
  dpgPoolDelete(viewable);
}

void dvfAssemblyAddViewable(dvfAssembly* node, dvfViewable* viewable) {
  // A viewable has just one `next`, so it has to leave its old list before it can join another.
  // This also allows moving it from node to node with a single call.
  dvfViewableDetach(viewable);
  dvfListAppend(&dvfAssemblyDetailsMake(node)->viewables, viewable);
  viewable->owner = node;
}

void dvfViewableSetFileName(dvfViewable* viewable, const char* fileName) {
  dpgReplaceText(&viewable->fileName, fileName);
}

void dvfViewableSetName(dvfViewable* viewable, const char* name) {
  dpgReplaceText(&viewable->name, name);
}

dvfSheet* dvfViewableAddSheet(dvfViewable* viewable) {
  dvfSheet* sheet = dpgPoolNew<dvfSheet>();
  dvfListAppend(&drawingOf(viewable)->sheets, sheet);
  return sheet;
}

dvfSheet* dvfViewableFirstSheet(const dvfViewable* viewable) {
  return viewable->drawing ? viewable->drawing->sheets : nullptr;
}

bool dvfViewableDetachSheet(dvfViewable* viewable, dvfSheet* sheet) {
  return viewable->drawing && dvfListRemove(&viewable->drawing->sheets, sheet);
}

void dvfViewableRemoveSheet(dvfViewable* viewable, dvfSheet* sheet) {
  // A sheet that isn't in this drawing is left alone, neither removed nor freed.
  if (!dvfViewableDetachSheet(viewable, sheet)) return;
  free(sheet->name);
  dpgPoolDelete(sheet);
}

// Takes away the first sheet until none is left, then drops the drawing itself. The notFirst and
// notLast flags go with it and read as 0 afterwards.
void dvfViewableFreeSheets(dvfViewable* viewable) {
  while (dvfSheet* sheet = dvfViewableFirstSheet(viewable)) dvfViewableRemoveSheet(viewable, sheet);
  dpgPoolDelete(viewable->drawing);
  viewable->drawing = nullptr;
}

void dvfSheetSetName(dvfSheet* sheet, const char* name) { dpgReplaceText(&sheet->name, name); }

void dvfViewableSetNotFirst(dvfViewable* viewable, uint8_t value) {
  drawingOf(viewable)->notFirst = value;
}

void dvfViewableSetNotLast(dvfViewable* viewable, uint8_t value) {
  drawingOf(viewable)->notLast = value;
}

uint8_t dvfViewableGetNotFirst(const dvfViewable* viewable) {
  return viewable->drawing ? viewable->drawing->notFirst : 0;
}

uint8_t dvfViewableGetNotLast(const dvfViewable* viewable) {
  return viewable->drawing ? viewable->drawing->notLast : 0;
}

dvfViewableFile* dvfViewableFileCreate() { return dpgPoolNew<dvfViewableFile>(); }

void dvfViewableDetachFile(dvfViewableFile* file) { dvfListLeave(file, &dvfViewable::files); }

void dvfViewableAddFile(dvfViewable* viewable, dvfViewableFile* file) {
  // As with viewables, the record leaves its former owner before it joins the new one.
  dvfViewableDetachFile(file);
  dvfListAppend(&viewable->files, file);
  file->owner = viewable;
}

void dvfViewableDeleteFile(dvfViewableFile* file) {
  dvfViewableDetachFile(file);
  dvfFileRecordsFree(file);
}

// Doesn't touch any list, so a single record must be detached first, as dvfViewableDeleteFile
// does. dvfViewableDelete passes the whole chain, as its head vanishes too.
void dvfFileRecordsFree(dvfViewableFile* first) {
  while (first) {
    dvfViewableFile* next = first->next;
    free(first->fileName);
    free(first->relativePath);
    free(first->alternativeName);
    dpgPoolDelete(first);
    first = next;
  }
}

void dvfViewableSetLangInfo(dvfViewable* viewable, const char* code, const char* xliffFile,
                            const char* publishName) {
  // Frees the source language too, since it hangs on `next`; it has to be added again afterwards.
  // The arguments must not point into the old record, which is gone before they are copied.
  freeLanguageInfo(viewable->language);
  viewable->language = createLanguageInfo(viewable, code, xliffFile, publishName);
}

void dvfViewableAddSrcLangInfo(dvfViewable* viewable, const char* code, const char* xliffFile,
                               const char* publishName) {
  if (!viewable->language) {
    dpgWarning(1, "Can't add src lang info. Viewable [%s] has no lang info.\n",
               viewable->name ? viewable->name : "");
    return;
  }
  // Replaces an earlier source language, so the chain never grows beyond two records here.
  freeLanguageInfo(viewable->language->next);
  viewable->language->next = createLanguageInfo(viewable, code, xliffFile, publishName);
}
