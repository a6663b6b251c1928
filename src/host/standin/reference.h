// Things as the model files name them: "face 12", "solid" for the solid geometry, "40/7 face 12"
// for a face below an assembly and "40/7" for a component itself.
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

// Complains about `key`, where the text stands, when the model has no such thing. So the reader of
// the thing's topic stands further up in keys.inc. What a component holds isn't checked.
Reference readReference(const std::string& text, const JsonObject& json, const char* key,
                        const Model& model);
// Those of a list. No key means none.
std::vector<Reference> readReferences(JsonObject& json, const char* key, const Model& model);

}  // namespace host
