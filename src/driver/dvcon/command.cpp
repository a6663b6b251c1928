#include "driver/dvcon/command.h"

#include <array>
#include <cassert>
#include <cstdlib>
#include <cstring>
#include <string>
#include <unordered_map>

#include "driver/dvcon/state.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

dvconCommand dvconRoot;
dvconCommand dvconTextures;
dvconCommand* dvconCurrent = &dvconRoot;

struct dvconQueue {
  std::unordered_map<std::string, dvconCommand*> entries;
  dvconCommand* last;
};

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

void putBehind(dvconCommand* place, dvconCommand* command) {
  command->next = place->next;
  place->next = command;
}

std::array<char**, 7> textsOf(dvconCommand* command) {
  return {&command->recipe, &command->file,       &command->workspace,      &command->part,
          &command->form,   &command->outputName, &command->outputDirectory};
}

// Returns a text that is the same for equal requests, and only for these.
std::string keyOf(dvconCommand* command) {
  std::string key = command->nested ? "1" : "0";
  for (char** text : textsOf(command)) {
    key += *text ? "+" : "-";
    if (*text) key.append(*text, strlen(*text) + 1);
  }
  return key;
}

// Moves the request `entry` forward in the list, to the place right after `place`. Does nothing if
// `entry` comes before `place`.
void moveUp(dvconQueue* queue, dvconCommand* place, dvconCommand* entry) {
  dvconCommand* before = place;
  while (before && before->next != entry) before = before->next;
  if (!before || before == place) return;
  before->next = entry->next;
  if (queue->last == entry) queue->last = before;
  putBehind(place, entry);
}

// Returns whether a structure file, the list of a product's components, already contains a model.
// `path` is the file of the model. Its other names, such as the workspace, are in `model`, which is
// a request or an entry for a source file.
template <class Model>
bool hasModel(dvfFile* file, const Model* model, const char* path) {
  return dvfFileFindSource(file, DVF_SOURCE_MODEL, path, model->workspace, model->part, model->form,
                           nullptr, false) != nullptr;
}

void monitorWanted(const dvconWanted& wanted) {
  if (!dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_QUEUE)) return;
  char workspace[1024];
  dpgPasswordMask(dpgShown(wanted.workspace), workspace, sizeof workspace);
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_QUEUE,
             "Adding file [%s] [%s] [%s] [%s] [%s] [%s] [%s] %d %d\n", dpgShown(wanted.file),
             dpgShown(wanted.recipe), workspace, dpgShown(wanted.part), dpgShown(wanted.form),
             dpgShown(wanted.outputName), dpgShown(wanted.outputDirectory), wanted.level,
             wanted.nested);
}

// Returns a request for what `wanted` describes. A recipe, output name or output folder that is
// missing there is that of the run, except that the request `asking`, which may be null, can have
// an output folder of its own. The texts aren't copied, so the result is only valid as long as they
// are.
dvconCommand requestFor(const dvconWanted& wanted, const dvconCommand* asking) {
  const char* folder = wanted.outputDirectory;
  if (!folder && asking) folder = asking->outputDirectory;
  const std::array<const char*, 7> texts = {
      wanted.recipe ? wanted.recipe : dvconRecipeNameGet(),
      wanted.file,
      wanted.workspace,
      wanted.part,
      wanted.form,
      wanted.outputName ? wanted.outputName : dvconOutputNameGet(),
      folder ? folder : dvconOutputPathGet()};
  dvconCommand request = {};
  for (size_t i = 0; i < texts.size(); i++) *textsOf(&request)[i] = const_cast<char*>(texts[i]);
  request.level = wanted.level;
  request.nested = wanted.nested;
  return request;
}

void clearChildren(dvconCommand* command) {
  dvconCommandListFree(command->children);
  command->children = nullptr;
  delete command->queue;
  command->queue = nullptr;
}

}  // namespace

