// Converts the states of a model with the host's functions, which are called for each state and its
// items.
#include <span>
#include <string>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/passes.h"
#include "converter/states/annotations.h"
#include "converter/states/build.h"
#include "converter/states/combined.h"
#include "converter/states/filter.h"
#include "converter/states/sections.h"
#include "converter/states/states.h"
#include "converter/states/views.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/state_item.h"

namespace {

// Goes to each call here that takes a road, so sections, looks, annotations and combined states
// are all handled as coming from the same source.
constexpr dtarnStateRoad kHostRoad = DTARN_STATES_FROM_HOST;
constexpr auto kAllWithoutPatterns = dtarnStateFilter::WithoutPatterns::kAll;

// ---- Explode states

struct Explodes {
  dtarnFile* job;
  dtarnStateFilter filter;
};

// Places one component of an explode state in the tree below `root`. A failure costs only this
// component: it is reported, and the caller goes on with the next one, so a state can end up with
// fewer components than the host listed.
void moveComponent(dtarnFile* job, const ZemModelitem* state, const std::string& name,
                   const ZemAsmcomppath& path, dvfStateNode* root) {
  const std::string component = dtarnCompPathToString(path);
  // Starts as the identity matrix, with ones at indices 0, 5, 10 and 15, and is then passed to the
  // host to be filled.
  double m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  const int status = ZemExpldstateAsmcomppathTrfGet(state, &path, m);
  if (status != 0) {
    dpgWarning(1, "Failed to get where ExplodeState[%s] puts component %s, err[%d]\n", name.c_str(),
               component.c_str(), status);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
             "  Component= %s\n    %g %g %g %g   %g %g %g %g   %g %g %g %g   %g %g %g %g\n",
             component.c_str(), m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10],
             m[11], m[12], m[13], m[14], m[15]);
  if (!dtarnStatePlace(job, root, path, m)) {
    dpgWarning(1, "ExplodeState[%s] can't place component %s\n", name.c_str(), component.c_str());
  }
}

// Converts one explode state. It returns 0 on every path, also after a failure, so a state that
// can't be read is reported here and left out rather than passed on as an error.
int dtarnExplStateVisitAction(const ZemModelitem* state, int, void* data) {
  const Explodes& explodes = *static_cast<const Explodes*>(data);
  dtarnFile* job = explodes.job;
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (int status = ZemExpldstateNameGet(state, wide)) {
    dpgWarning(1, "Failed to retrieve ExplodeState name, id[%d], err[%d]\n", state->id, status);
    return 0;
  }
  const std::string name = dtarnNarrow(wide);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "ExlodeState: %s\n", name.c_str());
  dtarnHostArray<ZemAsmcomppath> components;
  int status = ZemExpldstateExplodedcomponentsGet(state, &components.data);
  // The list is measured only after the host has reported success. A failure to measure becomes an
  // error code, so that the check below covers both cases and `count` isn't used without a
  // measured list.
  if (status == 0 && !components.measure()) status = ZEM_TK_GENERAL_ERROR;
  if (status != 0 || !components.data) {
    dpgWarning(1,
               "Failed to retrieve exploded component list for ExplodeState[%s] id[%d] err[%d]\n",
               name.c_str(), state->id, status);
    return 0;
  }
  // The filter is asked only after the components have been read, so the warnings above can also
  // appear for states that it leaves out.
  const dtarnStateUse use = explodes.filter.useOf(name);
  if (use == dtarnStateUse::kNone) return 0;

  dtarnNewState made(DVF_STATE_KIND_EXPLODE, name);
  for (int i = 0; i < components.count; i++) {
    moveComponent(job, state, name, components.data[i], made.root);
  }
  // The explode kind needs both a listing in the filter and the explode flag. With DTARN_STATE_ALL
  // alone, for example, even a listed state is added with the kind unset.
  const bool isListed = use == dtarnStateUse::kListed && (job->stateFlags & DTARN_STATE_EXPLODES);
  // Records the state under its item type and id, the same pair by which convertCombined passes on
  // the items of a combined state.
  dtarnStatesOf(job).add(ZEM_ITEM_EXPLODE_STATE, state->id, made.state);
  made.add(job, isListed ? DVF_STATE_KIND_EXPLODE : DVF_STATE_KIND_UNSET);
  return 0;
}

