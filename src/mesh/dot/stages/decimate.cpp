#include "mesh/dot/stages/decimate.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>
#include <queue>
#include <vector>

#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/fan.h"
#include "mesh/dot/stages/level_mesh.h"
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

namespace {

// Another turn in the queue, with another measurement, isn't worth a twentieth of the tolerance.
constexpr float kSameCost = 0.05f;

enum class Outcome { STAYS, REMOVED, DEAR };

// Removes a position unless it costs more than `limit`.
Outcome removeCoord(dotLevelMesh* mesh, int32_t coord, uint32_t flags, float limit,
                    dotDecimateRun* run, dotFanList* fans, float* cost) {
  const float most = limit + kSameCost;
  if (!dotCoordDecimateCost(*mesh, coord, flags, run->parameters, most, fans, cost)) {
    return Outcome::STAYS;
  }
  if (*cost > most) return Outcome::DEAR;
  if (!dotFanListTriangulate(mesh, fans, flags, run->parameters)) return Outcome::STAYS;
  // As many triangles fill a hole as its polygon has corners, less two.
  for (const dotFan& fan : *fans) {
    run->count += std::max<int64_t>(fan.polygon.size() - 2, 0) - fan.triangles.size();
  }
  return Outcome::REMOVED;
}

constexpr float kNoLimit = std::numeric_limits<float>::infinity();

}  // namespace

int dotCoordDecimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                              dotDecimateRun* run) {
  dotLevelMesh mesh(octree, distance);
  const int32_t number = mesh.add(coord);
  const auto around = static_cast<int32_t>(mesh.coords.size());
  for (int32_t i = number + 1; i < around; i++) mesh.add(mesh.recordOf(i));

  float limit = flags & DOT_DECIMATE_NOW ? kNoLimit : -kNoLimit;
  if (flags & DOT_DECIMATE_QUEUE && run->queue.first()) {
    limit = std::min(limit, run->queue.first()->cost);
  }
  dotFanList fans;
  float cost;
  const Outcome outcome = removeCoord(&mesh, number, flags, limit, run, &fans, &cost);
  mesh.apply();
  if (outcome == Outcome::DEAR) return postpone(coord, cost, flags, &run->queue);
  return outcome == Outcome::REMOVED ? 0 : -1;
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

// What a run goes on until.
class Target {
 public:
  explicit Target(const dotDecimateRun& run) {
    if (!(run.parameters.mode & DOT_DECIMATE_PERCENT)) return;
    count_ = static_cast<int64_t>((100 - double{run.parameters.percent}) * run.count / 100);
  }
  // Whether a candidate of this cost stays, with all that follow it.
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

// In a queue: the cheapest comes first, among equal costs the newest.
class Candidate {
 public:
  Candidate(float cost, uint32_t age, int32_t coord)
      : key_(uint64_t{~std::bit_cast<uint32_t>(cost)} << 32 | age), coord_(coord) {}
  float cost() const { return std::bit_cast<float>(~static_cast<uint32_t>(key_ >> 32)); }
  int32_t coord() const { return coord_; }
  bool operator<(const Candidate& other) const { return key_ < other.key_; }

 private:
  uint64_t key_;  // costs aren't negative, so their bits have their order
  int32_t coord_;
};

// Queues all candidates, then removes the cheapest until only dear ones are left or, when a
// percentage is asked for, as many as that.
void decimateTriangles(dotOctree* octree, float distance, dotDecimateRun* run) {
  const Target target(*run);
  const uint32_t flags = flagsOf(*run);
  dotLevelMesh mesh(octree, distance);
  mesh.reserveAll();
  std::vector<int32_t> coords;
  coords.reserve(octree->coordCount);
  dotForEachCoord(octree->root, [&](dotCoord* coord) { coords.push_back(mesh.add(coord)); });

  dotStageProgress progress;
  dotFanList fans;
  float cost;
  std::priority_queue<Candidate> queue;
  uint32_t age = 0;
  for (int32_t coord : coords) {
    progress.step();
    if (dotCoordDecimateCost(mesh, coord, flags, run->parameters, kNoLimit, &fans, &cost)) {
      mesh.coords[coord].isSmooth = fans.end() - fans.begin() == 1;
      queue.emplace(cost, age++, coord);
    }
  }
  while (!queue.empty() && !target.isReached(queue.top().cost(), run->count)) {
    progress.step();
    const int32_t coord = queue.top().coord();
    queue.pop();
    const float limit = queue.empty() ? kNoLimit : queue.top().cost();
    if (removeCoord(&mesh, coord, flags, limit, run, &fans, &cost) == Outcome::DEAR) {
      queue.emplace(cost, age++, coord);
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

// The parameters for a single position, which isn't queued.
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
