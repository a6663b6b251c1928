// Converts process steps, which tell how a product is assembled and disassembled. They become a
// sequence of states.
//
// Each step has two key states, one for its beginning and one for its end. These show what the host
// displays while the step is active, and they add, remove or move the components of the step.
#include "converter/states/steps.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "converter/annotations/adapter_mode.h"
#include "converter/annotations/item.h"
#include "converter/annotations/note.h"
#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "converter/entry/units.h"
#include "converter/models/explode.h"
#include "converter/models/feature.h"
#include "converter/models/node_scope.h"
#include "converter/models/passes.h"
#include "converter/models/representation.h"
#include "converter/products/outputs.h"
#include "converter/states/build.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/states/state_node.h"

namespace {

std::string format(const char* text, auto... values) {
  std::string line(snprintf(nullptr, 0, text, values...), '\0');
  snprintf(line.data(), line.size() + 1, text, values...);
  return line;
}

// ---- What the host says about a step

// A process step is a step in which a product is put together. Reads the values of one of its
// properties. `element` is the host's number for the property. `values` stays empty if the step
// doesn't have this property. Returns false after it has reported an error.
bool readValues(const ZemFeature& step, int element, std::vector<ZemValuedata>* values) {
  const auto fail = [](int code, const char* what, int status) {
    dpgError(code, 1, "%s (err = %d).\n", what, status);
    return false;
  };
  ZemElemtree tree = nullptr;
  if (int status = ZemFeatureElemtreeCreate(&step, &tree)) {
    return fail(56240, "Failed to creat element tree", status);
  }
  ZemElempath path = nullptr;
  if (int status = ZemElempathAlloc(&path)) {
    return fail(56237, "Failed to allocates an element path", status);
  }
  const ZemElempathItem item = {1, element};
  ZemElement found = nullptr;
  const int assigned = ZemElempathDataSet(path, &item, 1);
  const int status = assigned == 0 ? ZemElemtreeElementGet(tree, path, &found) : 0;
  ZemElempathFree(&path);
  if (assigned != 0) {
    return fail(56238, "Failed to assign element path data to element path", assigned);
  }
  if (status == ZEM_TK_E_NOT_FOUND) return true;
  if (status != 0) return fail(56239, "Failed to retrieve element specified by elempath", status);

  dtarnHostArray<ZemValue> handles;
  if (int failed = ZemArrayAlloc(0, 1, &handles.data)) {
    return fail(56241, "ZemArrayAlloc failed in dtarnProcessStepGetValues", failed);
  }
  if (int failed = ZemElementValuesGet(found, &handles.data)) {
    return fail(56242, "Failed to get element value", failed);
  }
  if (!handles.measure()) {
    return fail(56243, "ZemArraySizeGet failed in dtarnProcessStepGetValue", ZEM_TK_GENERAL_ERROR);
  }
  for (int i = 0; i < handles.count; i++) {
    ZemValuedata data = {};
    if (int failed = ZemValueDataGet(handles.data[i], &data)) {
      return fail(56244, "ZemValueDataGet failed in dtarnProcessStepGetValue", failed);
    }
    values->push_back(data);
  }
  return true;
}

struct Number {
  bool isThere = false;
  double value = 0;
};

bool readNumber(const ZemFeature& step, int element, Number* number) {
  std::vector<ZemValuedata> values;
  if (!readValues(step, element, &values)) return false;
  if (values.empty()) return true;
  *number = {true, values[0].type == ZEM_VALUE_DOUBLE ? values[0].number : values[0].integer};
  return true;
}

std::string shown(const Number& number) { return number.isThere ? format("%g", number.value) : ""; }

// A product is put together in steps. Writes a property of such a step to the log. An empty value
// is shown as "<Not assigned>".
void monitorStep(const char* title, const std::string& value) {
  monitorStart("%21s: %s\n", title, value.empty() ? "<Not assigned>" : value.c_str());
}

// Reads a text property, which may have several lines, of a step in which a product is put
// together. `element` is the host's number for the property. Returns false after it has reported an
// error.
bool readText(const ZemFeature& step, int element, std::string* text) {
  std::vector<ZemValuedata> values;
  if (!readValues(step, element, &values)) return false;
  for (const ZemValuedata& value : values) {
    if (value.type != ZEM_VALUE_TEXT || !value.text) continue;
    *text += (text->empty() ? "" : "\n") + dtarnNarrow(value.text);
  }
  return true;
}

// ---- The process

using Path = std::vector<int32_t>;

// What has happened to a component in those steps of the product's assembly that have been
// converted already.
struct Handled {
  bool isHidden = true;  // until a step displays it
  bool isDisassembled = false;
  bool isRepositioned = false;
  bool isSeen = false;  // in the current step
};

struct Process {
  dtarnFile* job;
  double timeScale;  // length of the model's time unit in seconds
  dvfState* sequence;
  std::map<Path, Handled> components;  // those that steps have handled so far
  // The notes of the steps, as components of the product. They become visible in their steps, so
  // they are added to the product only when all steps have been converted.
  std::vector<dvfAssembly*> notes = {};

