// Ids of items in the output: a letter for the kind of item and the host's number, such as "A7". In
// an inherited model the ids of the inheritance features come first, as in "F12_A7", and in the
// solid of a weld that of the weld.
#pragma once

#include <cstdint>
#include <string>

#include "converter/models/model.h"

inline std::string dtarnModelItemId(const dtarnModel* model, const char* letter, int32_t id) {
  return std::string(model->itemIdBuffer, static_cast<size_t>(model->itemIdPos)) + letter +
         std::to_string(id);
}
