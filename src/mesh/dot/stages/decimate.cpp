#include "mesh/dot/stages/decimate.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/fan.h"
#include "mesh/dot/stages/level_mesh.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/visit.h"
#include "mesh/dot/walk.h"

namespace {

// The parameters of decimation in each thread, until dotGroupSetDecimateParameters changes them.
// The last value is the cosine of 5 degrees.
constinit thread_local dotDecimateParameters settings = {0, 0, 0, 0, 0.9962f};

// Whether to remove a position with this cost now: DOT_DECIMATE_NOW must be set and, with
// DOT_DECIMATE_QUEUE, the queue must contain no cheaper position.
bool isNext(float cost, uint32_t flags, dotQueue* queue) {
  if (!(flags & DOT_DECIMATE_NOW)) return false;
  if (!(flags & DOT_DECIMATE_QUEUE)) return true;
  const dotCandidate* first = queue->first();
  return !first || cost <= first->cost;
}

bool postpone(dotCoord* coord, float cost, uint32_t flags, dotQueue* queue) {
  if (!(flags & DOT_DECIMATE_QUEUE)) return false;
  queue->add(coord, cost);
  return true;
}

}  // namespace

void dotGroupSetDecimateParameters(int32_t mode, float percent, float above, float below,
                                   float cosine) {
  settings = {static_cast<uint32_t>(mode), percent, above, below, cosine};
}

dotDecimateRun::dotDecimateRun() : parameters(settings) {}

namespace {

enum class Outcome { STAYS, REMOVED, DEAR };

// Removes a position unless that costs more than `limit`. The cost is the change of the surface,
// divided by the tolerance.
Outcome removeCoord(dotLevelMesh* mesh, int32_t coord, uint32_t flags, float limit,
                    dotDecimateRun* run, dotFanList* fans, float* cost) {
  if (!dotCoordDecimateCost(*mesh, coord, flags, run->parameters, limit, fans, cost)) {
    return Outcome::STAYS;
  }
  if (*cost > limit) return Outcome::DEAR;
  if (!dotFanListTriangulate(mesh, coord, fans, flags, run->parameters, &run->solids)) {
    return Outcome::STAYS;
  }
  for (const dotFan& fan : *fans) {
    const int64_t old = fan.polygon.size() - !fan.closed;
    run->count += static_cast<int64_t>(fan.cutEnd - fan.cutBegin) - old;
  }
  return Outcome::REMOVED;
}

constexpr float kNoLimit = std::numeric_limits<float>::infinity();

}  // namespace

int dotCoordDecimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                              dotDecimateRun* run) {
  dotLevelMesh mesh(octree, distance, coord);
  if (mesh.coords.empty()) return -1;

  float limit = flags & DOT_DECIMATE_NOW ? kNoLimit : -kNoLimit;
  if (flags & DOT_DECIMATE_QUEUE && run->queue.first()) {
    limit = std::min(limit, run->queue.first()->cost);
  }
  dotFanList fans;
  float cost;
  const Outcome outcome = removeCoord(&mesh, 0, flags, limit, run, &fans, &cost);
  mesh.apply();
  const bool isDone = outcome == Outcome::REMOVED ||
                      (outcome == Outcome::DEAR && postpone(coord, cost, flags, &run->queue));
  return isDone ? 0 : -1;
}

int dotCoordDecimateLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                          dotDecimateRun* run) {
  float cost;
  dotLine* lines[2];
  dotVertex* ends[2];
  if (dotLineVertexTest(distance, coord, run->parameters.above, lines, ends, &cost) != 0) return -1;
  if (!isNext(cost, flags, &run->queue)) {
    return postpone(coord, cost, flags, &run->queue) ? 0 : -1;
  }

  dotGroup* group = lines[0]->group;
  dotGroupClearRecords(group, DOT_RECORDS_LINES);
  dotLineDelete(lines[0]);
  dotLineDelete(lines[1]);
  dotLineCreate(octree, group, ends[0], ends[1]);
  run->count--;
  return 0;
}