  bool hasFailed = false;  // a step couldn't be converted, which was reported

  // The product is put together in steps. This is the one that is being converted. `type` tells
  // what is done in it, such as ZEM_STEP_ASSEMBLE.
  int type = 0;
  int explode = 0;
  // The step's simplified representation, if the host doesn't show it itself. Else its id is -1.
  ZemSimprep representation = {ZEM_ITEM_SIMPREP, -1, nullptr};
  dvfStateNode* before = nullptr;  // root entries of the two key states
  dvfStateNode* after = nullptr;
};

dvfState* addState(dvfState* parent, uint8_t type, const std::string& id) {
  dvfState* state = dvfStateCreate();
  state->type = type;
  dvfStateSetName(state, id.c_str());
  dvfStateAddChild(parent, state);
  return state;
}

// ---- The components that the step handles

std::string modelNameOf(const ZemModelitem& item) {
  char16_t name[ZEM_MDLNAME_SIZE] = {};
  return ZemMdlMdlnameGet(item.owner, name) == 0 ? dtarnNarrow(name) : "";
}

// Returns the name of the component's model, even if the model isn't loaded.
std::string componentNameOf(ZemAsmcomppath path) {
  ZemMdl assembly = path.owner;
  const int32_t id = path.count > 0 ? path.ids[--path.count] : 0;
  if (path.count > 0 && ZemAsmcomppathMdlGet(&path, &assembly) != 0) return "";
  const ZemFeature component = {ZEM_ITEM_FEATURE, id, assembly};
  char16_t name[ZEM_MDLNAME_SIZE] = {};
  int type = 0;
  return ZemAsmcompMdlMdlnameGet(&component, &type, name) == 0 ? dtarnNarrow(name) : "";
}

std::string lineFor(const ZemModelitem& item, const std::string& part) {
  const auto with = [&](const char* kind) {
    return format("%s with id %d in Part %s", kind, item.id, part.c_str());
  };
  switch (item.type) {
    case ZEM_ITEM_ASSEMBLY:
    case ZEM_ITEM_PART:
      return "Part " + part;
    case ZEM_ITEM_FEATURE:
      return with("Feature");
    case ZEM_ITEM_SURFACE:
      return with("Surface");
    case ZEM_ITEM_EDGE:
      return with("Edge");
    case ZEM_ITEM_QUILT:
      return with("Quilt");
    case ZEM_ITEM_CURVE:
      return with("Curve");
    case ZEM_ITEM_DATUM:
      return with("Datum");
    default:
      return format("Entity with type %d and id %d in Part %s", item.type, item.id, part.c_str());
  }
}

void handle(Process* process, const ZemAsmcomppath& path) {
  const Path ids(path.ids, path.ids + path.count);
  bool hasRelative = false;
  for (Path above = ids; above.size() > 1;) {
    above.pop_back();
    hasRelative |= process->components.contains(above);
  }
  const auto below = process->components.upper_bound(ids);
  if (below != process->components.end() && below->first.size() > ids.size()) {
    hasRelative |= std::equal(ids.begin(), ids.end(), below->first.begin());
  }
  if (hasRelative) {
    dpgWarning(1, "Step component is a parent/child of a comonent already present (%d)\n",
               path.count);
  }
  Handled& component = process->components[ids];
  component.isDisassembled |= process->type == ZEM_STEP_DISASSEMBLE;
  component.isRepositioned |= process->type == ZEM_STEP_REPOSITION;
}

bool dtarnProcessStepGetComponents(Process* process, const ZemFeature& step, std::string* text) {
  const bool isGeneral = process->type == ZEM_STEP_GENERAL;
  std::vector<ZemValuedata> values;
  if (!readValues(step, isGeneral ? ZEM_STEP_ITEMS : ZEM_STEP_COMPONENTS, &values)) return false;
  monitorStep("Component Count", values.empty() ? "<None>" : std::to_string(values.size()));
  if (values.empty()) *text += "    None\n";
  for (size_t i = 0; i < values.size(); i++) {
    ZemAsmcomppath path = {};
    const int status = values[i].type == ZEM_VALUE_SELECTION
                           ? ZemSelectionAsmcomppathGet(values[i].selection, &path)
                           : ZEM_TK_INVALID_TYPE;
    if (status != 0 || (path.count == 0 && !isGeneral)) {
      dpgError(56251, 1, "Failed to get component path for component %d (err = %d).\n",
               static_cast<int>(i), status);
      continue;
    }
    ZemModelitem item = {};
    std::string name;
    if (ZemSelectionModelitemGet(values[i].selection, &item) == 0) name = modelNameOf(item);
    if (name.empty()) name = componentNameOf(path);
    if (name.empty()) {
      dpgWarning(1, "Failed to get selection model name component %d.\n", static_cast<int>(i));
      name = "<UNKNOWN>";
    }
    const std::string line = isGeneral ? lineFor(item, name) : name;
    monitorStart("        Component %3d: %s (path: %s)\n", static_cast<int>(i), line.c_str(),
                 dtarnCompPathToString(path).c_str());
    *text += "    " + line + "\n";
    if (path.count > 0) handle(process, path);
  }
  return true;
}

// ---- What is displayed in the step

void setDefaultPlace(dvfStateNode* entry) {
  entry->flags &= ~(DVF_STATE_NODE_POSITION | DVF_STATE_NODE_ORIENTATION);
  entry->flags |= DVF_STATE_NODE_DEFAULT_POSITION | DVF_STATE_NODE_DEFAULT_ORIENTATION;
}

void hideAfterStep(dvfStateNode* entry, bool withChildren) {
  entry->flags &= ~DVF_STATE_NODE_SELF_VISIBLE;
  entry->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_POST_STEP;
  if (!withChildren) return;
  entry->flags &= ~DVF_STATE_NODE_CHILDREN_VISIBLE;
  entry->flags |= DVF_STATE_NODE_CHILDREN_SET;
}

// Reads where the host displays a component now, and stores this place in a state. `root` is the
// state's entry for the whole product. If the host can't tell, only prints a warning.
void dtarnProcessStepSetPlacement(const Process& process, const ZemAsmcomppath& path,
                                  dvfStateNode* root) {
  double toTop[16], fromTop[16], matrix[16];
  ZemAsmcomppath parent = path;
  parent.count--;
  int status = ZemAsmcomppathTrfGet(&path, 1, toTop);
  if (status == 0) status = ZemAsmcomppathTrfGet(&parent, 0, fromTop);
  const auto warn = [&] {
    dpgWarning(1, "Failed to get where a process step puts component %s (err = %d)\n",
               dtarnCompPathToString(path).c_str(), status);
  };
  if (status != 0) return warn();
  dmdMatrixMultiply(matrix, toTop, fromTop);
  for (int row = 0; row < 12; row += 4) {  // the host may have scaled the axes by units
    const double length = std::hypot(matrix[row], matrix[row + 1], matrix[row + 2]);
    for (int i = 0; i < 3 && length > 0; i++) matrix[row + i] /= length;
  }
  if (!dtarnStatePlace(process.job, root, path, matrix)) warn();
}

// Finds out what earlier steps have done with the component, and returns this entry of
// `process->components`. If no step has done anything with it, returns the entry of the nearest
// assembly above it. Returns end() if there is none either.
std::map<Path, Handled>::iterator findHandled(Process* process, const ZemAsmcomppath& path) {
  for (int count = path.count; count > 0; count--) {
    const auto found = process->components.find(Path(path.ids, path.ids + count));
    if (found != process->components.end()) return found;
  }
  return process->components.end();
}

// Returns whether a component that the host displays belongs to the step's simplified representation.
bool isInRepresentation(const Process& process, const ZemAsmcomppath& path) {
  int isVisible = 1;
  return process.representation.id == -1 ||
         ZemAsmcompVisibilityGet(&path, &process.representation, &isVisible) != 0 || isVisible;
}

int dtarnProcessDispCompVisitAction(const ZemAsmcomppath* path, ZemMdl model, int descending,
                                    void* data) {
  auto* process = static_cast<Process*>(data);
  if (!descending || path->count == 0 || !isInRepresentation(*process, *path) ||
      !dtarnComponentIsInRepresentation(*path)) {
    return 0;
  }
  int modelType = 0;
  if (int status = ZemMdlTypeGet(model, &modelType)) {
    dpgError(56252, 1, "Failed to get model type (err = %d)\n", status);
    modelType = ZEM_MDL_PART;
  }
  dvfStateNode* before = dtarnStateEntry(process->before, *path);
  dvfStateNode* after = dtarnStateEntry(process->after, *path);
  const auto handled = findHandled(process, *path);
  monitorStart("   %*c component %s\n", path->count, ' ', dtarnCompPathToString(*path).c_str());
  const bool isHandled = handled != process->components.end();
  bool placesBefore = false;
  if (isHandled) {
    Handled& component = handled->second;
    if (static_cast<int32_t>(handled->first.size()) == path->count) {
      component.isSeen = true;
      if (component.isHidden) dtarnStateShow(before, true);
      component.isHidden = false;
      if (component.isDisassembled) hideAfterStep(after, true);
    }
    placesBefore = process->type == ZEM_STEP_ASSEMBLE || process->type == ZEM_STEP_REASSEMBLE;
    if (placesBefore) setDefaultPlace(after);
  } else {
    if (modelType == ZEM_MDL_PART) {
      before->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE;
      hideAfterStep(after, false);
    }
    placesBefore =
        !(modelType != ZEM_MDL_PART && process->explode && process->type == ZEM_STEP_GENERAL);
  }
  if (!process->explode && !(isHandled && handled->second.isRepositioned)) {
    setDefaultPlace(placesBefore ? before : after);
  } else {
    dtarnProcessStepSetPlacement(*process, *path, placesBefore ? process->before : process->after);
  }
  return 0;
}

bool dtarnProcessStepUpdateComponents(Process* process) {
  const ZemMdl model = process->job->model->model;
  monitorStart("   Visible Components:\n");
  if (int status = ZemSolidDispCompVisit(model, dtarnGuarded<dtarnProcessDispCompVisitAction>,
                                         nullptr, process)) {
    dpgError(56254, 1,
             "ZemSolidDispCompVisit failed in dtarnProcessStepUpdateComponents (err = %d).\n",
             status);
    dtarnVisitFailed(process->job->model, "ZemSolidDispCompVisit", status);
    return false;
  }
  for (auto entry = process->components.begin(); entry != process->components.end();) {
    Handled& component = entry->second;
    if (!component.isHidden && !component.isSeen) {
      monitorStart("Got component that needs to be hidden\n");
      const Path& ids = entry->first;
      dtarnStateShow(
          dvfStateNodeFindPath(process->before, ids.data(), static_cast<int32_t>(ids.size()), true),
          false);
      component.isHidden = true;
    }
    component.isSeen = false;
    entry = component.isDisassembled ? process->components.erase(entry) : std::next(entry);
  }
  return true;
}

// ---- Notes of a step

struct StepNote {
  dtarnFile* job;
  int32_t step;
};

bool isShownNoteOf(const StepNote& wanted, const ZemModelitem* note) {
  ZemModelitem owner = {};
  if ((!dtarnAnnotationIsActive(note, "dtarnProcessConvertStepNote") &&
       !dtarnAnnotationUsesSection(note, "dtarnProcessConvertStepNote")) ||
      ZemNoteOwnerGet(note, &owner) != 0 || owner.id != wanted.step) {
    return false;
  }
  monitorStart("   Step Note: %d\n", note->id);
  dtarnFileLeaveFeature(wanted.job);
  return dtarnFileLayerAttrAddItem(wanted.job, note, note->id, ZEM_ITEM_NOTE) ||
         wanted.job->convInvisibleLayer;
}

// A product is put together in steps, each of which can have notes. The host calls this function
// for each note of the model; `data` points to a StepNote, which names a step. Converts the note if
// it belongs to this step. Returns 0, so that the host goes on to the next note.
int dtarnProcessConvertStepNote(const ZemModelitem* note, int, void* data) {
  return dpgGuard(0, [=] {
    const auto* wanted = static_cast<const StepNote*>(data);
    if (isShownNoteOf(*wanted, note)) dtarnFileConvertNote(wanted->job, note);
    return 0;
  });
}

// A product is put together in steps, which can have notes. Converts the notes of a step to one
// component that is visible only during the step.
void addNotes(Process* process, const ZemFeature& step, const std::string& title) {
  dtarnFile* job = process->job;
  if (!(job->model->featureFlags & DTARN_FEATURE_STEP_NOTES)) return;
  dvfFile* file = job->file;
  const dtarnNodeScope scope(job->model);
  dvfAssembly* node = job->model->node = dvfAssemblyCreate();
  file->context.bodyKind = DVF_BODY_DATUM;
  StepNote wanted = {job, step.id};
  {
    const dtarnAdapterMode adapterMode;
    const int status =
        ZemMdlNoteVisit(job->model->model, dtarnProcessConvertStepNote, nullptr, &wanted);
    if (dtarnVisitIsBroken(job->model, "notes of steps", status)) {
      dpgError(56235, 1, "ZemMdlNoteVisit returned a general error\n");
    }
  }
  if (!node->shape) {
    dvfAssemblyDelete(node);
    return;
  }
  dvfAssemblySetId(node, std::to_string(step.id).c_str());
  dvfAssemblySetName(node, title.c_str());
  process->notes.push_back(node);

  dvfStateNode* before = dvfStateFindChildById(process->before, step.id, true);
  setDefaultPlace(before);
  before->flags |= DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE;
  hideAfterStep(dvfStateFindChildById(process->after, step.id, true), false);
}

// Adds the notes of all steps to the product, and writes their shapes.
void writeNotes(const Process& process) {
  dvfFile* file = process.job->file;
  // A note must be visible during its step, the part of the product's assembly that it explains. So
  // if the layer of notes is hidden, it is made visible while the notes are written.
  constexpr char kNoteLayer[] = "ksDatumNote";
  const bool isSkipped = !dvfFileNameNotSkipped(file, kNoteLayer);
  if (isSkipped) dvfFileSetSkipName(file, kNoteLayer, true);
  for (dvfAssembly* note : process.notes) {
    dvfAssemblyAddChild(process.job->model->node, note);
    dvfFileOutputAssemblyShape(file, note);
  }
  if (isSkipped) dvfFileSetSkipName(file, kNoteLayer, false);
}

// ---- What the host shows

// Remembers which step of a process assembly the host shows, in which representation, and whether
// it is exploded. The destructor makes the host show all that again.
class ShownStep {
 public:
  explicit ShownStep(const dtarnModel* model)
      : model_(model->model),
        name_(model->fileName),
        hasStep_(ZemProcstepActiveGet(model_, &step_) == 0),
        hasRepresentation_(ZemSimprepActiveGet(model_, &representation_) == 0),
        explode_(model_) {}
  ShownStep(const ShownStep&) = delete;
  ShownStep& operator=(const ShownStep&) = delete;
  ~ShownStep() {
    const int first = restoreRepresentation();
    const int step = hasStep_ ? ZemProcstepActiveSet(model_, &step_) : 0;
    const int second = restoreRepresentation();  // the step may have changed it
    const int explode = explode_.restore();
    for (const int status : {first, step, second, explode}) {
      if (status == 0) continue;
      dpgWarning(1, "The host doesn't show %s again as it was (err %d)\n", name_.c_str(), status);
      return;
    }
  }

