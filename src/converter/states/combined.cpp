#include "converter/states/combined.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "converter/annotations/setup.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/annotation.h"
#include "converter/entry/appearance.h"
#include "converter/entry/file.h"
#include "converter/entry/names.h"
#include "converter/models/looks.h"
#include "converter/states/annotations.h"
#include "converter/states/deferral.h"
#include "converter/states/views.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/view_state.h"
#include "structure/dvf/file.h"
#include "structure/dvf/states/appearance_state.h"
#include "structure/dvf/states/layer.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"
#include "structure/dvf/states/state_view.h"

namespace {

// A combined state consists of items, such as a view and an exploded state. Viewers show a text
// with it that lists them. This record tells how items of one type are listed. An item for which
// the text is null isn't listed.
struct ItemKind {
  int32_t type;
  const char* label;
  const char* none;    // for an item without a name
  const char* master;  // name of the item that stands for the unchanged model
};
constexpr ItemKind kKinds[] = {
    {ZEM_ITEM_XSEC, "Section", "No Cross Section", nullptr},
    {ZEM_ITEM_VIEW, "Orientation", "None", nullptr},
    {ZEM_ITEM_SIMPREP, "Simplified Rep", "None", "Master Rep"},
    {ZEM_ITEM_STYLE, "Style State", "None", "Master Style"},
    {ZEM_ITEM_LAYER_STATE, "Layer State", nullptr, nullptr},
    {ZEM_ITEM_APPEARANCE_STATE, "Appearance State", nullptr, nullptr},
    {ZEM_ITEM_EXPLODE_STATE, "Explode State", "None", nullptr},
};

const char* noneText(const ItemKind& kind, dtarnStateRoad road) {
  const bool isHostLayer = kind.type == ZEM_ITEM_LAYER_STATE && road == DTARN_STATES_FROM_HOST;
  return isHostLayer ? "No Layer State" : kind.none;
}

}  // namespace

// ---- The state

dtarnCombinedState::dtarnCombinedState(dtarnFile* job, dtarnStateRoad road, int32_t id,
                                       const std::string& name)
    : dtarnNewState(DVF_STATE_KIND_COMBINED, name),
      job_(job),
      road_(road),
      id_(id),
      text_("All State: " + name + "\n-------------------\n") {}

void dtarnCombinedState::flipSections() { state->flags |= DVF_AUTHOR_STATE_SECTION_FLIPPED; }

void dtarnCombinedState::addItem(const dtarnCombStateItem& item, dvfViewState* view) {
  const auto kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                                 [&](const ItemKind& known) { return known.type == item.type; });
  if (kind == std::end(kKinds)) {
    dpgWarning(1, "All State item type %d not supported [%s]\n", item.type, item.name.c_str());
    return;
  }
  if (item.type == ZEM_ITEM_LAYER_STATE &&
      !dtarnFileProcessCombStateLayerStates(job_, id_, state)) {
    dpgWarning(1,
               "Call to dtarnFileProcessCombStateLayerStates failed - cannot get author state "
               "LayerStates info.\n");
  }
  const auto addLine = [&](const std::string& text) {
    text_ += std::string(kind->label) + ": " + text + "\n";
  };
  const dtarnStateTable& table = dtarnStatesOf(job_);
  const dvfState* found = nullptr;
  if (item.type != ZEM_ITEM_VIEW) {
    found = table.find(item.type, item.id);
  } else if (!view) {
    view = table.findView(item.id);
  }
  if (!found && !view) {
    const bool isMaster = kind->master && item.name == kind->master;
    if (!item.name.empty()) {
      addLine(isMaster ? item.name : item.name + " (not converted)");
    } else if (const char* none = noneText(*kind, road_)) {
      addLine(none);
    }
    return;
  }
  // If the host couldn't tell the item's name, that of the converted state or view is used.
  addLine(!item.name.empty() ? item.name : view ? view->name : found->name);
  if (view) {
    dtarnCombStateSetView(job_, state, view);
  } else if (found->nodes.first) {
    dtarnStateNodeMerge(root, found->nodes.first);
  }
}

