/*
 * Builds converted states in memory and hangs them on the model that the job is working on. A new
 * state is filled through its root entry with placements, visibility and layers, then handed to
 * the model, or deleted with its builder if that never happens. A table kept with the model lets
 * combined states find what was converted before them, so they have to be built after their parts
 * and before the final cleanup. Placements borrow the file's unit scale, which is shared by the
 * whole job, and put it back afterwards.
 */
#include "converter/states/build.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "converter/client/host.h"
#include "converter/entry/annotation.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/units.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

namespace {

// The host stores the axes of a placement with only ten digits, so the length of a unit vector
// isn't exactly 1. A smaller difference than this isn't taken for a change of size.
constexpr double kScaleRounding = 1e-9;

// The path must have at least one id, as the count is lowered without a check. The freed slot is
// set to 0, so 41:8 becomes 41 with no trace of the 8.
ZemAsmcomppath parentOf(const ZemAsmcomppath& path) {
  ZemAsmcomppath parent = path;
  parent.ids[--parent.count] = 0;
  return parent;
}

// Returns whether the component exists. If the host can't tell, the result is true.
bool isThere(const ZemAsmcomppath& path) {
  if (path.count == 0) return true;
  const ZemAsmcomppath parent = parentOf(path);
  ZemMdl assembly = nullptr;
  const int status = parent.count == 0 ? 0 : ZemAsmcomppathMdlGet(&parent, &assembly);
  if (parent.count == 0) assembly = parent.owner;
  // No model for the parent can mean that it is missing or just not loaded, so the question moves
  // up one level. For 41:8, the host is then asked whether 41 exists in the top model. The
  // recursion ends at the empty path at the latest.
  if (status == ZEM_TK_E_NOT_FOUND) return isThere(parent);
  ZemFeature component = {};
  return status != 0 ||
         ZemFeatureInit(assembly, path.ids[path.count - 1], &component) != ZEM_TK_E_NOT_FOUND;
}

}  // namespace

// ---- States

dtarnNewState::dtarnNewState(uint8_t groupKind, const std::string& name)
    : item(dvfStateItemCreate()), state(dvfStateCreate()) {
  item->group = dvfStateGroupCreate();
  item->group->kind = groupKind;
  dvfStateItemSetName(item, name.c_str());
  dvfStateListAppend(item->group, state);
  state->type = DVF_STATE_TYPE_SET;
  dvfStateSetLabel(state, name.c_str());
  root = dvfStateFindByName(state, nullptr, true);
}

// After add() the model's list holds the item, so deleting it here would leave a dangling entry
// there.
dtarnNewState::~dtarnNewState() {
  if (!isAdded_) dvfStateItemDelete(item);
}

dvfStateItem* dtarnNewState::add(const dtarnFile* job, uint8_t itemKind) {
  // This sets only the kind of the list entry. The group inside keeps the kind given to the
  // constructor, so an unlisted explode state is still an explode state.
  item->kind = itemKind;
  dvfStateAddItem(job->model->node, item);
  isAdded_ = true;
  return item;
}

dvfState* dtarnStateTable::find(int32_t type, int32_t id) const {
  const auto found = states_.find(key(type, id));
  return found == states_.end() ? nullptr : found->second;
}

dvfViewState* dtarnStateTable::findView(int32_t id) const {
  const auto found = views_.find(id);
  return found == views_.end() ? nullptr : found->second;
}

void dtarnStateTable::clear() {
  states_.clear();
  views_.clear();
  // The two maps above merely point to states and views, but this one owns its records. Clearing
  // it deletes those that were never added to the model.
  layerItems_.clear();
}

dtarnStateTable& dtarnStatesOf(dtarnFile* job) { return job->model->record<dtarnStateTable>(); }

void dtarnStatesFinish(dtarnFile* job) {
  // The table goes first, because it points to views and states that are deleted below.
  dtarnStatesOf(job).clear();
  if (!(job->stateFlags & DTARN_STATE_VIEWS)) {
    while (job->file->views) dvfStateRemove(job->file->views);
  }
  for (dvfStateItem* item = dvfAssemblyDetailsGet(job->model->node).stateItems; item;) {
    // The successor is read before the item may be deleted, since its `next` is gone afterwards.
    dvfStateItem* next = item->next;
    if (item->kind == DVF_STATE_KIND_UNSET) dvfStateItemDelete(item);
    item = next;
  }
}

dvfLayer* dtarnStateAddLayer(dvfStateNode* root, const char* name) {
  dvfLayer* layer = dvfLayerCreate();
  dvfLayerSetName(layer, name);
  dvfAssemblyAddLayer(root, layer);
  return layer;
}

