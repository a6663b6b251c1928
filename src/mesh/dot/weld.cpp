#include "mesh/dot/weld.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "mesh/dot/boundary.h"
#include "mesh/dot/coord_edit.h"
#include "mesh/dot/near_search.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stage.h"
#include "mesh/dot/walk.h"
#include "mesh/dot/weld_walk.h"

static dotStageProgress progress;

void dotGroupSetWeldParameters(float weldDist, float joinDist, float cosAlign, float cosFollow) {
  dotWeld = {weldDist, joinDist < 0 ? weldDist * 0.1f : joinDist, cosAlign, cosFollow};
}

namespace {

// The boundary edge from a position to q, with a-b beside it, which runs the same way.
struct Crack {
  dotCoord* q = nullptr;
  dotCoord* a = nullptr;
  dotCoord* b = nullptr;
  double cost = 0;
};

// What lies beside a boundary edge. False when there is no crack.
bool FindCrack(dotOctree* octree, float distance, dotCoord* p, const dotBoundaryEdge& edge,
               Crack* crack) {
  dotCoord* q = edge.end;
  double gap;
  dotCoord* a = dotOctreeFindNearSegment(octree, distance, p, q, 0, 1, dotWeld.weldDist, &gap);
  if (!a) return false;
  dotCoord* b = dotCoordNextBoundary(distance, p, q, a, true);
  if (!b) return false;

  const dmdVector start = dotCoordPosition(p), along = dotCoordPosition(q) - start;
  if (dot(dotCoordPosition(b) - dotCoordPosition(a), along) < 0) std::swap(a, b);
  if (p == b || q == a) return false;

  // The triangles must lie on the two sides, not in the gap.
  const dotTriangle* other = dotCoordFindEdgeTriangle(distance, a, b);
  if (dotTriangleLiesBetween(edge.triangle, p, q, a, b, along) ||
      dotTriangleLiesBetween(other, p, q, a, b, dotCoordPosition(b) - dotCoordPosition(a))) {
    return false;
  }

  const double size = length(along);
  const double ahead = dot(dotCoordPosition(a) - start, along) / size;
  const double behind = dot(dotCoordPosition(q) - dotCoordPosition(b), along) / size;
  const double overlap = size - std::max(ahead, 0.0) - std::max(behind, 0.0);
  if (!(overlap > 0)) return false;
  *crack = {q, a, b, (gap + 1) / overlap};
  return true;
}

}  // namespace

int dotCoordWeld(dotOctree* octree, float distance, dotCoord* coord, bool immediate) {
  if (coord->mark) {
    dotQueueDrop(reinterpret_cast<dotCandidate*>(coord->mark));
    coord->mark = 0;
  }
  std::vector<dotBoundaryEdge> edges;
  dotCoordGetBoundary(distance, coord, &edges);
  Crack best, crack;
  for (const dotBoundaryEdge& edge : edges) {
    if (FindCrack(octree, distance, coord, edge, &crack) && (!best.q || crack.cost < best.cost)) {
      best = crack;
    }
  }
  if (!best.q) return 0;

  const float cost = static_cast<float>(best.cost);
  const dotCandidate* cheapest = dotQueueFirst();
  if (immediate && (!cheapest || cheapest->cost >= cost)) {
    return dotWeldZip(octree, distance, coord, best.a, best.q, best.b);
  }
  coord->mark = reinterpret_cast<uint64_t>(dotQueueAdd(coord, cost));
  return 0;
}

int dotCoordWeldOnce(dotOctree* octree, float distance, dotCoord* coord) {
  dotQueueInit();
  dotOctreeClearCoordMarks(octree->root);
  const int result = dotCoordWeld(octree, distance, coord, true);
  dotQueueFree();
  return result;
}

void dotOctreeWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node) {
  if (node->count < 0) {
    for (int i = 0; i < 8; i++) dotOctreeWeldNode(octree, distance, &node->children[i]);
    return;
  }
  progress.step();
  for (dotCoord* coord = node->coords; coord; coord = coord->next) {
    dotCoordWeld(octree, distance, coord, false);
  }
}

void dotGroupWeldTriangles(dotOctree* octree, float distance) {
  if (distance == kLodEvery) {
    for (float d = dotOctreeGetFirstLodDistance(octree); d != kLodNone;
         d = dotOctreeGetNextLodDistance(octree, d)) {
      dotGroupWeldTriangles(octree, d);
    }
    return;
  }
  dotStageScope stage(DOT_STAGE_WELD);
  dotQueueInit();
  dotOctreeClearCoordMarks(octree->root);
  progress = dotStageProgress();
  int welds = 1;
  for (int pass = 0; pass < 2 && welds > 0; pass++) {
    dotStageReport("dotGroupWeldTriangles with %d points - ", octree->coordCount);
    welds = 0;
    dotOctreeWeldNode(octree, distance, octree->root);
    while (dotCoord* coord = dotQueuePop()) {
      progress.step();
      coord->mark = 0;
      welds += dotCoordWeld(octree, distance, coord, true);
    }
    dotStageReport("%d welds made\n", welds);
  }
  dotQueueFree();
}

// Turns the operations of a walk round, so that they start at its far end.
static void Reverse(std::vector<dotWeldOperation>* operations, dotCoord* p, dotCoord* a) {
  for (dotWeldOperation& o : *operations) {
    if (o.type == DOT_WELD_INSERT) {
      o.b = a;
      p = o.a;
      continue;
    }
    o.a = p;
    a = o.b;
    if (o.type == DOT_WELD_JOIN_START) {
      o.type = DOT_WELD_JOIN_END;
    } else if (o.type == DOT_WELD_JOIN_END) {
      o.type = DOT_WELD_JOIN_START;
    }
  }
  std::reverse(operations->begin(), operations->end());
}

