#include "mesh/dot/stages/edge_reduce.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/visit.h"
#include "mesh/dot/walk.h"

namespace {

constinit thread_local float lengthTolerance = 0;

// Finds the position that is nearest to a given one and within the tolerance. Of equally near ones,
// the first counts.
class NearestPosition {
 public:
  NearestPosition(const dotCoord* from, float squaredTolerance)
      : from_(from), squaredTolerance_(squaredTolerance) {}

  void consider(dotCoord* coord) {
    if (coord == from_) return;
    const double square = squaredLength(dotCoordPosition(coord) - dotCoordPosition(from_));
    if (square > squaredTolerance_ || (coord_ && square >= square_)) return;
    coord_ = coord;
    square_ = square;
  }
  dotCoord* get(float* cost) const {
    *cost = static_cast<float>(square_);
    return coord_;
  }

 private:
  const dotCoord* from_;
  float squaredTolerance_;
  dotCoord* coord_ = nullptr;
  double square_ = 0;
};

template <class Visit>
void forEachLine(float distance, const dotCoord* coord, Visit visit) {
  for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
    for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
      if (ref->tag != DOT_REF_LINE) continue;
      const auto* line = static_cast<const dotLine*>(ref->value);
      if (dotGroupIsSelected(line->group, distance)) visit(line);
    }
  }
}

constexpr float kSameAngle = 0.01f;  // smaller differences between crease angles are ignored
constexpr uint64_t kNear = 1;        // mark of a position at the end of a short edge

// Marks the positions at the ends of all edges that are shorter than the tolerance, in LODs with
// this near distance. Returns false if there is no such edge. Looping over the triangles in memory
// order is much faster than searching around each position.
bool markTriangles(const dotOctree* octree, float distance, float squaredTolerance) {
  bool any = false;
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      dotCoord* last = triangle->corners[2]->coord;
      for (const dotVertex* corner : triangle->corners) {
        dotCoord* coord = corner->coord;
        const dmdVector edge = dotCoordPosition(coord) - dotCoordPosition(last);
        if (squaredLength(edge) <= squaredTolerance) {
          last->mark |= kNear;
          coord->mark |= kNear;
          any = true;
        }
        last = coord;
      }
    }
  });
  return any;
}

bool markLines(const dotOctree* octree, float distance, float squaredTolerance) {
  bool any = false;
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (const dotLine* line = group->lines; line; line = line->next) {
      dotCoord *a = line->ends[0]->coord, *b = line->ends[1]->coord;
      const dmdVector edge = dotCoordPosition(b) - dotCoordPosition(a);
      if (squaredLength(edge) > squaredTolerance) continue;
      a->mark |= kNear;
      b->mark |= kNear;
      any = true;
    }
  });
  return any;
}

}  // namespace

void dotGroupSetEdgeReduceTolerance(float tolerance) { lengthTolerance = tolerance; }

dotEdgeReduceRun::dotEdgeReduceRun() : squaredTolerance(lengthTolerance * lengthTolerance) {}

dotCoord* dotCoordNearestTriangleNeighbour(float distance, dotCoord* coord, float squaredTolerance,
                                           float* cost) {
  NearestPosition nearest(coord, squaredTolerance);
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    for (const dotVertex* corner : triangle->corners) nearest.consider(corner->coord);
  }
  return nearest.get(cost);
}

dotCoord* dotCoordNearestLineNeighbour(float distance, dotCoord* coord, float squaredTolerance,
                                       float* cost) {
  NearestPosition nearest(coord, squaredTolerance);
  forEachLine(distance, coord, [&](const dotLine* line) {
    for (const dotVertex* end : line->ends) nearest.consider(end->coord);
  });
  return nearest.get(cost);
}

int32_t dotCoordCountLines(float distance, const dotCoord* coord) {
  int32_t count = 0;
  forEachLine(distance, coord, [&](const dotLine*) { count++; });
  return count;
}

int32_t dotCoordCountTriangleVertices(float distance, const dotCoord* coord) {
  int32_t count = 0;
  for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
    count += dotVertexHasTriangles(vertex, distance);
  }
  return count;
}

float dotCoordAngleSum(float distance, const dotCoord* coord) {
  double sum = 0;
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    const int i = dotTriangleCornerAt(triangle, coord);
    const auto towards = [&](int corner) {
      return unit(dotCoordPosition(triangle->corners[corner % 3]->coord) - dotCoordPosition(coord));
    };
    sum += angleBetween(towards(i + 1), towards(i + 2));
  }
  return static_cast<float>(sum);
}

