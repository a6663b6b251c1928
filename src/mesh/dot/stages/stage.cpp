#include "mesh/dot/stages/stage.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <limits>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/message_record.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "mesh/dot/module.h"

constinit thread_local dotStage dotOptimiseStage = DOT_STAGE_NONE;

bool dotStageIsReported() {
  return dpgMonitorIsOn(dpgMonitorModuleRegister("dot"), DOT_MONITOR_STAGES);
}

void dotStageReport(const char* format, ...) {
  if (!dotStageIsReported()) return;
  char text[256];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  dpgPrint("%s", text);
}

// Updates the progress display. Only the main thread may do that; while it waits for other threads,
// it does so for them.
void dotStageProgress::update() {
  if (!dpgKeptMessages) dpgDriver.progressUpdate();
}

dotQueue::~dotQueue() {
  for (const Entry& entry : heap_) dpgPoolDelete(entry.candidate);
}

dotCandidate* dotQueue::add(dotCoord* coord, float cost) {
  assert(coord);
  if (std::isnan(cost)) cost = std::numeric_limits<float>::infinity();
  auto* candidate = dpgPoolNew<dotCandidate>();
  *candidate = {coord, cost};
  heap_.push_back({cost, age_++, candidate});
  std::push_heap(heap_.begin(), heap_.end());
  return candidate;
}

void dotQueue::removeFirst() {
  dpgPoolDelete(heap_.front().candidate);
  std::pop_heap(heap_.begin(), heap_.end());
  heap_.pop_back();
}

// Returns the cheapest candidate (a position in the queue, with its cost), or null if there is
// none. Candidates that were removed with drop() are still in the heap; they are taken out when
// they reach its front.
const dotCandidate* dotQueue::first() {
  while (!heap_.empty() && !heap_.front().candidate->coord) removeFirst();
  return heap_.empty() ? nullptr : heap_.front().candidate;
}

dotCoord* dotQueue::pop() {
  const dotCandidate* candidate = first();
  if (!candidate) return nullptr;
  dotCoord* coord = candidate->coord;
  removeFirst();
  return coord;
}
