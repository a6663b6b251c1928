// Inheritance features, which bring another model into the one that has them.
#pragma once

#include <map>
#include <memory>

#include "host/standin/model.h"

namespace host {

struct Inherited {
  std::unique_ptr<Model> model;  // the inherited model, which only this feature uses
  Matrix placement;
  int offset;  // to add to the id of an inherited face to get its id in the inheriting model
};

struct Inheritances {
  std::map<int, Inherited> of;  // by the id of the feature
  // Only for a model that is inherited itself: the inheriting model, and its feature.
  Model* into = nullptr;
  int feature = 0;
};

// Returns null when the feature isn't an inheritance feature.
const Inherited* inheritedBy(Model* model, int feature);

}  // namespace host
