// Combined states: a view, a representation, an explode state and so on under one name.
//
// Each is put together from the states that were converted before (dtarnStatesOf), which are merged
// into its own entries. A text tells what it consists of.
//
//   dtarnCombinedState combined(job, DTARN_STATES_FROM_HOST, id, name);
//   combined.addItem({ZEM_ITEM_EXPLODE_STATE, id, "APART"});
//   combined.add(isDefault);
#pragma once

#include <cstdint>
#include <string>

#include "converter/states/build.h"

// The roads differ in small things; whoever depends on them takes this switch.
enum dtarnStateRoad : uint8_t {
  DTARN_STATES_FROM_HOST,  // by the host's functions
  DTARN_STATES_FROM_DATA,  // by its neutral data
};

// What a combined state refers to.
struct dtarnCombStateItem {
  int32_t type;  // ZEM_ITEM_...
  int32_t id;
  std::string name;  // may be empty
};

class dtarnCombinedState : public dtarnNewState {
 public:
  dtarnCombinedState(dtarnFile* job, dtarnStateRoad road, int32_t id, const std::string& name);

  // Sections merged from now on are flipped.
  void flipSections();

  // Adds the item's line to the text and what it says to the entries. A view that nobody converted
  // yet can be given; all other things are looked up.
  void addItem(const dtarnCombStateItem& item, dvfViewState* view = nullptr);

  // For a state that leaves supplemental geometry to its viewers.
  void addSupplementalLayer();

  // Attaches the text and makes this a listed state of the model.
  void add(bool isDefault);

 private:
  dtarnFile* job_;
  dtarnStateRoad road_;
  int32_t id_;
  std::string text_;
};

// From where the state looks at the model, as the host shows that view.
void dtarnCombStateSetView(dtarnFile* job, dvfState* state, const dvfViewState* view);

// Adds what the state of the root entry `source` says to that of `target`. What one of them hides is
// hidden, also below an entry of the other; otherwise the newer word counts.
void dtarnStateNodeMerge(dvfStateNode* target, const dvfStateNode* source);

// The appearance state that a combined state has among its items, entered in the model's table
// under the name of the combined state.
void dtarnCombStateConvertLook(dtarnFile* job, dtarnStateRoad road, const ZemModelitem& look,
                               int32_t combinedId, const std::string& combinedName);
