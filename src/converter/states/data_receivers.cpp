// Receives and converts the host's neutral data, which describe all states of a model. There is a
// receiver for each kind of state.
//
// Any handle in the host's objects may be null, and any number may be unset.
#include <iterator>
#include <memory>
#include <stdexcept>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/states/data.h"
#include "converter/states/filter.h"
#include "converter/states/views.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "neutral/runtime/ndregistry.h"
#include "neutral/runtime/ndtypedprop.h"
#include "neutral/schema/representations.h"
#include "neutral/schema/states.h"
#include "neutral/schema/views.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

namespace {

// ---- Reading the host's objects

// Calls use(element, index) for each element of a list of the host. Leaves out elements that are
// null.
template <class List, class Use>
void forEach(const xrchandle<List>& list, Use use) {
  const int count = xisobject(list) ? list->getarraysize() : 0;
  for (int i = 0; i < count; i++) {
    const auto element = list->get(i);
    if (xisobject(element)) use(element, i);
  }
}

// Sets `path` to the path of a component. `ids` are the components that lead to it from the job's
// model. Returns false after a warning if there is no such component. The warning names the state:
// `what` is its kind, such as "SimpRep", and `name` its name.
bool readPath(dtarnFile* job, const xrchandle<xintsequence>& ids, const char* what,
              const std::string& name, ZemAsmcomppath* path) {
  const int count = xisobject(ids) ? ids->getarraysize() : -1;
  if (count < 0 || count > static_cast<int>(std::size(path->ids))) {
    dpgWarning(1, "%s \"%s\" names no component in one of its rules\n", what, name.c_str());
    return false;
  }
  *path = dtarnStatePath(job, nullptr, 0);
  for (int i = 0; i < count; i++) path->ids[path->count++] = ids->get(i);
  return dtarnStateCheckPath(*path, what, name.c_str());
}

std::string spaced(const ZemAsmcomppath& path) {
  std::string text;
  for (int i = 0; i < path.count; i++) text += " " + std::to_string(path.ids[i]);
  return text;
}

void monitorRule(int index, int type, int rep, const ZemAsmcomppath& path) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
             "  Rule %d: Type %d: Rep: %d Path %d:%s\n", index, type, rep, path.count,
             spaced(path).c_str());
}

void showRoot(dvfStateNode* root) {
  root->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE;
}

// ---- Explode states

// Reads the new placement of a component. The vectors of `frame` are its axes and its origin.
// Returns false when one of them isn't set.
bool readFrame(const xrchandle<ND_BaseMatrix43_L01>& frame, double matrix[16]) {
  if (!xisobject(frame)) return false;
  const xrchandle<ND_BaseVector_L01> vectors[] = {frame->getX_Vect(), frame->getY_Vect(),
                                                  frame->getZ_Vect(), frame->getOrigin_Coords()};
  for (int i = 0; i < 4; i++) {
    if (!xisobject(vectors[i])) return false;
    const double values[] = {vectors[i]->getX_Point(), vectors[i]->getY_Point(),
                             vectors[i]->getZ_Point()};
    for (int k = 0; k < 3; k++) {
      if (xany(values[k]).isNil() || xany(values[k]).isUninit()) return false;
      matrix[i < 3 ? k * 4 + i : 12 + k] = values[k];
    }
  }
  matrix[3] = matrix[7] = matrix[11] = 0;
  matrix[15] = 1;
  return true;
}

