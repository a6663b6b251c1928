// Inheritance features, which bring another model into the one that has them.
#pragma once

#include <map>
#include <memory>

#include "host/standin/model.h"

namespace host {

struct Inherited {
  std::unique_ptr<Model> model;  // of this feature alone
  Matrix placement;
  int offset;  // from the ids of its faces to those that they have here
};

struct Inheritances {
  std::map<int, Inherited> of;  // by feature
  // Of a model that is inherited itself.
  Model* into = nullptr;
  int feature = 0;
};

// Null when the feature isn't one.
const Inherited* inheritedBy(Model* model, int feature);

}  // namespace host
