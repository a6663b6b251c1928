/*
 * Removes triangles whose smallest height is below a tolerance and repairs the mesh around them.
 * One pass sweeps over the groups and collapses the short edge of needles. The other takes
 * positions from a queue and removes the smallest triangle at each, joining its apex to the
 * surface across the longest edge. Queue entries name a position and not a triangle, because
 * earlier removals may have changed or deleted triangles; the position is therefore searched again
 * when its turn comes. Both passes read the settings of the current thread.
 */
#include "mesh/dot/stages/small_triangle.h"

#include <algorithm>

#include "foundation/dpg/error.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/walk.h"

namespace {

constexpr uint32_t kRefused = 3;  // mark of triangles that can't be removed

// Measures are squared heights, so `squared` must remain the square of `tolerance`. Each thread
// has its own copy and starts with these values.
constinit thread_local struct {
  float tolerance = 1e-4f;
  float squared = 1e-8f;
  float maxPercent = 10;
} settings;

// Returns the square of the smallest height. `longest` receives the index of the longest edge,
// where edge i runs from corner i to corner i + 1.
float measureOf(const float* const corners[3], int32_t* longest = nullptr) {
  float edges[3][3], lengths[3];
  int32_t order[3];
  const float measure =
      dotTriangleThinMeasure(corners[0], corners[1], corners[2], edges, lengths, order);
  if (longest) *longest = order[0];
  return measure;
}

float measureOf(const dotTriangle* triangle, int32_t* longest = nullptr) {
  const float* corners[3];
  for (int i = 0; i < 3; i++) corners[i] = triangle->corners[i]->coord->pos;
  return measureOf(corners, longest);
}

// Queues one corner of the triangle, the one with the lowest `corners`, since all triangles around
// the queued position are searched later. Returns false if the triangle isn't small.
bool queueIfSmall(const dotTriangle* triangle, dotQueue* queue) {
  const float measure = measureOf(triangle);
  if (measure >= settings.squared) return false;
  dotCoord* quietest = triangle->corners[0]->coord;
  for (const dotVertex* corner : triangle->corners) {
    if (corner->coord->corners < quietest->corners) quietest = corner->coord;
  }
  queue->add(quietest, measure);
  return true;
}

// What becomes of a triangle when the position `corner` moves to `point`.
struct Moved {
  // Keeps pointers to `point` and to the positions, so it must not outlive them. `side` compares
  // the new normal with the stored one of the triangle.
  Moved(const dotTriangle* triangle, const dotCoord* corner, const float point[3]) {
    for (int i = 0; i < 3; i++) {
      const dotCoord* coord = triangle->corners[i]->coord;
      corners[i] = coord == corner ? point : coord->pos;
    }
    float normal[3];
    dotCalcNormal(normal, corners[0], corners[1], corners[2]);
    const float* old = dotTriangleNormal(triangle);
    side = normal[0] * old[0] + normal[1] * old[1] + normal[2] * old[2];
  }
  // A `side` of exactly 0 fails here, whereas canCollapse rejects only negative values.
  bool isThick(float bound) const { return side > 0 && measureOf(corners) > bound; }

  const float* corners[3];
  float side;  // negative if the triangle has turned over
};

// The triangle must have a corner at neither `a` nor `b`, because nothing else ends the loop.
const dotCoord* thirdCorner(const dotTriangle* triangle, const dotCoord* a, const dotCoord* b) {
  const dotVertex* const* corner = triangle->corners;
  while ((*corner)->coord == a || (*corner)->coord == b) corner++;
  return (*corner)->coord;
}

// Returns the short edge of a needle, or -1 if the triangle isn't one. The short edge must be
// within the tolerance and at most a hundredth of the other edges.
int shortEdge(const dotTriangle* triangle) {
  double lengths[3];
  for (int i = 0; i < 3; i++) {
    lengths[i] = squaredLength(dotCoordPosition(triangle->corners[(i + 1) % 3]->coord) -
                               dotCoordPosition(triangle->corners[i]->coord));
  }
  const int edge = lengths[0] <= lengths[1] && lengths[0] <= lengths[2] ? 0
                   : lengths[2] < lengths[1]                            ? 2
                                                                        : 1;
  const double others = std::min(lengths[(edge + 1) % 3], lengths[(edge + 2) % 3]);
  // The lengths are squares, so the factor 1e4 means a hundredfold length: a short edge of 1e-5
  // needs other edges of at least 1e-3. A triangle shrunk to a point passes with edge 0.
  return lengths[edge] <= settings.squared && 1e4 * lengths[edge] <= others ? edge : -1;
}

// Whether the edge a-b can be collapsed to `point` in LODs with this near distance without turning
// a triangle over or folding the mesh onto itself.
bool canCollapse(float distance, const dotCoord* a, const dotCoord* b, const float point[3]) {
  if (dotCoordJoinFolds(distance, a, b)) return false;
  const auto staysAt = [&](const dotCoord* coord, const dotCoord* other) {
    for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
      // Triangles with both ends of the edge are skipped, as they vanish in the collapse.
      if (!dotTriangleHasCoord(triangle, other) && Moved(triangle, coord, point).side < 0) {
        return false;
      }
    }
    return true;
  };
  return staysAt(a, b) && staysAt(b, a);
}

}  // namespace

