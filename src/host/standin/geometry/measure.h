// What exact faces measure: their boxes, and sums over them from which areas, volumes and moments
// follow.
#pragma once

#include <functional>

#include "host/standin/geometry/box.h"
#include "host/standin/geometry/exact_face.h"

namespace host {

Box boxOf(const ExactFace& face);

// A small piece of a face, with the normal to the outside. Sums of smooth functions over all pieces are
// good for 12 digits. The pieces of a plane overlap, and some areas are negative to make up for it.
struct Piece {
  Point point, normal;
  double area;
};
void forEachPiece(const ExactFace& face, const std::function<void(const Piece&)>& add);

}  // namespace host
