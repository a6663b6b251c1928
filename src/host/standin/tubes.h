// Cables and pipes: round tubes along a row of points. A tube consists of open pieces, each from
// one point to the next.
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

// Reads a tube from its keys "points", "radius" and "colour".
Tube readTube(JsonObject& json, Model* model);
Box boxOfTubes(Model* model);  // around all tubes of the model

double lengthOf(const Tube& tube);
std::vector<Face::Mesh> piecesOf(const Tube& tube, const Fineness& fineness);

}  // namespace host
