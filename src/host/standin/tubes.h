// Cables and pipes: round tubes along a row of points, with an open piece from each to the next.
#pragma once

#include <optional>
#include <vector>

#include "host/standin/fineness.h"

namespace host {

struct Tube {
  std::vector<Point> points;
  double radius = 0;
  std::optional<ZemColor> color;
};

// "points", "radius" and "colour".
Tube readTube(JsonObject& json, Model* model);
Box boxOfTubes(Model* model);  // around all that the model has

double lengthOf(const Tube& tube);
std::vector<Face::Mesh> piecesOf(const Tube& tube, const Fineness& fineness);

}  // namespace host
