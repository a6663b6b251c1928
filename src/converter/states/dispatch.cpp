// Decides which views and states are converted, from the job's options and the kind of model.
#include <algorithm>
#include <filesystem>
#include <string>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/passes.h"
#include "converter/states/build.h"
#include "converter/states/filter.h"
#include "converter/states/states.h"
#include "converter/states/steps.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/source.h"
#include "structure/dvf/states/pmi_state.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

namespace {

constexpr uint32_t kAuthorStates =
    DTARN_STATE_ALL | DTARN_STATE_SIMPREPS | DTARN_STATE_EXPLODES | DTARN_STATE_SECTIONS;

bool isHarness(const dtarnModel* model) {
  int flag = 0;
  return ZemHarnessCheck(model->model, &flag) == 0 && flag;
}

// Returns whether the job converts the model in a certain simplified representation, which leaves
// out some components.
bool showsRepresentation(const dtarnFile* job) {
  const dvfSource* source = job->file->rootSource;
  if (!source || !source->form || !*source->form) return false;
  // While a process assembly is converted, the host shows all of its components.
  const bool isProcess = job->model->featureFlags & DTARN_FEATURE_PROCESS;
  ZemSimprep simprep = dtarnState.simprep;
  int isDefault = 0;
  return (isProcess ? dtarnState.simprepNamed
                    : ZemSimprepActiveGet(job->model->model, &simprep) == 0) &&
         ZemSimprepIsDefault(&simprep, &isDefault) == 0 && !isDefault;
}

int addName(const ZemModelitem* state, int, void* names) {
  char16_t name[ZEM_NAME_SIZE] = {};
  if (ZemModelitemNameGet(state, name) == 0) {
    static_cast<std::vector<std::string>*>(names)->push_back(dtarnNarrow(name));
  }
  return 0;
}

int addSectionName(const ZemXsec* section, int, void* names) {
  static_cast<std::vector<std::string>*>(names)->push_back(dtarnNarrow(section->name));
  return 0;
}

// States say something about the whole product. So a job for a simplified representation, which
// leaves out some components, doesn't convert them. Warns of that, with their names.
void warnOfForm(const dtarnFile* job) {
  const ZemMdl model = job->model->model;
  std::vector<std::string> names;
  dtarnHostArray<ZemModelitem> combined;
  if ((job->stateFlags & DTARN_STATE_ALL) && dtarnCombStatesWanted(job) &&
      ZemMdlCombstatesGet(model, &combined.data) == 0 && combined.measure()) {
    for (int i = 0; i < combined.count; i++) addName(&combined.data[i], 0, &names);
  }
  if (job->stateFlags & DTARN_STATE_EXPLODES) {
    ZemSolidExpldstateVisit(model, dtarnGuarded<addName>, nullptr, &names);
  }
  if (job->stateFlags & DTARN_STATE_SECTIONS) {
    ZemSolidXsecVisit(model, dtarnGuarded<addSectionName>, nullptr, &names);
  }
  if (job->stateFlags & DTARN_STATE_SIMPREPS) {
    ZemSolidSimprepVisit(model, nullptr, dtarnGuarded<addName>, &names);
  }
  if (names.empty()) return;
  std::string list;
  for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
  dpgWarning(
      1, "The result shows a simplified representation of %s, so it has none of its states: %s\n",
      job->model->fileName.c_str(), list.c_str());
}

void convertForOldViewers(dtarnFile* job) {
  if (job->stateFlags & DTARN_STATE_VIEWS) dtarnModelConvertViews(job);
  const dvfSource* source = job->file->rootSource;
  const bool namesForm = source && source->form && *source->form;
  if (dtarnModelIsAssembly(job->model) && (job->stateFlags & DTARN_STATE_SIMPREPS) && !namesForm) {
    dtarnModelConvertSimpreps(job);
  }
}

bool haveViews(const dvfAssembly* node) {
  for (const dvfStateItem* item = dvfAssemblyDetailsGet(node).stateItems; item; item = item->next) {
    const dvfState* state = item->group ? item->group->states : nullptr;
    if (state && state->nodes.first && dvfStateNodeDetailsGet(state->nodes.first).views)
      return true;
  }
  return false;
}

// Warns that viewers can't restore the pan and zoom of the states. They aren't known if the host
// has only one model in memory at a time, never the whole product. `aim` is a word of the message,
// which comes before "get correct Pan/Zoom".
void warnOfMode(const dtarnModel* model, const char* aim) {
  if (model->mode != DTARN_MODE_MINIMUM || !haveViews(model->node)) return;
  const bool isPositioning = dvconSingleLevelModeGet() == DVCON_LEVELS_VIEW_SINGLE;
  dpgWarning(1,
             "Pan/Zoom for Author states will be ignored in [%s] mode. Publish as [%s] mode %s get "
             "correct Pan/Zoom for Author states\n",
             isPositioning ? "Positioning Assembly" : "Minimum memory",
             isPositioning ? "Extended Positioning/Non-Positioning Assembly" : "Component/Full",
             aim);
}

void convertStates(dtarnFile* job) {
  if (job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_VIEWS)) dtarnModelConvertViews(job);
  const bool areWanted = job->stateFlags & kAuthorStates;
  if (areWanted && showsRepresentation(job)) {
    warnOfForm(job);
  } else if (areWanted) {
    const bool asksHost =
        drcpFileGetInteger(job->file->recipe->adapter, "useViewManagerTK", 0) != 0;
    asksHost ? dtarnFileConvertHostStates(job) : dtarnFileConvertNDStates(job);
    warnOfMode(job->model, asksHost ? "to" : "in order to");
  }
  dtarnStatesFinish(job);
}