void dtarnNDExplStatesReceive(dtarnStateContext* context, ND_ExplStates_L01* states) {
  dtarnFile* job = context->job;
  if (!(job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_EXPLODES))) return;
  const dtarnStateFilter filter(job, "expldFilterOpt", "expldFilter");
  if (filter.skipsAll()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Skipping conversion of all Explode States, since expldFilterOpt is set to NONE.\n");
    return;
  }
  forEach(states->getExplStatesArr(), [&](const xrchandle<ND_ExplStateRule_L01>& state, int) {
    const std::string name = state->getName().c_str();
    const dtarnStateUse use = filter.useOf(name);
    if (use == dtarnStateUse::kNone) return;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "ExlodeState: %s\n", name.c_str());
    dtarnNewState made(DVF_STATE_KIND_EXPLODE, name);
    forEach(state->getExpStateCompArr(), [&](const xrchandle<ND_ExplState_Member_L01>& member,
                                             int) {
      ZemAsmcomppath path;
      if (!readPath(job, member->getMembPath(), "Explode state", name, &path)) return;
      double m[16];
      if (!readFrame(member->getMembLocalSys(), m) || !dtarnStatePlace(job, made.root, path, m)) {
        dpgWarning(1, "ExplodeState[%s] has no place for component %s\n", name.c_str(),
                   dtarnCompPathToString(path).c_str());
        return;
      }
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE,
                 "  Component:%s\n    %g %g %g %g   %g %g %g %g   %g %g %g %g   %g %g %g %g\n",
                 spaced(path).c_str(), m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9],
                 m[10], m[11], m[12], m[13], m[14], m[15]);
    });
    const bool isListed = use == dtarnStateUse::kListed && (job->stateFlags & DTARN_STATE_EXPLODES);
    dtarnStatesOf(job).add(ZEM_ITEM_EXPLODE_STATE, state->getId(), made.state);
    made.add(job, isListed ? DVF_STATE_KIND_EXPLODE : DVF_STATE_KIND_UNSET);
  });
}

// ---- Layer states

void addStatus(dvfStateNode* root, const xrchandle<ND_LayerStatus_L01>& status, int index) {
  const xstring name = status->getName();
  const int shown = status->getDisplayStatus();
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "    Layer %d: %d \"%s\" %d %d\n", index,
             status->getId(), name.c_str(), shown, status->getType());
  dvfLayer* layer = dtarnStateAddLayer(root, name.c_str());
  switch (shown) {
    case 1:
      layer->self = layer->child = DVF_LAYER_ON;
      break;
    case 2:
      layer->self = layer->selfForce = layer->child = layer->childForce = DVF_LAYER_ON;
      break;
    case 3:
    case 4:
      layer->self = layer->child = DVF_LAYER_OFF;
      break;
    default:
      dpgWarning(1, "Not able to find display status for Layer [%s]\n", name.c_str());
  }
}

void dtarnNDLayerStatesReceive(dtarnStateContext* context, ND_LayerStates_L01* states) {
  dtarnFile* job = context->job;
  if (!(job->stateFlags & DTARN_STATE_ALL)) return;
  forEach(states->getLayerStateList(), [&](const xrchandle<ND_LayerStateItem_L01>& state,
                                           int index) {
    const auto statuses = state->getLayerStatusList();
    if (!xisobject(statuses)) return;
    const std::string name = state->getName().c_str();
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "LayerState %d: %s\n", index,
               name.c_str());
    dtarnNewState made(DVF_STATE_KIND_UNSET, name);
    forEach(statuses, [&](const auto& status, int layer) { addStatus(made.root, status, layer); });
    dtarnStateAddItemLayers(job, made.root);
    dtarnStatesOf(job).add(ZEM_ITEM_LAYER_STATE, state->getId(), made.state);
    made.add(job, DVF_STATE_KIND_UNSET);
  });
}

// ---- Named views

// The named views of the model have already been converted with the host's functions (views.h). But
// combined states refer to a view by the id that it has in the neutral data, the host's description
// of all states. So this function adds the converted views to the table of converted states under
// these ids.
void dtarnNDNamedViewsReceive(dtarnStateContext* context, ND_NamedViewSet_L01* views) {
  dtarnFile* job = context->job;
  if (!(job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_VIEWS))) return;
  forEach(views->getNamedViewList(), [&](const xrchandle<ND_NamedView_L01>& view, int index) {
    const xstring name = view->getName();
    dvfViewState* found = dtarnViewFind(job, name.c_str());
    if (found) dtarnStatesOf(job).addView(view->getId(), found);
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "NamedView %d: %s (%p)\n", index,
               name.c_str(), static_cast<void*>(found));
  });
}

