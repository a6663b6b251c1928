// Author states in the making: what both roads to them share, that of the host's functions
// (host_states.cpp) and that of its neutral data.
//
//   dtarnNewState explode(DVF_STATE_KIND_EXPLODE, name);
//   dtarnStatePlace(job, explode.root, path, matrix);
//   dtarnStatesOf(job).add(ZEM_ITEM_EXPLODE_STATE, id, explode.state);
//   explode.add(job, isListed ? DVF_STATE_KIND_EXPLODE : DVF_STATE_KIND_UNSET);
//
// States of the kind UNSET are material for combined states (combined.h): dtarnStatesFinish removes
// them in the end.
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

// A state with its root entry, in a document of its own. Without add() it goes at the end of the
// scope.
class dtarnNewState {
 public:
  dtarnNewState(uint8_t groupKind, const std::string& name);  // DVF_STATE_KIND_...
  dtarnNewState(const dtarnNewState&) = delete;
  dtarnNewState& operator=(const dtarnNewState&) = delete;
  ~dtarnNewState();

  // Makes it the last state of the job's model. `itemKind` says how the document is listed.
  dvfStateItem* add(const dtarnFile* job, uint8_t itemKind);

  dvfStateItem* item;
  dvfState* state;
  dvfStateNode* root;

 private:
  bool isAdded_ = false;
};

// The model's states and views, for states that refer to them by type (ZEM_ITEM_...) and id. Ids are
// unique within a type only. A later entry takes the place of an earlier one.
class dtarnStateTable {
 public:
  void add(int32_t type, int32_t id, dvfState* state) { states_[key(type, id)] = state; }
  dvfState* find(int32_t type, int32_t id) const;

  void addView(int32_t id, dvfViewState* view) { views_[id] = view; }
  dvfViewState* findView(int32_t id) const;

  // What a layer state says about components and single items: many combined states may have it.
  // Null until somebody has read it.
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

// Of the job's current model.
dtarnStateTable& dtarnStatesOf(dtarnFile* job);

// When all states of the model are made (dispatch.cpp): removes what only combined states needed,
// and the views when the recipe doesn't want them. Empties the table.
void dtarnStatesFinish(dtarnFile* job);

// Says nothing yet about what the layer holds.
dvfLayer* dtarnStateAddLayer(dvfStateNode* root, const char* name);

// The same for a layer of the converter's own, which a monitor line names.
dvfLayer* dtarnStateAddOwnLayer(dvfStateNode* root, const char* name);

// Items that were hidden or shown one by one lie on layers of the converter's own. Each layer state
// keeps them as they are.
void dtarnStateAddItemLayers(const dtarnFile* job, dvfStateNode* root);

// Attaches a text that viewers show with the state.
void dtarnStateAddText(dvfState* state, const std::string& text);

// ---- What a state says about a component

// A component by the ids from the job's model down.
ZemAsmcomppath dtarnStatePath(const dtarnFile* job, const int32_t* ids, int32_t count);

std::string dtarnCompPathToString(const ZemAsmcomppath& path);  // "41:8"

// Whether the model has such a component. If not, a warning names it and the state: `what` is
// "Explode state". An assembly that isn't loaded may have any.
bool dtarnStateCheckPath(const ZemAsmcomppath& path, const char* what, const char* stateName);

// The entry of the component below the state's root, made when there is none.
dvfStateNode* dtarnStateEntry(dvfStateNode* root, const ZemAsmcomppath& path);

// The component itself and what is below it.
void dtarnStateShow(dvfStateNode* entry, bool isShown);

// Moves a component: `matrix` is its new placement in the assembly around it, in the units of that.
// False, and nothing done, when it isn't a placement or nobody knows that assembly.
bool dtarnStatePlace(dtarnFile* job, dvfStateNode* root, const ZemAsmcomppath& path,
                     const double matrix[16]);