void dotGroupSetThinTriangleTolerance(float tolerance, float maxPercent) {
  settings = {tolerance, tolerance * tolerance, maxPercent};
}

// The result is the squared smallest height: the squared cross product of two sides divided by the
// square of the longest. Sides 3, 4 and 5 give 144 / 25 = 5.76, the square of 2.4. `lengths`
// receives squared lengths, too, and `order` the edges from longest to shortest.
float dotTriangleThinMeasure(const float a[3], const float b[3], const float c[3],
                             float edges[3][3], float lengths[3], int32_t order[3]) {
  // Compute in double precision: the height results from a small difference of large products.
  const float* corners[3] = {a, b, c};
  dmdVector sides[3];
  double squares[3];
  for (int i = 0; i < 3; i++) {
    const float *from = corners[i], *to = corners[(i + 1) % 3];
    sides[i] = {double{to[0]} - from[0], double{to[1]} - from[1], double{to[2]} - from[2]};
    squares[i] = squaredLength(sides[i]);
    edges[i][0] = static_cast<float>(sides[i].x);
    edges[i][1] = static_cast<float>(sides[i].y);
    edges[i][2] = static_cast<float>(sides[i].z);
    lengths[i] = static_cast<float>(squares[i]);
    order[i] = i;
  }
  std::stable_sort(order, order + 3, [&](int i, int j) { return squares[i] > squares[j]; });
  // All corners coincide. The outputs are filled already, and returning here avoids a division by
  // zero.
  if (squares[order[0]] == 0) return 0;
  const dmdVector area = cross(sides[order[0]], sides[order[2]]);
  return static_cast<float>(squaredLength(area) / squares[order[0]]);
}

bool dotTriangleIsThin(const dotTriangle* triangle) { return shortEdge(triangle) >= 0; }

// Returns 1 if the needle was collapsed and 0 if it stays. `next` may be changed by the calls that
// move and join the positions.
int dotTriangleCollapseThin(dotOctree* octree, dotTriangle* triangle, uint32_t flags,
                            dotTriangle** next) {
  const int edge = shortEdge(triangle);
  if (edge < 0) return 0;
  dotOctreeLinkNeighbours(octree);
  dotCoord* a = triangle->corners[edge]->coord;
  dotCoord* b = triangle->corners[(edge + 1) % 3]->coord;
  // Edge edge + 1 starts at `b` and edge edge + 2 ends at `a`; these are the two long sides.
  const dotTriangle* behindB = dotTriangleGetNeighbour(triangle, (edge + 1) % 3);
  const dotTriangle* behindA = dotTriangleGetNeighbour(triangle, (edge + 2) % 3);
  // At least one long side needs a neighbour. If there is just one, it must not be a needle
  // itself.
  if (!behindA && (!behindB || dotTriangleIsThin(behindB))) return 0;
  if (!behindB && dotTriangleIsThin(behindA)) return 0;

  // If one of the two neighbours is missing, the short edge ends at a boundary. The position at the
  // boundary stays, and the other one moves there. Otherwise both move to the middle.
  float point[3];
  for (int i = 0; i < 3; i++) {
    point[i] = !behindB   ? b->pos[i]
               : !behindA ? a->pos[i]
                          : static_cast<float>((double{a->pos[i]} + b->pos[i]) / 2);
  }
  const float distance = triangle->group->lod->nearDist;
  if (!canCollapse(distance, a, b, point)) return 0;

  // A mark of 1 at either end wins, otherwise the larger one: 1 and 5 give 1, 0 and 5 give 5. It
  // is read before the move and the join, which work on both positions.
  const uint64_t mark = a->mark == 1 || b->mark == 1 ? 1 : std::max(a->mark, b->mark);
  dotCoord* kept = dotCoordMove(octree, distance, a, point, false, next);
  dotCoordJoin(octree, distance, kept, b, false, next);
  if (flags & DOT_THIN_KEEP_MARKS) kept->mark = mark;
  return 1;
}

