#include "mesh/dot/stages/boundary.h"

#include "mesh/dot/stages/stage.h"

namespace {

// Bits in the marks of positions: whether the search has met a position once, and whether it has
// met it again. dotCoordGetBoundary clears them before it returns.
constexpr uint64_t kOnce = 1;
constexpr uint64_t kAgain = 2;

}  // namespace

// Most positions have no boundary edges, so the function allocates memory only when it finds one.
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