// Removes what the states say about components. This is necessary when the product is written
// without its components. Exploded views and representations say nothing else, so they are deleted.
void forgetComponents(dvfAssembly* node) {
  for (dvfStateItem *item = dvfAssemblyDetailsGet(node).stateItems, *next; item; item = next) {
    next = item->next;
    if (item->kind == DVF_STATE_KIND_EXPLODE || item->kind == DVF_STATE_KIND_REPRESENTATION ||
        item->kind == DVF_STATE_KIND_OLD_REPRESENTATION) {
      dvfStateItemDelete(item);
      continue;
    }
    for (dvfState* state = item->group ? item->group->states : nullptr; state;
         state = dvfStateNext(state)) {
      for (dvfStateNode* root = state->nodes.first; root; root = root->next) {
        while (root->children.first) dvfStateNodeDelete(root->children.first);
      }
    }
  }
}

// Deletes an entry of a state and those below it. Their annotations are added to the entry `merged`.
void mergeEntry(dvfStateNode* entry, dvfStateNode* merged) {
  while (dvfStateNode* below = entry->children.first) mergeEntry(below, merged);
  while (dvfPmiState* annotation = dvfStateNodeDetailsGet(entry).annotations) {
    dvfStateNodeAddPmi(merged, annotation);
  }
  dvfStateNodeDelete(entry);
}

// The components of an embedded assembly become a part of its shape. Removes what a state says about
// them, except for their annotations, which the assembly has then. `entry` is the state's entry for
// the component `node`.
void forgetMerged(const dvfAssembly* node, dvfStateNode* entry) {
  if (dvfAssemblyGetMergeFlag(node)) {
    while (dvfStateNode* below = entry->children.first) mergeEntry(below, entry);
  }
  if (!entry->children.first) return;
  for (const dvfAssembly* child = dvfAssemblyFirstComponent(node); child;
       child = child->nextSibling) {
    dvfStateNode* below = child->id ? dvfStateFindChild(entry, child->id, false) : nullptr;
    if (below) forgetMerged(child, below);
  }
}

void forgetMergedComponents(const dtarnFile* job) {
  dvfAssemblyIter iter;
  dvfAssemblyIterInit(&iter, job->file->libraries);
  const dvfAssembly* embedded = job->file->libraries;
  while (embedded && !dvfAssemblyGetMergeFlag(embedded)) embedded = dvfAssemblyIterNext(&iter);
  if (!embedded) return;
  const dvfAssembly* top = job->model->node;
  for (const dvfStateItem* item = dvfAssemblyDetailsGet(top).stateItems; item; item = item->next) {
    dvfState* state = item->group ? item->group->states : nullptr;
    for (; state; state = dvfStateNext(state)) {
      for (dvfStateNode* root = state->nodes.first; root; root = root->next) {
        forgetMerged(top, root);
      }
    }
  }
}

