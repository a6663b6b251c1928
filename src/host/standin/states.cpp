// Saved states of a model: explode states move components apart, layer states show and hide layers,
// and appearance states set colours. A combined state refers to at most one state of each kind.

#include "host/standin/states.h"

#include <cstdio>

#include "host/standin/annotations.h"
#include "host/standin/geometry/placement.h"
#include "host/standin/layers.h"
#include "host/standin/serve.h"
#include "host/standin/session.h"
#include "platform/plat/text.h"

using namespace host;

// ---- What all readers of views and states share

void host::readState(JsonObject& json, int type, size_t index, Model* model, State* state) {
  state->id = json.get<int>("id");
  state->name = json.get<std::string>("name");
  // Values below 1 are kept out because -1 has a meaning of its own: no state in fields such as
  // activeExplode, and a standard state in StateItem.
  if (state->id <= 0) json.fail("id", "must be above 0");
  // The length is counted in UTF-16 units, not in bytes of UTF-8, because functions such as
  // ZemExpldstateNameGet copy names to char16_t buffers of ZEM_NAME_SIZE. The comparison with >=
  // leaves room for the terminator.
  if (state->name.empty() || plat::ToUtf16(state->name).size() >= ZEM_NAME_SIZE) {
    json.fail("name", "must have 1 to 31 characters");
  }
  // try_emplace leaves an existing entry alone, so a second state with the same id is caught
  // before its name or index can replace those of the first. Each type has its own map, so a view
  // and an explode state may both have the id 1.
  const auto [item, isNew] = model->items[type].try_emplace(state->id);
  if (!isNew) json.fail("id", "is used twice");
  item->second.name = state->name;
  item->second.index = index;
}

Path host::readPath(const std::string& text, const JsonObject& json, const char* key,
                    const Model& model) {
  // A reference can also name other things, such as an annotation, so its type is checked before
  // its path is taken.
  Reference reference = readReference(text, json, key, model);
  if (reference.type != ZEM_ITEM_COMPONENT_PATH) json.fail(key, "names no component: " + text);
  return std::move(reference.path);
}

std::vector<Path> host::readPaths(JsonObject& json, const char* key, const Model& model) {
  std::vector<Path> paths;
  // A missing key gives an empty list, while a single text that names no component makes the whole
  // list fail.
  for (const std::string& text : json.get<std::vector<std::string>>(key, {})) {
    paths.push_back(readPath(text, json, key, model));
  }
  return paths;
}

const Component* host::componentAt(const Model& model, const Path& path) {
  const Component* component = nullptr;
  const Model* parent = &model;
  // Goes down one level for each id. With {5, 7}, feature 5 is looked up in `model` and feature 7
  // in the model of that component. `parent` becomes null at a component that isn't loaded, which
  // matters only if another id follows, so a path may end at such a component. An empty path gives
  // null.
  for (const int id : path) {
    const Feature* feature = parent ? parent->findFeature(id) : nullptr;
    component = feature ? feature->component.get() : nullptr;
    if (!component) return nullptr;
    parent = component->model;
  }
  return component;
}

namespace {

// A saved state, such as an explode state, can refer to a component that lies within another one.
// When the outer component isn't loaded, its model file is read only to find the inner one. These
// are the models that were read in this way.
struct SavedModels {
  // Owns the models; callers get plain pointers that last no longer than this record. The keys are
  // addresses, so a component has to stay in its place in memory while its entry exists.
  std::map<const Component*, std::unique_ptr<Model>> models;
};

const Model* savedModelOf(const Model& assembly, const Component& component) {
  // The models that were read are kept in a record of the assembly, which therefore changes
  // although the callers only look something up.
  auto& models = const_cast<Model&>(assembly).record<SavedModels>().models;
  // The entry is made before the file is read. If reading throws, the entry stays null, so the
  // message is printed once and later calls return null without trying the file again.
  const auto [entry, isNew] = models.try_emplace(&component);
  if (!isNew) return entry->second.get();
  try {
    entry->second = readShown(assembly, component);
  } catch (const std::exception& e) { fprintf(stderr, "host: %s\n", e.what()); }
  return entry->second.get();
}

}  // namespace