 private:
  int restoreRepresentation() const {
    ZemSimprep now = {};
    const bool isRight = !hasRepresentation_ ||
                         (ZemSimprepActiveGet(model_, &now) == 0 && now.id == representation_.id);
    return isRight ? 0 : ZemSimprepActivate(model_, &representation_);
  }

  ZemMdl model_;
  std::string name_;
  ZemFeature step_ = {};
  ZemSimprep representation_ = {};
  bool hasStep_, hasRepresentation_;
  dtarnShownExplode explode_;
};

// What the user saw of the job's model before the job.
struct ShownToUser {
  std::optional<ShownStep> step;
};

// ---- Steps

// Makes a step show only those components that belong to its simplified representation. Returns
// false after it has reported an error.
bool useRepresentation(Process* process, const ZemFeature& step) {
  Number representation;
  if (!readNumber(step, ZEM_STEP_SIMPREP, &representation)) return false;
  const bool hasOwn = representation.value > 0;
  monitorStep("Simplified Rep", hasOwn ? shown(representation) : "");
  const ZemMdl model = process->job->model->model;
  const ZemSimprep simprep = {ZEM_ITEM_SIMPREP,
                              hasOwn ? static_cast<int>(representation.value) : -1, model};
  // The host drops the models of components that it doesn't show. It can't load those again as they
  // were that a user or a product-link description has changed. So it goes on to show all.
  if (dtarnSessionIsUsers() || dtarnDplIsAtWork()) {
    process->representation = simprep;
    return true;
  }
  const int status = ZemSimprepActivate(model, &simprep);
  if (status != 0) dpgError(56256, 1, "Failed to activate simprep (err = %d).\n", status);
  return status == 0;
}

// Makes the host show a step in which the product is put together: only the components that the
// step's simplified representation contains, and in its exploded view. Returns false after it has
// reported an error.
bool activate(Process* process, const ZemFeature& step) {
  const ZemMdl model = process->job->model->model;
  if (int status = ZemProcstepActiveSet(model, &step)) {
    dpgError(56255, 1, "Failed to activate procstep (err = %d).\n", status);
    return false;
  }
  Number explode;
  if (!useRepresentation(process, step)) return false;
  if (!readNumber(step, ZEM_STEP_EXPLODE, &explode)) return false;
  process->explode = explode.value > 0 ? static_cast<int>(explode.value) : 0;
  monitorStep("Exploded State", process->explode ? shown(explode) : "");
  if (process->explode) {
    const ZemModelitem state = {ZEM_ITEM_EXPLODE_STATE, process->explode, model};
    if (int status = ZemExpldstateActivate(model, &state)) {
      dpgWarning(1, "ZemExpldstateActivate failed (err=%d)\n", status);
    }
  }
  const int status = ZemSolidDisplay(model);
  if (status != 0 && status != ZEM_TK_E_FOUND) {
    dpgError(56257, 1, "Failed to display solid (err = %d).\n", status);
    return false;
  }
  return true;
}

bool dtarnProcessStepGetType(Process* process, const ZemFeature& step, std::string* name) {
  Number type;
  if (!readNumber(step, ZEM_STEP_TYPE, &type) || !type.isThere) {
    dpgError(56245, 1, "Cannot get step type.\n");
    return false;
  }
  static constexpr const char* kNames[] = {"Assemble", "Disassemble", "Reassemble", "Reposition",
                                           "General",  "Surface",     "Volume",     "Mfg_model"};
  process->type = static_cast<int>(type.value);
  const bool isKnown = process->type >= 0 && process->type < static_cast<int>(std::size(kNames));
  std::string own;
  if (process->type == ZEM_STEP_GENERAL && !readText(step, ZEM_STEP_TYPE_NAME, &own)) return false;
  *name = !own.empty() ? own : isKnown ? kNames[process->type] : "unknow";
  return true;
}

// A step in which the product is put together becomes an animation between two states. Creates
// these two, one for the beginning of the step and one for its end.
void makeKeys(Process* process, dvfState* state) {
  constexpr uint32_t kPercent = DVF_AUTHOR_STATE_TIME_PERCENT;
  dvfState* first = dvfStateFindKey(state, kPercent, 0, true);
  dvfState* last = dvfStateFindKey(state, kPercent, 100, true);
  const bool comes = process->type == ZEM_STEP_ASSEMBLE || process->type == ZEM_STEP_REASSEMBLE;
  (comes ? first : last)->flags |= DVF_AUTHOR_STATE_PREFERRED;
  process->before = dvfStateFindByName(first, nullptr, true);
  process->after = dvfStateFindByName(last, nullptr, true);
}

bool convertStep(Process* process, const ZemFeature& step) {
  std::string typeName, description;
  int number = 0;
  if (!activate(process, step)) return false;
  if (int status = ZemProcstepNumberGet(process->job->model->model, &step, &number)) {
    dpgError(56258, 1, "Failed to get procstep number (err = %d).\n", status);
    return false;
  }
  if (!dtarnProcessStepGetType(process, step, &typeName)) return false;
  if (number == 1) {  // before the first step, nothing is shown
    dvfState* setup = addState(process->sequence, DVF_STATE_TYPE_SET, "setup");
    dtarnStateShow(dvfStateFindByName(setup, nullptr, true), false);
  }
  dvfState* state = addState(process->sequence, DVF_STATE_TYPE_SHOT, std::to_string(step.id));
  makeKeys(process, state);

  Number time, cost;
  if (!readText(step, ZEM_STEP_DESCRIPTION, &description) ||
      !readNumber(step, ZEM_STEP_TIME, &time) || !readNumber(step, ZEM_STEP_COST, &cost)) {
    return false;
  }
  if (time.isThere) {
    state->flags |= DVF_AUTHOR_STATE_TIME_ABSOLUTE;
    state->time = time.value * process->timeScale;
  }
  if (cost.isThere) {
    state->flags |= DVF_AUTHOR_STATE_COST;
    state->cost = cost.value;
  }
  monitorStep("Step Number", std::to_string(number));
  monitorStep("Type", typeName);
  monitorStep("Description", description);
  monitorStep("Time Estimate", shown(time));
  monitorStep("Cost Estimate", shown(cost));
  const std::string title = format("STEP %d: %s", number, typeName.c_str());
  dvfStateSetLabel(state, title.c_str());
  std::string text =
      title + "\n" + std::string(title.size(), '-') + "\n\nDESCRIPTION\n    " + description +
      "\n\nTIME ESTIMATE\n    " +
      (time.isThere ? format("%.2f SECS", state->time) : "Not Assigned") +
      "\n\nCOST ESTIMATE\n    " + (cost.isThere ? format("%.4f", cost.value) : "Not Assigned") +
      (process->type == ZEM_STEP_GENERAL ? "\n\nITEM REFERENCED\n" : "\n\nCOMPONENTS\n");
  if (!dtarnProcessStepGetComponents(process, step, &text) ||
      !dtarnProcessStepUpdateComponents(process)) {
    return false;
  }
  addNotes(process, step, title);
  dtarnStateAddText(state, text);
  return true;
}

int dtarnProcstepVisitAction(const ZemModelitem* step, int, void* data) {
  auto* process = static_cast<Process*>(data);
  monitorStart("Found Process Step (id = %d)\n", step->id);
  dvconProgressUpdate();
  process->hasFailed = !convertStep(process, *step);
  return process->hasFailed ? -1 : 0;
}

// ---- Loading

bool isGeneral(const ZemFeature& step) {
  Number type;
  return readNumber(step, ZEM_STEP_TYPE, &type) && static_cast<int>(type.value) == ZEM_STEP_GENERAL;
}

int activateFirst(const ZemModelitem* step, int, void* data) {
  if (isGeneral(*step)) return 0;
  const ZemMdl model = static_cast<const dtarnFile*>(data)->model->model;
  const ZemSimprep master = {ZEM_ITEM_SIMPREP, -1, model};
  if (int status = ZemProcstepActiveSet(model, step)) {
    dpgWarning(1, "Failed to activate procstep while loading process assembly (err = %d).\n",
               status);
    return 0;
  }
  // In the assembly of a user, that would load components that he hasn't loaded.
  ZemSimprep active = {};
  const bool isActive = ZemSimprepActiveGet(model, &active) == 0 && active.id == master.id;
  if (dtarnSessionIsUsers() && isActive) return ZEM_TK_E_FOUND;
  if (int status = ZemSimprepActivate(model, &master)) {
    dpgError(56256, 1, "Failed to activate master rep while loading process assembly(err = %d).\n",
             status);
    return 0;
  }
  return ZEM_TK_E_FOUND;
}

}  // namespace

