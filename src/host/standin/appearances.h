// Colours of a model, and of its components and faces by their ids.
#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "host/interface/zem.h"
#include "host/standin/json.h"

namespace host {

using Color = std::array<double, 3>;

struct Colors {
  std::optional<Color> model;
  std::unordered_map<int, Color> components, faces;
};

// "colour" of something with an "id", if it has one.
void readColorOf(JsonObject& json, std::unordered_map<int, Color>* colors);

ZemAppearanceProps appearanceOf(const Color& color);

}  // namespace host
