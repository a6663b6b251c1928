// Curves that belong to no face.
#pragma once

#include <deque>
#include <optional>
#include <unordered_map>

#include "host/standin/appearances.h"
#include "host/standin/geometry/curve.h"
#include "host/standin/model.h"

namespace host {

struct FreeCurve {
  Model* model;
  int id;
  Curve curve;
  std::vector<int> members;  // ids; a composite curve has members in place of `curve`
  std::optional<Color> color;
};

// The curves of a model that belong to no face. They never move in memory, since their addresses
// are the handles that the plug-in gets.
struct FreeCurves {
  std::deque<FreeCurve> all;
  std::unordered_map<int, FreeCurve*> byId;
};

// Adds a curve with the item id `id`, whose form `json` describes. A "composite" curve consists of
// other curves, which may be added later than the composite itself.
void addCurve(JsonObject& json, int id, Model* model);
// Returns the curve with this id, or null when the model has none.
ZemCurve findCurve(Model* model, int id);

}  // namespace host