void convertExplodes(dtarnFile* job) {
  // Either flag is enough. If the flags ask only for simplified representations, for example, no
  // explode state is visited.
  if (!(job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_EXPLODES))) return;
  Explodes explodes = {job, {job, "expldFilterOpt", "expldFilter", kAllWithoutPatterns}};
  if (explodes.filter.skipsAll()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Skipping conversion of all Explode States, since expldFilterOpt is set to NONE.\n");
    return;
  }
  const int status = ZemSolidExpldstateVisit(
      job->model->model, dtarnGuarded<dtarnExplStateVisitAction>, nullptr, &explodes);
  // ZEM_TK_E_NOT_FOUND counts as a model without explode states, not as a failure.
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1,
               "Call to ZemSolidExpldstateVisit failed - cannot convert Explode States (err %d)\n",
               status);
    dtarnVisitFailed(job->model, "ZemSolidExpldstateVisit", status);
  }
}

// ---- Layer states

// Sets whether a converted state shows a layer. `status` is the host's code: -1, 1 and 2 show the
// layer, 3 and 5 hide it. Returns false for any other code.
bool setVisibility(dvfLayer* layer, int status) {
  switch (status) {
    case -1:
    case 1:
      layer->self = layer->child = DVF_LAYER_ON;
      return true;
    // Sets the same two fields as code 1, and the two force fields as well.
    case 2:
      layer->self = layer->selfForce = layer->child = layer->childForce = DVF_LAYER_ON;
      return true;
    // Turns off only the layer itself and leaves `child` as it was, whereas code 5 turns off both.
    case 3:
      layer->self = DVF_LAYER_OFF;
      return true;
    case 5:
      layer->self = layer->child = DVF_LAYER_OFF;
      return true;
    default:
      return false;
  }
}

void convertLayerState(dtarnFile* job, const ZemModelitem& state) {
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (int status = ZemLayerstateNameGet(&state, wide)) {
    dpgWarning(1, "Failed to retrieve layer state name id[%d] err[%d]\n", state.id, status);
    return;
  }
  const std::string name = dtarnNarrow(wide);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "LayerState: %s\n", name.c_str());
  // Only `layers` and `statuses` are read below. The other three take the remaining results of the
  // call.
  dtarnHostArray<ZemModelitem> layers, hidden, shown;
  dtarnHostArray<int> statuses;
  dtarnHostArray<void> unknown;
  int status = ZemLayerstateLayersGet(&state, 0, &layers.data, &statuses.data, &hidden.data,
                                      &shown.data, &unknown.data);
  if (status == 0 && !(layers.measure() && statuses.measure())) status = ZEM_TK_GENERAL_ERROR;
  if (status != 0 || !layers.data || !statuses.data) {
    dpgWarning(1, "Failed to retrieve layers from LayerState[%s] id[%d] err[%d]\n", name.c_str(),
               state.id, status);
    return;
  }
  dtarnNewState made(DVF_STATE_KIND_UNSET, name);
  // A layer and its status belong together by index, so the shorter list sets the limit: with 3
  // layers and 2 statuses, only layers 0 and 1 are converted.
  for (int i = 0; i < layers.count && i < statuses.count; i++) {
    const ZemModelitem& layer = layers.data[i];
    // `wide` can be reused because `name` already holds its own copy of the state's name. A layer
    // whose name can't be read is still added, under the substitute text.
    const std::string layerName =
        ZemModelitemNameGet(&layer, wide) == 0 ? dtarnNarrow(wide) : "Not available";
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "    Layer %d: %d \"%s\" %d \n", i,
               layer.id, layerName.c_str(), statuses.data[i]);
    // The layer is added before its code is checked. With an unknown code it stays in the state,
    // with the values it was created with, and only a warning is given.
    if (!setVisibility(dtarnStateAddLayer(made.root, layerName.c_str()), statuses.data[i])) {
      dpgWarning(1, "Not able to find display status for Layer [%s] [%d]\n", layerName.c_str(),
                 statuses.data[i]);
    }
  }
  dtarnStateAddItemLayers(job, made.root);
  dtarnStatesOf(job).add(ZEM_ITEM_LAYER_STATE, state.id, made.state);
  made.add(job, DVF_STATE_KIND_UNSET);
}