namespace {

// Returns the greatest angle between two of the directions. Two directions at the angles a and b
// from an axis are at most a + b apart. So the directions farthest from the axis are compared
// first, and the search ends after few pairs even where thousands of triangles meet.
double greatestAngle(const std::vector<dmdVector>& directions) {
  struct Normal {
    dmdVector direction;
    double angle;
  };
  dmdVector sum = {0, 0, 0};
  for (const dmdVector& direction : directions) sum = sum + direction;
  const dmdVector axis = unit(sum);
  std::vector<Normal> normals;
  for (const dmdVector& direction : directions) {
    normals.push_back({direction, angleBetween(direction, axis)});
  }
  std::sort(normals.begin(), normals.end(),
            [](const Normal& a, const Normal& b) { return a.angle > b.angle; });

  const double precision = normals.size() > 64 ? kSameAngle : 0;
  double greatest = 0;
  for (size_t i = 1; i < normals.size(); i++) {
    for (size_t j = 0; j < i; j++) {
      const double bound = normals[i].angle + normals[j].angle;
      if (bound <= greatest + precision || greatest >= std::numbers::pi - precision) break;
      greatest = std::max(greatest, angleBetween(normals[i].direction, normals[j].direction));
    }
  }
  return greatest;
}

void addNormal(const float normal[3], std::vector<dmdVector>* normals) {
  const bool hasArea = normal[0] != 0 || normal[1] != 0 || normal[2] != 0;
  if (hasArea) normals->push_back({normal[0], normal[1], normal[2]});
}

}  // namespace

float dotCoordCreaseAngle(float distance, const dotCoord* coord) {
  std::vector<dmdVector> normals;
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    addNormal(dotTriangleNormal(triangle), &normals);
  }
  return static_cast<float>(greatestAngle(normals));
}

void dotCoordDeleteEdgeTriangles(float distance, dotCoord* coord, const dotCoord* other) {
  for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    if (!dotTriangleHasCoord(triangle, other)) continue;
    dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
    dotTriangleDelete(triangle);
  }
}

namespace {

// Whether so many triangles meet at a position that examining it from each neighbour, or moving it,
// would take too long.
bool isHub(const dotCoord* coord) { return coord->corners > 1000; }

// Decides by the triangles in LODs with this near distance which of two positions stays when they
// are merged: the more prominent one, such as a corner or a position on a crease. Returns a
// positive number for `a`, a negative one for `b`, or 0 if both are alike.
int compareAtTriangles(float distance, const dotCoord* a, const dotCoord* b) {
  if (isHub(a) || isHub(b)) return a->corners > b->corners ? 1 : -1;

  constexpr float kFiveDegrees = 0.087266f;
  const float angles = dotCoordAngleSum(distance, b) - dotCoordAngleSum(distance, a);
  if (std::fabs(angles) > kFiveDegrees) return angles > 0 ? 1 : -1;
  const float crease = dotCoordCreaseAngle(distance, a) - dotCoordCreaseAngle(distance, b);
  if (std::fabs(crease) > kSameAngle) return crease > 0 ? 1 : -1;
  return dotCoordCountTriangleVertices(distance, a) - dotCoordCountTriangleVertices(distance, b);
}

int compareAtLines(float distance, const dotCoord* a, const dotCoord* b) {
  return dotCoordCountLines(distance, a) - dotCoordCountLines(distance, b);
}

// Computes the normal that a triangle gets when its corner at `goes` moves to `stays`.
void normalAfterJoin(const dotTriangle* triangle, const dotCoord* goes, const dotCoord* stays,
                     float normal[3]) {
  const float* corners[3];
  for (int i = 0; i < 3; i++) {
    const dotCoord* corner = triangle->corners[i]->coord;
    corners[i] = corner == goes ? stays->pos : corner->pos;
  }
  dotCalcNormal(normal, corners[0], corners[1], corners[2]);
}

// Whether all triangles that LODs with this near distance have at `goes` still face the same way
// after it was merged into `stays`. Triangles that would lose their area aren't allowed either:
// they could turn over unnoticed at the next merge.
bool keepsSides(float distance, const dotCoord* goes, const dotCoord* stays) {
  for (const dotTriangle* triangle : dotTrianglesAt(goes, distance)) {
    if (dotTriangleHasCoord(triangle, stays)) continue;
    const float* old = dotTriangleNormal(triangle);
    float normal[3];
    normalAfterJoin(triangle, goes, stays, normal);
    const bool hadArea = old[0] != 0 || old[1] != 0 || old[2] != 0;
    const float cosine = normal[0] * old[0] + normal[1] * old[1] + normal[2] * old[2];
    if (hadArea && !(cosine > 0)) return false;
  }
  return true;
}

// Whether merging two positions keeps the two sides of a thin solid apart, in LODs with this near
// distance. The sides have different triangles, so if they met at some positions, each side would
// lie partly behind the other. Edges that are already sharp don't count.
bool keepsThickness(float distance, const dotCoord* goes, const dotCoord* stays) {
  constexpr double kOpposite = 2.8;  // about 160 degrees
  if (isHub(goes) || isHub(stays)) return true;
  std::vector<dmdVector> normals;
  for (const dotCoord* coord : {goes, stays}) {
    for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
      addNormal(dotTriangleNormal(triangle), &normals);
    }
  }
  return greatestAngle(normals) < kOpposite || dotCoordCreaseAngle(distance, goes) >= kOpposite ||
         dotCoordCreaseAngle(distance, stays) >= kOpposite;
}