int dotOctreeRemoveThinTriangles(dotOctree* octree, float distance, uint32_t flags) {
  int count = 0;
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (dotTriangle *triangle = group->triangles, *next; triangle; triangle = next) {
      next = triangle->next;
      // Other triangles at the short edge vanish with this one, possibly the saved successor. Its
      // address is passed on so that it can be replaced.
      count += dotTriangleCollapseThin(octree, triangle, flags, &next);
    }
  });
  return count;
}

void dotGroupRemoveThinTriangles(dotOctree* octree, float distance) {
  if (!(settings.tolerance > 0)) return;
  dotStageScope stage(DOT_STAGE_SMALL_TRIANGLES);
  dotStageReport("dotGroupRemoveThinTriangles with %d triangles - ",
                 dotOctreeCountTriangles(octree, distance));
  const int count = dotOctreeRemoveThinTriangles(octree, distance, 0);
  dotStageReport("removed %d triangles\n", count);
}

int dotOctreeQueueSmallTriangles(dotOctree* octree, float distance, dotQueue* queue) {
  dotStageProgress progress;
  int count = 0;
  for (const dotTriangle* triangle = dotOctreeGetFirstTriangle(octree, distance); triangle;
       triangle = dotOctreeGetNextTriangle(distance, triangle)) {
    progress.step();
    count += queueIfSmall(triangle, queue);
  }
  return count;
}

void dotCoordQueueSmallTriangles(float distance, const dotCoord* coord, dotQueue* queue) {
  for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    // The surroundings have changed, so a triangle that was refused before gets another chance.
    triangle->mark = 0;
    queueIfSmall(triangle, queue);
  }
}

// Returns the number of small triangles at the position, leaving out refused ones. `triangle` is
// set only if the result isn't 0; `cost` is then the smallest measure, otherwise the squared
// tolerance.
int dotCoordSmallestTriangle(float distance, const dotCoord* coord, float* cost,
                             dotTriangle** triangle) {
  int count = 0;
  *cost = settings.squared;
  for (dotTriangle* other : dotTrianglesAt(coord, distance)) {
    const float measure = other->mark == kRefused ? settings.squared : measureOf(other);
    if (measure >= settings.squared) continue;
    count++;
    if (measure >= *cost) continue;
    *cost = measure;
    *triangle = other;
  }
  return count;
}

int dotCoordRemoveSmallTriangle(dotOctree* octree, float distance, dotCoord* coord,
                                dotQueue* queue) {
  float cost;
  dotTriangle* triangle;
  if (!dotCoordSmallestTriangle(distance, coord, &cost, &triangle)) return 0;
  const dotCandidate* first = queue->first();
  // Something cheaper is waiting, so the position goes back into the queue with its current cost.
  // The result 0 keeps this from counting as a removal.
  if (first && first->cost < cost) {
    queue->add(coord, cost);
    return 0;
  }
  return dotTriangleCollapseSmall(octree, distance, triangle, queue);
}

void dotGroupRemoveSmallTriangles(dotOctree* octree, float distance) {
  // A tolerance of 0 passes, but then no triangle is found, because a squared height is never
  // below 0.
  if (settings.tolerance < 0) return;
  dotStageScope stage(DOT_STAGE_SMALL_TRIANGLES);
  const uint32_t total = dotOctreeCountTriangles(octree, distance);
  dotStageReport("dotGroupRemoveSmallTriangles with %d triangles - ", total);
  const float limit = static_cast<float>(total) * settings.maxPercent / 100;

  dotQueue queue;
  dotOctreeClearTriangleMarks(octree, distance);
  const int found = dotOctreeQueueSmallTriangles(octree, distance, &queue);
  dotStageReport("Found %d - ", found);
  dotStageProgress progress(100);
  int count = 0;
  dotCoord* coord;
  // With 10 percent, 255 triangles give a limit of 25.5 and allow 25 removals, while 9 triangles
  // give 0.9 and allow none. The limit is tested before pop(), so that no entry is lost for the
  // check below.
  while (count + 1 <= limit && (coord = queue.pop())) {
    progress.step();
    if (dotCoordRemoveSmallTriangle(octree, distance, coord, &queue) > 0) count++;
  }
  dotStageReport("%d fixed\n", count);

  float cost;
  dotTriangle* triangle;
  // Entries may be outdated or lead only to refused triangles. The warning appears only if a
  // removable small triangle is really left.
  while ((coord = queue.pop())) {
    if (!dotCoordSmallestTriangle(distance, coord, &cost, &triangle)) continue;
    dpgWarning(2, "More than %g%% of triangles are small, removal aborted\n", settings.maxPercent);
    break;
  }
}

