// Internal to this folder: conversion of the host's neutral data to author states.
//
// The host creates the data objects and passes them to receivers (data_receivers.cpp), one for each
// kind of state. The receivers convert them. Combined states are only collected in the context and
// are converted last (data_states.cpp).
#pragma once

#include <string>
#include <vector>

#include "converter/states/combined.h"

class ndregistry;
struct dtarnFile;

// A combined state that the recipe wants, as read from the neutral data and the host.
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

// Returns whether the recipe wants the representations of the job's model to be read from neutral
// data.
bool dtarnSimprepsAreInData(const dtarnFile* job);

// Returns the receivers of neutral data, which are created at the first call and kept for all jobs.
// They use the context of the living dtarnStateReceiver and refuse all data when there is none.
ndregistry* dtarnStateReceiversRegister(bool withSimpreps);

// Sets the context that the receivers use, until the end of the scope.
class dtarnStateReceiver {
 public:
  explicit dtarnStateReceiver(dtarnStateContext* context) { current = context; }
  dtarnStateReceiver(const dtarnStateReceiver&) = delete;
  dtarnStateReceiver& operator=(const dtarnStateReceiver&) = delete;
  ~dtarnStateReceiver() { current = nullptr; }

  static inline dtarnStateContext* current = nullptr;
};