const Model* host::savedModelAt(const Model& model, const Path& path) {
  const Model* found = &model;
  for (const int id : path) {
    const Feature* feature = found ? found->findFeature(id) : nullptr;
    const Component* component = feature ? feature->component.get() : nullptr;
    if (!component) return nullptr;
    // A loaded model comes first, and a file is read only where there is none. What is read is
    // kept with `found`, the direct parent, and not with the model where the path starts.
    found = component->model ? component->model : savedModelOf(*found, *component);
  }
  return found;
}

const Component* host::savedComponentAt(const Model& model, const Path& path) {
  // Taking off the last id below needs a path with at least one.
  if (path.empty()) return nullptr;
  // Only the parent's model is needed, as the component is found among its features. The
  // component's own file isn't read for this.
  const Model* parent = savedModelAt(model, {path.begin(), path.end() - 1});
  const Feature* feature = parent ? parent->findFeature(path.back()) : nullptr;
  return feature ? feature->component.get() : nullptr;
}

Model* host::modelAt(Model* model, const Path& path) {
  // Handled here because componentAt returns null for an empty path.
  if (path.empty()) return model;
  const Component* component = componentAt(*model, path);
  return component ? component->model : nullptr;
}

Matrix host::placementOf(const Component& component, const Move& move) {
  // A placement replaces the normal one completely, and a shift in the same move is then ignored.
  if (move.placement) return *move.placement;
  Matrix matrix = component.placement;
  // Elements 12 to 14 are the position, so the shift runs along the axes of the assembly and the
  // rotation stays. A component at (10, 0, 0) with the shift (0, 0, 50) gets to (10, 0, 50).
  for (int i = 0; i < 3; i++) matrix[12 + i] += move.shift[i];
  return matrix;
}

Matrix host::placementIn(const Explode& explode, const Path& path, const Component& component) {
  // The whole path has to match. If only {5} is moved, {5, 7} isn't found and keeps its normal
  // placement; since that is relative to component 5, it still moves along with it.
  const size_t* move = lookUp(explode.places, path);
  return move ? placementOf(component, explode.moves[*move]) : component.placement;
}

Matrix host::placementNow(const States& states, const Path& path, const Component& component) {
  // When nothing is exploded, activeExplode is -1. readState accepts no such id, so no state is
  // found and the normal placement is returned.
  const Explode* explode = findById(states.explodes, states.activeExplode);
  return explode ? placementIn(*explode, path, component) : component.placement;
}

// ---- Keys

