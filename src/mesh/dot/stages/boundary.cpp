#include "mesh/dot/stages/boundary.h"

#include "mesh/dot/stages/stage.h"

namespace {

// Bits in dotCoord::mark while dotCoordGetBoundary counts the triangles at each edge: the position
// at the edge's other end was met once, or more than once. The function clears them before it
// returns.
constexpr uint64_t kOnce = 1;
constexpr uint64_t kAgain = 2;

}  // namespace

// Allocates memory only when it finds a boundary edge, since most positions have none.
std::vector<dotBoundaryEdge> dotCoordGetBoundary(float distance, dotCoord* coord) {
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    for (const dotVertex* corner : triangle->corners) {
      uint64_t& mark = corner->coord->mark;
      mark |= mark & kOnce ? kAgain : kOnce;
    }
  }
  std::vector<dotBoundaryEdge> edges;
  for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    for (const dotVertex* corner : triangle->corners) {
      dotCoord* end = corner->coord;
      if (end != coord && (end->mark & (kOnce | kAgain)) == kOnce) edges.push_back({end, triangle});
      end->mark &= ~(kOnce | kAgain);
    }
  }
  return edges;
}
