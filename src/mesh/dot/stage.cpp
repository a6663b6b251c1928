/*
 * Reports messages of the optimiser and keeps its candidate positions in one shared skip list,
 * keyed by cost. Dropping a candidate only clears its position; dotQueueFirst discards such
 * records when they reach the front, and dotQueuePop builds on that. dotQueueInit must run before
 * candidates are added.
 */
#include "mesh/dot/stage.h"

#include <cstdarg>
#include <cstdio>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"

static constexpr uint32_t kReportStages = 0x4;

dotStage dotOptimiseStage = DOT_STAGE_NONE;

bool dotStageIsReported() { return dpgMonitorIsOn(dpgMonitorModuleRegister("dot"), kReportStages); }

void dotStageReport(const char* format, ...) {
  if (!dotStageIsReported()) return;
  char text[256];
  va_list arguments;
  va_start(arguments, format);
  // Longer messages are cut to 255 characters.
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  // Passed through %s so that a percent sign in the text isn't read as a format again.
  dpgPrint("%s", text);
}

void dotStageProgress::update() { dpgDriver.progressUpdate(); }

void dotQueueInit() { dmSkipListInit(sizeof(dotCandidate)); }

void dotQueueFree() { dmSkipListFree(); }

dotCandidate* dotQueueAdd(dotCoord* coord, float cost) {
  // The cast requires `item` to lie at the very start of dotCandidate.
  auto* candidate = reinterpret_cast<dotCandidate*>(dmSkipListItemCreate());
  candidate->coord = coord;
  candidate->cost = cost;
  dmSkipListInsert(&candidate->item, cost);
  return candidate;
}

// The record stays where it is until it comes first: finding it among equal costs would take time
// for each of them.
void dotQueueDrop(dotCandidate* candidate) { candidate->coord = nullptr; }

static void RemoveFirst(dmSkipListItem* item) {
  dmSkipListRemove(item);
  dmSkipListItemDelete(item);
}

const dotCandidate* dotQueueFirst() {
  while (dmSkipListNode* node = dmSkipListFirst()) {
    auto* candidate = reinterpret_cast<dotCandidate*>(node->bucket);
    if (candidate->coord) return candidate;
    RemoveFirst(node->bucket);
  }
  return nullptr;
}

dotCoord* dotQueuePop() {
  const dotCandidate* first = dotQueueFirst();
  if (!first) return nullptr;
  // Read this before RemoveFirst, which deletes the record that holds it.
  dotCoord* coord = first->coord;
  RemoveFirst(first->item.node->bucket);
  return coord;
}
