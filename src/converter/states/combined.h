// Combined states: a view, a representation, an explode state and so on under one name.
//
// Each combined state is built from states that were converted before (see dtarnStatesOf), by
// merging their entries into its own. A text attached to it lists its items.
//
//   dtarnCombinedState combined(job, DTARN_STATES_FROM_HOST, id, name);
//   combined.addItem({ZEM_ITEM_EXPLODE_STATE, id, "APART"});
//   combined.add(isDefault);
#pragma once

#include <cstdint>
#include <string>

#include "converter/states/build.h"

// How the job reads states from the host. The two ways give slightly different results.
enum dtarnStateRoad : uint8_t {
  DTARN_STATES_FROM_HOST,  // with the host's functions
  DTARN_STATES_FROM_DATA,  // with the host's neutral data
};

// An item of a combined state, such as a view or an explode state.
struct dtarnCombStateItem {
  int32_t type;  // ZEM_ITEM_...
  int32_t id;
  std::string name;  // may be empty
};

class dtarnCombinedState : public dtarnNewState {
 public:
  dtarnCombinedState(dtarnFile* job, dtarnStateRoad road, int32_t id, const std::string& name);

  // Flips all sections that are added after this call.
  void flipSections();

  // Adds a line for the item to the text, and merges the item's state into this one. The item is
  // looked up in the table of converted states, except for a view that the caller passes as `view`.
  void addItem(const dtarnCombStateItem& item, dvfViewState* view = nullptr);

  // Adds the layer that hides supplemental geometry, if the model has any.
  void addSupplementalLayer();

  // Attaches the text and adds the state to the listed states of the model.
  void add(bool isDefault);

 private:
  dtarnFile* job_;
  dtarnStateRoad road_;
  int32_t id_;
  std::string text_;
};

// Gives the state a camera with the orientation of `view`, and the zoom and pan that the host has
// for it. Only warns when `view` is null.
void dtarnCombStateSetView(dtarnFile* job, dvfState* state, const dvfViewState* view);

// Merges the state whose root entry is `source` into the one whose root entry is `target`.
// Components that one of them hides are hidden, also when the other one has entries below them. For
// all other settings `source` takes precedence.
void dtarnStateNodeMerge(dvfStateNode* target, const dvfStateNode* source);

// Converts the appearance state `look`, an item of a combined state. The result gets the name of
// the combined state and is entered into the table of converted states.
void dtarnCombStateConvertLook(dtarnFile* job, dtarnStateRoad road, const ZemModelitem& look,
                               int32_t combinedId, const std::string& combinedName);