// ---- Styles

void setModes(dvfStateNode* entry, dvfRenderMode mode) {
  entry->flags &= ~(DVF_STATE_NODE_SELF_MODE | DVF_STATE_NODE_CHILD_MODE);
  entry->flags |= mode << DVF_STATE_NODE_SELF_MODE_SHIFT | mode << DVF_STATE_NODE_CHILD_MODE_SHIFT;
}

void applyStyle(dvfStateNode* entry, int type, int rep, const std::string& name) {
  enum { HIDE = 1, DRAW = 2 };
  if (type == HIDE) return dtarnStateShow(entry, false);
  switch (rep) {
    case 1:
      return setModes(entry, DVF_RENDER_WIREFRAME);
    case 2:
      return setModes(entry, DVF_RENDER_HIDDEN_GREY);
    case 3:
      return setModes(entry, DVF_RENDER_HIDDEN_REMOVED);
    case 4:
      return setModes(entry, DVF_RENDER_SHADED);
    case 5:
      return setModes(entry, DVF_RENDER_TRANSPARENT);
    case 6:
      if (type == DRAW) dtarnStateShow(entry, true);
      return;
    default:
      dpgWarning(1, "Not able to find render type for Style [%s]\n", name.c_str());
  }
}

void dtarnNDStylesReceive(dtarnStateContext* context, ND_StylesArray_L01* styles) {
  dtarnFile* job = context->job;
  if (!(job->stateFlags & DTARN_STATE_ALL)) return;
  forEach(styles->getStylesArray(), [&](const xrchandle<ND_Style_L01>& style, int index) {
    const std::string name = style->getStyleName().c_str();
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "StylesArray %d: %s\n", index,
               name.c_str());
    dtarnNewState made(DVF_STATE_KIND_UNSET, name);
    forEach(style->getRules(), [&](const xrchandle<ND_StyleRule_L01>& rule, int place) {
      const auto action = rule->getAction();
      ZemAsmcomppath path;
      if (!xisobject(action) || !readPath(job, rule->getRefDesignator(), "Style", name, &path)) {
        return;
      }
      monitorRule(place, action->getType(), action->getRep(), path);
      applyStyle(dtarnStateEntry(made.root, path), action->getType(), action->getRep(), name);
    });
    showRoot(made.root);
    dtarnStatesOf(job).add(ZEM_ITEM_STYLE, style->getStyleId(), made.state);
    made.add(job, DVF_STATE_KIND_UNSET);
  });
}

// ---- Simplified representations

// Applies one rule of a simplified representation: such a rule hides or replaces a component.
// `index` is the number of the rule, for the log. `root` is the entry of the converted state for
// the whole product. Returns false after a warning when the rule, and so the whole representation,
// can't be converted.
bool applyRule(dtarnFile* job, const xrchandle<ND_SimpRepRule_L01>& rule, int index,
               const std::string& name, dvfStateNode* root) {
  enum { DRAW = 1, HIDE = 2, SUBSTITUTE = 3, DRAW_NOTHING = 4 };
  const auto action = rule->getAction();
  if (!xisobject(action)) return true;
  const int type = action->getType(), rep = action->getRep();
  if (type == SUBSTITUTE) {
    dpgWarning(1, "SimpRep \"%s\" has a substitution - cannot convert\n", name.c_str());
    return false;
  }
  ZemAsmcomppath path;
  if (!readPath(job, rule->getRefDesignator(), "SimpRep", name, &path)) return true;
  monitorRule(index, type, rep, path);
  const bool isHidden = type == HIDE || (type == DRAW && rep == DRAW_NOTHING);
  dtarnStateShow(dtarnStateEntry(root, path), !isHidden);
  return true;
}

