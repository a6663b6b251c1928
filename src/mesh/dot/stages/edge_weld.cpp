#include "mesh/dot/stages/edge_weld.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "mesh/dot/octree.h"
#include "mesh/dot/stages/boundary.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/near_search.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/stages/weld_walk.h"
#include "mesh/dot/walk.h"

namespace {

constexpr double kSearched = 5;  // search radius, relative to the tolerance
// The gap between two positions is only closed if no third position is within this multiple of its
// width.
constexpr double kClear = 5;
constexpr double kShortestEdge = 50;  // least length of an edge, relative to the gap

constinit thread_local float tolerance = 0.0005f;

struct NearestCoord {
  dotCoord* coord;  // nearest position, or null if there is none within the tolerance
  double gap;
  bool isClear;  // all other positions are much farther away
};

NearestCoord findNearest(const dotOctree* octree, float distance, const dotCoord* coord) {
  dotCoord* found[2];
  double gaps[2];
  const int count =
      dotOctreeFindNearestCoords(octree, distance, coord, kSearched * tolerance, found, gaps);
  if (!count || gaps[0] > tolerance) return {nullptr, 0, false};
  return {found[0], gaps[0], count == 1 || kClear * gaps[0] <= gaps[1]};
}

bool isLong(const dotCoord* p, const dotCoord* q, double gap) {
  return length(dotCoordPosition(q) - dotCoordPosition(p)) >= kShortestEdge * gap;
}

// Whether the boundary edges p-q and a-b are the two sides of a gap: neither edge's triangle lies
// between them. `distance` is the near distance of the LODs whose triangles count.
bool faceEachOther(float distance, const dotCoord* p, const dotCoord* q, const dotCoord* a,
                   const dotCoord* b) {
  dotTriangle *first, *second;
  if (dotCoordCountEdgeTriangles(distance, p, q, &first) != 1 ||
      dotCoordCountEdgeTriangles(distance, a, b, &second) != 1) {
    return false;
  }
  const dmdVector along = dotCoordPosition(q) - dotCoordPosition(p);
  return !dotTriangleLiesBetween(first, p, q, a, b, along) &&
         !dotTriangleLiesBetween(second, p, q, a, b, along);
}

// Merges two positions at the point halfway between them, in LODs with this near distance. Returns
// the merged position, or null if a triangle would turn over.
dotCoord* merge(dotOctree* octree, float distance, dotCoord* a, dotCoord* b) {
  const dmdVector centre = 0.5 * (dotCoordPosition(a) + dotCoordPosition(b));
  const float pos[3] = {static_cast<float>(centre.x), static_cast<float>(centre.y),
                        static_cast<float>(centre.z)};
  dotCoord* target = dotOctreeAddCoord(octree, pos);
  if (!target || dotCoordMoveTurnsOver(distance, a, target, b) ||
      dotCoordMoveTurnsOver(distance, b, target, a)) {
    return nullptr;
  }
  dotCoordJoin(octree, distance, target, a, false, nullptr);
  dotCoordJoin(octree, distance, target, b, false, nullptr);
  return target;
}

// The far end of a boundary edge that starts at the position being welded.
struct End {
  dotCoord* coord;    // null after it was merged
  dotCoord* partner;  // end of an edge that runs beside this one
};

// In LODs with this near distance, closes the gap between two edges that start at the same
// position, by merging their far ends. Returns the number of merges, 0 or 1.
int32_t mergeEnds(dotOctree* octree, float distance, dotCoord* start, End* end, End* other,
                  std::vector<dotCoord*>* changed) {
  if (!faceEachOther(distance, start, end->coord, start, other->coord)) return 0;
  dotCoord* merged = merge(octree, distance, end->coord, other->coord);
  if (!merged) return 0;
  changed->push_back(merged);
  *end = *other = {};
  return 1;
}

// In LODs with this near distance, closes the gap between an edge that starts at `start` and an
// edge beside it, which starts at the position nearest to `start`. `ends` has the other ends of all
// boundary edges at `start`. Returns how many pairs of positions were merged, at most 2.
int32_t mergeEdges(dotOctree* octree, float distance, dotCoord* start, const std::vector<End>& ends,
                   std::vector<dotCoord*>* changed) {
  const NearestCoord beside = findNearest(octree, distance, start);
  if (!beside.coord || !beside.isClear) return 0;
  for (auto end = ends.rbegin(); end != ends.rend(); end++) {
    if (!end->partner || !isLong(start, end->coord, beside.gap) ||
        !faceEachOther(distance, start, end->coord, beside.coord, end->partner)) {
      continue;
    }
    int32_t count = 0;
    for (const auto& [a, b] :
         {std::pair(start, beside.coord), std::pair(end->coord, end->partner)}) {
      dotCoord* merged = merge(octree, distance, a, b);
      if (!merged) continue;
      changed->push_back(merged);
      count++;
    }
    return count;
  }
  return 0;
}

// Welds the boundary edges that start at one position, in LODs with the near distance `distance`.
// Returns the number of merged ends. Adds the merged positions to `changed`, so that the caller
// treats them as well.
int32_t weldEdgesAt(dotOctree* octree, float distance, dotCoord* start,
                    std::vector<dotCoord*>* changed) {
  std::vector<End> ends;
  for (const dotBoundaryEdge& edge : dotCoordGetBoundary(distance, start)) {
    ends.push_back({edge.end, nullptr});
  }
  if (ends.empty()) return 0;

  int32_t welds = 0;
  bool hasPartners = false;
  for (auto end = ends.rbegin(); end != ends.rend(); end++) {
    if (!end->coord) continue;
    const NearestCoord near = findNearest(octree, distance, end->coord);
    if (!near.coord || !isLong(start, end->coord, near.gap)) continue;
    const auto other =
        std::find_if(ends.begin(), ends.end(), [&](const End& e) { return e.coord == near.coord; });
    if (other != ends.end()) {
      welds += mergeEnds(octree, distance, start, &*end, &*other, changed);
    } else if (near.isClear) {
      end->partner = near.coord;
      hasPartners = true;
    }
  }
  return hasPartners ? welds + mergeEdges(octree, distance, start, ends, changed) : welds;
}

void collectCoords(dotOctreeNode* node, std::vector<dotCoord*>* coords) {
  for (int i = 0; node->count < 0 && i < 8; i++) collectCoords(&node->children[i], coords);
  if (node->count < 0) return;
  for (dotCoord* coord = node->coords; coord; coord = coord->next) coords->push_back(coord);
}

}  // namespace

