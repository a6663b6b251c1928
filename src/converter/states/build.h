// Tools to build author states. Both ways to convert states use them: with the host's functions
// (host_states.cpp) and with its neutral data (data_states.cpp).
//
//   dtarnNewState explode(DVF_STATE_KIND_EXPLODE, name);
//   dtarnStatePlace(job, explode.root, path, matrix);
//   dtarnStatesOf(job).add(ZEM_ITEM_EXPLODE_STATE, id, explode.state);
//   explode.add(job, isListed ? DVF_STATE_KIND_EXPLODE : DVF_STATE_KIND_UNSET);
//
// States of the kind DVF_STATE_KIND_UNSET are only merged into combined states (combined.h):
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

// A new state with an entry for its root, in a document of its own. The destructor deletes them
// unless add() was called.
class dtarnNewState {
 public:
  dtarnNewState(uint8_t groupKind, const std::string& name);  // DVF_STATE_KIND_...
  dtarnNewState(const dtarnNewState&) = delete;
  dtarnNewState& operator=(const dtarnNewState&) = delete;
  ~dtarnNewState();

  // Appends the state to those of the job's model. `itemKind` is the kind under which the document
  // is listed.
  dvfStateItem* add(const dtarnFile* job, uint8_t itemKind);

  dvfStateItem* item;
  dvfState* state;
  dvfStateNode* root;

 private:
  bool isAdded_ = false;
};

// The converted states and views of a model, by type (ZEM_ITEM_...) and id, because combined states
// refer to them in this way. Ids are unique only within a type. Adding an id again replaces the
// earlier entry.
class dtarnStateTable {
 public:
  void add(int32_t type, int32_t id, dvfState* state) { states_[key(type, id)] = state; }
  dvfState* find(int32_t type, int32_t id) const;

  void addView(int32_t id, dvfViewState* view) { views_[id] = view; }
  dvfViewState* findView(int32_t id) const;

  // What the layer state `id` says about components and single items. It is kept here because many
  // combined states may use it. Null until it has been read.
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

// Returns the table of the job's current model.
dtarnStateTable& dtarnStatesOf(dtarnFile* job);

// Called when all states of the model are converted. Removes the states that only combined states
// needed, and the views if the recipe doesn't want them. Clears the table.
void dtarnStatesFinish(dtarnFile* job);

// Adds a layer to the state. The caller sets its visibility.
dvfLayer* dtarnStateAddLayer(dvfStateNode* root, const char* name);

// Like dtarnStateAddLayer, for a layer that the converter itself invents. Writes its name to the
// monitor.
dvfLayer* dtarnStateAddOwnLayer(dvfStateNode* root, const char* name);

// Adds the layers on which the converter puts items that are hidden or shown one by one, so the
// state keeps the visibility of these items.
void dtarnStateAddItemLayers(const dtarnFile* job, dvfStateNode* root);

// Attaches a text, which viewers show together with the state.
void dtarnStateAddText(dvfState* state, const std::string& text);

// ---- What a state says about a component

// Returns the path of a component. `ids` lead from the job's model down to it.
ZemAsmcomppath dtarnStatePath(const dtarnFile* job, const int32_t* ids, int32_t count);

std::string dtarnCompPathToString(const ZemAsmcomppath& path);  // such as "41:8"

// Returns whether the component exists, and otherwise warns, with the name of the state. `what` is
// the kind of state for the warning, such as "Explode state". Also returns true when the assembly
// around the component isn't loaded.
bool dtarnStateCheckPath(const ZemAsmcomppath& path, const char* what, const char* stateName);

// Returns the state's entry for the component. Creates it if there is none.
dvfStateNode* dtarnStateEntry(dvfStateNode* root, const ZemAsmcomppath& path);

// Shows or hides the component of the entry and everything below it.
void dtarnStateShow(dvfStateNode* entry, bool isShown);

// Moves a component. `matrix` is its new placement relative to the assembly around it, in the units
// of that assembly. Returns false and changes nothing when the matrix isn't a placement or the
// units are unknown.
bool dtarnStatePlace(dtarnFile* job, dvfStateNode* root, const ZemAsmcomppath& path,
                     const double matrix[16]);