namespace {

// Decides when a run has removed enough triangles.
class Target {
 public:
  explicit Target(const dotDecimateRun& run) {
    if (!(run.parameters.mode & DOT_DECIMATE_PERCENT)) return;
    count_ = static_cast<int64_t>((100 - double{run.parameters.percent}) * run.count / 100);
  }
  // Whether to stop before a position with this cost is removed. `count` is the number of triangles
  // or lines that are left. Positions within the tolerance (cost below 1) are always removed.
  bool isReached(float cost, int64_t count) const {
    return cost >= 1 && (count_ <= 0 || count <= count_);
  }

 private:
  int64_t count_ = -1;
};

uint32_t flagsOf(const dotDecimateRun& run) {
  const uint32_t flags = run.parameters.mode;
  return flags & DOT_DECIMATE_PERCENT ? flags | DOT_DECIMATE_ANY_COST : flags;
}

// A queue of positions, sorted by cost in steps. Costs in the same step differ by at most a
// sixteenth; sorting them exactly would take longer than it is worth. Within a step, the position
// that was added last comes first.
class CostQueue {
 public:
  explicit CostQueue(size_t coords) : next_(coords), first_(kSteps, kNone), last_(kSteps) {}

  void add(int32_t coord, float cost) {
    const int step = stepOf(cost);
    if (first_[step] == kNone) last_[step] = coord;
    next_[coord] = first_[step];
    first_[step] = coord;
    step_ = std::min(step_, step);
  }

  // Puts the position that pop() has just returned back into the queue, behind all others of about
  // the same cost.
  void defer(int32_t coord) {
    (first_[step_] == kNone ? first_[step_] : next_[last_[step_]]) = coord;
    last_[step_] = coord;
    next_[coord] = kNone;
  }

  bool isEmpty() {
    while (step_ < kSteps && first_[step_] == kNone) step_++;
    return step_ == kSteps;
  }

  // pop() removes and returns the first position. The queue only knows its approximate cost; cost()
  // returns the lowest cost that it can have. The queue must not be empty.
  int32_t pop() { return std::exchange(first_[step_], next_[first_[step_]]); }
  float cost() const { return costOf(step_); }

  // The cost of a position may rise while it is in the queue. Returns the highest cost at which the
  // position from pop() may still be removed. If its cost is higher by now, it goes back into the
  // queue. The limit is a little above the cost with which it was queued, so a small rise doesn't
  // matter.
  float limit() const { return costOf(step_ + 3); }

 private:
  static constexpr int32_t kNone = -1;

  // The queue sorts costs only by steps. A step is a small range of costs: those that begin with
  // the same bits, as floating-point numbers, after kAdded was added to them. Without this
  // addition, the steps of small costs would be too fine. With this value, one step begins exactly
  // at the cost 1, the tolerance, up to which all positions are removed.
  static constexpr float kAdded = 0.125f;
  static constexpr int kShift = 19;
  static constexpr int kZero = std::bit_cast<uint32_t>(kAdded) >> kShift;
  static constexpr uint32_t kAllButSign = 0x7fffffff;  // ignores the sign, which a NaN may have
  static constexpr int kSteps = (kAllButSign >> kShift) + 1 - kZero;

  static int stepOf(float cost) {
    const uint32_t bits = std::bit_cast<uint32_t>(cost + kAdded) & kAllButSign;
    return static_cast<int>(bits >> kShift) - kZero;
  }
  static float costOf(int step) {
    return std::bit_cast<float>(static_cast<uint32_t>(step + kZero) << kShift) - kAdded;
  }