void dtarnNDSimpRepsReceive(dtarnStateContext* context, ND_SimpRepArray_L01* simpreps) {
  dtarnFile* job = context->job;
  if (!(job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS)) ||
      !dtarnSimprepsAreInData(job)) {
    return;
  }
  const dtarnStateFilter filter(job, "simpRepFilterOpt", "simpRepFilter");
  forEach(simpreps->getSimpRepsArray(), [&](const xrchandle<ND_SimpRep_L01>& simprep, int index) {
    const std::string name = simprep->getSimpRepName().c_str();
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "SimpRep %d: %s\n", index,
               name.c_str());
    dtarnNewState made(DVF_STATE_KIND_REPRESENTATION, name);
    bool isPossible = true;
    forEach(simprep->getRules(), [&](const xrchandle<ND_SimpRepRule_L01>& rule, int place) {
      isPossible = isPossible && applyRule(job, rule, place, name, made.root);
    });
    if (!isPossible) return;
    showRoot(made.root);
    dtarnStatesOf(job).add(ZEM_ITEM_SIMPREP, simprep->getSimpRepId(), made.state);
    const bool isAccepted = filter.accepts(name);
    if (!isAccepted) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE, "Simprep %s filtered out\n",
                 name.c_str());
    }
    const bool isListed = isAccepted && (job->stateFlags & DTARN_STATE_SIMPREPS);
    dvfStateItem* item =
        made.add(job, isListed ? DVF_STATE_KIND_REPRESENTATION : DVF_STATE_KIND_UNSET);
    dvfStateItemSetLabel(item, std::to_string(simprep->getSimpRepId()).c_str());
  });
}

// ---- Combined states

// A combined state is a view that the author has saved. The host has described it in its neutral
// data, together with all other states, but not completely. So this function reads the rest with
// the host's functions. Returns false when the author hasn't published the state, which is left out
// then.
bool askHost(dtarnFile* job, dtarnCombStateSummary* summary) {
  const int32_t id = summary->state.id;
  if (int status =
          ZemModelitemInit(job->model->model, id, ZEM_ITEM_COMBINED_STATE, &summary->state)) {
    dpgWarning(1, "ZemModelitemInit failed to get combined state with error[%d]\n", status);
    return false;
  }
  int isPublished = 0, flag = 0;
  if (int status = ZemCombstateIsPublished(&summary->state, &isPublished)) {
    dpgWarning(1, "ZemCombstateIsPublished failed for combinedState.id [%d] with error[%d]\n", id,
               status);
  }
  if (!isPublished) return false;
  if (int status = ZemCombstateIsDefault(&summary->state, &flag)) {
    dpgWarning(1, "ZemCombstateIsDefault failed for combined state [%d] with error[%d]\n", id,
               status);
  } else {
    summary->isDefault = flag != 0;
  }

  char16_t name[ZEM_NAME_SIZE] = {};
  dtarnHostArray<ZemModelitem> items;
  int sectionOption = 0, explodeShown = 0;
  if (ZemCombstateDataGet(&summary->state, name, &items.data, &sectionOption, &explodeShown) != 0 ||
      !items.data || !items.measure()) {
    dpgWarning(1, "ZemCombstateDataGet failed for combinedState.id [%d] combinedState.Name [%s]\n",
               id, summary->name.c_str());
    return true;
  }
  summary->name = dtarnCombStateName(job, dtarnNarrow(name));
  if (int status = ZemCombstateSupplGeomStateGet(&summary->state, &flag)) {
    dpgWarning(1, "ZemCombstateSupplGeomStateGet failed for combined state [%d] with error[%d]\n",
               id, status);
  } else {
    summary->showsSupplemental = flag != 0;
  }
  for (int i = 0; i < items.count; i++) {
    if (items.data[i].type != ZEM_ITEM_APPEARANCE_STATE) continue;
    dtarnCombStateConvertLook(job, DTARN_STATES_FROM_DATA, items.data[i], id, summary->name);
  }
  return true;
}