void dtarnCombinedState::addSupplementalLayer() {
  if (!dtarnFileIsKStelOutput(job_->file) || !(job_->layerMarks & DTARN_MARK_SUPPLEMENTAL_ITEMS)) {
    return;
  }
  dvfLayer* layer = dtarnStateAddOwnLayer(root, "ksSUPPLEMENTAL ITEMS");
  layer->self = layer->child = DVF_LAYER_OFF;
}

void dtarnCombinedState::add(bool isDefault) {
  dtarnStateAddText(state, text_);
  dtarnNewState::add(job_, DVF_STATE_KIND_COMBINED)->isDefault = isDefault;
}

// ---- Its view

namespace {

// Reads two matrices of a view from the host: `matrix`, which turns the model into the view, and
// `panZoom`, which shifts and scales it on the screen. The latter is unchanged for the standard
// orientation, for which the host doesn't tell it. Returns false after a warning.
bool getHostView(dtarnFile* job, const dvfViewState* converted, double matrix[16],
                 double panZoom[16]) {
  const ZemMdl model = job->model->model;
  const char* name = converted->name;
  const auto fail = [name](const char* what) {
    dpgWarning(1, "Failed to get %s for view \"%s\"\n", what, name);
    return false;
  };
  if (converted == dtarnStatesOf(job).findView(kStandardViewId)) {
    return ZemViewStandardOrientationMatrixGet(model, matrix) == 0 || fail("matrix");
  }
  ZemView view = nullptr;
  if (ZemViewNameToView(model, dtarnWide(name).c_str(), &view) != 0) return fail("handle");
  if (ZemViewPanzoomMatrixGet(model, view, panZoom) != 0) return fail("panzoom matrix");
  return ZemViewMatrixGet(model, view, matrix) == 0 || fail("matrix");
}

void setCamera(dtarnFile* job, const dvfState* state, dvfStateView* camera,
               const dvfViewState* view) {
  double matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  double panZoom[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  if (const dtarnCombStateView* shown = dtarnCombStateFindView(job, state->name, view->name)) {
    std::copy(shown->matrix, shown->matrix + 16, matrix);
    std::copy(shown->panZoom, shown->panZoom + 16, panZoom);
  } else if (!getHostView(job, view, matrix, panZoom)) {
    return;
  }
  double at[3], scale[3];
  dmdMatrixDecompose(at, nullptr, scale, matrix);
  const double zoom = panZoom[0];
  const double unit = job->file->scale / scale[0] / zoom;  // length of a screen unit in the file
  const double pan[2] = {(kScreenWidth / 2 - at[0] * zoom - panZoom[12]) * unit,
                         (kScreenHeight / 2 - at[1] * zoom - panZoom[13]) * unit};
  if (!(unit > 0) || !std::isfinite(unit) || !std::isfinite(pan[0]) || !std::isfinite(pan[1])) {
    dpgWarning(1, "View \"%s\" has no size on the screen\n", view->name);
    return;
  }
  camera->flags |= DVF_STATE_VIEW_ORTHOGRAPHIC;
  const bool hasPlace = job->model->mode != DTARN_MODE_MINIMUM;
  if (hasPlace) {
    camera->viewport[0] = unit * kScreenWidth;
    camera->viewport[1] = unit * kScreenHeight;
    camera->flags |= DVF_STATE_VIEW_VIEWPORT;
  }
  if ((hasPlace && pan[0] != 0) || pan[1] != 0) {
    std::copy(pan, pan + 2, camera->pan);
    camera->flags |= DVF_STATE_VIEW_PAN;
  }
}

}  // namespace

void dtarnCombStateSetView(dtarnFile* job, dvfState* state, const dvfViewState* view) {
  if (!view) {
    dpgWarning(1, "View for all state \"%s\" not defined\n", state->name);
    return;
  }
  dvfStateView* camera = dvfStateViewCreate();
  dvfStateViewSetName(camera, view->name);
  double rotation[4];
  constexpr double kNone[4] = {0, 0, 0, 1};
  dmdMatrixDecompose(nullptr, rotation, nullptr, view->matrix);
  if (!std::equal(rotation, rotation + 4, kNone)) {
    std::copy(rotation, rotation + 4, camera->orientation);
    camera->flags |= DVF_STATE_VIEW_ORIENTATION;
  }
  setCamera(job, state, camera, view);
  dvfStateNodeAddView(dvfStateFindByName(state, nullptr, true), camera);
}

// ---- Its appearance state

namespace {

struct Looks {
  ~Looks() {
    if (placements) ZemMdlAppliedTextureplacementpropsArrayFree(&placements);
  }
  bool measure() { return items.measure() && props.measure() && unknown.measure(); }