void dtarnProcessPrepare(dtarnFile* job) {
  const ZemMdl model = job->model->model;
  const int status =
      ZemSolidFeatVisit(model, dtarnGuarded<dtarnProcessComponentLoad>, nullptr, job);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgError(56135, 1, "Failed to load ZemProcess sub-assembly.\n");
  }
  ZemFeature active = {};
  const bool hasActive = ZemProcstepActiveGet(model, &active) == 0;
  if (!hasActive || isGeneral(active)) {
    if (dtarnSessionIsUsers()) job->record<ShownToUser>().step.emplace(job->model);
    ZemProcstepVisit(model, dtarnGuarded<activateFirst>, nullptr, job);
    if (!hasActive && dtarnSessionIsUsers() && ZemProcstepActiveGet(model, &active) == 0) {
      dpgWarning(
          1,
          "No step of %s was active. Publishing has activated one, and the host has no way to "
          "deactivate it\n",
          job->model->fileName.c_str());
    }
    return;
  }
  Number representation;
  ZemSimprep shown = {};
  if (readNumber(active, ZEM_STEP_SIMPREP, &representation) && representation.value >= 1 &&
      (ZemSimprepActiveGet(model, &shown) != 0 || shown.id == representation.value)) {
    dpgWarning(1,
               "Attempting to publish process assembly with current active process step activated "
               "simprep - suppressed components will not be converted.\n");
  }
}