struct Kind {
  dotCoord* (*nearest)(float distance, dotCoord* coord, float squaredTolerance, float* cost);
  int (*compare)(float distance, const dotCoord* a, const dotCoord* b);
  uint32_t (*count)(const dotOctree* octree, float distance);
  bool (*mark)(const dotOctree* octree, float distance, float squaredTolerance);
};
constexpr Kind kTriangles = {dotCoordNearestTriangleNeighbour, compareAtTriangles,
                             dotOctreeCountTriangles, markTriangles};
constexpr Kind kLines = {dotCoordNearestLineNeighbour, compareAtLines, dotOctreeCountLines,
                         markLines};

constexpr uint32_t kNow = 1;  // flag: merge at once instead of queueing

// With the flag kNow, merges a position with its nearest neighbour in LODs with this near distance,
// unless the queue contains a closer pair. In all other cases it adds the position to the queue.
// Returns false if no neighbour is within the tolerance.
bool step(const Kind& kind, dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
          dotEdgeReduceRun* run) {
  float cost;
  dotCoord* other = kind.nearest(distance, coord, run->squaredTolerance, &cost);
  if (!other) return false;
  const dotCandidate* first = flags & kNow ? run->queue.first() : nullptr;
  if (!(flags & kNow) || (first && first->cost < cost)) {
    run->queue.add(coord, cost);
    return true;
  }
  if (dotCoordJoinFolds(distance, coord, other)) return true;
  dotCoord *stays = coord, *goes = other;
  const int prominence = kind.compare(distance, coord, other);
  if (prominence < 0) std::swap(stays, goes);
  const auto canJoin = [&] {
    return keepsSides(distance, goes, stays) && keepsThickness(distance, goes, stays) &&
           run->solids.allowJoin(distance, goes, stays);
  };
  bool isJoined = canJoin();
  if (!isJoined && prominence == 0) {
    std::swap(stays, goes);
    isJoined = canJoin();
  }
  if (isJoined) dotCoordJoin(octree, distance, stays, goes, true, nullptr);
  return true;
}

bool once(const Kind& kind, dotOctree* octree, float distance, dotCoord* coord) {
  dotEdgeReduceRun run;
  return step(kind, octree, distance, coord, kNow, &run);
}

// Merges positions at short edges in all LODs with this near distance, again and again, until
// nothing changes any more. `kind` says whether the edges of triangles or lines are meant.
void reduce(const Kind& kind, dotOctree* octree, float distance) {
  dotEdgeReduceRun run;
  dotStageProgress progress;
  const uint32_t start = kind.count(octree, distance);
  uint32_t count = start, before;
  dotOctreeClearCoordMarks(octree->root);
  bool isFirst = true;
  do {
    if (!kind.mark(octree, distance, run.squaredTolerance)) break;
    if (std::exchange(isFirst, false)) run.solids.measure(octree, distance);
    dotForEachCoord(octree->root, [&](dotCoord* coord) {
      progress.step();
      if (!(coord->mark & kNear)) return;
      coord->mark &= ~kNear;
      step(kind, octree, distance, coord, 0, &run);
    });
    while (dotCoord* coord = run.queue.pop()) {
      progress.step();
      step(kind, octree, distance, coord, kNow, &run);
    }
    before = count;
    count = kind.count(octree, distance);
  } while (count != 0 && count != before);
  dotOctreeClearCoordMarks(octree->root);
  dotStageReport("%4.1f%% Reduction\n", (start - count) * 100.0 / start);
}

}  // namespace

void dotGroupEdgeReduceTriangles(dotOctree* octree, float distance) {
  const uint32_t count = dotOctreeCountTriangles(octree, distance);
  if (count == 0) return;
  const dotStageScope stage(DOT_STAGE_REDUCE_EDGES);
  dotStageReport("dotGroupEdgeReduceTriangles with %d triangles - ", count);
  dotOctreeForgetNeighbours(octree, distance);
  reduce(kTriangles, octree, distance);
}

void dotGroupEdgeReduceLines(dotOctree* octree, float distance) {
  const uint32_t count = dotOctreeCountLines(octree, distance);
  if (count == 0) return;
  const dotStageScope stage(DOT_STAGE_REDUCE_EDGES);
  dotStageReport("dotGroupEdgeReduceLines with %d lines - ", count);
  reduce(kLines, octree, distance);
}

int dotCoordEdgeReduceTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                                dotEdgeReduceRun* run) {
  return step(kTriangles, octree, distance, coord, flags, run) ? 0 : -1;
}

int dotCoordEdgeReduceLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                            dotEdgeReduceRun* run) {
  return step(kLines, octree, distance, coord, flags, run) ? 0 : -1;
}

int dotCoordEdgeReduceTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  return once(kTriangles, octree, distance, coord) ? 0 : -1;
}

int dotCoordEdgeReduceLinesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  return once(kLines, octree, distance, coord) ? 0 : -1;
}
