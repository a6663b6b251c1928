// Views of a model, and the states that its author has saved: representations, explode states and
// others, as the model's file gives them. The plug-in can get them from the functions of the
// interface or as neutral data; this program makes both from these records.
//
//   const States& states = model->record<States>();
//
// Lists are in the order of the file, rules for components in the order of the component paths,
// compared as texts. A state refers to another one by type and id. Only the first component of a
// path is checked when it is read, since deeper ones are loaded later; componentAt tells whether
// they exist.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/appearances.h"
#include "host/standin/model.h"
#include "host/standin/reference.h"

namespace host {

using Path = std::vector<int>;  // ids of components, from the model down

// What all saved states of a model have in common, such as views, sections and explode states. Ids
// are unique among states of one type. Names have at most 31 characters.
struct State {
  int id = -1;
  std::string name;
};

constexpr double kScreen[] = {1000, 843.75};  // width and height; the origin is at the lower left

struct View : State {
  Matrix matrix = identity();   // from the model to the screen
  Matrix panZoom = identity();  // zoom in the first element, pan in the fourth row
};

struct RepresentationRule {
  Path path;
  int action;  // ZEM_SIMPREP_...

  // When `action` is ZEM_SIMPREP_SUBSTITUTE, the component is replaced either by the component to
  // which the path `component` leads, or by a representation with the name `representation`. The
  // member that isn't used is empty.
  Path component;
  std::string representation;  // of the component's own model, see findRepresentation
};

// A simplified representation has a rule for each component, with an action (ZEM_SIMPREP_...).
// Returns whether this action leaves the component out.
inline bool isHiddenBy(int action) {
  return action == ZEM_SIMPREP_EXCLUDE || action == ZEM_SIMPREP_NONE;
}

struct Representation : State {
  int others = ZEM_SIMPREP_INCLUDE;  // for components without a rule: ZEM_SIMPREP_...
  std::vector<RepresentationRule> rules;
  nlohmann::json changes;  // for a part: the keys that replace those of the model; else null
};

// Where an explode state puts a component: shifted from its normal place, or at a new placement, in
// the coordinates of its assembly.
struct Move {
  Path path;
  Point shift = {0, 0, 0};
  std::optional<Matrix> placement;
};

struct Explode : State {
  std::vector<Move> moves;
  std::map<Path, size_t> places;  // indices in `moves`
};

struct LayerSetting {
  int layer;         // id
  std::string name;  // of the layer
  int hostStatus;    // 1 shown, 2 isolated, 5 hidden
  int dataStatus;    // the status in neutral data: 1 shown, 2 isolated, 3 hidden
};

struct LayerState : State {
  std::vector<LayerSetting> layers;
  std::vector<Reference> hidden, shown;
};

// How a style displays one component of an assembly. A style is a saved state that consists of such
// rules. `type` and `look` have the codes that are used in neutral data, the objects by which the
// CAD program describes a model.
struct StyleRule {
  Path path;
  int type;  // 1: hide; 2: show as `look` says
  int look;  // 1 wireframe, 2 hidden lines grey, 3 removed, 4 shaded, 5 transparent, 6 show
};

struct Style : State {
  std::vector<StyleRule> rules;
};

struct Section : State {
  Matrix plane = identity();  // its x and y axis lie in the plane
  bool isFlipped = false;
  std::vector<std::array<double, 2>> sketch;  // of an offset section, in the plane's coordinates
  bool isOneSided = false;
  bool cutsListed = false;  // true: only `components` are cut; false: all others are cut
  std::vector<Path> components;
};

// An appearance that an assembly, or one of its appearance states, gives to a component or a face
// below it.
struct Override {
  Reference on;
  Appearance appearance;
};

struct Look : State {
  std::vector<Override> overrides;
};

// One of the saved states that a combined state shows together. "Master Rep", "Master Style" and
// "Standard Orientation" are standard states that every model has. The model file doesn't list
// them, so their id is -1.
struct StateItem : State {
  int type = 0;    // ZEM_ITEM_VIEW, _SIMPREP, _EXPLODE_STATE, ...
  int option = 0;  // explode state: 1 while it is shown. Section: 2 when flipped, else 1
};

struct StateAnnotation {
  Reference annotation;
  bool isShown;
};

struct CombinedState : State {
  std::vector<StateItem> items;
  std::vector<StateAnnotation> annotations;
  bool controlsAnnotations = false;
  bool isPublished = true, isDefault = false, isActive = false;
  bool showsSupplemental = false;
};

// A step of a process assembly, which describes how a product is put together.
struct Step : State {
  int type;              // ZemStepType
  std::string typeName;  // of a general step
  std::vector<Reference> items;
  std::vector<std::string> description;
  std::optional<double> time, cost;
  int representation = -1, explode = -1;  // ids; -1 none
};

struct States {
  std::vector<View> views;
  std::vector<Representation> representations;
  std::vector<Explode> explodes;
  std::vector<LayerState> layerStates;
  std::vector<Style> styles;
  std::vector<Section> sections;
  std::vector<Look> looks;
  std::vector<CombinedState> combined;
  std::vector<Step> steps;

