/*
 * Finds positions of the octree that are close to a segment or to another position. Both searches
 * descend from the root and skip cells that can't beat the best distance so far, which shrinks
 * with each hit. Only positions with triangles at the given LOD distance count, and the positions
 * that define the search are left out. The limit passed in is the initial best distance, so a
 * position exactly that far away isn't found.
 */
#include "mesh/dot/stages/near_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "mesh/dot/octree.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/stage.h"

namespace {

// Both searches keep the first of equally near positions, so this order decides ties. Changing it
// can change results.
constexpr int kChildOrder[] = {0, 4, 2, 6, 1, 5, 3, 7};
constexpr double kSlack = 1 + 1e-6;  // allows for rounding errors when cells are skipped

struct Cell {
  double low[3];
  double high[3];
};
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr Cell kSpace = {{-kInfinity, -kInfinity, -kInfinity}, {kInfinity, kInfinity, kInfinity}};

// Bit `axis` of the child number selects the upper side of the split. Child 5 has bits 0 and 2
// set, so its x and z ranges begin at the split and its y range ends there.
Cell childCell(const dotOctreeNode* node, const Cell& cell, int child) {
  Cell result = cell;
  for (int axis = 0; axis < 3; axis++) {
    (child >> axis & 1 ? result.low : result.high)[axis] = node->split[axis];
  }
  return result;
}

bool hasTriangles(const dotCoord* coord, float distance) {
  for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
    if (dotVertexHasTriangles(vertex, distance)) return true;
  }
  return false;
}

class SegmentSearch {
 public:
  SegmentSearch(float distance, const dotCoord* a, const dotCoord* b, const dmdVector& start,
                const dmdVector& along, double reach)
      : distance_(distance),
        a_(a),
        b_(b),
        start_(start),
        along_(along),
        square_(squaredLength(along)),
        best_(reach * reach),
        reach_(reach) {}

  void visit(const dotOctreeNode* node, const Cell& cell) {
    if (!meets(cell)) return;
    if (node->count < 0) {
      for (int child : kChildOrder) visit(&node->children[child], childCell(node, cell, child));
      return;
    }
    for (dotCoord* coord = node->coords; coord; coord = coord->next) {
      const dmdVector v = dotCoordPosition(coord) - start_;
      const double t = dot(v, along_) / square_;
      // Positions beside an extension of the segment don't count, however near they are. The
      // negated form also skips NaN.
      if (!(t >= 0 && t <= 1)) continue;
      const double gap = squaredLength(v - t * along_);
      // The walk through the vertices comes last, so that it only runs for positions that would
      // win.
      if (!(gap < best_) || coord == a_ || coord == b_ || !hasTriangles(coord, distance_)) continue;
      best_ = gap;
      reach_ = std::sqrt(gap) * kSlack;
      result = coord;
    }
  }

  dotCoord* result = nullptr;
  double found() const { return std::sqrt(best_); }

 private:
  // Whether a cell of the octree can contain a position beside the segment that is nearer than the
  // best one found so far.
  bool meets(const Cell& cell) const {
    const double start[] = {start_.x, start_.y, start_.z};
    const double along[] = {along_.x, along_.y, along_.z};
    // The cell, widened by the reach, is clipped against the segment one axis at a time; `enter`
    // and `leave` bound the part of the segment that remains.
    double enter = 0, leave = 1;
    double first = 0, last = 0;  // extent of the cell along the segment
    for (int axis = 0; axis < 3; axis++) {
      const double low = cell.low[axis] - start[axis], high = cell.high[axis] - start[axis];
      // Dividing by 0 must be avoided here, and so must multiplying an infinite bound of the root
      // cell by 0, which gives NaN.
      if (along[axis] == 0) {
        if (low > reach_ || high < -reach_) return false;
        continue;
      }
      const bool runsUp = along[axis] > 0;
      const double near = runsUp ? low : high, far = runsUp ? high : low;
      const double margin = runsUp ? reach_ : -reach_;
      enter = std::max(enter, (near - margin) / along[axis]);
      leave = std::min(leave, (far + margin) / along[axis]);
      if (enter > leave) return false;
      first += near * along[axis];
      last += far * along[axis];
    }
    // With a segment from 0 to 4 on the x axis and a reach of 1, a cell from x = 4.5 to 8 passes
    // the clipping, since 3.5 / 4 < 1. But `first` is 18 and `square_` is 16, so its positions all
    // lie beyond the end.
    return first <= square_ * kSlack && last >= square_ * (1 - kSlack);
  }