void dtarnLayerStatesConvertHost(dtarnFile* job) {
  dtarnHostArray<ZemModelitem> states;
  int status = ZemLayerstatesGet(job->model->model, &states.data);
  if (status == 0 && !states.measure()) status = ZEM_TK_GENERAL_ERROR;
  // There is no return after a failure. The loop below then relies on `count` being zero.
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Failed to collect LayerStates err[%d]\n", status);
  }
  for (int i = 0; i < states.count; i++) convertLayerState(job, states.data[i]);
}

// ---- Combined states

// A combined state consists of items, such as a view or an explode state. Returns the host's name
// for an item, or "" if there is none.
std::string nameOf(const dtarnFile* job, const ZemModelitem& item) {
  // Filled with zeros, so that a failed call which writes nothing leads to an empty name.
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (item.type == ZEM_ITEM_XSEC) {
    ZemXsec section = {};
    if (ZemXsecGet(job->model->model, item.id, &section) == 0) return dtarnNarrow(section.name);
    dpgWarning(2, "ZemXsecGet Failed while retrieving itemName [%d]\n", item.id);
    return "";
  }
  if (item.type == ZEM_ITEM_VIEW) {
    // The standard view is recognized by its id and gets a fixed name, without asking the host for
    // a view.
    if (item.id == kStandardViewId) return kStandardOrientation;
    ZemView view = nullptr;
    // `status` stays in scope in the else branch, so the name is requested only if the conversion
    // to a view has succeeded.
    if (int status = ZemViewFromModelitemGet(&item, &view)) {
      dpgWarning(2, "Failed to convert modelitem to ZemView err[%d]\n", status);
    } else if ((status = ZemViewNameGet(view, wide)) != 0) {
      dpgWarning(2, "Failed to retrieve view name err[%d]\n", status);
    }
    return dtarnNarrow(wide);
  }
  if (item.type == ZEM_ITEM_APPEARANCE_STATE) return "";  // the name of the converted state is used
  if (int status = ZemModelitemNameGet(&item, wide)) {
    dpgWarning(1, "Failed to get AllState item name itemId[%d], itemType[%d], err[%d]\n", item.id,
               item.type, status);
  }
  return dtarnNarrow(wide);
}

