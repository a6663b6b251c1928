#include "mesh/dot/stages/decimate.h"

#include <algorithm>

#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/fan.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/visit.h"
#include "mesh/dot/walk.h"

namespace {

constinit thread_local dotDecimateParameters settings = {0, 0, 0, 0, 0.9962f};  // 5 degrees

// Whether a candidate is removed now. If not, it is queued when the flags say so.
bool isNext(float cost, uint32_t flags, dotQueue* queue) {
  if (!(flags & DOT_DECIMATE_NOW)) return false;
  if (!(flags & DOT_DECIMATE_QUEUE)) return true;
  const dotCandidate* first = queue->first();
  return !first || cost <= first->cost;
}

int postpone(dotCoord* coord, float cost, uint32_t flags, dotQueue* queue) {
  if (!(flags & DOT_DECIMATE_QUEUE)) return -1;
  queue->add(coord, cost);
  return 0;
}

}  // namespace

void dotGroupSetDecimateParameters(int32_t mode, float percent, float above, float below,
                                   float cosine) {
  settings = {static_cast<uint32_t>(mode), percent, above, below, cosine};
}

dotDecimateRun::dotDecimateRun() : parameters(settings) {}

int dotCoordDecimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                              dotDecimateRun* run) {
  float cost;
  dotFan* fans = dotCoordDecimateCost(distance, coord, flags, run->parameters, &cost);
  if (!fans) return -1;
  // Another turn in the queue, with another measurement, isn't worth a twentieth of the tolerance.
  constexpr float kSameCost = 0.05f;
  if (!isNext(cost - kSameCost, flags, &run->queue)) {
    dotFanListReset(&fans);
    return postpone(coord, cost, flags, &run->queue);
  }
  if (dotFanListTriangulate(octree, fans, flags, run->parameters) != 0) {
    dotFanListReset(&fans);
    return -1;
  }
  // As many triangles fill a hole as its polygon has corners, less two.
  for (const dotFan* fan = fans; fan; fan = fan->next) {
    run->count += std::max(fan->polyCount - 2, 0) - fan->count;
  }
  dotFanListDelete(&fans);
  return 0;
}

int dotCoordDecimateLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                          dotDecimateRun* run) {
  float cost;
  dotLine* lines[2];
  dotVertex* ends[2];
  if (dotLineVertexTest(distance, coord, run->parameters.above, lines, ends, &cost) != 0) return -1;
  if (!isNext(cost, flags, &run->queue)) return postpone(coord, cost, flags, &run->queue);

  dotGroup* group = lines[0]->group;
  dotGroupClearRecords(group, DOT_RECORDS_LINES);
  dotLineDelete(lines[0]);
  dotLineDelete(lines[1]);
  dotLineCreate(octree, group, ends[0], ends[1]);
  run->count--;
  return 0;
}

namespace {

using Step = int (*)(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                     dotDecimateRun* run);

int once(Step step, dotOctree* octree, float distance, dotCoord* coord) {
  dotDecimateRun run;
  const uint32_t flags = run.parameters.mode & ~DOT_DECIMATE_QUEUE;
  return step(octree, distance, coord, flags | DOT_DECIMATE_NOW, &run);
}

// Queues all candidates, then removes the cheapest until only dear ones are left or, when a
// percentage is asked for, as many as that.
void decimate(Step step, dotOctree* octree, float distance, dotDecimateRun* run) {
  const int64_t start = run->count;
  uint32_t flags = run->parameters.mode;
  int64_t target = -1;
  if (flags & DOT_DECIMATE_PERCENT) {
    flags |= DOT_DECIMATE_ANY_COST;
    target = static_cast<int64_t>((100 - double{run->parameters.percent}) * start / 100);
  }

  dotStageProgress progress;
  dotForEachCoord(octree->root, [&](dotCoord* coord) {
    progress.step();
    step(octree, distance, coord, flags | DOT_DECIMATE_QUEUE, run);
  });

  flags |= DOT_DECIMATE_NOW | DOT_DECIMATE_QUEUE;
  while (const dotCandidate* first = run->queue.first()) {
    if (first->cost >= 1 && (target <= 0 || run->count <= target)) break;
    progress.step();
    step(octree, distance, run->queue.pop(), flags, run);
  }
  dotStageReport("%4.1f%% Reduction\n", (start - run->count) * 100.0 / start);
}

}  // namespace

void dotGroupDecimateTriangles(dotOctree* octree, float distance) {
  dotDecimateRun run;
  run.count = dotOctreeCountTriangles(octree, distance);
  if (run.count == 0) return;
  const dotStageScope stage(DOT_STAGE_DECIMATE);
  dotStageReport("dotGroupDecimateTriangles with %d triangles (%g) - ", static_cast<int>(run.count),
                 run.parameters.above);
  dotOctreeForgetNeighbours(octree, distance);
  dotOctreeClearTriangleMarks(octree, distance);
  decimate(dotCoordDecimateTriangles, octree, distance, &run);
}

void dotGroupDecimateLines(dotOctree* octree, float distance) {
  dotDecimateRun run;
  run.count = dotOctreeCountLines(octree, distance);
  if (run.count == 0) return;
  const dotStageScope stage(DOT_STAGE_DECIMATE);
  dotStageReport("dotGroupDecimateLines with %d lines (%g) - ", static_cast<int>(run.count),
                 run.parameters.above);
  dotOctreeClearLineMarks(octree, distance);
  decimate(dotCoordDecimateLines, octree, distance, &run);
}

int dotCoordDecimateTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  return once(dotCoordDecimateTriangles, octree, distance, coord);
}

int dotCoordDecimateLinesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  return once(dotCoordDecimateLines, octree, distance, coord);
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

int dotLineVertexTest(float distance, const dotCoord* coord, float tolerance, dotLine* lines[2],
                      dotVertex* ends[2], float* cost) {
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
  return *cost <= tolerance ? 0 : -1;
}