// Tells whether the triangles at the edge a-b, apart from `removed`, can be split at `point`. Each
// would become two, one with `a` replaced by the point and one with `b` replaced, and both must
// keep their side and exceed `bound`.
bool dotEdgeSplitIsThick(float distance, const dotCoord* a, const dotCoord* b, const float point[3],
                         float bound, const dotTriangle* removed) {
  const dotCoord* tip = removed ? thirdCorner(removed, a, b) : nullptr;
  const bool fromB = b->corners < a->corners;
  for (const dotTriangle* triangle : dotTrianglesAt(fromB ? b : a, distance)) {
    if (triangle == removed || !dotTriangleHasCoord(triangle, fromB ? a : b)) continue;
    if (!Moved(triangle, a, point).isThick(bound) || !Moved(triangle, b, point).isThick(bound)) {
      return false;
    }
    // Don't split if that would create an edge that exists already.
    if (tip && dotCoordFindEdgeTriangle(distance, tip, thirdCorner(triangle, a, b))) return false;
  }
  return true;
}

bool dotCoordMoveIsThick(float distance, const dotCoord* coord, const float point[3], float bound,
                         const dotTriangle* removed) {
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    if (triangle != removed && !Moved(triangle, coord, point).isThick(bound)) return false;
  }
  return true;
}

// Returns 1 if the triangle was removed, -1 if it was refused and 0 if it isn't small. `queue` may
// be null.
int dotTriangleCollapseSmall(dotOctree* octree, float distance, dotTriangle* triangle,
                             dotQueue* queue) {
  int32_t longest;
  // The triangle's own measure is the bound for its neighbours, so that a small triangle isn't
  // traded for one that is just as thin.
  const float bound = measureOf(triangle, &longest);
  if (bound >= settings.squared) return 0;
  dotOctreeLinkNeighbours(octree);
  const float* normal = dotTriangleNormal(triangle);
  const bool hasArea = normal[0] != 0 || normal[1] != 0 || normal[2] != 0;

  dotCoord* a = triangle->corners[longest]->coord;
  dotCoord* b = triangle->corners[(longest + 1) % 3]->coord;
  dotCoord* apex = triangle->corners[(longest + 2) % 3]->coord;
  const dmdVector origin = dotCoordPosition(a), edge = dotCoordPosition(b) - origin;
  // Position of the height's foot along the longest edge, 0 at `a` and 1 at `b`. With a = (0, 0,
  // 0), b = (4, 0, 0) and the apex above x = 1 it is 4 / 16 = 0.25, and the foot is (1, 0, 0).
  const double along = dot(dotCoordPosition(apex) - origin, edge) / squaredLength(edge);
  const dmdVector onEdge = origin + std::max(along, 0.0) * edge;
  const float foot[3] = {static_cast<float>(onEdge.x), static_cast<float>(onEdge.y),
                         static_cast<float>(onEdge.z)};

  const auto canMove = [&] { return dotCoordMoveIsThick(distance, apex, foot, bound, triangle); };
  const auto canSplitAt = [&](const float point[3]) {
    return dotEdgeSplitIsThick(distance, a, b, point, bound, triangle);
  };
  const bool isOpen = !dotTriangleGetNeighbour(triangle, longest);
  // Splitting the surface across the longest edge at the apex is preferred, since no position
  // changes. Otherwise the apex moves down to the edge, and the surface there is split at the foot
  // unless the edge is open.
  const bool splits = triangle->neighbours && !isOpen && canSplitAt(apex->pos);
  const bool moves = triangle->neighbours && !splits && canMove() && (isOpen || canSplitAt(foot));
  // A triangle without area is deleted even if neither way works, because it covers nothing.
  if (!splits && !moves && hasArea) {
    triangle->mark = kRefused;
    return -1;
  }

  dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
  // The tests above read the triangle and its neighbours, so it is deleted only after the
  // decision. It must be gone before the apex is inserted into the edge a-b.
  dotTriangleDelete(triangle);
  if (moves) apex = dotCoordMove(octree, distance, apex, foot, false, nullptr);
  if (!isOpen && (splits || moves)) dotCoordInsert(octree, distance, a, b, apex, nullptr);
  // Triangles around the apex have a new shape and are measured again. Small ones among them enter
  // the queue.
  if (queue && (splits || moves)) dotCoordQueueSmallTriangles(distance, apex, queue);
  return 1;
}
