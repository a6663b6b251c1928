// Colours of a model, and of its components and faces by their ids.
#pragma once

#include <array>
#include <optional>
#include <unordered_map>

namespace host {

using Color = std::array<double, 3>;

struct Colors {
  std::optional<Color> model;
  std::unordered_map<int, Color> components, faces;
};

}  // namespace host