// Replays the operations of a walk. One that would turn a triangle over or give an edge a third one
// is left out, and the crack stays open there.
class Zipper {
 public:
  // `first` and `second` are the positions reached on the two boundaries.
  Zipper(dotOctree* octree, float distance, dotCoord* first, dotCoord* second)
      : octree_(octree), distance_(distance), first_(first), second_(second) {}

  void run(const std::vector<dotWeldOperation>& operations) {
    for (size_t i = 0; i < operations.size(); i++) {
      const dotWeldOperation& o = operations[i];
      dotCoord* a = current(o.a);
      dotCoord* b = current(o.b);
      switch (o.type) {
        case DOT_WELD_INSERT: {
          first_ = a;
          const bool joinsNext =
              i + 1 < operations.size() && operations[i + 1].type == DOT_WELD_JOIN_START;
          if (second_ != first_ && !joinsNext && insert(second_, b, first_)) second_ = first_;
          changed.push_back(first_);
          break;
        }
        case DOT_WELD_MOVE:
          second_ = move(b, o.pos);
          if (second_ != first_ && insert(first_, a, second_)) {
            changed.push_back(second_);
            first_ = second_;
          }
          break;
        case DOT_WELD_JOIN_START:
          second_ = join(first_, b);
          first_ = current(first_);
          changed.push_back(second_);
          break;
        case DOT_WELD_JOIN_END:
          second_ = join(a, b);
          changed.push_back(second_);
          break;
      }
      if (i == 0) start_ = o.type == DOT_WELD_INSERT ? first_ : second_;
    }
  }

  std::vector<dotCoord*> changed;  // to be looked at again

 private:
  // On a closed boundary the last operations come back to the first edges, which aren't whole any
  // more: what comes next there is the place of the first operation.
  bool insert(dotCoord* from, dotCoord* to, dotCoord* middle) {
    if (start_ && !dotCoordFindEdgeTriangle(distance_, from, to)) to = start_;
    if (dotCoordCountEdgeTriangles(distance_, from, middle, nullptr) > 1 ||
        dotCoordCountEdgeTriangles(distance_, middle, to, nullptr) > 1) {
      return false;
    }
    dotCoordInsert(octree_, distance_, from, to, middle, nullptr);
    return true;
  }

  // Where it can't move, it is inserted as it stands.
  dotCoord* move(dotCoord* coord, const float pos[3]) {
    dotCoord* target = dotOctreeAddCoord(octree_, pos);
    return target && joinInto(target, coord) ? target : coord;
  }

  // Either may go to the other. Returns the one where `source` is then.
  dotCoord* join(dotCoord* target, dotCoord* source) {
    if (joinInto(target, source)) return target;
    if (joinInto(source, target)) replaced_.push_back({target, source});
    return source;
  }

  bool joinInto(dotCoord* target, dotCoord* source) {
    if (dotCoordMoveTurnsOver(distance_, source, target, nullptr) ||
        overfillsEdge(target, source)) {
      return false;
    }
    dotCoordJoin(octree_, distance_, target, source, true, nullptr);
    return true;
  }

  // What has become of a position that the operations name.
  dotCoord* current(dotCoord* coord) const {
    for (const auto& [old, replacement] : replaced_) {
      if (coord == old) coord = replacement;
    }
    return coord;
  }

  // Whether a join would put more than two triangles on an edge. Those on both positions collapse.
  bool overfillsEdge(const dotCoord* target, const dotCoord* source) const {
    const dotCoord* quiet = source->corners < target->corners ? source : target;
    const dotCoord* other = quiet == source ? target : source;
    for (const dotTriangle* triangle : dotTrianglesAt(quiet, distance_)) {
      if (dotTriangleHasCoord(triangle, other)) continue;
      for (const dotVertex* corner : triangle->corners) {
        if (corner->coord == quiet) continue;
        const int beside = countWithout(other, corner->coord, quiet);
        if (beside > 0 && beside + countWithout(quiet, corner->coord, other) > 2) return true;
      }
    }
    return false;
  }

  // The triangles on an edge that have no corner on `apex`.
  int countWithout(const dotCoord* p, const dotCoord* q, const dotCoord* apex) const {
    return dotCoordCountEdgeTriangles(distance_, p, q, nullptr) -
           (dotTriangleExists(distance_, p, q, apex) ? 1 : 0);
  }

  dotOctree* octree_;
  float distance_;
  dotCoord* first_;
  dotCoord* second_;
  dotCoord* start_ = nullptr;  // of the first operation
  std::vector<std::pair<dotCoord*, dotCoord*>> replaced_;
};

int dotWeldZip(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
               dotCoord* b) {
  std::vector<dotWeldOperation> operations;
  const bool returned = dotWeldZipWalk(octree, distance, p, a, q, b, &operations);
  dotCoord* first = p;
  dotCoord* second = a;
  if (!returned && p != a) {
    first = operations.empty() ? q : operations.back().a;
    second = operations.empty() ? b : operations.back().b;
    Reverse(&operations, p, a);
    dotWeldZipWalk(octree, distance, q, b, p, a, &operations);
  }
  if (operations.empty()) return 0;

  Zipper zipper(octree, distance, first, second);
  zipper.run(operations);
  for (dotCoord* coord : zipper.changed) dotCoordWeld(octree, distance, coord, false);
  return 1;
}