  dtarnHostArray<ZemAppliedItem> items;
  dtarnHostArray<ZemAppearanceProps> props;
  ZemTexturePlacement* placements = nullptr;
  dtarnHostArray<int> unknown;
};

// An appearance state gives components other colours. Returns whether it must be converted. That
// isn't necessary for a default state that leaves the model unchanged. Such states only occur if
// the job reads all states together, from the host's neutral data. If it asks the host for each
// state, the result is always true.
bool isWanted(const ZemModelitem& look, const Looks& looks, dtarnStateRoad road) {
  if (road == DTARN_STATES_FROM_HOST) return true;
  int isDefault = 0;
  return looks.items.count == looks.props.count &&
         (ZemApprnstateIsDefault(&look, &isDefault) != 0 || !isDefault ||
          looks.unknown.count == 0 || looks.unknown.data[0] == 0);
}

void addLook(dtarnFile* job, dtarnNewState* made, const dtarnPaint& paint) {
  const ZemAsmcomppath path =
      dtarnStatePath(job, paint.path.data(), static_cast<int32_t>(paint.path.size()));
  if (!dtarnStateCheckPath(path, "Appearance state", made->state->name)) return;
  dvfAppearanceState* look = dvfAppearanceStateCreate();
  look->appearance = dtarnPropsAppearanceAdd(job, &paint.look->props);
  if (paint.faceId != -1) {
    dvfAppearanceStateSetFaces(look, ("A" + std::to_string(paint.faceId)).c_str());
  }
  dvfStateNodeAddAppearance(dtarnStateEntry(made->root, path), look);
}

}  // namespace

void dtarnCombStateConvertLook(dtarnFile* job, dtarnStateRoad road, const ZemModelitem& look,
                               int32_t combinedId, const std::string& combinedName) {
  const auto warn = [&](const char* problem) {
    dpgWarning(1, "%s combinedState.id [%d] combinedState.Name [%s]\n", problem, combinedId,
               combinedName.c_str());
  };
  ZemApprnstateData data = nullptr;
  if (ZemApprnstateDataGet(&look, &data) != 0) return warn("ZemApprnstateDataGet failed for");
  dtarnNewState made(DVF_STATE_KIND_COMBINED, combinedName);
  {
    Looks looks;
    int status = ZemApprnstateDataPropsGet(data, &looks.items.data, &looks.props.data,
                                           &looks.placements, &looks.unknown.data);
    if (status == 0 && !looks.measure()) status = ZEM_TK_GENERAL_ERROR;
    if (status == 0 && isWanted(look, looks, road)) {
      std::vector<dtarnPaint> paints = dtarnReadPaints(
          job, looks.items.data, looks.props.data, std::min(looks.items.count, looks.props.count));
      // Of the appearances that fit an item, viewers show the last one.
      std::stable_sort(paints.begin(), paints.end(), [](const dtarnPaint& a, const dtarnPaint& b) {
        return dtarnPaintCovers(b, a);
      });
      for (const dtarnPaint& paint : paints) addLook(job, &made, paint);
    } else if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
      warn("ZemApprnstateDataPropsGet failed to get data for");
    }
    if (status == 0 || status == ZEM_TK_E_NOT_FOUND) {
      dtarnStatesOf(job).add(look.type, look.id, made.state);
      made.add(job, DVF_STATE_KIND_UNSET);
    }
  }
  if (ZemApprnstateDataFree(data) != 0) warn("ZemApprnstateDataFree failed to free data for");
}