// Returns whether a state of the node says something about components, such as where they are.
bool haveComponents(const dvfAssembly* node) {
  for (const dvfStateItem* item = dvfAssemblyDetailsGet(node).stateItems; item; item = item->next) {
    const dvfState* state = item->group ? item->group->states : nullptr;
    for (; state; state = dvfStateNext(state)) {
      for (const dvfStateNode* root = state->nodes.first; root; root = root->next) {
        if (root->children.first) return true;
      }
    }
  }
  return false;
}

// The recipe can sort the components of an assembly by attributes such as the material. Then there
// are further nodes between the assembly and its components. Unlike components, these nodes have no
// ids, and unlike the node that defines a model, they have no source. Returns whether there are
// any.
bool areSorted(const dvfFile* file) {
  dvfAssemblyIter iter;
  dvfAssemblyIterInit(&iter, file->libraries);
  for (const dvfAssembly* node = file->libraries; node; node = dvfAssemblyIterNext(&iter)) {
    const dvfAssembly* above = node->parent;
    if (node->id && above && !above->id && !above->source) return true;
  }
  return false;
}

// States name components by the ids that lead to them, so they don't reach sorted components.
void warnOfSorting(const dtarnFile* job) {
  if (!haveComponents(job->model->node) || !areSorted(job->file)) return;
  dpgWarning(1,
             "The states of %s can't hide, move or colour its components, because the recipe sorts "
             "these by attributes (attrFlag 16)\n",
             job->model->fileName.c_str());
}

// A component can have a structure file of its own, to which that of the product is linked. This file
// has no states. Warns if it replaces the result of an earlier job for the component alone, which
// had some.
void warnOfReplacedStates(const dtarnFile* job) {
  const dvfFile* file = job->file;
  const bool isLinked = job->depth == 1 && (file->outputFlags & DVF_OUTPUT_LINK);
  if (!isLinked || job->stateFlags == 0 || !dvfWriters.structureContents) return;
  const std::string path = dvfFileOutputPath(file, file->outputName, "kss");
  dvfStructureContents earlier;
  if (!std::filesystem::is_regular_file(path) ||
      !dvfWriters.structureContents(path.c_str(), &earlier) ||
      std::none_of(earlier.shapes.begin(), earlier.shapes.end(),
                   [](const std::string& name) { return name.ends_with(".ksa"); })) {
    return;
  }
  dpgWarning(1,
             "%s becomes a part of a larger product and loses the states that it had: convert the "
             "product into another folder to keep them\n",
             path.c_str());
}

}  // namespace

int dtarnModelConvertStates(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!model->model || !(dtarnModelIsAssembly(model) || dtarnModelIsPart(model))) return 0;
  if (dvconLevelGet() != 1) {
    warnOfReplacedStates(job);
    if (!dtarnState.subAssemblySimpreps) return 0;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Converting Simpreps for SubAssembly %s\n", model->fileName.c_str());
    dtarnModelConvertSimpreps(job);
    return 0;
  }
  dtarnState.subAssemblySimpreps = false;  // until a representation of the product names another
  if (job->stateFlags == 0) return 0;
  const dregNode* recipe = job->file->recipe->adapter;
  if (drcpFileGetInteger(recipe, "convHarnessAuthorState", 1) != 0 && isHarness(model)) {
    job->stateFlags = 0;
    return 0;
  }
  dvconStageReport(DVF_STAGE_LONG, "Converting Author States");
  if (job->file->outputLevel < DVF_LEVEL_ED_V2A) {
    convertForOldViewers(job);
  } else {
    convertStates(job);
  }
  dvconProgressComplete();
  if (dtarnModelIsAssembly(model) && !(job->file->outputFlags & DVF_OUTPUT_SUB_COMPONENT)) {
    forgetComponents(model->node);
    return 0;
  }
  if ((model->featureFlags & DTARN_FEATURE_PROCESS) && (job->stateFlags & DTARN_STATE_PROCESS)) {
    dtarnProcessConvert(job);
  }
  forgetMergedComponents(job);
  warnOfSorting(job);
  return 0;
}