void dotGroupSetEdgeWeldTolerance(float value) { tolerance = value; }

int32_t dotCoordEdgeWeld(dotOctree* octree, float distance, dotCoord* coord) {
  std::vector<dotCoord*> changed;
  int32_t welds = weldEdgesAt(octree, distance, coord, &changed);
  for (size_t i = 0; i < changed.size(); i++) {
    welds += weldEdgesAt(octree, distance, changed[i], &changed);
  }
  return welds;
}

// Welds the boundary edges of LODs with this near distance at all positions below the node and
// returns the number of merged ends. The positions are collected first, since merging adds
// positions, which may rearrange the tree.
int32_t dotOctreeEdgeWeldNode(dotOctree* octree, float distance, dotOctreeNode* node) {
  std::vector<dotCoord*> coords;
  collectCoords(node, &coords);
  dotStageProgress progress;
  int32_t welds = 0;
  for (dotCoord* coord : coords) {
    progress.step();
    welds += dotCoordEdgeWeld(octree, distance, coord);
  }
  return welds;
}

void dotGroupEdgeWeldTriangles(dotOctree* octree, float distance) {
  if (distance == kLodEvery) {
    for (float d = dotOctreeGetFirstLodDistance(octree); d != kLodNone;
         d = dotOctreeGetNextLodDistance(octree, d)) {
      dotGroupEdgeWeldTriangles(octree, d);
    }
    return;
  }
  dotStageScope stage(DOT_STAGE_WELD);
  dotOctreeFlatten(octree);
  int32_t welds = 1;
  for (int pass = 0; pass < 2 && welds > 0; pass++) {
    dotStageReport("dotGroupEdgeWeldTriangles with %d points - ", octree->coordCount);
    welds = dotOctreeEdgeWeldNode(octree, distance, octree->root);
    dotStageReport("%d edge welds made\n", welds);
  }
}
