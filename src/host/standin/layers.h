// The layers of a model and what is on them.
#pragma once

#include <string>
#include <vector>

#include "host/standin/reference.h"

namespace host {

struct Layer {
  int id;  // an item of type ZEM_ITEM_LAYER
  std::string name;
  int status = 1;  // 1 shown, 2 isolated, 3 hidden
  std::vector<Reference> items;
};

struct Layers {
  std::vector<Layer> layers;
};

}  // namespace host