int dtarnProcessConvert(dtarnFile* job) {
  dvconStageReport(DVF_STAGE_LONG, "Converting ZemProcess");
  dvfStateItem* item = dvfStateItemCreate();
  item->kind = DVF_STATE_KIND_OLD_SEQUENCE;
  item->group = dvfStateGroupCreate();
  item->group->kind = DVF_STATE_KIND_OLD_SEQUENCE;
  dvfState* sequence = dvfStateCreate();
  sequence->type = DVF_STATE_TYPE_MOVIE;
  dvfStateListAppend(item->group, sequence);

  Process process = {job, dtarnModelTimeFactorGet(job->model->model), sequence, {}};
  monitorStart("Visiting Steps in: %s\n", job->model->fileName.c_str());
  int status = 0;
  {
    const ShownStep before(job->model);
    status = ZemProcstepVisit(job->model->model, dtarnGuarded<dtarnProcstepVisitAction>, nullptr,
                              &process);
  }
  if (status == 0) {
    writeNotes(process);
    dvfStateAddItem(job->model->node, item);
    dvconProgressComplete();
    return 1;
  }
  if (!process.hasFailed) {
    dpgError(56259, 1, "Failed to visit process steps (err = %d).\n", status);
    dtarnVisitFailed(job->model, "ZemProcstepVisit", status);
  }
  for (dvfAssembly* note : process.notes) dvfAssemblyDelete(note);
  dvfStateItemDelete(item);
  return 1;
}