  float distance_;
  const dotCoord* a_;
  const dotCoord* b_;
  dmdVector start_;
  dmdVector along_;
  double square_;
  double best_;   // squared distance of the best position so far
  double reach_;  // slightly more than the square root of `best_`
};

class PairSearch {
 public:
  // Both gaps start at the radius, so a place that stays empty reports the radius as its distance.
  PairSearch(float distance, const dotCoord* centre, double radius)
      : distance_(distance), centre_(centre), gaps{radius, radius} {}

  void visit(const dotOctreeNode* node) {
    if (node->count < 0) {
      for (int child : kChildOrder) {
        if (meets(node, child)) visit(&node->children[child]);
      }
      return;
    }
    for (dotCoord* coord = node->coords; coord; coord = coord->next) {
      const double gap = length(dotCoordPosition(coord) - dotCoordPosition(centre_));
      if (!(gap < gaps[1]) || coord == centre_ || !hasTriangles(coord, distance_)) continue;
      // Keeps gaps[0] <= gaps[1]. With gaps of 2 and 5, a new gap of 1 gives 1 and 2, whereas a
      // new gap of 3 gives 2 and 3.
      const int place = gap < gaps[0] ? 0 : 1;
      if (place == 0) {
        gaps[1] = gaps[0];
        found[1] = found[0];
      }
      gaps[place] = gap;
      found[place] = coord;
    }
  }

 private:
  // Whether a child of the octree node can contain a position that is nearer than the second
  // nearest one found so far.
  bool meets(const dotOctreeNode* node, int child) const {
    for (int axis = 0; axis < 3; axis++) {
      const double beyond = double{centre_->pos[axis]} - node->split[axis];
      // Compares the distance to the splitting plane alone, which is never more than the distance
      // to a position behind it. With the split at 10, the centre at 7 and a second gap of 3, the
      // upper child is skipped.
      if (child >> axis & 1 ? beyond + gaps[1] <= 0 : beyond - gaps[1] > 0) return false;
    }
    return true;
  }

  float distance_;
  const dotCoord* centre_;

 public:
  double gaps[2];
  dotCoord* found[2] = {};
};

}  // namespace

// `from` and `to` are fractions of the way from `a` to `b`: 0.25 and 0.75 search beside the middle
// half. `found` may be null and is only written if there is a result.
dotCoord* dotOctreeFindNearSegment(const dotOctree* octree, float distance, const dotCoord* a,
                                   const dotCoord* b, double from, double to, double reach,
                                   double* found) {
  const dmdVector ab = dotCoordPosition(b) - dotCoordPosition(a);
  const dmdVector along = (to - from) * ab;
  // A segment without length would make the search divide by 0.
  if (!(to > from) || !(squaredLength(along) > 0)) return nullptr;
  SegmentSearch search(distance, a, b, dotCoordPosition(a) + from * ab, along, reach);
  search.visit(octree->root, kSpace);
  if (search.result && found) *found = search.found();
  return search.result;
}

int dotOctreeFindNearestCoords(const dotOctree* octree, float distance, const dotCoord* coord,
                               double radius, dotCoord* found[2], double distances[2]) {
  PairSearch search(distance, coord, radius);
  search.visit(octree->root);
  std::copy_n(search.found, 2, found);
  std::copy_n(search.gaps, 2, distances);
  // The first place fills before the second, so a result of 1 means that found[0] is set.
  return (found[0] != nullptr) + (found[1] != nullptr);
}