dvfLayer* dtarnStateAddOwnLayer(dvfStateNode* root, const char* name) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_STATE, "    Adding Layer %s\n", name);
  return dtarnStateAddLayer(root, name);
}

void dtarnStateAddItemLayers(const dtarnFile* job, dvfStateNode* root) {
  if (!dtarnFileIsKStelOutput(job->file)) return;
  if (job->layerMarks & DTARN_MARK_HIDDEN_ITEMS) {
    dvfLayer* layer = dtarnStateAddOwnLayer(root, "Hidden Items");
    layer->self = layer->child = DVF_LAYER_OFF;
  }
  if (job->layerMarks & DTARN_MARK_SHOWN_ITEMS) {
    dvfLayer* layer = dtarnStateAddOwnLayer(root, "SHOWN ITEMS");
    layer->selfForce = layer->childForce = DVF_LAYER_ON;
  }
}

void dtarnStateAddText(dvfState* state, const std::string& text) {
  dvfScriptBody* body = dvfScriptBodyCreate();
  dvfScriptBodySetText(body, text.c_str());
  dvfScript* script = dvfScriptCreate();
  dvfScriptAddBody(script, body);
  dvfStateAddScript(state, script);
}

// ---- Components

ZemAsmcomppath dtarnStatePath(const dtarnFile* job, const int32_t* ids, int32_t count) {
  ZemAsmcomppath path = {job->model->model, {}, 0};
  // The count is limited to the room in `path.ids`, so the copy can't run past its end. A negative
  // count gives the empty path, which stands for the model itself.
  path.count = std::clamp(count, 0, static_cast<int32_t>(std::size(path.ids)));
  if (ids) std::copy_n(ids, path.count, path.ids);
  return path;
}

std::string dtarnCompPathToString(const ZemAsmcomppath& path) {
  std::string text;
  for (int i = 0; i < path.count; i++) text += (i ? ":" : "") + std::to_string(path.ids[i]);
  return text;
}

bool dtarnStateCheckPath(const ZemAsmcomppath& path, const char* what, const char* stateName) {
  if (isThere(path)) return true;
  dpgWarning(1, "%s \"%s\" names component %s, which isn't there\n", what, stateName,
             dtarnCompPathToString(path).c_str());
  return false;
}

dvfStateNode* dtarnStateEntry(dvfStateNode* root, const ZemAsmcomppath& path) {
  return dvfStateNodeFindPath(root, path.ids, path.count, true);
}

void dtarnStateShow(dvfStateNode* entry, bool isShown) {
  constexpr uint32_t kVisible = DVF_STATE_NODE_SELF_VISIBLE | DVF_STATE_NODE_CHILDREN_VISIBLE;
  // The SET flags are switched on for hiding too. They tell a hidden component from one about
  // whose visibility the state says nothing.
  entry->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_CHILDREN_SET;
  entry->flags = isShown ? entry->flags | kVisible : entry->flags & ~kVisible;
}

bool dtarnStatePlace(dtarnFile* job, dvfStateNode* root, const ZemAsmcomppath& path,
                     const double matrix[16]) {
  double placement[16];
  std::copy(matrix, matrix + 16, placement);
  const ZemAsmcomppath parent = path.count > 0 ? parentOf(path) : path;
  // For a path such as 41, the surrounding assembly is the job's model, whose unit scale the file
  // already uses. Only deeper paths, such as 41:8, need the scale of another assembly.
  const bool isNested = parent.count > 0;
  if (isNested) {
    const std::optional<double> unit = dtarnComponentUnitGet(job, parent);
    if (!unit) return false;
    dvfFileSetUnitScale(job->file, *unit);
  }
  dvfFileScaleMatrix(job->file, placement);
  // The model's scale must be restored before any return below, or whatever is converted next
  // would be scaled with the component's units.
  if (isNested) dvfFileSetUnitScale(job->file, job->model->unitScale);

  double position[3], orientation[4], scale[3];
  const bool isFinite =
      std::all_of(placement, placement + 16, [](double x) { return std::isfinite(x); });
  // Both checks come before the entry is looked up, because the lookup creates a missing entry and
  // a failed call must leave the state as it was.
  if (!isFinite || !dmdMatrixDecompose(position, orientation, scale, placement)) return false;
  dvfStateNode* entry = dtarnStateEntry(root, path);
  dvfStateNodeSetPosition(entry, position);
  dvfStateNodeSetOrientation(entry, orientation);
  // One axis that differs is enough to store all three factors. A factor of 1.0000000001 is off by
  // 1e-10 and ignored, while 0.5 is stored.
  if (std::any_of(scale, scale + 3, [](double s) { return std::abs(s - 1) > kScaleRounding; })) {
    dvfStateNodeSetScale(entry, scale);
  }
  return true;
}
