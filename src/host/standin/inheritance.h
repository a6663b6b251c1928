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
  // Set when an inheritance feature of another model copies the geometry of this one: that other
  // model, and the id of the feature. Otherwise null.
  Model* into = nullptr;
  int feature = 0;
};

// Returns the model whose geometry the inheritance feature with the id `feature` copies into
// `model`. Returns null for a feature of another kind.
const Inherited* inheritedBy(Model* model, int feature);

}  // namespace host