  std::vector<int32_t> next_;          // next position in the same step, for each position
  std::vector<int32_t> first_, last_;  // first and last position of each step
  int step_ = kSteps;                  // all earlier steps are empty
};

// Removes the cheapest positions of the LODs with this near distance until the rest costs more than
// the tolerance or, if a percentage was set, until enough triangles are gone.
//
// When a position is removed, its neighbours are put behind the others of about the same cost. This
// spreads removals evenly over the mesh. Removals side by side would leave positions with more and
// more triangles.
void decimateTriangles(dotOctree* octree, float distance, dotDecimateRun* run) {
  const Target target(*run);
  const uint32_t flags = flagsOf(*run);
  dotLevelMesh mesh(octree, distance);
  run->solids.measure(mesh);
  CostQueue queue(mesh.coords.size());
  dotStageProgress progress;
  dotFanList fans;
  float cost;
  for (auto coord = static_cast<int32_t>(mesh.coords.size()); coord-- > 0;) {
    progress.step();
    if (dotCoordDecimateCost(mesh, coord, flags, run->parameters, kNoLimit, &fans, &cost)) {
      mesh.coords[coord].isSmooth = fans.end() - fans.begin() == 1;
      queue.add(coord, cost);
    }
  }
  while (!queue.isEmpty() && !target.isReached(queue.cost(), run->count)) {
    progress.step();
    const int32_t coord = queue.pop();
    if (std::exchange(mesh.coords[coord].isTouched, false)) {
      queue.defer(coord);
      continue;
    }
    const Outcome outcome = removeCoord(&mesh, coord, flags, queue.limit(), run, &fans, &cost);
    if (outcome == Outcome::DEAR) queue.add(coord, cost);
    if (outcome != Outcome::REMOVED) continue;
    for (const dotFan& fan : fans) {
      for (int32_t vertex : fan.polygon) mesh.coords[mesh.vertices[vertex].coord].isTouched = true;
    }
  }
  mesh.apply();
}

void decimateLines(dotOctree* octree, float distance, dotDecimateRun* run) {
  const Target target(*run);
  uint32_t flags = flagsOf(*run) | DOT_DECIMATE_QUEUE;
  dotStageProgress progress;
  dotForEachCoord(octree->root, [&](dotCoord* coord) {
    progress.step();
    dotCoordDecimateLines(octree, distance, coord, flags, run);
  });
  flags |= DOT_DECIMATE_NOW;
  while (const dotCandidate* first = run->queue.first()) {
    if (target.isReached(first->cost, run->count)) break;
    progress.step();
    dotCoordDecimateLines(octree, distance, run->queue.pop(), flags, run);
  }
}

void reportReduction(int64_t start, const dotDecimateRun& run) {
  dotStageReport("%4.1f%% Reduction\n", (start - run.count) * 100.0 / start);
}

}  // namespace

void dotGroupDecimateTriangles(dotOctree* octree, float distance) {
  dotDecimateRun run;
  run.count = dotOctreeCountTriangles(octree, distance);
  const int64_t start = run.count;
  if (start == 0) return;
  const dotStageScope stage(DOT_STAGE_DECIMATE);
  dotStageReport("dotGroupDecimateTriangles with %d triangles (%g) - ", static_cast<int>(run.count),
                 run.parameters.above);
  dotOctreeForgetNeighbours(octree, distance);
  dotOctreeDiscardStrips(octree, distance, DOT_RECORDS_TRIANGLES);
  decimateTriangles(octree, distance, &run);
  reportReduction(start, run);
}

void dotGroupDecimateLines(dotOctree* octree, float distance) {
  dotDecimateRun run;
  run.count = dotOctreeCountLines(octree, distance);
  const int64_t start = run.count;
  if (start == 0) return;
  const dotStageScope stage(DOT_STAGE_DECIMATE);
  dotStageReport("dotGroupDecimateLines with %d lines (%g) - ", static_cast<int>(run.count),
                 run.parameters.above);
  dotOctreeClearLineMarks(octree, distance);
  decimateLines(octree, distance, &run);
  reportReduction(start, run);
}

namespace {

// Returns the DOT_DECIMATE_... flags with which a single position is removed at once, without the
// queue.
uint32_t flagsOnce(const dotDecimateRun& run) {
  return (run.parameters.mode & ~DOT_DECIMATE_QUEUE) | DOT_DECIMATE_NOW;
}

}  // namespace

int dotCoordDecimateTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  dotDecimateRun run;
  return dotCoordDecimateTriangles(octree, distance, coord, flagsOnce(run), &run);
}

int dotCoordDecimateLinesOnce(dotOctree* octree, float distance, dotCoord* coord) {
  dotDecimateRun run;
  return dotCoordDecimateLines(octree, distance, coord, flagsOnce(run), &run);
}

namespace {

// Returns the distance of p from the segment a-b.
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
