// References to items in model files: "face 12", "solid" for the solid geometry, "40/7 face 12" for
// a face below an assembly, and "40/7" for a component.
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

// Parses `text`, the value of `key`. Fails when the model has no such item, so keys.inc has to list
// the reader of the item before the caller. Items within components aren't checked.
Reference readReference(const std::string& text, const JsonObject& json, const char* key,
                        const Model& model);
// Reads a list of references. A missing key gives an empty list.
std::vector<Reference> readReferences(JsonObject& json, const char* key, const Model& model);

}  // namespace host
