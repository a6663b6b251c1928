// Inside the folder: the host's neutral data on its way into author states.
//
// The host makes the objects and hands them to receivers (data_receivers.cpp), one for each kind of
// state. These fill the context, from which the combined states are made in the end
// (data_states.cpp).
#pragma once

#include <string>
#include <vector>

#include "converter/states/combined.h"

class ndregistry;
struct dtarnFile;

// A combined state that the recipe wants.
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

// Whether the recipe takes the representations of the job's model from its neutral data.
bool dtarnSimprepsAreInData(const dtarnFile* job);

// The converter's receivers, made at the first call and kept for all jobs. They get no context from
// the host: it is whatever dtarnStateReceiver holds, and without one they refuse.
ndregistry* dtarnStateReceiversRegister(bool withSimpreps);

// The context for what is received during its life.
class dtarnStateReceiver {
 public:
  explicit dtarnStateReceiver(dtarnStateContext* context) { current = context; }
  dtarnStateReceiver(const dtarnStateReceiver&) = delete;
  dtarnStateReceiver& operator=(const dtarnStateReceiver&) = delete;
  ~dtarnStateReceiver() { current = nullptr; }

  static inline dtarnStateContext* current = nullptr;
};
