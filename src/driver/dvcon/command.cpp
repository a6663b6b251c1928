#include "driver/dvcon/command.h"

#include <array>
#include <cassert>
#include <cstdlib>

#include "driver/dvcon/state.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

dvconCommand dvconRoot;
dvconCommand dvconTextures;
dvconCommand* dvconCurrent = &dvconRoot;

namespace {

void monitorQueue(const char* line) { dvconMonitorLine(DVCON_MONITOR_QUEUE, line); }

bool sameModel(const dvconCommand* a, const dvconCommand* b) {
  const int file = dpgStrcmp(a->file, b->file);
  const int workspace = dpgStrcmp(a->workspace, b->workspace);
  const int part = dpgStrcmp(a->part, b->part);
  const int form = dpgStrcmp(a->form, b->form);
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_QUEUE,
             "Comparing with file [%s] %d %d %d %d\n", dpgShown(a->file), file, workspace, part,
             form);
  return file == 0 && workspace == 0 && part == 0 && form == 0;
}

bool sameRequest(const dvconCommand* a, const dvconCommand* b) {
  return sameModel(a, b) && dpgStrcmp(a->recipe, b->recipe) == 0 &&
         dpgStrcmp(a->outputName, b->outputName) == 0 &&
         dpgStrcmp(a->outputDirectory, b->outputDirectory) == 0 && a->nested == b->nested;
}

void putBehind(dvconCommand* place, dvconCommand* command) {
  command->next = place->next;
  place->next = command;
}

void unlink(dvconCommand* owner, const dvconCommand* command) {
  dvconCommand** link = &owner->children;
  while (*link != command) link = &(*link)->next;
  *link = command->next;
}

std::array<char**, 7> textsOf(dvconCommand* command) {
  return {&command->recipe, &command->file,       &command->workspace,      &command->part,
          &command->form,   &command->outputName, &command->outputDirectory};
}

}  // namespace

void dvconCommandFileAdd(dvconCommand* command, const char* recipe, const char* file,
                         const char* workspace, const char* part, const char* form,
                         const char* outputName, const char* outputDirectory, int32_t level,
                         bool nested, const dvconCommand* insertAfter) {
  if (dvconRunState.depth >= 0 && level > dvconRunState.depth) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_QUEUE, "Not adding file [%s] - depth=%d\n",
               dpgShown(file), level);
    return;
  }
  if (dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_QUEUE)) {
    char masked[1024];
    dpgPasswordMask(dpgShown(workspace), masked, sizeof masked);
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_QUEUE,
               "Adding file [%s] [%s] [%s] [%s] [%s] [%s] [%s] %d %d\n", dpgShown(file),
               dpgShown(recipe), masked, dpgShown(part), dpgShown(form), dpgShown(outputName),
               dpgShown(outputDirectory), level, nested);
  }

  if (!recipe) recipe = dvconRecipeNameGet();
  if (!outputName) outputName = dvconOutputNameGet();
  if (!outputDirectory && insertAfter) outputDirectory = insertAfter->outputDirectory;
  if (!outputDirectory) outputDirectory = dvconOutputPathGet();
  dvconCommand wanted = {};
  const std::array<const char*, 7> texts = {recipe, file,       workspace,      part,
                                            form,   outputName, outputDirectory};
  for (size_t i = 0; i < texts.size(); i++) *textsOf(&wanted)[i] = const_cast<char*>(texts[i]);
  wanted.parent = command;
  wanted.level = level;
  wanted.nested = nested;

  if (command != &dvconRoot && sameModel(command, &wanted)) {
    monitorQueue("Already added\n");
    return;
  }
  dvconCommand* place = nullptr;
  dvconCommand* last = nullptr;
  for (dvconCommand* entry = command->children; entry; entry = entry->next) {
    if (sameRequest(entry, &wanted)) {
      if (entry->level == 0 || level < entry->level) entry->level = level;
      if (place) {
        unlink(command, entry);
        putBehind(place, entry);
      }
      monitorQueue("Already added\n");
      return;
    }
    if (entry == insertAfter) place = entry;
    last = entry;
  }

  auto* added = static_cast<dvconCommand*>(dpgMalloc(sizeof(dvconCommand)));
  *added = wanted;
  for (char** text : textsOf(added)) *text = dpgStrdup(*text);
  if (place || last) {
    putBehind(place ? place : last, added);
  } else {
    command->children = added;
  }
  dvconRunState.outputName.clear();
}

void dvconCommandFilesCollect(dvconCommand* command) {
  const dvfFile* file = command->structureFile;
  dvconCommand* owner = command;
  const bool linked = file->outputFlags & DVF_OUTPUT_LINK;
  while (owner->parent != &dvconRoot && (linked || owner->nested)) owner = owner->parent;

  for (const dvfSource* source = file->sources; source; source = source->next) {
    if (source->kind == DVF_SOURCE_TEXTURE) {
      dvconCommandFileAdd(&dvconTextures, nullptr, source->path, nullptr, nullptr, nullptr,
                          source->outputName, nullptr, 1, false, nullptr);
    } else if (source->kind == DVF_SOURCE_SEPARATE) {
      dvconCommandFileAdd(owner, nullptr, source->path, source->workspace, source->part,
                          source->form, nullptr, nullptr, source->level + 1, !linked, command);
    }
  }
}

void dvconCommandListFree(dvconCommand* first) {
  while (first) {
    dvconCommand* next = first->next;
    dvconCommandListFree(first->children);
    for (char** text : textsOf(first)) free(*text);
    free(first);
    first = next;
  }
}

void dvconCommandLeave() {
  assert(dvconCurrent != &dvconRoot);
  dvconCurrent = dvconCurrent->parent;
  dvconCommandListFree(dvconCurrent->children);
  dvconCurrent->children = nullptr;
}

void dvconCommandsReset() {
  for (dvconCommand* list : {&dvconRoot, &dvconTextures}) {
    dvconCommandListFree(list->children);
    list->children = nullptr;
  }
  dvconCurrent = &dvconRoot;
}

bool dvconCommandIsTopLevel() { return dvconCurrent->parent == &dvconRoot; }

dvfFile* dvconCommandGetTop() {
  if (!dvconCurrent->nested) return nullptr;
  const dvconCommand* command = dvconCurrent;
  while (command->nested) command = command->parent;
  return command->structureFile;
}

dvfFile* dvconFileCacheGet() {
  if (dvconCurrent == &dvconRoot) return nullptr;
  const dvconCommand* command = dvconCurrent;
  while (command->parent != &dvconRoot) {
    command = command->parent;
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_STRUCTURE_FILES,
               "Current value of dvconFileCache is [%p] \n",
               static_cast<const void*>(command->structureFile));
  }
  return command->structureFile;
}

int32_t dvconLevelGet() { return dvconCurrent->level; }
void dvconLevelSet(int32_t level) { dvconCurrent->level = level; }
