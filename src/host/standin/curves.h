// Curves of their own, which belong to no face.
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
  std::vector<int> members;  // ids, of a composite curve, which has no form of its own
  std::optional<Color> color;
};

// They stay where they are: their addresses are the handles.
struct FreeCurves {
  std::deque<FreeCurve> all;
  std::unordered_map<int, FreeCurve*> byId;
};

// One with the form that `json` gives, for whoever has made the item. "composite" may name curves
// that are read later.
void addCurve(JsonObject& json, int id, Model* model);
// Null when there is none.
ZemCurve findCurve(Model* model, int id);

}  // namespace host
