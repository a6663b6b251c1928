// Tools to build the converted form of states. They are used for both ways to read states from the
// host: with its functions (host_states.cpp) and from its neutral data (data_states.cpp).
//
//   dtarnNewState explode(DVF_STATE_KIND_EXPLODE, name);
//   dtarnStatePlace(job, explode.root, path, matrix);
//   dtarnStatesOf(job).add(ZEM_ITEM_EXPLODE_STATE, id, explode.state);
//   explode.add(job, isListed ? DVF_STATE_KIND_EXPLODE : DVF_STATE_KIND_UNSET);
//
// States of the kind DVF_STATE_KIND_UNSET are only merged into combined states (combined.h).
// dtarnStatesFinish removes them in the end.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfLayer;
struct dvfState;
struct dvfStateItem;
struct dvfStateNode;
struct dvfViewState;

// Creates an empty state, which lists what is shown, hidden or moved. `root` is the state's entry
// for the whole product. The destructor deletes the state unless add() was called.
class dtarnNewState {
 public:
  dtarnNewState(uint8_t groupKind, const std::string& name);  // DVF_STATE_KIND_...
  dtarnNewState(const dtarnNewState&) = delete;
  dtarnNewState& operator=(const dtarnNewState&) = delete;
  ~dtarnNewState();

  // Adds the new state to those of the job's model, and returns its entry in that list. `itemKind`
  // is the kind under which viewers list the state (DVF_STATE_KIND_...).
  dvfStateItem* add(const dtarnFile* job, uint8_t itemKind);

  dvfStateItem* item;
  dvfState* state;
  dvfStateNode* root;

 private:
  bool isAdded_ = false;
};

// The converted states and views of a model. Combined states look them up by the host's type
// (ZEM_ITEM_...) and id. Ids are unique only within a type. If an id is added again, the new state
// replaces the old one.
class dtarnStateTable {
 public:
  void add(int32_t type, int32_t id, dvfState* state) { states_[key(type, id)] = state; }
  dvfState* find(int32_t type, int32_t id) const;

  void addView(int32_t id, dvfViewState* view) { views_[id] = view; }
  dvfViewState* findView(int32_t id) const;

  // What the layer state `id`, a saved choice of visible layers, says about components and single
  // items. Many combined states may use the same layer state, so it is read only once. The pointer
  // is null before that.
  std::unique_ptr<const dtarnNewState>& layerItems(int32_t id) { return layerItems_[id]; }

  void clear();

 private:
  static uint64_t key(int32_t type, int32_t id) {
    return static_cast<uint64_t>(type) << 32 | static_cast<uint32_t>(id);
  }
  std::unordered_map<uint64_t, dvfState*> states_;
  std::unordered_map<int32_t, dvfViewState*> views_;
  std::unordered_map<int32_t, std::unique_ptr<const dtarnNewState>> layerItems_;
};

// Returns the table with the converted states of the job's current model.
dtarnStateTable& dtarnStatesOf(dtarnFile* job);

// Call it when all states of the model are converted. Removes the states that were only needed as
// parts of combined states, removes the views if the recipe doesn't ask for them, and clears the
// table of states.
void dtarnStatesFinish(dtarnFile* job);

// Adds a layer to a state and returns it. The caller must then set whether the state shows this
// layer. `root` is the state's entry for the whole product.
dvfLayer* dtarnStateAddLayer(dvfStateNode* root, const char* name);

// Adds a layer to a state and returns it. The layer is one that the converter has invented, so its
// name is written to the log. The caller must then set whether the state shows it. `root` is the
// state's entry for the whole product.
dvfLayer* dtarnStateAddOwnLayer(dvfStateNode* root, const char* name);

// The converter puts items that the author has hidden or shown one by one on special layers. Adds
// these layers to the state, so that the items stay hidden or shown.
void dtarnStateAddItemLayers(const dtarnFile* job, dvfStateNode* root);

// Attaches a text to the state. Viewers show it together with the state.
void dtarnStateAddText(dvfState* state, const std::string& text);

// ---- What a state says about a component

// Returns the path of a component. `ids` are the `count` ids that lead from the job's model down to
// it.
ZemAsmcomppath dtarnStatePath(const dtarnFile* job, const int32_t* ids, int32_t count);

std::string dtarnCompPathToString(const ZemAsmcomppath& path);  // such as "41:8"

// Returns whether the component exists. If not, warns with the kind of state in `what`, such as
// "Explode state", and with its name. If the assembly around the component isn't loaded, it can't
// be checked, and the result is true.
bool dtarnStateCheckPath(const ZemAsmcomppath& path, const char* what, const char* stateName);

// Returns the state's entry for a component, which holds all that the state says about it. Creates
// the entry if there is none. `root` is the state's top entry.
dvfStateNode* dtarnStateEntry(dvfStateNode* root, const ZemAsmcomppath& path);

// Shows or hides a component with everything below it. `entry` is the state's entry for it.
void dtarnStateShow(dvfStateNode* entry, bool isShown);

// Makes the state move a component. `matrix` is the new placement, relative to the assembly around
// the component and in the units of that assembly. Returns false and changes nothing when the
// matrix isn't a placement or the units are unknown.
bool dtarnStatePlace(dtarnFile* job, dvfStateNode* root, const ZemAsmcomppath& path,
                     const double matrix[16]);