namespace {

Explode readExplode(JsonObject& json, size_t index, Model* model) {
  Explode explode;
  readState(json, ZEM_ITEM_EXPLODE_STATE, index, model, &explode);
  forEachPath(json, "moves", *model, [&](JsonObject& moves, const char* name, const Path& path) {
    Move move;
    move.path = path;
    // An array holds the three numbers of a shift. Any other value is read as an object that
    // describes a full placement.
    if (moves.at(name).is_array()) {
      move.shift = moves.get<Point>(name);
    } else {
      JsonObject placement = moves.object(name);
      move.placement = readPlacement(placement);
    }
    // The index has to be taken before push_back, while the size is still the position of the new
    // move. Should two keys lead to the same path, the later move counts for placementIn.
    explode.places[path] = explode.moves.size();
    explode.moves.push_back(std::move(move));
  });
  return explode;
}

LayerState readLayerState(JsonObject& json, size_t index, Model* model) {
  // The plug-in can learn in two ways that a layer is hidden, and each has its own code for it.
  // ZemLayerstateLayersGet gives 5. Neutral data, the objects by which the CAD program describes a
  // model, contain 3.
  constexpr int kHidden = 5, kHiddenInData = 3;
  static constexpr std::pair<const char*, int> kStatuses[] = {
      {"shown", 1}, {"isolated", 2}, {"hidden", kHidden}};
  LayerState state;
  readState(json, ZEM_ITEM_LAYER_STATE, index, model, &state);
  if (json.has("layers")) {
    JsonObject settings = json.object("layers");
    // The loop goes over the plain JSON to get the names and to see the kind of each value, while
    // the codes are read through `settings`.
    for (const auto& [name, value] : json.at("layers").items()) {
      const Layer* layer = findByName(model->record<Layers>().layers, name);
      if (!layer) json.fail("layers", "names what isn't there: " + name);
      const int status = readCode(settings, name.c_str(), kStatuses);
      // Only the text "hidden" gets different codes, 5 for the plug-in's function and 3 for
      // neutral data. If the value isn't a text, its code goes to both fields unchanged.
      const bool isHidden = value.is_string() && status == kHidden;
      state.layers.push_back({layer->id, name, status, isHidden ? kHiddenInData : status});
    }
  }
  state.hidden = readReferences(json, "hidden", *model);
  state.shown = readReferences(json, "shown", *model);
  return state;
}

Style readStyleState(JsonObject& json, size_t index, Model* model) {
  // This isn't a code of StyleRule. It only marks "hide" within this function, apart from the
  // looks 1 to 6, and never gets into a rule.
  constexpr int kHide = 0x100;
  static constexpr std::pair<const char*, int> kLooks[] = {
      {"wireframe", 1},   {"wireframe_hlg", 2}, {"wireframe_hlr", 3}, {"shaded", 4},
      {"transparent", 5}, {"show", 6},          {"hide", kHide}};
  Style style;
  readState(json, ZEM_ITEM_STYLE, index, model, &style);
  forEachPath(json, "rules", *model, [&](JsonObject& rules, const char* name, const Path& path) {
    const int look = readCode(rules, name, kLooks);
    // "hide" becomes type 1 with look 0, and everything else type 2 with its own code, so "shaded"
    // gives {path, 2, 4}.
    style.rules.push_back({path, look == kHide ? 1 : 2, look == kHide ? 0 : look});
  });
  return style;
}

Look readLook(JsonObject& json, size_t index, Model* model) {
  Look look;
  readState(json, ZEM_ITEM_APPEARANCE_STATE, index, model, &look);
  look.overrides = readOverrides(json, *model);
  return look;
}

// A combined state is a set of saved states that are shown together, at most one of each kind: a
// view, a section and so on. This describes one of these kinds. They are in the order in which this
// program lists them.
struct Kind {
  const char* key;
  int type;
  const char* master;  // name of the standard state that needs no entry in the file, or null
};
// This order is also that of CombinedState::items, however the keys are arranged in the file, and
// so that of the items from ZemCombstateDataGet.
constexpr Kind kKinds[] = {
    {"view", ZEM_ITEM_VIEW, "Standard Orientation"},
    {"representation", ZEM_ITEM_SIMPREP, "Master Rep"},
    {"explode", ZEM_ITEM_EXPLODE_STATE, nullptr},
    {"layerstate", ZEM_ITEM_LAYER_STATE, nullptr},
    {"style", ZEM_ITEM_STYLE, "Master Style"},
    {"section", ZEM_ITEM_XSEC, nullptr},
    {"look", ZEM_ITEM_APPEARANCE_STATE, nullptr},
};

// Returns the id of the state with this name, or -1 when the list for this type has none. It sees
// only what has been read so far, so all other states have to be in their lists before a combined
// state refers to them.
int findState(const States& states, int type, const std::string& name) {
  // A generic lambda, because each list has elements of another type; they share only the id and
  // name of State.
  const auto idOf = [&name](const auto& list) {
    const auto* found = findByName(list, name);
    return found ? found->id : -1;
  };
  switch (type) {
    case ZEM_ITEM_VIEW:
      return idOf(states.views);
    case ZEM_ITEM_SIMPREP:
      return idOf(states.representations);
    case ZEM_ITEM_EXPLODE_STATE:
      return idOf(states.explodes);
    case ZEM_ITEM_LAYER_STATE:
      return idOf(states.layerStates);
    case ZEM_ITEM_STYLE:
      return idOf(states.styles);
    case ZEM_ITEM_XSEC:
      return idOf(states.sections);
    // Stands for appearance states, the one type in kKinds without a case of its own.
    default:
      return idOf(states.looks);
  }
}

CombinedState readCombinedState(JsonObject& json, size_t index, Model* model) {
  const States& states = model->record<States>();
  CombinedState state;
  readState(json, ZEM_ITEM_COMBINED_STATE, index, model, &state);
  // Both keys are given once for the combined state but are stored in the option of one item:
  // "exploded" with the explode state and "flip" with the section. Without such an item they have
  // no effect.
  const bool isExploded = json.get("exploded", true);
  const bool isFlipped = json.get("flip", false);
  for (const Kind& kind : kKinds) {
    if (!json.has(kind.key)) continue;
    StateItem item;
    item.name = json.get<std::string>(kind.key);
    item.type = kind.type;
    item.id = findState(states, kind.type, item.name);
    // An id of -1 means either a standard state, which needs no entry in a list, or a wrong name.
    // Only the standard name of this same kind is accepted: "Master Rep" passes for a
    // representation but not for a style, and for an explode state no missing name passes. If the
    // file itself has a state with the standard name, findState has found its id and this step is
    // left out.
    if (item.id == -1) {
      if (!kind.master || item.name != kind.master) {
        json.fail(kind.key, "names what isn't there: " + item.name);
      }
      // Enters the standard state under the id -1, so that its name is among the items of its type
      // like that of other states. Further combined states that use it write the same name again.
      model->items[kind.type][item.id].name = item.name;
    }
    // The bool turns into 1 or 0. The item stays in the set even when it isn't to be shown.
    if (kind.type == ZEM_ITEM_EXPLODE_STATE) item.option = isExploded;
    if (kind.type == ZEM_ITEM_XSEC) item.option = isFlipped ? 2 : 1;
    state.items.push_back(std::move(item));
  }
  // An empty object counts, too: the state then controls annotations but lists none.
  state.controlsAnnotations = json.has("annotations");
  // The map sorts the annotations by their texts, so the list doesn't follow the order in the
  // file.
  for (const auto& [text, isShown] : json.get<std::map<std::string, bool>>("annotations", {})) {
    state.annotations.push_back({readReference(text, json, "annotations", *model), isShown});
  }
  state.isPublished = json.get("published", true);
  state.isDefault = json.get("default", false);
  state.isActive = json.get("active", false);
  state.showsSupplemental = json.get("supplemental", false);
  return state;
}

}  // namespace