void convertCombined(dtarnFile* job, const dtarnStateFilter& filter, int index,
                     const ZemModelitem& state) {
  int isPublished = 0, isDefault = 0;
  if (int status = ZemCombstateIsPublished(&state, &isPublished)) {
    dpgWarning(1, "ZemCombstateIsPublished failed for combinedState.id [%d] with error[%d]\n",
               state.id, status);
    return;
  }
  // Unpublished states end here, before their items are read, so their looks aren't converted
  // either.
  if (!isPublished) return;
  if (int status = ZemCombstateIsDefault(&state, &isDefault)) {
    dpgWarning(1, "ZemCombstateIsDefault failed for combinedState.id [%d] with error[%d]\n",
               state.id, status);
    // A failed query costs the state only its default mark. The reset also discards whatever the
    // call may have written.
    isDefault = 0;
  }
  char16_t wide[ZEM_NAME_SIZE] = {};
  dtarnHostArray<ZemModelitem> items;
  int sectionOption = 0, explodeShown = 0;
  int status = ZemCombstateDataGet(&state, wide, &items.data, &sectionOption, &explodeShown);
  if (status == 0 && !items.measure()) status = ZEM_TK_GENERAL_ERROR;
  if (status != 0) {
    dpgWarning(1, "ZemCombstateDataGet failed for combined state [%d] with error[%d]\n", state.id,
               status);
    return;
  }
  const std::string name = dtarnNarrow(wide);
  const std::span<const ZemModelitem> parts(items.data, items.count);
  // Looks are converted before the filter is asked, so a published state that the filter rejects
  // still has its appearance states converted.
  for (const ZemModelitem& part : parts) {
    if (part.type == ZEM_ITEM_APPEARANCE_STATE) {
      dtarnCombStateConvertLook(job, kHostRoad, part, state.id, name);
    }
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "Processing All State %d: %s [%d, %d]\n",
             index, name.c_str(), sectionOption, explodeShown);
  if (!filter.accepts(name)) return;

  dtarnCombinedState combined(job, kHostRoad, state.id, name);
  dtarnCombStateAnnotationsProcess(job, kHostRoad, state, combined.state);
  dvconProgressUpdate();
  // Values 0 and 1 leave the sections as they are, 2 and above flip them. This comes before the
  // items are added, because copySection in merge.cpp checks the flag of the target's state while
  // it copies each section.
  if (sectionOption > 1) combined.flipSections();
  for (size_t i = 0; i < parts.size(); i++) {
    // Only the explode item is passed over. The other items of the state are still added.
    if (parts[i].type == ZEM_ITEM_EXPLODE_STATE && explodeShown == 0) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
                 "    Explode state not shown - not merging explode\n");
      continue;
    }
    const std::string part = nameOf(job, parts[i]);
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "    Item [%d]: %d - %s (%d)\n",
               static_cast<int>(i), parts[i].type, part.c_str(), parts[i].id);
    combined.addItem({parts[i].type, parts[i].id, part});
  }
  int isSupplemental = 0;
  // If the query fails, the state is treated as one without supplemental geometry, and no warning
  // is given.
  if (ZemCombstateSupplGeomStateGet(&state, &isSupplemental) == 0 && isSupplemental) {
    combined.addSupplementalLayer();
  }
  combined.add(isDefault != 0);
}

void dtarnCombStatesConvertHost(dtarnFile* job) {
  dtarnHostArray<ZemModelitem> states;
  const int status = ZemMdlCombstatesGet(job->model->model, &states.data);
  // Unlike for layer states, ZEM_TK_E_NOT_FOUND is reported here too. The list is fetched before
  // the filter option is checked, so the warning can appear even if that option is NONE.
  if (status != 0 || !states.data || !states.measure()) {
    dpgWarning(1, "Failed to collect combined states associated with model. (err %d)\n", status);
    return;
  }
  if (!dtarnCombStatesWanted(job)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Skipping conversion of all States, since allStateFilterOpt is set to NONE.\n");
    return;
  }
  const dtarnStateFilter filter(job, "allStateFilterOpt", "allStateFilter", kAllWithoutPatterns);
  for (int i = 0; i < states.count; i++) convertCombined(job, filter, i, states.data[i]);
}

}  // namespace

// Runs the conversions in order and returns 1 whatever they report. Combined states come last,
// because their items refer to explode and layer states by type and id, and these are recorded by
// the earlier steps.
int dtarnFileConvertHostStates(dtarnFile* job) {
  const dtarnModel* model = job->model;
  // An assembly has its simplified representations converted whatever the flags are, a part only
  // if one of the two flags is set. With `stateFlags` at 0, for example, only the assembly gets
  // them.
  if (dtarnModelIsAssembly(model) ||
      (dtarnModelIsPart(model) && (job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS)))) {
    dtarnModelConvertSimpreps(job);
  }
  convertExplodes(job);
  dtarnSectionsConvert(job, kHostRoad);
  if (job->stateFlags & DTARN_STATE_ALL) {
    dtarnLayerStatesConvertHost(job);
    dtarnCombStatesConvertHost(job);
  }
  return 1;
}
