#include "mesh/dot/stages/boundary.h"

#include "mesh/dot/stages/stage.h"

namespace {

// Bits in the marks of the positions around; cleared again.
constexpr uint64_t kOnce = 1;
constexpr uint64_t kAgain = 2;

}  // namespace

std::vector<dotBoundaryEdge> dotCoordGetBoundary(float distance, dotCoord* coord) {
  std::vector<dotBoundaryEdge> edges;
  edges.reserve(coord->corners + 1);
  for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    for (const dotVertex* corner : triangle->corners) {
      dotCoord* end = corner->coord;
      if (end == coord) continue;
      if (end->mark & kOnce) {
        end->mark |= kAgain;
      } else {
        end->mark |= kOnce;
        edges.push_back({end, triangle});
      }
    }
  }
  size_t count = 0;
  for (const dotBoundaryEdge& edge : edges) {
    if (!(edge.end->mark & kAgain)) edges[count++] = edge;
    edge.end->mark &= ~(kOnce | kAgain);
  }
  edges.resize(count);
  return edges;
}