void dtarnNDCombStatesReceive(dtarnStateContext* context, ND_VMCombRep_L05* combined) {
  dtarnFile* job = context->job;
  if (!(job->stateFlags & DTARN_STATE_ALL)) return;
  if (!dtarnCombStatesWanted(job)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Skipping conversion of all States, since allStateFilterOpt is set to NONE.\n");
    return;
  }
  const dtarnStateFilter filter(job, "allStateFilterOpt", "allStateFilter");
  forEach(combined->getCombStateList(), [&](const xrchandle<ND_VMCombState_L05>& state, int index) {
    dtarnCombStateSummary summary;
    summary.state.id = state->getId();
    summary.name = state->getName().c_str();
    if (!askHost(job, &summary) || !filter.accepts(summary.name)) return;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "AllState %d: %s\n", index,
               summary.name.c_str());
    const auto items = state->getBaseTypeList();
    if (!xisobject(items)) return;
    forEach(items, [&summary](const xrchandle<ND_VMBaseType_L05>& item, int) {
      const int type = item->getType();
      if (type == ZEM_ITEM_XSEC && item->getOption() > 1) summary.isSectionFlipped = true;
      if (type == ZEM_ITEM_EXPLODE_STATE) summary.isExplodeShown = item->getOption() != 0;
      summary.items.push_back({type, item->getId(), item->getName().c_str()});
    });
    context->combined.push_back(std::move(summary));
  });
}

// ---- Registration

// The host calls this function with an object that contains states. Passes the object to the
// function `receive`. Reports exceptions, because they must not reach the host.
template <class T, void (*receive)(dtarnStateContext*, T*)>
bool guarded(T* object, const char*) {
  dtarnStateContext* context = dtarnStateReceiver::current;
  return context && dpgGuard(false, [=] {
           try {
             dvconProgressUpdate();
             receive(context, object);
             return true;
           } catch (xthrowable* thrown) {
             const auto held = xrchandle<xthrowable>::adopt(thrown);
             const auto exception = xtryNarrow<cipXException>(held);
             throw std::runtime_error(std::string("The host's data can't be read: ") +
                                      (exception ? exception->getDescription().c_str() : ""));
           }
         });
}

template <class T, void (*receive)(dtarnStateContext*, T*)>
std::unique_ptr<ndpropagator> receiver() {
  return std::make_unique<ndxtypedprop_cb<T>>(guarded<T, receive>);
}
// The host describes states by objects and passes each of them to a receiver. Returns a receiver
// that does nothing with the object itself. It is for objects in an old format, which only contain
// objects in newer formats. These have receivers of their own.
template <class T>
std::unique_ptr<ndpropagator> head() {
  return std::make_unique<ndxtypedprop_cb<T>>(nullptr);
}

std::unique_ptr<ndregistry> makeReceivers(bool withSimpreps) {
  auto made = std::make_unique<ndregistry>();
  const auto add = [&made](std::unique_ptr<ndpropagator> receiver) {
    made->addPropagator(ZEM_RECEIVER_KIND, ZEM_RECEIVER_VERSIONS, std::move(receiver));
  };
  auto combined = head<ND_VMCombRep_L01>();
  combined->append(head<ND_VMCombRep_L01_v2>());
  combined->append(receiver<ND_VMCombRep_L05, dtarnNDCombStatesReceive>());
  add(std::move(combined));
  if (withSimpreps) {
    auto simpreps = head<ND_SimpRep_J03>();
    simpreps->append(receiver<ND_SimpRepArray_L01, dtarnNDSimpRepsReceive>());
    add(std::move(simpreps));
  }
  add(receiver<ND_NamedViewSet_L01, dtarnNDNamedViewsReceive>());
  add(receiver<ND_StylesArray_L01, dtarnNDStylesReceive>());
  add(receiver<ND_ExplStates_L01, dtarnNDExplStatesReceive>());
  add(receiver<ND_LayerStates_L01, dtarnNDLayerStatesReceive>());
  return made;
}

}  // namespace

ndregistry* dtarnStateReceiversRegister(bool withSimpreps) {
  static const std::unique_ptr<ndregistry> registries[] = {makeReceivers(false),
                                                           makeReceivers(true)};
  return registries[withSimpreps].get();
}
