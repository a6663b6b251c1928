// References to items in model files. "face 12" is the face with the id 12, and "solid" the solid
// geometry. "40/7" is a component: the feature 7 in the model of component 40. "40/7 face 12" is a
// face of that component's model.
#pragma once

#include <string>
#include <vector>

#include "host/standin/model.h"

namespace host {

struct Reference {
  std::vector<int> path;  // ids of components, from the model down; fits a ZemAsmcomppath
  int type;               // ZEM_ITEM_...; ZEM_ITEM_COMPONENT_PATH for a component
  int id;                 // -1 for a component and the solid geometry
};

// Reads a reference to an item, such as "face 12", from `text`, the value of `key`. Fails when the
// model has no such item. So the item must have been read before: keys.inc lists the keys of a
// model file in the order in which they are read. Items within components aren't checked.
Reference readReference(const std::string& text, const JsonObject& json, const char* key,
                        const Model& model);
// Reads a list of references. A missing key gives an empty list.
std::vector<Reference> readReferences(JsonObject& json, const char* key, const Model& model);

}  // namespace host
