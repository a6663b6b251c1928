#include "mesh/dot/stages/stage.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <limits>
#include <vector>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"

namespace {

constexpr uint32_t kReportStages = 0x4;

}  // namespace

dotStage dotOptimiseStage = DOT_STAGE_NONE;

bool dotStageIsReported() { return dpgMonitorIsOn(dpgMonitorModuleRegister("dot"), kReportStages); }

void dotStageReport(const char* format, ...) {
  if (!dotStageIsReported()) return;
  char text[256];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  dpgPrint("%s", text);
}

void dotStageProgress::update() { dpgDriver.progressUpdate(); }

namespace {

// In a heap, whose entries lie together: linked ones would cost most of the time of a stage.
struct QueueEntry {
  float cost;
  uint32_t age;  // the later one has the greater number
  dotCandidate* candidate;

  bool operator<(const QueueEntry& other) const {
    return cost != other.cost ? cost > other.cost : age < other.age;
  }
};

std::vector<QueueEntry> queue;
uint32_t queueAge;

}  // namespace

void dotQueueInit() {
  queue.clear();
  queueAge = 0;
}

void dotQueueFree() {
  for (const QueueEntry& entry : queue) dpgPoolDelete(entry.candidate);
  queue = {};
}

dotCandidate* dotQueueAdd(dotCoord* coord, float cost) {
  if (std::isnan(cost)) cost = std::numeric_limits<float>::infinity();
  auto* candidate = dpgPoolNew<dotCandidate>();
  *candidate = {coord, cost};
  queue.push_back({cost, queueAge++, candidate});
  std::push_heap(queue.begin(), queue.end());
  return candidate;
}

// The record stays where it is until it comes first.
void dotQueueDrop(dotCandidate* candidate) { candidate->coord = nullptr; }

namespace {

void removeFirst() {
  dpgPoolDelete(queue.front().candidate);
  std::pop_heap(queue.begin(), queue.end());
  queue.pop_back();
}

}  // namespace

const dotCandidate* dotQueueFirst() {
  while (!queue.empty() && !queue.front().candidate->coord) removeFirst();
  return queue.empty() ? nullptr : queue.front().candidate;
}

dotCoord* dotQueuePop() {
  const dotCandidate* first = dotQueueFirst();
  if (!first) return nullptr;
  dotCoord* coord = first->coord;
  removeFirst();
  return coord;
}
