// Views and author states of a model as its file gives them. Both roads to them are made from these
// records: the host's functions and its neutral data.
//
//   const States& states = model->record<States>();
//
// Lists keep the order of the file, rules the order of their paths as texts. States that refer to
// others do so by type and id. Of a path only the first component is checked, since the others are
// loaded later: ask componentAt whether they are there.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/model.h"
#include "host/standin/reference.h"

namespace host {

using Path = std::vector<int>;  // ids of components, from the model down

// Ids are unique within a type, not among types. Names have at most 31 characters.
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

  // What takes the component's place, for ZEM_SIMPREP_SUBSTITUTE: one of these two.
  Path component;
  std::string representation;  // of the component's own model, see findRepresentation
};

// Whether this action of a rule, or that for the others, leaves components out.
inline bool isHiddenBy(int action) {
  return action == ZEM_SIMPREP_EXCLUDE || action == ZEM_SIMPREP_NONE;
}

struct Representation : State {
  int others = ZEM_SIMPREP_INCLUDE;  // for components without a rule: ZEM_SIMPREP_...
  std::vector<RepresentationRule> rules;
  nlohmann::json changes;  // of a part: what it has in place of the model's own keys; else null
};

// Shifts a component in the coordinates of the assembly around it, or places it anew there.
struct Move {
  Path path;
  Point shift = {0, 0, 0};
  std::optional<Matrix> placement;
};

struct Explode : State {
  std::vector<Move> moves;
  std::map<Path, size_t> places;  // in `moves`
};

struct LayerSetting {
  int layer;         // id
  std::string name;  // of the layer
  int hostStatus;    // 1 shown, 2 isolated, 5 hidden
  int dataStatus;    // the same in neutral data: 1, 2, 3
};

struct LayerState : State {
  std::vector<LayerSetting> layers;
  std::vector<Reference> hidden, shown;
};

// The codes are those of neutral data.
struct StyleRule {
  Path path;
  int type;  // 1 hide, 2 as `look` says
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
  bool cutsListed = false;  // `components` are the only ones that are cut, else those that aren't
  std::vector<Path> components;
};

// What an assembly, or one of its looks, gives to a component or a face below it.
struct Override {
  Reference on;
  ZemAppearanceProps appearance;
};

struct Look : State {
  std::vector<Override> overrides;
};

// What a combined state refers to. Without an entry in the lists above, the id is -1: "Master Rep",
// "Master Style", "Standard Orientation".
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

// The types are those of the host's step features.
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

  // What the host shows; -1: the model as it is.
  int activeRepresentation = -1, activeExplode = -1;
  int lastExplode = -1;  // that was taken back
  int activeStep = -1;   // in `steps`
};

// ---- What a path leads to, once the components are loaded

// Null when it isn't there, or lies in a component that isn't loaded.
const Component* componentAt(const Model& model, const Path& path);
// The same from the files where models aren't loaded: states were saved when they were.
const Component* savedComponentAt(const Model& model, const Path& path);
// The same with the component's model. An empty path leads to `model` itself.
Model* modelAt(Model* model, const Path& path);

// Of the component's model; null when it has none of this name.
const Representation* findRepresentation(const Component& component, const std::string& name);

// Where an explode state puts the component, in the assembly around it.
Matrix placementOf(const Component& component, const Move& move);
Matrix placementIn(const Explode& explode, const Path& path, const Component& component);
// The same for the one that the host shows, if any.
Matrix placementNow(const States& states, const Path& path, const Component& component);

std::vector<Override> readOverrides(JsonObject& json, const Model& model);
// Adds them as the host's functions answer them.
void addOverrides(const std::vector<Override>& overrides, Model* model,
                  std::vector<ZemAppliedItem>* items, std::vector<ZemAppearanceProps>* properties);

// Whether the combined state that the host shows has it among its annotations.
bool isShownByState(const ZemModelitem& annotation);

ZemAsmcomppath pathOf(Model* model, const Path& ids);
inline Path idsOf(const ZemAsmcomppath& path) { return {path.ids, path.ids + path.count}; }

// ---- For the readers of these records

// An entry of a list: "id" and "name". Enters it among the model's items.
void readState(JsonObject& json, int type, size_t index, Model* model, State* state);

Path readPath(const std::string& text, const JsonObject& json, const char* key, const Model& model);
std::vector<Path> readPaths(JsonObject& json, const char* key, const Model& model);

// Calls read(JsonObject& members, const char* name, path) for each member of an object whose names
// are paths. No key means none.
template <class Read>
void forEachPath(JsonObject& json, const char* key, const Model& model, Read read) {
  if (!json.has(key)) return;
  JsonObject members = json.object(key);
  for (const auto& [name, value] : json.at(key).items()) {
    read(members, name.c_str(), readPath(name, json, key, model));
  }
}

}  // namespace host
