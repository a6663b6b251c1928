// Internal to this folder: converts the host's neutral data to states of the output. These data
// describe all states of a model.
//
// The host creates objects with the data and passes them to receivers, which convert them.
// data_receivers.cpp has a receiver for each kind of state. Combined states are only collected in
// the context, and converted last (data_states.cpp).
#pragma once

#include <string>
#include <vector>

#include "converter/states/combined.h"

class ndregistry;
struct dtarnFile;

// A combined state (a view that the author has saved) for which the recipe asks. A part of this
// record comes from the host's neutral data, objects that describe all states of a model. The
// host's functions supply the rest.
struct dtarnCombStateSummary {
  ZemModelitem state = {};
  std::string name;
  std::vector<dtarnCombStateItem> items;
  bool isExplodeShown = false;
  bool isSectionFlipped = false;
  bool isDefault = false;
  bool showsSupplemental = false;
};

struct dtarnStateContext {
  dtarnFile* job;
  std::vector<dtarnCombStateSummary> combined = {};
};

// A simplified representation shows an assembly without some of its components. The host can
// describe representations by functions or by neutral data, objects with all states of a model.
// Returns whether those of the job's model are to be read from neutral data.
bool dtarnSimprepsAreInData(const dtarnFile* job);

// Returns the objects that receive the host's neutral data, a description of all states of a model.
// These receivers are created at the first call and kept for all jobs. They ignore all data unless
// a dtarnStateReceiver exists. If `withSimpreps` is true, they also accept simplified
// representations, the states that leave out components.
ndregistry* dtarnStateReceiversRegister(bool withSimpreps);

// The host describes all states of a model by objects, its neutral data, and passes them to
// receivers. While an object of this class exists, the receivers accept them and store the results
// in `context`. At other times they ignore them.
class dtarnStateReceiver {
 public:
  explicit dtarnStateReceiver(dtarnStateContext* context) { current = context; }
  dtarnStateReceiver(const dtarnStateReceiver&) = delete;
  dtarnStateReceiver& operator=(const dtarnStateReceiver&) = delete;
  ~dtarnStateReceiver() { current = nullptr; }

  static inline dtarnStateContext* current = nullptr;
};
