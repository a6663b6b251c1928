/*
 * Walks the octree to run callbacks on positions or to measure them. A node with a negative count
 * has eight children; other nodes are leaves with a linked list of positions. The callback loops
 * can stop early and hand a result up through the recursion, while the functions that measure the
 * whole mesh use dotForEachCoord and gather their result in captured variables. The search for the
 * nearest position looks at a single leaf.
 */
#include "mesh/dot/visit.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/dpg/error.h"

enum VisitError : int32_t { BAD_SPLIT_POINT = 7005, BAD_POINT = 7007, BAD_COORD = 7009 };

namespace {

constexpr int kGoOn = 1;
constexpr float kLargest = std::numeric_limits<float>::max();

// Returns the result of a loop that a callback has stopped with the value `answer`: 0 and -1 are
// passed on, and anything else is reported as an error.
int end(int answer, VisitError error, const char* function) {
  if (answer == 0 || answer == -1) return answer;
  return dpgError(error, 1, "Unexpected return from %s\n", function);
}

int visitCoords(const dotOctreeNode* node, dotCoordVisit visit, void* data) {
  if (node->count < 0) {
    int answer = kGoOn;
    for (int i = 0; i < 8 && answer == kGoOn; i++) {
      // A stopping value has already passed through end() further down, so it goes up unchanged
      // and an error is reported once. If a callback returns 5, the leaf reports it and the
      // remaining siblings are skipped.
      answer = visitCoords(&node->children[i], visit, data);
    }
    return answer;
  }
  for (dotCoord* coord = node->coords; coord; coord = coord->next) {
    // The link to the next position is read after the callback, which therefore mustn't free this
    // one.
    const int answer = visit(coord, data);
    if (answer != kGoOn) return end(answer, BAD_COORD, "dotVoxelVisitPoints");
  }
  return kGoOn;
}

int visitPoints(const dotOctreeNode* node, dotPointVisit visit, void* data) {
  constexpr const char* kName = "dotVoxelVisitFPoint3s";
  if (node->count < 0) {
    int answer = visit(node->split, data);
    if (answer != kGoOn) return end(answer, BAD_SPLIT_POINT, kName);
    for (int i = 0; i < 8 && answer == kGoOn; i++) {
      answer = visitPoints(&node->children[i], visit, data);
    }
    return answer;
  }
  for (const dotCoord* coord = node->coords; coord; coord = coord->next) {
    const int answer = visit(coord->pos, data);
    if (answer != kGoOn) return end(answer, BAD_POINT, kName);
  }
  return kGoOn;
}

}  // namespace

int dotVoxelVisitPoints(const dotOctree* octree, dotCoordVisit visit, void* data) {
  return visitCoords(octree->root, visit, data);
}

int dotVoxelVisitFPoint3s(const dotOctree* octree, dotPointVisit visit, void* data) {
  return visitPoints(octree->root, visit, data);
}

namespace {

float dot(const float a[3], const float b[3]) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

float squaredDistance(const float a[3], const float b[3]) {
  const float d[3] = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
  return dot(d, d);
}

}  // namespace

dotCoord* dotOctreeNearestCoordInLeaf(const dotOctree* octree, const float point[3]) {
  dotCoord* nearest = nullptr;
  for (dotCoord* c = dotOctreeFindLeaf(octree->root, point)->coords; c; c = c->next) {
    // Squared distances give the same order without a root: 3 and 5 compare as 9 and 25. Of
    // equally near positions, the first in the list stays.
    if (!nearest || squaredDistance(c->pos, point) < squaredDistance(nearest->pos, point)) {
      nearest = c;
    }
  }
  return nearest;
}

int dotOctreeExtentAlong(const dotOctree* octree, const float direction[3], float* min,
                         float* max) {
  *min = kLargest;
  *max = -kLargest;
  // The range starts reversed, so the first position sets both ends: projections 2, -1 and 5 give
  // -1 to 5. They scale with the length of the direction, which isn't normalized here.
  dotForEachCoord(octree->root, [=](const dotCoord* coord) {
    const float along = dot(coord->pos, direction);
    *min = std::min(*min, along);
    *max = std::max(*max, along);
  });
  return kGoOn;
}

int dotOctreeExtremePoint(const dotOctree* octree, const float direction[3], float point[3]) {
  const dotCoord* extreme = nullptr;
  dotForEachCoord(octree->root, [&](const dotCoord* coord) {
    if (!extreme || dot(coord->pos, direction) > dot(extreme->pos, direction)) extreme = coord;
  });
  if (extreme) std::copy_n(extreme->pos, 3, point);
  return kGoOn;
}

float dotOctreeMaxDistance(const dotOctree* octree, const float point[3]) {
  // No squared distance is negative, so the first one replaces this value. If there are no
  // positions, the root of -1 makes the NaN.
  float square = -1;
  dotForEachCoord(octree->root, [&](const dotCoord* coord) {
    square = std::max(square, squaredDistance(coord->pos, point));
  });
  return std::sqrt(square);
}
