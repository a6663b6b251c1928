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

// How the job reads states from the host: with functions for each single state, or from the host's
// neutral data, objects that describe all states together. The results differ slightly.
enum dtarnStateRoad : uint8_t {
  DTARN_STATES_FROM_HOST,  // with the host's functions
  DTARN_STATES_FROM_DATA,  // with the host's neutral data
};

// A combined state is a view of the product that the author has saved. It consists of items such as
// an orientation, an explode state or a cross section. This is one of them.
struct dtarnCombStateItem {
  int32_t type;  // ZEM_ITEM_...
  int32_t id;
  std::string name;  // may be empty
};

class dtarnCombinedState : public dtarnNewState {
 public:
  dtarnCombinedState(dtarnFile* job, dtarnStateRoad road, int32_t id, const std::string& name);

  // A cross section cuts away the model on one side of it. This function makes the cross sections
  // that are added afterwards cut away the opposite side.
  void flipSections();

  // Adds an item, such as a view or an explode state, to the combined state. The text that lists
  // the items gets a line for it. The settings of the item's converted form are copied into this
  // state. For a view, the caller can pass the converted form as `view`; otherwise it is looked up
  // in the table of converted states.
  void addItem(const dtarnCombStateItem& item, dvfViewState* view = nullptr);

  // Hides supplemental geometry, such as datum planes and axes, in the combined state (a view that
  // the author has saved). Does that by adding the layer of this geometry to the state. Does
  // nothing if the model has no such layer.
  void addSupplementalLayer();

  // Completes the combined state: attaches the text that lists its items, and adds the state to
  // those that viewers offer for the model. `isDefault` tells whether viewers start with this
  // state.
  void add(bool isDefault);

 private:
  dtarnFile* job_;
  dtarnStateRoad road_;
  int32_t id_;
  std::string text_;
};

// Gives a combined state (a view that the author has saved) a camera: with the orientation of
// `view`, and with the pan and zoom that the host has for this view. If `view` is null, only warns.
void dtarnCombStateSetView(dtarnFile* job, dvfState* state, const dvfViewState* view);

// Merges one state into another. `target` and `source` are the top entries of the two states.
// Components that one of the states hides are hidden in the result, even if the other one shows
// something below them. For all other settings `source` takes precedence.
void dtarnStateNodeMerge(dvfStateNode* target, const dvfStateNode* source);

// Converts the appearance state `look`, which gives components other colours, and stores the result
// in the table of converted states. The result gets the name of the combined state that contains
// the appearance state. `road` tells whether the job asks the host for each single state, or reads
// the host's description of all states together.
void dtarnCombStateConvertLook(dtarnFile* job, dtarnStateRoad road, const ZemModelitem& look,
                               int32_t combinedId, const std::string& combinedName);