void dvconCommandFileAdd(dvconCommand* command, const dvconWanted& wanted,
                         const dvconCommand* insertAfter) {
  if (dvconRunState.depth >= 0 && wanted.level > dvconRunState.depth) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_QUEUE, "Not adding file [%s] - depth=%d\n",
               dpgShown(wanted.file), wanted.level);
    return;
  }
  monitorWanted(wanted);

  dvconCommand request = requestFor(wanted, insertAfter);
  request.parent = command;
  if (command != &dvconRoot && sameModel(command, &request)) {
    monitorQueue("Already added\n");
    return;
  }
  if (!command->children) {
    delete command->queue;
    command->queue = new dvconQueue();
  }
  dvconQueue* queue = command->queue;
  const bool follows = insertAfter && insertAfter->parent == command;
  dvconCommand* place = follows ? const_cast<dvconCommand*>(insertAfter) : nullptr;
  dvconCommand*& known = queue->entries[keyOf(&request)];
  if (known) {
    if (known->level == 0 || wanted.level < known->level) known->level = wanted.level;
    if (place) moveUp(queue, place, known);
    monitorQueue("Already added\n");
    return;
  }
  auto* added = static_cast<dvconCommand*>(dpgMalloc(sizeof(dvconCommand)));
  *added = request;
  for (char** text : textsOf(added)) *text = dpgStrdup(*text);
  if (!place) place = queue->last;
  if (place) {
    putBehind(place, added);
  } else {
    command->children = added;
  }
  if (place == queue->last) queue->last = added;
  known = added;
  dvconRunState.outputName.clear();
}

void dvconCommandFilesCollect(dvconCommand* command) {
  const dvfFile* file = command->structureFile;
  dvconCommand* owner = command;
  const bool linked = file->outputFlags & DVF_OUTPUT_LINK;
  while (owner->parent != &dvconRoot && (linked || owner->nested)) owner = owner->parent;
  const auto isConverted = [&](const dvfSource* source) {
    return command->nested && owner->structureFile &&
           hasModel(owner->structureFile, source, source->path);
  };

  for (const dvfSource* source = file->sources; source; source = source->next) {
    if (source->kind == DVF_SOURCE_TEXTURE) {
      dvconCommandFileAdd(&dvconTextures, {.file = source->path, .outputName = source->outputName});
    } else if (source->kind == DVF_SOURCE_SEPARATE && !isConverted(source)) {
      dvconCommandFileAdd(owner,
                          {.recipe = command->recipe,
                           .file = source->path,
                           .workspace = source->workspace,
                           .part = source->part,
                           .form = source->form,
                           .level = source->level + 1,
                           .nested = !linked},
                          command);
    }
  }
}

void dvconCommandSkipConverted() {
  dvfFile* owner = dvconCommandGetTop();
  dvconQueue* queue = dvconCurrent->parent->queue;
  while (dvconCommand* next = dvconCurrent->next) {
    if (!owner || !next->nested || !hasModel(owner, next, next->file)) return;
    queue->entries.erase(keyOf(next));
    if (queue->last == next) queue->last = dvconCurrent;
    dvconCurrent->next = next->next;
    next->next = nullptr;
    dvconCommandListFree(next);
  }
}

void dvconCommandListFree(dvconCommand* first) {
  while (first) {
    dvconCommand* next = first->next;
    dvconCommandListFree(first->children);
    for (char** text : textsOf(first)) free(*text);
    delete first->queue;
    free(first);
    first = next;
  }
}

void dvconCommandLeave() {
  assert(dvconCurrent != &dvconRoot);
  dvconCurrent = dvconCurrent->parent;
  clearChildren(dvconCurrent);
}

void dvconCommandsReset() {
  clearChildren(&dvconRoot);
  clearChildren(&dvconTextures);
  dvconCurrent = &dvconRoot;
}

int32_t dvconCommandsWaitingGet() {
  const dvconCommand* command = dvconCurrent;
  while (command != &dvconRoot && command->parent != &dvconRoot) command = command->parent;
  int32_t count = 0;
  command = command == &dvconRoot ? dvconRoot.children : command->next;
  for (; command; command = command->next) count++;
  return count;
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
