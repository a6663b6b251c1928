#include "mesh/dot/stages/weld.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "mesh/dot/octree.h"
#include "mesh/dot/stages/boundary.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/near_search.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/stages/weld_walk.h"
#include "mesh/dot/walk.h"

namespace {

// Smallest cosine of the angle between the normals of two triangles that lie on top of each other:
// 26 degrees.
constexpr float kCosCovering = 0.9f;

constinit thread_local dotWeldParameters settings;

bool runsAlong(const dotTriangle* triangle, const dotCoord* p, const dotCoord* q) {
  return triangle->corners[(dotTriangleCornerAt(triangle, p) + 1) % 3]->coord == q;
}

// Whether the triangles at two boundary edges would lie on top of each other if the edges were
// merged. `aRunsAlong` says whether the corners of `a` follow each other in the direction of the
// merged edge, `bRunsAlong` the same for `b`.
bool coverEachOther(const dotTriangle* a, bool aRunsAlong, const dotTriangle* b, bool bRunsAlong) {
  const float *n = dotTriangleNormal(a), *m = dotTriangleNormal(b);
  return aRunsAlong == bRunsAlong && n[0] * m[0] + n[1] * m[1] + n[2] * m[2] >= kCosCovering;
}

// A crack in the mesh: the boundary edge from a given position to q on one side, and the edge a-b
// on the other. Both have the same direction.
struct Crack {
  dotCoord* q = nullptr;
  dotCoord* a = nullptr;
  dotCoord* b = nullptr;
  double cost = 0;
};

// Whether there is a crack between a boundary edge that starts at p and the boundary edge a-b. Both
// are nearly parallel, and `gap` is their distance.
bool isCrack(float distance, dotCoord* p, const dotBoundaryEdge& edge, dotCoord* a, dotCoord* b,
             double gap, Crack* crack) {
  dotCoord* q = edge.end;
  const dmdVector start = dotCoordPosition(p), along = dotCoordPosition(q) - start;
  if (dot(dotCoordPosition(b) - dotCoordPosition(a), along) < 0) std::swap(a, b);
  if (p == b || q == a) return false;

  // There is no crack between the edges p-q and a-b if the triangle at one of them lies between
  // both edges, or if their two triangles lie on top of each other.
  const dotTriangle* other = dotCoordFindEdgeTriangle(distance, a, b);
  if (coverEachOther(edge.triangle, runsAlong(edge.triangle, p, q), other,
                     runsAlong(other, a, b)) ||
      dotTriangleLiesBetween(edge.triangle, p, q, a, b, along) ||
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

// Looks in LODs with this near distance for a crack between a boundary edge that starts at p and
// another edge beside it. Returns false if there is none.
bool findCrack(dotOctree* octree, float distance, dotCoord* p, const dotBoundaryEdge& edge,
               const dotWeldParameters& parameters, Crack* crack) {
  dotCoord* q = edge.end;
  double gap;
  dotCoord* a = dotOctreeFindNearSegment(octree, distance, p, q, 0, 1, parameters.weldDist, &gap);
  if (!a) return false;
  dotCoord* b = dotCoordNextBoundary(distance, p, q, a, true, parameters);
  return b && isCrack(distance, p, edge, a, b, gap, crack);
}

// Looks for a slit that ends at a position, between two nearly parallel boundary edges there.
// findCrack misses it if the position nearest to these edges belongs to a third face, as it may
// where several faces meet in a corner. Returns false if there is none.
bool findSlit(float distance, dotCoord* tip, const std::vector<dotBoundaryEdge>& edges,
              const dotWeldParameters& parameters, Crack* slit) {
  const dmdVector from = dotCoordPosition(tip);
  for (size_t i = 1; i < edges.size(); i++) {
    const dmdVector along = dotCoordPosition(edges[i].end) - from;
    for (size_t j = 0; j < i; j++) {
      const dmdVector beside = dotCoordPosition(edges[j].end) - from;
      const double cosine = dot(along, beside);  // times both lengths
      if (cosine > 0 && cosine > parameters.cosAlign * length(along) * length(beside) &&
          isCrack(distance, tip, edges[i], tip, edges[j].end, 0, slit)) {
        return true;
      }
    }
  }
  return false;
}

}  // namespace

void dotGroupSetWeldParameters(float weldDist, float joinDist, float cosAlign, float cosFollow) {
  settings = {weldDist, joinDist < 0 ? weldDist * 0.1f : joinDist, cosAlign, cosFollow};
}

dotWeldRun::dotWeldRun(dotOctree* octree)
    : parameters(settings), operationsLeft(1000 + 8 * int64_t{octree->coordCount}) {
  dotOctreeClearCoordMarks(octree->root);
  dotOctreeFlatten(octree);
}

int dotCoordWeld(dotOctree* octree, float distance, dotCoord* coord, bool immediate,
                 dotWeldRun* run) {
  if (coord->mark) {
    run->queue.drop(reinterpret_cast<dotCandidate*>(coord->mark));
    coord->mark = 0;
  }
  Crack best, crack;
  const std::vector<dotBoundaryEdge> edges = dotCoordGetBoundary(distance, coord);
  for (const dotBoundaryEdge& edge : edges) {
    if (findCrack(octree, distance, coord, edge, run->parameters, &crack) &&
        (!best.q || crack.cost < best.cost)) {
      best = crack;
    }
  }
  if (!best.q) {
    if (edges.size() > 1 && findSlit(distance, coord, edges, run->parameters, &crack)) {
      run->slits.push_back(coord);
    }
    return 0;
  }

  const float cost = static_cast<float>(best.cost);
  const dotCandidate* cheapest = run->queue.first();
  if (immediate && (!cheapest || cheapest->cost >= cost)) {
    run->slits.push_back(coord);
    return dotWeldZip(octree, distance, coord, best.a, best.q, best.b, run);
  }
  coord->mark = reinterpret_cast<uint64_t>(run->queue.add(coord, cost));
  return 0;
}

int dotCoordWeldOnce(dotOctree* octree, float distance, dotCoord* coord) {
  dotWeldRun run(octree);
  return dotCoordWeld(octree, distance, coord, true, &run);
}

void dotOctreeWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node,
                       dotWeldRun* run) {
  if (node->count < 0) {
    for (int i = 0; i < 8; i++) dotOctreeWeldNode(octree, distance, &node->children[i], run);
    return;
  }
  run->progress.step();
  for (dotCoord* coord = node->coords; coord; coord = coord->next) {
    dotCoordWeld(octree, distance, coord, false, run);
  }
}

namespace {

// Closes the cracks at the queued positions, and those that turn up meanwhile. Returns their
// number.
int weldQueued(dotOctree* octree, float distance, dotWeldRun* run) {
  int welds = 0;
  while (dotCoord* coord = run->queue.pop()) {
    run->progress.step();
    coord->mark = 0;
    welds += dotCoordWeld(octree, distance, coord, true, run);
  }
  return welds;
}

}  // namespace

void dotGroupWeldTriangles(dotOctree* octree, float distance) {
  if (distance == kLodEvery) {
    for (float d = dotOctreeGetFirstLodDistance(octree); d != kLodNone;
         d = dotOctreeGetNextLodDistance(octree, d)) {
      dotGroupWeldTriangles(octree, d);
    }
    return;
  }
  dotStageScope stage(DOT_STAGE_WELD);
  dotWeldRun run(octree);
  int welds = 1;
  for (int pass = 0; pass < 2 && welds > 0; pass++) {
    dotStageReport("dotGroupWeldTriangles with %d points - ", octree->coordCount);
    run.slits.clear();
    dotOctreeWeldNode(octree, distance, octree->root, &run);
    welds = weldQueued(octree, distance, &run);
    dotStageReport("%d welds made\n", welds);
  }
  for (size_t i = 0; i < run.slits.size(); i++) {  // the welds add slits
    dotCoord* tip = run.slits[i];
    Crack slit;
    if (findSlit(distance, tip, dotCoordGetBoundary(distance, tip), run.parameters, &slit)) {
      dotWeldZip(octree, distance, tip, slit.a, slit.q, slit.b, &run);
      weldQueued(octree, distance, &run);
    }
  }
}

namespace {

// Reverses the list of operations that close a crack, so that they begin at its other end. `p` and
// `a` are the positions on the two boundaries at which the list has begun so far.
void reverse(std::vector<dotWeldOperation>* operations, dotCoord* p, dotCoord* a) {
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

// Closes a crack: carries out the operations that a walk along it has planned (weld_walk.h). An
// operation that would turn a triangle over or put a third triangle on an edge is left out, so the
// crack stays open there.
class Zipper {
 public:
  // `first` and `second` are the positions on the two boundaries of the crack from which the
  // operations go on. The LODs with the near distance `distance` are changed.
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
          if (second_ != first_ && !joinsNext && canInsert(second_, b, first_)) {
            insert(second_, b, first_);
            second_ = first_;
          }
          break;
        }
        case DOT_WELD_MOVE:
          second_ = b;
          if (second_ != first_ && canInsert(first_, a, second_)) {
            second_ = move(b, o.pos);
            insert(first_, a, second_);
            first_ = second_;
          }
          break;
        case DOT_WELD_JOIN_START:
          second_ = join(first_, b);
          first_ = current(first_);
          break;
        case DOT_WELD_JOIN_END:
          second_ = join(a, b);
          break;
      }
      if (i == 0) start_ = o.type == DOT_WELD_INSERT ? first_ : second_;
    }
  }

  std::vector<dotCoord*> changed;  // positions at which the caller looks for further cracks

 private:
  // Returns the next position on a boundary after `from`, which is normally `to`. On a closed
  // boundary the last operations return to the first edges, which have been split by then. So the
  // next position there is the one of the first operation.
  dotCoord* next(const dotCoord* from, dotCoord* to) const {
    return start_ && !dotCoordFindEdgeTriangle(distance_, from, to) ? start_ : to;
  }

  bool canInsert(const dotCoord* from, dotCoord* to, const dotCoord* middle) const {
    to = next(from, to);
    const dotTriangle* triangle = dotCoordFindEdgeTriangle(distance_, from, to);
    if (!triangle) return false;
    for (const dotVertex* corner : triangle->corners) {
      const dotCoord* apex = corner->coord;
      if (apex != from && apex != to && apex != middle &&
          dotCoordFindEdgeTriangle(distance_, middle, apex)) {
        return false;  // the new halves would be the second and third triangle at this edge
      }
    }
    const Edge whole = edge(from, to, middle);
    return canShare(whole, edge(from, middle, to)) && canShare(whole, edge(middle, to, from));
  }

  void insert(dotCoord* from, dotCoord* to, dotCoord* middle) {
    dotCoordInsert(octree_, distance_, from, next(from, to), middle, nullptr);
    changed.push_back(middle);
  }

  // Moves a position to `pos`. Returns the position at the new place, or `coord` itself if it can't
  // be moved.
  dotCoord* move(dotCoord* coord, const float pos[3]) {
    dotCoord* target = dotOctreeAddCoord(octree_, pos);
    return target && joinInto(target, coord) ? target : coord;
  }

  // Merges two positions: `source` into `target` or, if that isn't possible, the other way round.
  // Returns the position at which `source` is afterwards.
  dotCoord* join(dotCoord* target, dotCoord* source) {
    if (joinInto(target, source)) return target;
    if (joinInto(source, target)) replaced_.push_back({target, source});
    return source;
  }

  bool joinInto(dotCoord* target, dotCoord* source) {
    if (dotCoordMoveTurnsOver(distance_, source, target, nullptr) ||
        !edgesCanMeet(target, source)) {
      return false;
    }
    dotCoordJoin(octree_, distance_, target, source, true, nullptr);
    changed.push_back(target);
    return true;
  }

  // Returns the position that has replaced `coord`, if it was merged into another one, else
  // `coord`.
  dotCoord* current(dotCoord* coord) const {
    // Only search this many of the latest merges. Nobody asks for a position that was merged
    // earlier, since no operation uses it any more.
    constexpr size_t kNamedLater = 8;
    for (size_t i = replaced_.size() - std::min(replaced_.size(), kNamedLater);
         i < replaced_.size(); i++) {
      if (coord == replaced_[i].first) coord = replaced_[i].second;
    }
    return coord;
  }

  // What edge() finds at the edge p-q: the number of its triangles. Triangles that also have a
  // corner at `apex` don't count, since they collapse when `apex` is merged with an end of the
  // edge.
  struct Edge {
    int count = 0;
    const dotTriangle* triangle = nullptr;
    bool runsAlong = false;  // the triangle runs from p to q, not from q to p
  };
  Edge edge(const dotCoord* p, const dotCoord* q, const dotCoord* apex) const {
    Edge result;
    const dotCoord* quiet = q->corners < p->corners ? q : p;
    for (const dotTriangle* triangle : dotTrianglesAt(quiet, distance_)) {
      if (!dotTriangleHasCoord(triangle, p) || !dotTriangleHasCoord(triangle, q) ||
          dotTriangleHasCoord(triangle, apex)) {
        continue;
      }
      result.count++;
      result.triangle = triangle;
    }
    if (result.triangle) result.runsAlong = runsAlong(result.triangle, p, q);
    return result;
  }

  // Whether two edges can be merged: together they may have at most two triangles, which must not
  // lie on top of each other.
  static bool canShare(const Edge& a, const Edge& b) {
    if (a.count == 0 || b.count == 0) return true;
    if (a.count + b.count > 2) return false;
    return !coverEachOther(a.triangle, a.runsAlong, b.triangle, b.runsAlong);
  }

  // When two positions are merged, the edges from both to a common neighbour become one edge.
  // Returns false if such an edge would have more than two triangles, or two that lie on top of
  // each other.
  bool edgesCanMeet(const dotCoord* a, const dotCoord* b) const {
    const dotCoord* quiet = b->corners < a->corners ? b : a;
    const dotCoord* other = quiet == b ? a : b;
    for (const dotTriangle* triangle : dotTrianglesAt(quiet, distance_)) {
      if (dotTriangleHasCoord(triangle, other)) continue;
      for (const dotVertex* corner : triangle->corners) {
        const dotCoord* end = corner->coord;
        if (end == quiet) continue;
        const Edge beside = edge(other, end, quiet);
        if (beside.count > 0 && !canShare(beside, edge(quiet, end, other))) return false;
      }
    }
    return true;
  }

  dotOctree* octree_;
  float distance_;
  dotCoord* first_;
  dotCoord* second_;
  dotCoord* start_ = nullptr;  // position of the first operation
  std::vector<std::pair<dotCoord*, dotCoord*>> replaced_;
};

}  // namespace

int dotWeldZip(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
               dotCoord* b, dotWeldRun* run) {
  if (run->operationsLeft < 0) return 0;
  std::vector<dotWeldOperation> operations;
  const bool returned = dotWeldZipWalk(octree, distance, p, a, q, b, run->parameters, &operations);
  dotCoord* first = p;
  dotCoord* second = a;
  if (!returned && p != a) {
    first = operations.empty() ? q : operations.back().a;
    second = operations.empty() ? b : operations.back().b;
    reverse(&operations, p, a);
    dotWeldZipWalk(octree, distance, q, b, p, a, run->parameters, &operations);
  }
  run->operationsLeft -= static_cast<int64_t>(operations.size());
  if (operations.empty()) return 0;

  Zipper zipper(octree, distance, first, second);
  zipper.run(operations);
  for (dotCoord* coord : zipper.changed) dotCoordWeld(octree, distance, coord, false, run);
  return !zipper.changed.empty();
}
