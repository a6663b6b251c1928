#include "mesh/dot/stages/decimate.h"

#include <algorithm>

#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/fan.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/visit.h"
#include "mesh/dot/walk.h"

dotDecimateParameters dotDecimate = {0, 0, 0, 0, 0.9962f};

void dotGroupSetDecimateParameters(int32_t mode, float percent, float above, float below,
                                   float cosine) {
  dotDecimate = {static_cast<uint32_t>(mode), percent, above, below, cosine};
}

namespace {

// The removal of one position changes the number of primitives by `change`.
using Step = int (*)(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                     int64_t* change);

// Whether a candidate is removed now. If not, it is queued when the flags say so.
bool isNext(float cost, uint32_t flags) {
  if (!(flags & DOT_DECIMATE_NOW)) return false;
  if (!(flags & DOT_DECIMATE_QUEUE)) return true;
  const dotCandidate* first = dotQueueFirst();
  return !first || cost <= first->cost;
}

int queue(dotCoord* coord, float cost, uint32_t flags) {
  if (!(flags & DOT_DECIMATE_QUEUE)) return -1;
  dotQueueAdd(coord, cost);
  return 0;
}

int decimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                      int64_t* change) {
  float cost;
  dotFan* fans = dotCoordDecimateCost(distance, coord, flags, &cost);
  if (!fans) return -1;
  if (!isNext(cost, flags)) {
    dotFanListReset(&fans);
    return queue(coord, cost, flags);
  }
  if (dotFanListTriangulate(octree, fans, flags) != 0) {
    dotFanListReset(&fans);
    return -1;
  }
  // As many triangles fill a hole as its polygon has corners, less two.
  for (const dotFan* fan = fans; fan; fan = fan->next) {
    *change += std::max(fan->polyCount - 2, 0) - fan->count;
  }
  dotFanListDelete(&fans);
  return 0;
}

int decimateLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                  int64_t* change) {
  float cost;
  dotLine* lines[2];
  dotVertex* ends[2];
  if (dotLineVertexTest(distance, coord, lines, ends, &cost) != 0) return -1;
  if (!isNext(cost, flags)) return queue(coord, cost, flags);

  dotGroup* group = lines[0]->group;
  dotGroupClearRecords(group, DOT_RECORDS_LINES);
  dotLineDelete(lines[0]);
  dotLineDelete(lines[1]);
  dotLineCreate(octree, group, ends[0], ends[1]);
  *change -= 1;
  return 0;
}

int once(Step step, dotOctree* octree, float distance, dotCoord* coord) {
  int64_t change = 0;
  const uint32_t flags = dotDecimate.mode & ~DOT_DECIMATE_QUEUE;
  return step(octree, distance, coord, flags | DOT_DECIMATE_NOW, &change);
}

// Queues all candidates, then removes the cheapest until only dear ones are left or, when a
// percentage is asked for, as many as that.
void decimate(Step step, dotOctree* octree, float distance, int64_t count) {
  const int64_t start = count;
  uint32_t flags = dotDecimate.mode;
  int64_t target = -1;
  if (flags & DOT_DECIMATE_PERCENT) {
    flags |= DOT_DECIMATE_ANY_COST;
    target = static_cast<int64_t>((100 - double{dotDecimate.percent}) * start / 100);
  }

  dotStageProgress progress;
  dotQueueInit();
  dotForEachCoord(octree->root, [&](dotCoord* coord) {
    progress.step();
    step(octree, distance, coord, flags | DOT_DECIMATE_QUEUE, &count);
  });

  flags |= DOT_DECIMATE_NOW | DOT_DECIMATE_QUEUE;
  while (const dotCandidate* first = dotQueueFirst()) {
    if (first->cost >= 1 && (target <= 0 || count <= target)) break;
    progress.step();
    step(octree, distance, dotQueuePop(), flags, &count);
  }
  dotQueueFree();
  dotStageReport("%4.1f%% Reduction\n", (start - count) * 100.0 / start);
}

}  // namespace

void dotGroupDecimateTriangles(dotOctree* octree, float distance) {
  const uint32_t count = dotOctreeCountTriangles(octree, distance);
  if (count == 0) return;
  const dotStageScope stage(DOT_STAGE_DECIMATE);
  dotStageReport("dotGroupDecimateTriangles with %d triangles (%g) - ", count, dotDecimate.above);
  dotOctreeClearTriangleMarks(octree, distance);
  decimate(decimateTriangles, octree, distance, count);
}

void dotGroupDecimateLines(dotOctree* octree, float distance) {
  const uint32_t count = dotOctreeCountLines(octree, distance);
  if (count == 0) return;
  const dotStageScope stage(DOT_STAGE_DECIMATE);
  dotStageReport("dotGroupDecimateLines with %d lines (%g) - ", count, dotDecimate.above);
  dotOctreeClearLineMarks(octree, distance);
  decimate(decimateLines, octree, distance, count);
}

int dotCoordDecimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags) {
  int64_t change = 0;
  return decimateTriangles(octree, distance, coord, flags, &change);
}

int dotCoordDecimateLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags) {
  int64_t change = 0;
  return decimateLines(octree, distance, coord, flags, &change);
}

int dotCoordDecimateTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  return once(decimateTriangles, octree, distance, coord);
}

int dotCoordDecimateLinesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  return once(decimateLines, octree, distance, coord);
}

namespace {

// From the segment a-b.
double distanceToSegment(const dmdVector& p, const dmdVector& a, const dmdVector& b) {
  const dmdVector along = b - a;
  if (dot(p - a, along) <= 0) return length(p - a);
  if (dot(p - b, along) >= 0) return length(p - b);
  return length(cross(p - a, along)) / length(along);
}

}  // namespace

int dotLineVertexTest(float distance, const dotCoord* coord, dotLine* lines[2], dotVertex* ends[2],
                      float* cost) {
  int count = 0;
  const dotVertex* shared = nullptr;
  for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
    for (dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
      if (ref->tag != DOT_REF_LINE) continue;
      auto* line = static_cast<dotLine*>(ref->value);
      if (!dotGroupIsSelected(line->group, distance)) continue;
      if (count == 2 || (count == 1 && (vertex != shared || line->group != lines[0]->group))) {
        return -1;
      }
      shared = vertex;
      ends[count] = dotLineOtherVertex(line, vertex);
      lines[count++] = line;
    }
  }
  if (count < 2 || ends[0]->coord == ends[1]->coord) return -1;
  *cost = static_cast<float>(distanceToSegment(
      dotCoordPosition(coord), dotCoordPosition(ends[0]->coord), dotCoordPosition(ends[1]->coord)));
  return *cost <= dotDecimate.above ? 0 : -1;
}
