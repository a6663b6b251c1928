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

// The curves never move in memory, since their addresses are the handles that the plug-in gets.
struct FreeCurves {
  std::deque<FreeCurve> all;
  std::unordered_map<int, FreeCurve*> byId;
};

// Adds the curve of the item `id`, with the form that `json` gives. "composite" may name curves
// that are read later.
void addCurve(JsonObject& json, int id, Model* model);
// Returns null when the model has no curve with this id.
ZemCurve findCurve(Model* model, int id);

}  // namespace host