void host::readStates(JsonObject& json, Model* model) {
  States& states = model->record<States>();
  const auto readAll = [&](const char* key, auto* list, auto read) {
    // The size is taken before the new state is added, so it is the index at which the state will
    // stand.
    json.forEach(key, [&](JsonObject& item) { list->push_back(read(item, list->size(), model)); });
  };
  // The order matters for the combined states, which come last because findState looks up names in
  // the other lists. Views, representations and sections aren't read here, so they have to be in
  // the record before this call if combined states refer to them. The same holds for the layers,
  // which readLayerState finds by name.
  readAll("explodes", &states.explodes, readExplode);
  readAll("layerstates", &states.layerStates, readLayerState);
  readAll("styles", &states.styles, readStyleState);
  readAll("looks", &states.looks, readLook);
  readAll("combined", &states.combined, readCombinedState);
}

// ---- Functions

namespace {

// Finds the state that an item stands for. `list` is a pointer to a member of States, so
// stateOf(item, &States::looks) searches the appearance states of the item's owner. The argument
// alone decides which kind is searched; item->type plays no part. The result points into a vector,
// so it must not be used after that list has grown or shrunk.
template <class T>
const T* stateOf(const ZemModelitem* item, std::vector<T> States::*list) {
  return findById(modelOf(item->owner)->record<States>().*list, item->id);
}

const CombinedState* combinedOf(const ZemModelitem* item) {
  return stateOf(item, &States::combined);
}

template <class T>
ZemModelitem* handOutItems(const std::vector<T>& states, int type, ZemMdl model) {
  std::vector<ZemModelitem> items;
  for (const T& state : states) items.push_back({type, state.id, model});
  return handOut(items);
}

// Returns an array of items for the plug-in. A component is returned as an item of the assembly
// that contains it. Datum planes have a type of their own here, unlike other faces.
ZemModelitem* handOutItems(const std::vector<Reference>& references, Model* model) {
  std::vector<ZemModelitem> items;
  // A copy, because its id and path are changed below while the state has to keep its own.
  for (Reference reference : references) {
    if (reference.type == ZEM_ITEM_COMPONENT_PATH) {
      // The last id is the component itself and the rest of the path leads to the assembly around
      // it: {5, 7} becomes the item 7 at the path {5}.
      reference.id = reference.path.back();
      reference.path.pop_back();
      if (reference.path.empty()) reference.type = ZEM_ITEM_PART;
    }
    auto item = itemOf(model, reference);
    // What can't be reached at present, such as something in a component that isn't loaded, is
    // left out. The array can thus be shorter than `references`.
    if (!item) continue;
    const bool isDatum = reference.type == ZEM_ITEM_DATUM;
    if (isDatum && item->type == ZEM_ITEM_SURFACE) item->type = ZEM_ITEM_DATUM;
    items.push_back(*item);
  }
  return handOut(items);
}

}  // namespace