  // Ids of the simplified representation (a choice of components) and of the explode state
  // (components moved apart) that are shown at present; -1 for none.
  int activeRepresentation = -1, activeExplode = -1;
  int lastExplode = -1;  // the state that was active before ZemAssemblyUnexplode; -1 for none
  int activeStep = -1;   // index in `steps`; -1 for none
};

// ---- What a path leads to, once the components are loaded

// Returns the component to which the path leads. Returns null when there is no such component, or
// when it lies in a component that isn't loaded.
const Component* componentAt(const Model& model, const Path& path);
// Returns the component to which the path leads, or null when there is none. Unlike componentAt, it
// also finds components within models that aren't loaded, by reading their files, since states can
// refer to such components.
const Component* savedComponentAt(const Model& model, const Path& path);
// Returns the model of the component that the path leads to, or null when it isn't loaded. An empty
// path leads to `model` itself.
Model* modelAt(Model* model, const Path& path);
// Like modelAt, but reads the files of models that aren't loaded. Returns null when there is no
// such component, or no sound file for it.
const Model* savedModelAt(const Model& model, const Path& path);

// Returns the simplified representation with this name, a saved choice of what is shown, from the
// component's own model. Returns null when there is none.
const Representation* findRepresentation(const Component& component, const std::string& name);

// Returns the placement that a component has in its assembly when an explode state moves it as
// `move` says.
Matrix placementOf(const Component& component, const Move& move);
// Returns the placement that a component has in its assembly while the explode state is shown. A
// state moves some components apart and leaves the others in their normal place.
Matrix placementIn(const Explode& explode, const Path& path, const Component& component);
// Returns the component's placement in its assembly as it is shown now. An active explode state,
// which moves components apart, may have changed it.
Matrix placementNow(const States& states, const Path& path, const Component& component);

std::vector<Override> readOverrides(JsonObject& json, const Model& model);
// Appends the appearances that an assembly gives to its components to two lists: the components and
// faces to `items`, and their appearances to `properties`.
void addOverrides(const std::vector<Override>& overrides, Model* model,
                  std::vector<ZemAppliedItem>* items, std::vector<ZemAppearanceProps>* properties);

// A combined state is a set of saved states that are shown together. It can also list annotations
// and say for each whether it is shown. Returns whether the active combined state lists this
// annotation as shown.
bool isShownByState(const ZemModelitem& annotation);

ZemAsmcomppath pathOf(Model* model, const Path& ids);
inline Path idsOf(const ZemAsmcomppath& path) { return {path.ids, path.ids + path.count}; }

// ---- For the readers of these records

// Reads the "id" and "name" of a saved state, such as a view or an explode state, into `state`.
// Also enters the state among the model's items of this type (ZEM_ITEM_...). `index` is its
// position in the model's list of such states.
void readState(JsonObject& json, int type, size_t index, Model* model, State* state);

Path readPath(const std::string& text, const JsonObject& json, const char* key, const Model& model);
std::vector<Path> readPaths(JsonObject& json, const char* key, const Model& model);

// The value of `key` is an object in which the names of the members are component paths. Calls
// read(members, name, path) for each member; `members` is the whole object. A missing key counts as
// an empty object.
template <class Read>
void forEachPath(JsonObject& json, const char* key, const Model& model, Read read) {
  if (!json.has(key)) return;
  JsonObject members = json.object(key);
  for (const auto& [name, value] : json.at(key).items()) {
    read(members, name.c_str(), readPath(name, json, key, model));
  }
}

}  // namespace host
