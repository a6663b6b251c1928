// Measures exact faces: their boxes, and sums over small pieces, from which areas, volumes and
// moments follow.
#pragma once

#include <functional>

#include "host/standin/geometry/box.h"
#include "host/standin/geometry/exact_face.h"

namespace host {

Box boxOf(const ExactFace& face);

// A small piece of a face, with the normal to the outside. A sum of a smooth function over all
// pieces is exact to 12 digits. The pieces of a plane overlap; some have a negative area, which
// corrects the sum.
struct Piece {
  Point point, normal;
  double area;
};
void forEachPiece(const ExactFace& face, const std::function<void(const Piece&)>& add);

}  // namespace host