bool host::isShownByState(const ZemModelitem& annotation) {
  for (const CombinedState& state : modelOf(annotation.owner)->record<States>().combined) {
    // The file may mark more than one state as active, so the search goes on when an active state
    // doesn't list the annotation.
    if (!state.isActive) continue;
    for (const auto& [shown, isShown] : state.annotations) {
      // The path has to be empty because an annotation in a component can have the same id as one
      // of the model itself. Type and id are compared together, since ids are unique only within a
      // type.
      if (isShown && shown.path.empty() && shown.type == annotation.type &&
          shown.id == annotation.id) {
        return true;
      }
    }
  }
  return false;
}

ZemAsmcomppath host::pathOf(Model* model, const Path& ids) {
  ZemAsmcomppath path = {handleOf(model), {}, static_cast<int32_t>(ids.size())};
  std::copy(ids.begin(), ids.end(), path.ids);
  return path;
}

namespace serve {

// ---- Combined states

int ZemMdlCombstatesGet(ZemMdl model, ZemModelitem** states) {
  *states = handOutItems(modelOf(model)->record<States>().combined, ZEM_ITEM_COMBINED_STATE, model);
  return ZEM_TK_NO_ERROR;
}

int ZemCombstateIsPublished(const ZemModelitem* item, int* flag) {
  // When there is no such state, the flag isn't written. The other functions that ask for one
  // property of a state do the same.
  const CombinedState* state = combinedOf(item);
  return state ? answer(state->isPublished, flag) : ZEM_TK_E_NOT_FOUND;
}

int ZemCombstateIsDefault(const ZemModelitem* item, int* flag) {
  const CombinedState* state = combinedOf(item);
  return state ? answer(state->isDefault, flag) : ZEM_TK_E_NOT_FOUND;
}

int ZemCombstateActiveGet(ZemMdl model, ZemModelitem* item) {
  // If several states are marked as active, the first in the list is returned.
  for (const CombinedState& state : modelOf(model)->record<States>().combined) {
    if (!state.isActive) continue;
    *item = {ZEM_ITEM_COMBINED_STATE, state.id, model};
    return ZEM_TK_NO_ERROR;
  }
  return ZEM_TK_E_NOT_FOUND;
}

// Makes a combined state the active one. It is a set of saved states that are shown together. Also
// activates the simplified representation and the explode state in this set.
int ZemCombstateActivate(ZemMdl model, const ZemModelitem* item) {
  States& states = modelOf(model)->record<States>();
  // Checked before anything changes. Otherwise an unknown id would take the active mark from every
  // state in the loop below.
  if (!findById(states.combined, item->id)) return ZEM_TK_E_NOT_FOUND;
  for (CombinedState& state : states.combined) {
    // The loop doesn't stop at the state it looks for, because all others have to lose the mark.
    state.isActive = state.id == item->id;
    if (!state.isActive) continue;
    // Only kinds that the set contains are changed. A set without a representation leaves the
    // present one active, while "Master Rep" has the id -1 and so resets it to none.
    for (const StateItem& part : state.items) {
      if (part.type == ZEM_ITEM_SIMPREP) states.activeRepresentation = part.id;
      // An explode state with option 0 belongs to the set but isn't shown, so activating the set
      // puts the components back in their normal places.
      if (part.type == ZEM_ITEM_EXPLODE_STATE) states.activeExplode = part.option ? part.id : -1;
    }
  }
  return ZEM_TK_NO_ERROR;
}

int ZemMdlCombStateCreate(ZemMdl model, const char16_t* name, const ZemModelitem* items, int, int,
                          ZemModelitem* item) {
  std::vector<CombinedState>& list = modelOf(model)->record<States>().combined;
  CombinedState state;
  state.name = plat::ToUtf8(name);
  // Names have to be unique among combined states; a name that is taken leaves the list and `item`
  // as they were.
  if (findByName(list, state.name)) return ZEM_TK_E_FOUND;
  // The new id is one above the highest in the list and at least 1, so the first state gets 1, and
  // after 2 and 5 comes 6. Gaps aren't filled, but once the state with the highest id is deleted,
  // that id can be given out again.
  state.id = 1;
  for (const CombinedState& other : list) state.id = std::max(state.id, other.id + 1);
  // The array carries its own length, as the caller passes no count for it.
  for (int i = 0; i < arraySize(items); i++) {
    StateItem part;
    part.type = items[i].type;
    part.id = items[i].id;
    state.items.push_back(part);
  }
  list.push_back(state);
  *item = {ZEM_ITEM_COMBINED_STATE, state.id, model};
  return ZEM_TK_NO_ERROR;
}

// Deletes a combined state, a set of saved states (a view, an explode state and others) that are
// shown together. Fails when it is the active one.
int ZemCombstateDelete(const ZemModelitem* item) {
  const CombinedState* state = combinedOf(item);
  if (!state) return ZEM_TK_E_NOT_FOUND;
  // This has to come before the erasure, after which `state` no longer points to the state that
  // was found.
  if (state->isActive) return ZEM_TK_E_IN_USE;
  std::erase_if(modelOf(item->owner)->record<States>().combined,
                [item](const CombinedState& other) { return other.id == item->id; });
  return ZEM_TK_NO_ERROR;
}

int ZemCombstateDataGet(const ZemModelitem* item, char16_t* name, ZemModelitem** items,
                        int* sectionOption, int* explodeShown) {
  const CombinedState* state = combinedOf(item);
  if (!state) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemModelitem> list;
  *sectionOption = *explodeShown = 0;
  // For a state from the file, a section option of 0 means that the set has no section, since one
  // that is there gives 1 or 2. With the explode state, 0 can mean that there is none or that it
  // isn't shown.
  for (const StateItem& part : state->items) {
    list.push_back({part.type, part.id, item->owner});
    if (part.type == ZEM_ITEM_XSEC) *sectionOption = part.option;
    if (part.type == ZEM_ITEM_EXPLODE_STATE) *explodeShown = part.option;
  }
  *items = handOut(list);
  return copyText(state->name, name, ZEM_NAME_SIZE);
}

int ZemCombstateAnnotationsGet(const ZemModelitem* item, ZemModelitem** annotations, int** states) {
  const CombinedState* state = combinedOf(item);
  if (!state) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemModelitem> items;
  std::vector<int> shown;
  for (const StateAnnotation& entry : state->annotations) {
    const auto annotation = itemOf(modelOf(item->owner), entry.annotation);
    if (!annotation) continue;  // in a component that isn't loaded
    // Both lists grow together, so that each code has the same index as its annotation. For this
    // reason an annotation is skipped before either list is touched.
    items.push_back(*annotation);
    // The code is the reverse of the flag: 0 for shown and 1 for not shown.
    // ZemCombstateAnnotationsAdd reads its codes in the same way.
    shown.push_back(entry.isShown ? 0 : 1);
  }
  *annotations = handOut(items);
  *states = handOut(shown);
  return ZEM_TK_NO_ERROR;
}

int ZemCombstateAnnotationsAdd(const ZemModelitem* item, const ZemModelitem* annotations,
                               const int* states) {
  // Walks the list itself because combinedOf returns a pointer to const, and this state is
  // changed.
  for (CombinedState& state : modelOf(item->owner)->record<States>().combined) {
    if (state.id != item->id) continue;
    // Set even when the array is empty, as with an empty "annotations" in the file.
    state.controlsAnnotations = true;
    for (int i = 0; i < arraySize(annotations); i++) {
      // The empty path stands for the model itself, which is what isShownByState looks for. New
      // entries go to the end, without a search for the same annotation among the earlier ones.
      state.annotations.push_back({{{}, annotations[i].type, annotations[i].id}, states[i] == 0});
    }
    return ZEM_TK_NO_ERROR;
  }
  return ZEM_TK_E_NOT_FOUND;
}

int ZemCombstateAnnotationsStateGet(const ZemModelitem* item, int* controlled) {
  const CombinedState* state = combinedOf(item);
  return state ? answer(state->controlsAnnotations, controlled) : ZEM_TK_E_NOT_FOUND;
}

int ZemCombstateSupplGeomStateGet(const ZemModelitem* item, int* flag) {
  const CombinedState* state = combinedOf(item);
  return state ? answer(state->showsSupplemental, flag) : ZEM_TK_E_NOT_FOUND;
}

// ---- Explode states

int ZemSolidExpldstateVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const Explode& explode : modelOf(model)->record<States>().explodes) {
    const ZemModelitem item = {ZEM_ITEM_EXPLODE_STATE, explode.id, model};
    // A result other than 0 ends the visit and becomes the result of the whole call.
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemExpldstateNameGet(const ZemModelitem* item, char16_t* name) {
  const Explode* explode = stateOf(item, &States::explodes);
  return explode ? copyText(explode->name, name, ZEM_NAME_SIZE) : ZEM_TK_E_NOT_FOUND;
}

int ZemExpldstateExplodedcomponentsGet(const ZemModelitem* item, ZemAsmcomppath** components) {
  const Explode* explode = stateOf(item, &States::explodes);
  if (!explode) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemAsmcomppath> paths;
  for (const Move& move : explode->moves) paths.push_back(pathOf(modelOf(item->owner), move.path));
  *components = handOut(paths);
  return ZEM_TK_NO_ERROR;
}

int ZemExpldstateAsmcomppathTrfGet(const ZemModelitem* item, const ZemAsmcomppath* path,
                                   double* matrix) {
  const Explode* explode = stateOf(item, &States::explodes);
  if (!explode) return ZEM_TK_E_NOT_FOUND;
  const Path ids = idsOf(*path);
  // Uses savedComponentAt, not componentAt, so that components within models that aren't loaded
  // get an answer, too. A component that the state doesn't move is no error: it gets its normal
  // placement. The matrix is relative to the assembly directly around the component, not to the
  // top model.
  const Component* component = savedComponentAt(*modelOf(item->owner), ids);
  if (!component) return ZEM_TK_E_NOT_FOUND;
  return answer(placementIn(*explode, ids, *component), matrix);
}

int ZemExpldstateActivate(ZemMdl model, const ZemModelitem* item) {
  if (!stateOf(item, &States::explodes)) return ZEM_TK_E_NOT_FOUND;
  // lastExplode stays as it is. ZemAssemblyUnexplode notes the id there when the state is left.
  modelOf(model)->record<States>().activeExplode = item->id;
  return ZEM_TK_NO_ERROR;
}

int ZemAssemblyIsExploded(ZemMdl model, int* flag) {
  return answer(modelOf(model)->record<States>().activeExplode != -1, flag);
}

int ZemAssemblyUnexplode(ZemMdl model) {
  States& states = modelOf(model)->record<States>();
  // The check keeps a second call from losing the state: if 3 was active, lastExplode is still 3
  // after two calls.
  if (states.activeExplode != -1) states.lastExplode = states.activeExplode;
  states.activeExplode = -1;
  return ZEM_TK_NO_ERROR;
}

int ZemAssemblyExplode(ZemMdl model) {
  States& states = modelOf(model)->record<States>();
  // As long as no explode state has been left through ZemAssemblyUnexplode, there is nothing to go
  // back to, even if the model has saved ones.
  if (states.lastExplode == -1) return ZEM_TK_E_NOT_FOUND;
  states.activeExplode = states.lastExplode;
  return ZEM_TK_NO_ERROR;
}

// ---- Layer states

int ZemLayerstatesGet(ZemMdl model, ZemModelitem** states) {
  const std::vector<LayerState>& list = modelOf(model)->record<States>().layerStates;
  // A model without layer states gives an error, unlike ZemMdlCombstatesGet, which succeeds with
  // an empty list.
  if (list.empty()) return ZEM_TK_E_NOT_FOUND;
  *states = handOutItems(list, ZEM_ITEM_LAYER_STATE, model);
  return ZEM_TK_NO_ERROR;
}

int ZemLayerstateNameGet(const ZemModelitem* item, char16_t* name) {
  const LayerState* state = stateOf(item, &States::layerStates);
  return state ? copyText(state->name, name, ZEM_NAME_SIZE) : ZEM_TK_E_NOT_FOUND;
}

int ZemLayerstateLayersGet(const ZemModelitem* item, int, ZemModelitem** layers, int** statuses,
                           ZemModelitem** hidden, ZemModelitem** shown, void** unknown) {
  const LayerState* state = stateOf(item, &States::layerStates);
  if (!state) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemModelitem> items;
  std::vector<int> codes;
  // Layers and codes have the same order, so an index fits both. The codes are those for the
  // plug-in's functions, in which hidden is 5; dataStatus isn't used here.
  for (const LayerSetting& setting : state->layers) {
    items.push_back({ZEM_ITEM_LAYER, setting.layer, item->owner});
    codes.push_back(setting.hostStatus);
  }
  *layers = handOut(items);
  *statuses = handOut(codes);
  *hidden = handOutItems(state->hidden, modelOf(item->owner));
  *shown = handOutItems(state->shown, modelOf(item->owner));
  *unknown = nullptr;
  return ZEM_TK_NO_ERROR;
}

// ---- Appearance states

int ZemApprnstateDataGet(const ZemModelitem* item, ZemApprnstateData* data) {
  // The data handed out is a pair of the model and a pointer to this look, not a copy of its
  // overrides. ZemApprnstateDataPropsGet needs both, and the pair is valid only while the model
  // and its list of looks stay unchanged.
  const Look* look = stateOf(item, &States::looks);
  if (!look) return ZEM_TK_E_NOT_FOUND;
  *data = reinterpret_cast<ZemApprnstateData>(handOutOne(std::pair(modelOf(item->owner), look)));
  return ZEM_TK_NO_ERROR;
}

int ZemApprnstateDataFree(ZemApprnstateData data) {
  // Gives back only the pair from ZemApprnstateDataGet. The look still belongs to the model.
  giveBack(data);
  return ZEM_TK_NO_ERROR;
}

int ZemApprnstateDataPropsGet(ZemApprnstateData data, ZemAppliedItem** items,
                              ZemAppearanceProps** properties, ZemTexturePlacement** placements,
                              int** unknown) {
  // The type in this cast has to be exactly the one that ZemApprnstateDataGet hands out; the
  // compiler can't check it, so both have to change together.
  const auto& [model, look] = *reinterpret_cast<std::pair<Model*, const Look*>*>(data);
  std::vector<ZemAppliedItem> applied;
  std::vector<ZemAppearanceProps> appearances;
  addOverrides(look->overrides, model, &applied, &appearances);
  // An appearance state that yields no items counts as not found, and none of the four results is
  // written.
  if (applied.empty()) return ZEM_TK_E_NOT_FOUND;
  *items = handOut(applied);
  *properties = handOut(appearances);
  *placements = nullptr;
  *unknown = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemApprnstateIsDefault(const ZemModelitem* item, int* flag) {
  // Each state that exists is reported as not being the default.
  return stateOf(item, &States::looks) ? answer(0, flag) : ZEM_TK_E_NOT_FOUND;
}

}  // namespace serve
