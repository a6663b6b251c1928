// Ids of a model's items in the output: a letter and the host's number, in an inherited model behind
// the features that it came by ("F12_A7").
#pragma once

#include <cstdint>
#include <string>

#include "converter/models/model.h"

inline std::string dtarnModelItemId(const dtarnModel* model, const char* letter, int32_t id) {
  return std::string(model->itemIdBuffer, static_cast<size_t>(model->itemIdPos)) + letter +
         std::to_string(id);
}
